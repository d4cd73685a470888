#pragma once
#include "bench/bench_prefs.h"
#include "bench/meter_source.h"
#include "bench/reading_rules.h"

/// A point on a board where one measures; each of the texts may be empty.
struct BenchTarget {
    QString net, part, pin;
    QString where() const { return boardPlace(part, pin, net); }
    bool operator==(const BenchTarget&) const = default;
};

struct MeterChoice {
    QString id, label;
};
QList<MeterChoice> meterChoices();
/// The source for one of these ids.
std::unique_ptr<MeterSource> makeMeter(const QString& id, BenchPrefs& prefs);
/// Tests put their own in place.
using MeterFactory = std::function<std::unique_ptr<MeterSource>(const QString& id, BenchPrefs& prefs)>;
void setMeterFactory(MeterFactory factory);  ///< an empty one brings the real meters back

/// The meter of one bench: it follows the readings, says why nothing can be kept yet, and keeps what has settled on the
/// job, beside what boards show that work.
class BenchMeter : public QObject {
    Q_OBJECT
public:
    /// `needsNet`: nothing is kept before a net is selected. The job and the device may be none.
    BenchMeter(AppStore& store, QString jobId, QString deviceId, bool needsNet);

    std::function<void()> onNext;  ///< moves the bench to its next point; none where there is no list of them

    void choose(const QString& id, bool remember = true);
    void chooseFound(const QString& id);   ///< one of found()
    void startLast();                      ///< the meter that was used last
    void release();
    void setTarget(const BenchTarget& target);
    void save();  ///< does nothing while blocked() says why
    void next();
    void setGoodBoard(bool good);

    // The meter that one reads and types.
    void typeKey(const QString& key);  ///< a digit, ".", ",", "−" or "⌫"
    void setManualMode(MeterMode mode);
    void setManualUnit(const QString& unit);
    MeterMode manualMode() const { return m_manualMode; }
    const QString& manualUnit() const { return m_manualUnit; }

    // What it shows.
    const QString& meterId() const { return m_meterId; }
    bool isManual() const { return m_meterId == QLatin1String("manual"); }
    MeterLink link() const { return m_source ? m_source->link() : MeterLink::off; }
    QString problem() const { return m_source ? m_source->problem() : QString(); }
    QList<FoundMeter> found() const { return m_source ? m_source->found() : QList<FoundMeter>(); }
    const BenchTarget& target() const { return m_target; }
    /// What was measured on boards of this model that work: the points to go through.
    const QList<GoodNet>& points() const;
    const std::optional<MeterReading>& latest() const { return m_latest; }
    std::optional<MeterMode> mode() const;
    std::optional<ReadingKind> kind() const;
    std::optional<KnownGood> good() const;  ///< at the point, on boards that work
    std::optional<double> value() const;    ///< what the meter shows now, in the unit in which its kind is stored
    ReadingState state() const;             ///< of that
    bool isStale() const;
    QString readingText() const;  ///< "0.512", "OL" or "–"
    QString unitText() const;
    QString blocked() const;  ///< why nothing can be kept now; empty: it can
    bool goodBoard() const { return m_goodBoard; }
    const std::optional<BoardReading>& lastSaved() const { return m_lastSaved; }

signals:
    void changed();

private:
    void take(const MeterReading& reading);
    void forget();
    std::optional<MeterReading> typedReading() const { return ManualMeter::read(m_typed, m_manualMode, m_manualUnit); }

    AppStore& m_store;
    BenchPrefs& m_prefs;
    const QString m_jobId, m_deviceId;
    const bool m_needsNet;
    std::unique_ptr<MeterSource> m_source;
    QString m_meterId, m_typed, m_manualUnit;
    MeterMode m_manualMode;
    BenchTarget m_target;
    std::optional<MeterReading> m_latest, m_stable;
    std::optional<MeterReading> m_held;  ///< what the meter showed at the point before this one
    StableReading m_stability;
    QTimer m_silence;  ///< ends when no reading came for a second
    bool m_goodBoard = false;
    mutable std::optional<QList<GoodNet>> m_points;  ///< until the store changes: a meter sends several readings a second
    std::optional<BoardReading> m_lastSaved;
};
