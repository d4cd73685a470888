/*
 * Searches for a Bluetooth Low Energy meter, connects to it and passes on the notifications it
 * sends. Control runs through Qt signals: open() starts the search, a fitting device goes to
 * attach(), its discovered services to listen(), and the written subscription ends in opened().
 * Failures go through fail(), which closes everything before it emits lost(). One timer covers the
 * whole stretch from attach() to the subscription.
 */
#include <QBluetoothDeviceDiscoveryAgent>
#include <QLowEnergyController>

#include "bench/meter_source.h"
#include "l10n/l10n.h"

namespace {

constexpr std::chrono::seconds searchTime(10), connectTime(6);

// Where the platform hides the address, as macOS does, the device UUID takes its place. Ids are
// compared as text, so they must all be formed here.
QString idOf(const QBluetoothDeviceInfo& device) {
    return device.address().isNull() ? device.deviceUuid().toString() : device.address().toString();
}

/// The meters name themselves so, some with unprintable characters behind it. The user can give one another name.
bool isMeter(const QBluetoothDeviceInfo& device) {
    return device.name().startsWith("BDM") || device.name().startsWith("LILLIPUT") ||
           device.name().startsWith("OWON", Qt::CaseInsensitive);
}

class BluetoothTransport : public MeterTransport {
public:
    BluetoothTransport(QString meterId, std::function<void(QString)> remember)
        : m_meterId(std::move(meterId)), m_remember(std::move(remember)) {
        m_search.setLowEnergyDiscoveryTimeout(int(std::chrono::milliseconds(searchTime).count()));
        m_limit.setSingleShot(true);
        m_limit.callOnTimeout([this] { fail({}); });
        connect(&m_search, &QBluetoothDeviceDiscoveryAgent::deviceDiscovered, this, [this](const QBluetoothDeviceInfo& device) {
            list(device);
            // The one that was used last; any other only when that isn't around.
            if (idOf(device) == m_meterId) return attach(device);
            if (isMeter(device) && !m_other.isValid()) m_other = device;
            // With no id to wait for, the first meter ends the search at once.
            if (isMeter(device) && m_meterId.isEmpty()) attach(device);
        });
        connect(&m_search, &QBluetoothDeviceDiscoveryAgent::finished, this, [this] {
            if (m_device) return;
            // Once a reading has made the transport keep its meter, no other takes its place, even
            // when a full search doesn't find it.
            if (m_other.isValid() && !m_isKept) return attach(m_other);
            fail(::tr("No meter was found. Switch on its Bluetooth."));
        });
        connect(&m_search, &QBluetoothDeviceDiscoveryAgent::errorOccurred, this,
                [this](QBluetoothDeviceDiscoveryAgent::Error error) {
                    fail(error == QBluetoothDeviceDiscoveryAgent::PoweredOffError
                             ? ::tr("Bluetooth is off.")
                             : ::tr("Bluetooth cannot be used on this computer."));
                });
    }
    ~BluetoothTransport() override { close(); }

    void open() override {
        close();
        m_other = {};
        m_search.start(QBluetoothDeviceDiscoveryAgent::LowEnergyMethod);
    }
    void close() override {
        m_limit.stop();
        if (m_search.isActive()) m_search.stop();
        // close() can run inside a signal of these very objects, by way of fail(), so they are
        // deleted later and not beneath their own caller.
        if (m_service) m_service.release()->deleteLater();
        if (m_device) {
            // Our slots are cut off first, or the disconnected signal that follows could enter
            // fail() again.
            m_device->disconnect(this);
            m_device->disconnectFromDevice();
            m_device.release()->deleteLater();
        }
    }
    void write(const QByteArray&) override {}  // these meters are never asked

private:
    void list(const QBluetoothDeviceInfo& device) {
        // A device can be reported several times, and m_found outlives a single search, so ids are
        // compared. A nameless device is left out until a report brings its name.
        const bool isKnown = std::ranges::find(m_found, idOf(device), &FoundMeter::id) != m_found.end();
        if (isKnown || device.name().isEmpty()) return;
        m_found << FoundMeter{idOf(device), device.name()};
        emit foundAnother();
    }
    void attach(const QBluetoothDeviceInfo& device) {
        if (m_device) return;
        m_search.stop();
        m_limit.start(connectTime);
        m_device.reset(QLowEnergyController::createCentral(device));
        connect(m_device.get(), &QLowEnergyController::connected, this, [this] { m_device->discoverServices(); });
        connect(m_device.get(), &QLowEnergyController::disconnected, this, [this] { fail({}); });
        connect(m_device.get(), &QLowEnergyController::errorOccurred, this, [this] { fail({}); });
        connect(m_device.get(), &QLowEnergyController::discoveryFinished, this, [this, id = idOf(device)] { listen(id); });
        m_device->connectToDevice();
    }
    void listen(const QString& id) {
        // Null when the device doesn't offer this service; it is then refused, even if its name
        // looked right.
        m_service.reset(m_device->createServiceObject(QBluetoothUuid(quint16(0xFFF0))));
        if (!m_service) return refuse();
        connect(m_service.get(), &QLowEnergyService::characteristicChanged, this,
                [this](const QLowEnergyCharacteristic&, const QByteArray& bytes) { emit received(bytes); });
        connect(m_service.get(), &QLowEnergyService::stateChanged, this, [this, id](QLowEnergyService::ServiceState state) {
            // The service passes through other states first; its characteristics can be looked up
            // only after their details are discovered.
            if (state != QLowEnergyService::RemoteServiceDiscovered) return;
            const auto values = m_service->characteristic(QBluetoothUuid(quint16(0xFFF4)));
            const auto notify = values.descriptor(QBluetoothUuid::DescriptorType::ClientCharacteristicConfiguration);
            if (!notify.isValid()) return refuse();
            // This is the number 1, low byte first, which turns notifications on in the standard
            // descriptor. Without it no values would arrive.
            m_service->writeDescriptor(notify, QByteArray::fromHex("0100"));
            m_limit.stop();
            // The exchange stores the new id and returns the old one, so m_remember is called only
            // when the meter is a different one.
            if (std::exchange(m_meterId, id) != id) m_remember(id);
            emit opened();
        });
        m_service->discoverDetails();
    }
    /// The next search takes the first meter again.
    void refuse() {
        if (!m_isKept) m_meterId.clear();
        fail(::tr("This device is no meter that the program knows."));
    }
    void fail(const QString& why) {
        // Closing comes first: a listener to lost() may call open() at once, and a later close()
        // would end that new attempt.
        close();
        emit lost(why);
    }

    QString m_meterId;
    const std::function<void(QString)> m_remember;
    QBluetoothDeviceDiscoveryAgent m_search;
    QBluetoothDeviceInfo m_other;
    std::unique_ptr<QLowEnergyController> m_device;
    std::unique_ptr<QLowEnergyService> m_service;
    QTimer m_limit;
};

}  // namespace

std::unique_ptr<MeterTransport> bluetoothMeterTransport(QString meterId, std::function<void(QString)> remember) {
    return std::make_unique<BluetoothTransport>(std::move(meterId), std::move(remember));
}
