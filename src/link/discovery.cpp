#include "link/discovery.h"

#include <QNetworkDatagram>
#include <QNetworkInterface>

#include "link/crypto.h"
#include "link/protocol.h"

using namespace std::chrono_literals;

namespace {

// Another main computer may be the run from which this one just took the folder: it is asked once more then.
constexpr auto kUntilItIsGone = 8s, kKnownFor = 180s;

QList<QNetworkAddressEntry> localNetworks() {
    QList<QNetworkAddressEntry> found;
    for (const QNetworkInterface& card : QNetworkInterface::allInterfaces()) {
        const auto flags = card.flags();
        if (!flags.testFlag(QNetworkInterface::IsRunning) || flags.testFlag(QNetworkInterface::IsLoopBack)) continue;
        for (const QNetworkAddressEntry& entry : card.addressEntries())
            if (entry.ip().protocol() == QAbstractSocket::IPv4Protocol && !entry.ip().isLoopback() && !entry.ip().isLinkLocal())
                found << entry;
    }
    return found;
}

/// To all networks that this PC is in: the general address alone reaches only the one that leads to the internet.
void broadcast(QUdpSocket& socket, const QString& text) {
    socket.writeDatagram(text.toUtf8(), QHostAddress::Broadcast, linkPorts.search);
    for (const QNetworkAddressEntry& network : localNetworks())
        if (!network.broadcast().isNull()) socket.writeDatagram(text.toUtf8(), network.broadcast(), linkPorts.search);
}

QStringList wordsOf(const QNetworkDatagram& datagram) {
    return QString::fromUtf8(datagram.data()).simplified().split(' ', Qt::SkipEmptyParts);
}

std::optional<MainPlace> placeIn(const QNetworkDatagram& answer) {
    const QStringList words = wordsOf(answer);
    const int port = words.value(2).toInt();
    if (words.value(0) != "TL-HERE" || port < 1 || port > 65535) return {};
    return MainPlace{words[1], QHostAddress(answer.senderAddress().toIPv4Address()).toString(), port};
}

/// `shopId` empty: any shop.
QCoro::Task<std::optional<MainPlace>> ask(QString question, QString shopId, std::chrono::milliseconds within, CancelPtr cancel) {
    std::optional<MainPlace> found;
    QUdpSocket socket;
    Pause answer;
    if (cancel->isCancelled()) co_return found;
    socket.bind(QHostAddress::AnyIPv4);  // where that fails nobody answers, and who searches again and again still waits
    QObject::connect(cancel.get(), &Cancellation::changed, &socket, [&] { answer.end(); });
    QObject::connect(&socket, &QUdpSocket::readyRead, &socket, [&] {
        while (!found && socket.hasPendingDatagrams()) {
            const auto place = placeIn(socket.receiveDatagram(512));
            if (place && (shopId.isEmpty() || place->shopId == shopId)) found = place;
        }
        if (found) answer.end();
    });
    QTimer again;  // the main computer may only just start, or this PC's cable be out
    again.callOnTimeout([&] { broadcast(socket, question); });
    if (!shopId.isEmpty()) again.start(2s);  // a wrong code counts each time
    broadcast(socket, question);
    co_await answer.wait(within);
    if (cancel->isCancelled()) co_return {};
    co_return std::optional(found);
}

}  // namespace

QCoro::Task<std::optional<MainPlace>> findMain(QString shopId, std::chrono::milliseconds within, CancelPtr cancel) {
    return ask("TL-WHERE " + shopId, shopId, within, std::move(cancel));
}

QCoro::Task<std::optional<MainPlace>> findMainByCode(QString code, std::chrono::milliseconds within, CancelPtr cancel) {
    return ask("TL-WHERE-CODE " + code, {}, within, std::move(cancel));
}

QStringList ownAddresses() {
    QStringList addresses;
    for (const QNetworkAddressEntry& network : localNetworks()) addresses << network.ip().toString();
    QUdpSocket socket;
    socket.connectToHost(QHostAddress("192.0.2.1"), 9);  // nothing is sent, but the way there is chosen
    if (const QString first = socket.localAddress().toString(); addresses.removeOne(first)) addresses.prepend(first);
    return addresses;
}

// ---- the main computer -----------------------------------------------------------------------

DiscoveryAnswerer::DiscoveryAnswerer(QString shopId, int port, std::function<bool(const QByteArray&)> knowsCode,
                                     std::function<void(const MainPlace&)> meets)
    : m_shopId(std::move(shopId)),
      m_port(port),
      m_token(randomBytes(6).toHex()),
      m_knowsCode(std::move(knowsCode)),
      m_meets(std::move(meets)) {
    if (!m_socket.bind(QHostAddress::AnyIPv4, linkPorts.search)) {
        qWarning("shop link: other PCs cannot search for this one: %s", qUtf8Printable(m_socket.errorString()));
        return;
    }
    connect(&m_socket, &QUdpSocket::readyRead, this, [this] { read(); });
    m_asking.callOnTimeout(this, [this] { ask(); });
    m_asking.start(60s);
    ask();
}

/// Whether there is another main computer: we hear ourselves too, and answer. By the token it knows that one asks.
void DiscoveryAnswerer::ask() { broadcast(m_socket, "TL-WHERE " + m_shopId + " " + m_token); }

void DiscoveryAnswerer::read() {
    while (m_socket.hasPendingDatagrams()) {
        const QNetworkDatagram datagram = m_socket.receiveDatagram(512);
        const QStringList words = wordsOf(datagram);
        const bool aboutUs = words.value(1) == m_shopId;
        if (words.size() == 2 && words[0] == "TL-WHERE-CODE" ? m_knowsCode(words[1].toUtf8())
                                                             : aboutUs && words[0] == "TL-WHERE") {
            const QString here = QStringLiteral("TL-HERE %1 %2 %3").arg(m_shopId).arg(m_port).arg(m_token);
            m_socket.writeDatagram(datagram.makeReply(here.toUtf8()));
            const bool isOtherMain = words.size() == 3 && words[2] != m_token;
            if (isOtherMain && m_knowsOther.hasExpired())  // it is new here, and we ask only once a minute
                m_socket.writeDatagram(datagram.makeReply("TL-WHERE " + m_shopId.toUtf8() + " " + m_token.toUtf8()));
        } else if (aboutUs && words[0] == "TL-HERE" && words.size() >= 3 && words.value(3) != m_token) {
            if (m_knowsOther.hasExpired()) QTimer::singleShot(kUntilItIsGone, this, [this] { ask(); });
            m_knowsOther.setRemainingTime(kKnownFor);
            if (const auto place = placeIn(datagram)) m_meets(*place);
        }
    }
}
