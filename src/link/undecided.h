#pragma once
#include "link/shop_link.h"

/// While two main computers have yet to be parted, neither gives out numbers that the other may give too.
class ShopLink::Undecided : public MemberClient {
public:
    explicit Undecided(ShopLink& link) : m_link(link) { link.m_store.setMemberClient(this); }
    ~Undecided() override {
        if (m_link.m_store.memberClient() == this) m_link.m_store.setMemberClient(nullptr);
    }

    QString nextTempNumber() override { return m_link.m_state.nextTemporaryNumber(m_link.m_store.folder()); }
    bool mainReachable() const override { return false; }

private:
    ShopLink& m_link;
};
