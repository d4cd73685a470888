#pragma once
#include <QCoroTask>
#include <QDeadlineTimer>
#include <QString>
#include <QUdpSocket>
#include <functional>
#include <optional>

#include "link/pause.h"

/// Where a main computer answered.
struct MainPlace {
    QString shopId, address;
    int port = 0;
};

/// Asks every PC of the local network; the first main computer that answers wins. None when none does in time.
QCoro::Task<std::optional<MainPlace>> findMain(QString shopId, std::chrono::milliseconds within, CancelPtr cancel);
/// The same with the code that its owner sees while a PC is being added.
QCoro::Task<std::optional<MainPlace>> findMainByCode(QString code, std::chrono::milliseconds within, CancelPtr cancel);

/// This computer's addresses in the local network: none that only it knows, and none that it made up itself. First comes that
/// of the card which leads to the internet; others may be for virtual machines.
QStringList ownAddresses();

/// Answers for the main computer, and notices what says that it is another one of the same shop: `meets` is called whenever
/// that answers, and finds out whether it is true.
class DiscoveryAnswerer : public QObject {
public:
    /// `knowsCode` decides whether a PC that was told a code may find us by it.
    DiscoveryAnswerer(QString shopId, int port, std::function<bool(const QByteArray& code)> knowsCode,
                      std::function<void(const MainPlace&)> meets);

    void ask();

private:
    void read();

    const QString m_shopId;
    const int m_port;
    const QString m_token;  ///< by which we know our own answers
    const std::function<bool(const QByteArray&)> m_knowsCode;
    const std::function<void(const MainPlace&)> m_meets;
    QUdpSocket m_socket;
    QTimer m_asking;
    QDeadlineTimer m_knowsOther;  ///< one answered lately
};
