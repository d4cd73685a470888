#pragma once
#include <gtest/gtest.h>

#include <QTcpServer>

#include "link/protocol.h"

/// Gives the PCs of this test program ports of their own: other runs on this machine have shops, too.
class OwnPorts : public testing::Environment {
    void SetUp() override {
        int first = 20'000;
        for (m_claim = std::make_unique<QTcpServer>(); !m_claim->listen(QHostAddress::LocalHost, quint16(first));) first += 20;
        linkPorts = {.serve = first + 1, .search = first + 11};
    }
    void TearDown() override { m_claim.reset(); }

    std::unique_ptr<QTcpServer> m_claim;
};
inline testing::Environment* const ownPorts = testing::AddGlobalTestEnvironment(new OwnPorts);
