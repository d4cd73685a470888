#include <QScopedValueRollback>

#include "l10n/l10n.h"
#include "l10n/sentence.h"
#include "models/format.h"
#include "rules/pins.h"
#include "store/app_store.h"
#include "util/joined.h"
#include "util/worker.h"

using std::chrono::seconds;

namespace {

constexpr int kActivityLines = 3000;

// The first two mistakes are free, whatever was mistyped.
DateTime::Duration waitAfterPin(int failures) {
    return failures < 3 ? seconds(0) : seconds(std::min(300, 1 << std::min(failures - 2, 9)));
}
DateTime::Duration waitAfterRecovery(int failures) { return seconds(30) * std::max(0, failures - 2); }

/// Whoever turns one of these leads money elsewhere.
struct MoneySetting {
    const char* what;
    QString (*now)(const AppSettings&);
};
constexpr MoneySetting kMoneySettings[] = {
    {TL_TEXT("Getting paid"),
     [](const AppSettings& s) {
         return joined({s.iban, s.bic, s.paymentInfo.simplified(), s.mobilePayName, s.mobilePayNumber, s.paymentLink});
     }},
    {TL_TEXT("Tax"), [](const AppSettings& s) { return fmtNum(s.taxRate) + '%'; }},
    {TL_TEXT("Float{#money}"), [](const AppSettings& s) { return fmtMoney(s.cashFloat); }},
    {TL_TEXT("Loyalty points"),
     [](const AppSettings& s) {
         return s.givesPoints() ? fmtMoney(s.loyaltyEvery) + " = " + fmtMoney(s.pointValue) : QString();
     }},
};

}  // namespace

QString AppStore::actor() const { return doer().isEmpty() ? settings().defaultTechnician : doer(); }

bool AppStore::isDoerKnown() const {
    const auto hasPin = [](const auto& entry) { return !entry.second.pinHash.isEmpty(); };
    return !doer().isEmpty() || std::ranges::none_of(settings().staff, hasPin);
}

void AppStore::doAs(const QString& person, const std::function<void()>& steps) {
    allOrNothing([&] {  // the screens go by who is signed in
        const QScopedValueRollback begun(m_doer, std::optional(person));
        steps();
    });
}

void AppStore::log(const QString& text) {
    // A line is known by its time, also on other PCs: no two may have the same.
    DateTime at = DateTime::now();
    int first = activity().size();
    while (first > 0 && activity().at(first - 1).at >= at) --first;
    for (bool isTaken = true; isTaken;) {  // once more only where lines don't stand in order
        isTaken = false;
        for (int i = first; i < activity().size(); ++i)
            if (activity().at(i).at == at) {
                at = at + std::chrono::microseconds(1);
                isTaken = true;
            }
    }
    m_data.activity.append({.at = at, .user = isDoerKnown() ? actor() : QString(), .text = text});
    while (m_data.activity.size() > kActivityLines) m_data.activity.removeAt(0);
}

void AppStore::noteSettings(const AppSettings& before) {
    if (!before.setupDone) return;
    for (const MoneySetting& setting : kMoneySettings) {
        QString was = setting.now(before);
        const QString now = setting.now(settings());
        if (was == now) continue;
        // It is stored with every letter that somebody types: one line tells of all.
        const ActivityEntry* last = activity().isEmpty() ? nullptr : &activity().last();
        const bool goesOn = last && m_setting.what == setting.what && m_setting.at == last->at &&
                            last->user == (isDoerKnown() ? actor() : QString()) &&
                            DateTime::now() - last->at < std::chrono::minutes(10);
        if (goesOn) was = m_setting.was;
        const auto shown = [](const QString& text) { return text.isEmpty() ? QString("–") : text; };
        const QString line = labelled(tr(setting.what), shown(was) + " → " + shown(now));
        if (goesOn)
            m_data.activity.editAt(activity().size() - 1).text = line;
        else
            log(line);
        m_setting = {setting.what, was, activity().last().at};
    }
}

bool AppStore::lockEnabled() const {
    return settings().staffLock &&
           std::ranges::any_of(settings().staff, [](const auto& entry) { return entry.second.isOwnerWithPin(); });
}

bool AppStore::isOwner() const {
    if (!lockEnabled() || m_lockWaits) return true;
    const StaffProfile* profile = profileOf(doer());
    return profile && profile->owner;
}

bool AppStore::can(Permission permission) const {
    if (isOwner()) return true;
    const StaffProfile* profile = profileOf(doer());
    return profile && profile->permissions.contains(permission);
}

void AppStore::require(Permission permission) const {
    if (!m_worksAlone && !can(permission)) throw NotAllowed(permission);
}

void AppStore::requireOwner() const {
    if (!m_worksAlone && !isOwner()) throw NotAllowed();
}

QCoro::Task<bool> AppStore::signIn(QString name, QString pin) {
    const auto here = alive();
    if (!co_await checkPin(name, pin) || !here) co_return false;
    m_signedIn = name;
    log(tr("{name} signed in", {{"name", name}}));
    saveQuietly();
    co_return true;
}

void AppStore::signOut() {
    if (m_signedIn.isEmpty()) return;
    log(tr("{name} signed out", {{"name", m_signedIn}}));
    m_signedIn.clear();
    saveQuietly();
}

void AppStore::turnLockOn(const QString& person) {
    m_signedIn = person;
    log(tr("PIN lock turned on"));
    updateSettings([](AppSettings& settings) { settings.staffLock = true; });
}

QCoro::Task<bool> AppStore::checkPin(QString name, QString pin) {
    const auto here = alive();
    const StaffProfile profile = settings().staff.value(name);
    if (profile.pinHash.isEmpty() || pinWait(name) > seconds(0)) co_return false;

    const bool legacy = isLegacyHash(profile.pinHash);
    const QString hash = co_await onWorker([=] { return (legacy ? legacyHashPin : hashPin)(profile.salt, pin); });
    if (!here || !countAttempt(profile.pinHash, sameHash(hash, profile.pinHash), waitAfterPin)) co_return false;

    if (legacy) {
        const QString newHash = co_await onWorker([=] { return hashPin(profile.salt, pin); });
        if (!here) co_return false;
        if (settings().staff.value(name).pinHash == profile.pinHash)
            saveQuietly([&](AppSettings& s) { s.staff[name].pinHash = newHash; });
    }
    co_return true;
}

DateTime::Duration AppStore::pinWait(const QString& name) const { return waitFor(settings().staff.value(name).pinHash); }
DateTime::Duration AppStore::recoveryWait() const { return waitFor(settings().recoveryHash); }

DateTime::Duration AppStore::waitFor(const QString& hash) const {
    const Attempts attempts = m_attempts.value(hash);
    const auto passed = DateTime::now() - attempts.last;
    // A clock that was put back must not lock anyone out until it has caught up.
    return passed < seconds(0) || passed > attempts.wait ? seconds(0) : attempts.wait - passed;
}

/// Counts an attempt and tells whether it succeeded. Attempts made at the same time
/// are judged one after the other, so that they cannot slip past the wait together.
bool AppStore::countAttempt(const QString& hash, bool right, DateTime::Duration (*waitAfter)(int failures)) {
    if (waitFor(hash) > seconds(0)) return false;
    if (right) {
        m_attempts.remove(hash);
        return true;
    }
    Attempts& attempts = m_attempts[hash];
    attempts.last = DateTime::now();
    attempts.wait = waitAfter(++attempts.failures);
    return false;
}

QCoro::Task<> AppStore::setPin(QString name, QString pin) {
    requireOwner();
    const auto here = alive();
    const QString salt = pin.isEmpty() ? QString() : newSalt();
    const QString hash = pin.isEmpty() ? QString() : co_await onWorker([=] { return hashPin(salt, pin); });
    if (!here) co_return;
    StaffProfile& profile = m_data.settings.staff[name];
    profile.salt = salt;
    profile.pinHash = hash;
    log(tr(pin.isEmpty() ? "PIN removed for {name}" : "PIN set for {name}", {{"name", name}}));
    changed();
}

QCoro::Task<QString> AppStore::createRecoveryCode() {
    requireOwner();
    requireWritable();  // a code that is written down and not stored opens nothing
    const auto here = alive();
    const QString code = randomCode(12), salt = newSalt();
    const QString hash = co_await onWorker([=] { return hashPin(salt, code); });
    if (!here) co_return {};
    m_data.settings.recoverySalt = salt;
    m_data.settings.recoveryHash = hash;
    log(tr("Recovery code created"));
    saveQuietly();
    co_return code.left(4) + "-" + code.mid(4, 4) + "-" + code.mid(8);
}

QCoro::Task<bool> AppStore::checkRecoveryCode(QString code) {
    const auto here = alive();
    const QString stored = settings().recoveryHash;
    if (stored.isEmpty() || recoveryWait() > seconds(0)) co_return false;
    const QString hash =
        co_await onWorker([salt = settings().recoverySalt, plain = plainCode(code)] { return hashPin(salt, plain); });
    co_return (here && countAttempt(stored, sameHash(hash, stored), waitAfterRecovery));
}
