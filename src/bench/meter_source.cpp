/*
 * Keeps a meter connected through silence and loss, and reads values that are typed.
 * ConnectedMeter hands the transport's bytes to the protocol and emits the readings that come out.
 * One timer sends requests, where the protocol has any; the other opens the transport again after
 * a loss. After stop() m_wanted is false, and what the transport still reports as opened, received
 * or lost is ignored.
 */
#include "bench/meter_source.h"

#include <QRegularExpression>
#include <cmath>

#include "bench/reading_rules.h"
#include "l10n/l10n.h"
#include "util/numbers.h"

namespace {
constexpr std::chrono::milliseconds askEvery(250), tryEvery(2000);
// Eight requests, 250 ms apart, may stay unanswered; the ninth tick, after 2.25 s, gives up and
// opens anew.
constexpr int mostUnanswered = 8;
}  // namespace

void MeterSource::setLink(MeterLink link, const QString& problem) {
    if (link == m_link && problem == m_problem) return;
    m_link = link;
    m_problem = problem;
    emit changed();
}

ConnectedMeter::ConnectedMeter(std::unique_ptr<MeterTransport> transport, std::unique_ptr<MeterProtocol> protocol)
    : m_transport(std::move(transport)), m_protocol(std::move(protocol)) {
    m_trying.setSingleShot(true);
    m_trying.callOnTimeout([this] { m_transport->open(); });
    m_asking.callOnTimeout([this] { ask(); });
    connect(m_transport.get(), &MeterTransport::opened, this, [this] {
        if (!m_wanted) return;
        // Half a frame left from the last connection must not be joined to the first bytes of this
        // one.
        m_protocol->reset();
        m_unanswered = 0;
        // A cable may be plugged in while its meter is off: only a reading shows that one is there.
        if (m_protocol->request().isEmpty())
            setLink(MeterLink::connected);
        else
            m_asking.start(askEvery);
    });
    connect(m_transport.get(), &MeterTransport::received, this, [this](const QByteArray& bytes) {
        if (!m_wanted) return;
        emit heard(bytes);
        const QList<MeterReading> readings = m_protocol->take(bytes);
        // The link stays as it was and only the problem is told. The next reading clears it, as
        // setLink() then gets an empty one.
        if (const QString trouble = m_protocol->trouble(); !trouble.isEmpty()) return setLink(link(), trouble);
        if (readings.isEmpty()) return;
        m_transport->keep();
        m_unanswered = 0;
        setLink(MeterLink::connected);
        for (const MeterReading& one : readings) emit reading(one);
    });
    connect(m_transport.get(), &MeterTransport::foundAnother, this, &MeterSource::changed);
    connect(m_transport.get(), &MeterTransport::lost, this, [this](const QString& why) {
        if (!m_wanted) return;
        m_asking.stop();
        // A meter that was once connected stays "lost" through all retries; one that was never
        // reached stays "connecting".
        const bool hadIt = link() == MeterLink::connected || link() == MeterLink::lost;
        setLink(hadIt ? MeterLink::lost : MeterLink::connecting, why);
        m_trying.start(tryEvery);
    });
}

/// Its owner may be half gone and must not hear of it.
ConnectedMeter::~ConnectedMeter() {
    const QSignalBlocker silent(this);
    stop();
}

void ConnectedMeter::start() {
    if (std::exchange(m_wanted, true)) return;
    setLink(MeterLink::connecting);
    m_transport->open();
}

void ConnectedMeter::stop() {
    // m_wanted is cleared before the transport closes, so a lost() that comes of it can't start
    // the retry timer again.
    if (!std::exchange(m_wanted, false)) return;
    m_asking.stop();
    m_trying.stop();
    m_transport->close();
    setLink(MeterLink::off);
}

void ConnectedMeter::ask() {
    if (++m_unanswered <= mostUnanswered) return m_transport->write(m_protocol->request());
    m_asking.stop();
    setLink(link() == MeterLink::connecting ? MeterLink::connecting : MeterLink::lost,
            ::tr("The meter doesn't answer. Switch it on, and switch on its data transfer."));
    m_transport->open();
}

// ---- typed ---------------------------------------------------------------------------------------

/// Behind a resistance "k" means "kΩ". Empty where the mode has no such unit: a small "m" may mean millions there.
static QString unitMeant(QString letters, MeterMode mode) {
    const QStringList units = ManualMeter::unitsOf(mode == MeterMode::continuity ? MeterMode::ohms : mode);
    static const QHash<QChar, QChar> meant{{'K', 'k'}, {'u', u'µ'}, {'v', 'V'}, {'f', 'F'}, {'R', u'Ω'}};  // "4R7"
    for (QChar& letter : letters) letter = meant.value(letter, letter);
    // A unit fits whole or without its last letter: "k" and "Ω" make "kΩ", "u" becomes "µ" and
    // then "µF".
    for (const QString& unit : units)
        if (letters == unit || letters + unit.back() == unit) return unit;
    return {};
}

std::optional<MeterReading> ManualMeter::read(const QString& text, MeterMode mode, QString unit) {
    static const QRegularExpression openLine("\\A-?[0O.]+L\\z", QRegularExpression::CaseInsensitiveOption);
    // "4k7" splits into 4, k, 7 and nothing; "4.7k" into 4, the point, 7 and k; "120mV" into 120,
    // nothing, nothing and mV.
    static const QRegularExpression number(R"(\A(-?\d+)(\.|\D+(?=\d))?(\d*) ?(\D*)\z)");  // letters may stand for the point
    if (text.contains(openLine)) return MeterReading{.unit = unit, .mode = mode, .overload = true};
    const QRegularExpressionMatch parts = number.match(text);
    if (!parts.hasMatch()) return {};
    const bool hasPoint = parts.captured(2) == ".";
    // The added zero completes the fraction when no digits were typed: "120" becomes "120.0",
    // while "4k7" becomes "4.70".
    const double value = toReal(parts.captured(1) + '.' + parts.captured(3) + '0');
    const QString letters = (hasPoint ? QString() : parts.captured(2)) + parts.captured(4);
    if (!letters.isEmpty()) {
        unit = unitMeant(letters, mode);
        // Letters that fit no unit make the text unreadable; the chosen unit is not used in their
        // place.
        if (unit.isEmpty()) return {};
    } else if (mode == MeterMode::diode && unit == "mV" && hasPoint && std::abs(value) < 3) {
        // Both the point and the size count: "0.6" becomes 0.6 V, while "600" stays in millivolts.
        unit = "V";
    }
    return MeterReading{.value = value, .unit = unit, .mode = mode};
}

QStringList ManualMeter::unitsOf(MeterMode mode) {
    switch (mode) {
        case MeterMode::diode:
            return {"mV", "V"};
        case MeterMode::ohms:
            return {"Ω", "kΩ", "MΩ"};
        case MeterMode::continuity:
            return {"Ω"};
        case MeterMode::capacitance:
            return {"nF", "pF", "µF", "mF"};
        default:
            return {"V", "mV"};
    }
}
