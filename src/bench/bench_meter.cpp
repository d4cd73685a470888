#include "bench/bench_meter.h"

#include "l10n/l10n.h"
#include "store/app_store.h"

namespace {

std::unique_ptr<MeterSource> realMeter(const QString& id, BenchPrefs& prefs) {
    if (id == "manual") return std::make_unique<ManualMeter>();
    if (id == "ut61e") return std::make_unique<ConnectedMeter>(usbMeterTransport(), std::make_unique<UsbMeterProtocol>());
    const auto remember = [&prefs](const QString& found) {
        prefs.owon = found;
        prefs.save();
    };
    return std::make_unique<ConnectedMeter>(bluetoothMeterTransport(prefs.owon, remember),
                                            std::make_unique<BluetoothMeterProtocol>());
}

MeterFactory& factory() {
    static MeterFactory factory = realMeter;
    return factory;
}

}  // namespace

QList<MeterChoice> meterChoices() {
    return {
        {"ut61e", ::tr("UNI-T UT61E+ (USB)")}, {"owon", ::tr("Owon B35T / B41T (Bluetooth)")}, {"manual", ::tr("Type it in")}};
}

std::unique_ptr<MeterSource> makeMeter(const QString& id, BenchPrefs& prefs) { return factory()(id, prefs); }
void setMeterFactory(MeterFactory replacement) { factory() = replacement ? std::move(replacement) : MeterFactory(realMeter); }

BenchMeter::BenchMeter(AppStore& store, QString jobId, QString deviceId, bool needsNet)
    : m_store(store),
      m_prefs(BenchPrefs::of(store)),
      m_jobId(std::move(jobId)),
      m_deviceId(std::move(deviceId)),
      m_needsNet(needsNet),
      m_manualUnit(ManualMeter::unitsOf(m_prefs.manualMode).first()),
      m_manualMode(m_prefs.manualMode) {
    store.onChange(this, [this] { m_points.reset(); });
    m_silence.setSingleShot(true);
    m_silence.setInterval(std::chrono::seconds(1));
    m_silence.callOnTimeout([this] { emit changed(); });
}

// ---- the meter ---------------------------------------------------------------------------------------

void BenchMeter::choose(const QString& id, bool remember) {
    if (m_source) m_source->stop();
    m_source = makeMeter(id, m_prefs);
    m_meterId = id;
    forget();
    connect(m_source.get(), &MeterSource::changed, this, [this] {
        if (link() != MeterLink::connected) forget();
        emit changed();
    });
    connect(m_source.get(), &MeterSource::reading, this, &BenchMeter::take);
    if (remember && m_prefs.meter != id) {
        m_prefs.meter = id;
        m_prefs.save();
    }
    m_source->start();
    emit changed();
}

void BenchMeter::chooseFound(const QString& id) {
    m_prefs.owon = id;
    m_prefs.save();
    choose(m_meterId);
}

void BenchMeter::startLast() {
    if (!m_prefs.meter.isEmpty()) choose(m_prefs.meter, false);
}

void BenchMeter::release() {
    if (m_source) m_source->stop();
    m_source.reset();
    m_meterId.clear();
    forget();
    emit changed();
}

void BenchMeter::forget() {
    m_latest.reset();
    m_stable.reset();
    m_stability.reset();
}

void BenchMeter::take(const MeterReading& reading) {
    m_silence.start();
    m_latest = reading;
    if (m_held) {
        // The probe still lies on the point before.
        const bool same = !reading.overload && reading.mode == m_held->mode && reading.unit == m_held->unit &&
                          StableReading::close(*m_held, reading);
        if (same) {
            m_stable.reset();
            emit changed();
            return;
        }
        m_held.reset();
        m_stability.reset();
    }
    m_stable = m_stability.add(reading) ? std::optional(reading) : std::nullopt;
    emit changed();
}

void BenchMeter::setTarget(const BenchTarget& target) {
    if (std::exchange(m_target, target) == target) return;
    m_stability.reset();
    m_stable.reset();
    m_held = m_latest && !m_latest->overload && m_latest->value ? m_latest : std::nullopt;
    emit changed();
}

// ---- what it shows -------------------------------------------------------------------------------------

std::optional<MeterMode> BenchMeter::mode() const {
    if (isManual()) return m_manualMode;
    return m_latest ? std::optional(m_latest->mode) : std::nullopt;
}

std::optional<ReadingKind> BenchMeter::kind() const { return mode() ? kindFor(*mode()) : std::nullopt; }

const QList<GoodNet>& BenchMeter::points() const {
    const Device* device = m_store.device(m_deviceId);
    if (!m_points) m_points = device ? measuringList(m_store, *device) : QList<GoodNet>();
    return *m_points;
}

std::optional<KnownGood> BenchMeter::good() const {
    const auto kind = this->kind();
    return kind ? goodAt(points(), m_target.net, *kind) : std::nullopt;
}

std::optional<double> BenchMeter::value() const {
    const auto shown = isManual() ? typedReading() : isStale() ? std::nullopt : m_latest;
    return kind() && shown ? readingNumber(valueFor(*shown, *kind()), *kind()) : std::nullopt;
}

ReadingState BenchMeter::state() const {
    const auto value = this->value();
    const auto good = value ? this->good() : std::nullopt;
    return good ? readingState(*value, good->median, *kind()) : ReadingState::notChecked;
}

bool BenchMeter::isStale() const { return !isManual() && (link() == MeterLink::lost || !m_silence.isActive()); }

QString BenchMeter::readingText() const {
    if (isManual()) return m_typed.isEmpty() ? QStringLiteral("–") : m_typed;
    if (!m_latest) return QStringLiteral("–");
    if (m_latest->overload) return "OL";
    return m_latest->value ? QString::number(*m_latest->value, 'f', m_latest->shownDecimals()) : QStringLiteral("–");
}

QString BenchMeter::unitText() const { return isManual() ? m_manualUnit : m_latest ? m_latest->unit : QString(); }

QString BenchMeter::blocked() const {
    if (!m_store.job(m_jobId)) return ::tr("Open the board from a job to save readings");
    if (m_needsNet && m_target.net.isEmpty()) return ::tr("Select a net on the board");
    if (!m_source) return ::tr("Connect a meter");
    if (isManual()) return typedReading() ? QString() : ::tr("Type the value");
    if (link() == MeterLink::lost) return ::tr("Reconnecting…");
    if (link() != MeterLink::connected) return ::tr("Connecting…");
    if (!m_latest) return ::tr("Waiting for the meter…");
    if (!m_silence.isActive()) return ::tr("No new reading from the meter");
    if (m_latest->overload) return ::tr("Overload: nothing to save");
    if (!kind() || !m_latest->value) return ::tr("This mode can't be saved");
    if (m_latest->hold) return ::tr("Turn HOLD off on the meter");
    if (m_latest->rel) return ::tr("Turn REL off on the meter");
    if (m_held) return ::tr("Move the probe to the new net");
    return m_stable ? QString() : ::tr("Settling…");
}

// ---- keeping -------------------------------------------------------------------------------------------

void BenchMeter::save() {
    if (!blocked().isEmpty()) return;
    const std::optional<MeterReading> reading = isManual() ? typedReading() : m_stable;
    const auto kind = reading ? kindFor(reading->mode) : std::nullopt;
    if (!kind) return;
    // Asked before this reading counts among the good ones itself.
    const std::optional<KnownGood> good = this->good();
    BoardReading kept{
        .net = m_target.net, .part = m_target.part, .pin = m_target.pin, .kind = *kind, .value = valueFor(*reading, *kind)};
    if (good) kept.expected = storedNumber(*kind, good->median);
    kept.goodBoard = m_goodBoard;
    m_store.addReading(m_jobId, kept);
    m_lastSaved = kept;
    m_typed.clear();
    m_stable.reset();
    m_stability.reset();
    emit changed();
    next();
}

void BenchMeter::next() {
    if (onNext) onNext();
}

void BenchMeter::setGoodBoard(bool good) {
    m_goodBoard = good;
    emit changed();
}

// ---- typing --------------------------------------------------------------------------------------------

void BenchMeter::typeKey(const QString& key) {
    if (!isManual()) return;
    const auto digits = std::ranges::count_if(m_typed, [](QChar c) { return c.isDigit(); });
    if (key == QStringLiteral("⌫"))
        m_typed.chop(1);
    else if (key == QStringLiteral("−"))
        m_typed.startsWith('-') ? m_typed.remove(0, 1) : m_typed.prepend('-');
    else if (key == "." || key == ",")
        m_typed += m_typed.contains('.') ? "" : m_typed.isEmpty() || m_typed == "-" ? "0." : ".";
    else if (digits < 9)
        m_typed += key;
    emit changed();
}

void BenchMeter::setManualMode(MeterMode mode) {
    m_manualMode = m_prefs.manualMode = mode;
    m_manualUnit = ManualMeter::unitsOf(mode).first();
    m_prefs.save();
    emit changed();
}

void BenchMeter::setManualUnit(const QString& unit) {
    m_manualUnit = unit;
    emit changed();
}
