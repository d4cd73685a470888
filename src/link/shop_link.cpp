#include "link/shop_link.h"

#include <QDir>

#include "util/turn.h"

using namespace std::chrono_literals;

ShopLink::ShopLink(AppStore& store, PlatformRuntimeHooks& hooks) : m_store(store), m_runtime(hooks) {
    load();
    store.onChange(this, [this] { refresh(); });
}

ShopLink::~ShopLink() { cancelJoin(); }

std::unique_ptr<ShopLink> ShopLink::start(AppStore& store, PlatformRuntimeHooks& hooks) {
    std::unique_ptr<ShopLink> link(new ShopLink(store, hooks));
    link->follow();
    return link;
}

/// Brings to work, or to rest, what this PC's role asks for. While another run of the program has the data, that one works.
QCoro::Task<> ShopLink::follow() {
    const QPointer<ShopLink> here(this);
    const Turn turn(m_steps);
    co_await turn.before();
    if (!here) co_return;
    try {
        const bool isElsewhere = m_store.readOnly();
        if (!isElsewhere && std::exchange(m_wasElsewhere, false)) load();
        m_wasElsewhere |= isElsewhere;
        if (m_closed || isElsewhere)
            co_await stopAll();
        else if (m_state.role == LinkRole::member)
            m_member->start();
        else if (m_state.role == LinkRole::main || m_inviting)
            co_await startHost();
    } catch (const std::exception& error) {
        qWarning("shop link: could not start: %s", error.what());
        if (here) QTimer::singleShot(60s, this, [this] { follow(); });
    }
    if (here) refresh();
}

/// This PC's place as the run that had the data last left it.
void ShopLink::load() {
    m_member.reset();
    m_state = LinkState::load(m_store.folder());
    if (m_state.role == LinkRole::member) makeMember();
}

QCoro::Task<> ShopLink::startHost() {
    if (m_host) co_return;
    const QPointer<ShopLink> here(this);
    auto host = co_await MainHost::start(m_store, m_state, m_port);
    if (!here) co_return;
    m_host = std::move(host);
    m_port = m_host->port();
    connect(m_host.get(), &ChangeNotifier::changed, this, [this] { refresh(); });
}

QCoro::Task<> ShopLink::stopAll() {
    const QPointer<ShopLink> here(this);
    if (m_host) co_await m_host->stop();
    if (!here) co_return;
    m_host.reset();
    if (m_member) co_await m_member->stop();
}

void ShopLink::makeMember() {
    m_member = std::make_unique<MemberLink>(m_store, m_state);
    connect(m_member.get(), &ChangeNotifier::changed, this, [this] { refresh(); });
}

// ---- joining a shop --------------------------------------------------------------------------

/// Completes an invite of which only the code was typed.
static QCoro::Task<JoinInvite> located(JoinInvite invite, CancelPtr cancel) {
    if (!invite.isTyped()) co_return JoinInvite(invite);
    const auto place = co_await findMainByCode(invite.code, 3s, cancel);
    if (cancel->isCancelled()) throw JoinError(JoinError::cancelled);
    if (!place) throw JoinError(JoinError::unreachable);
    co_return JoinInvite{.shopId = place->shopId, .addresses = {place->address}, .port = place->port, .code = invite.code};
}

QCoro::Task<> ShopLink::join(JoinInvite invite, QString deviceName, std::function<void(const QString&)> showDigits) {
    const QPointer<ShopLink> here(this);
    const auto cancel = std::make_shared<Cancellation>();
    m_joins << cancel;
    const auto over = qScopeGuard([&] {
        if (here) here->m_joins.removeOne(cancel);
    });
    const Turn turn(m_steps);
    co_await turn.before();
    if (cancel->isCancelled()) throw JoinError(JoinError::cancelled);
    if (m_state.role != LinkRole::solo) throw ShopError(::tr("This device is already in a shop."));
    m_store.requireWritable();

    invite = co_await located(std::move(invite), cancel);
    m_inviting = false;
    co_await stopAll();
    if (cancel->isCancelled()) throw JoinError(JoinError::cancelled);
    m_member.reset();  // of a shop that this PC was removed from
    const LinkState joined = co_await joinShop(m_store, m_state, invite, deviceName, std::move(showDigits), cancel);
    joined.save(m_store.folder());
    m_state = joined;
    // The records of which they tell are about to be replaced.
    for (const char* file : {JournalFile::fileName, NumberMap::fileName}) QFile::remove(QDir(m_store.folder()).filePath(file));
    makeMember();
    m_member->start();
    refresh();
}

void ShopLink::cancelJoin() {
    const QList<CancelPtr> joins = m_joins;
    for (const CancelPtr& join : joins) join->cancel();
}

// ---- the main computer -----------------------------------------------------------------------

QCoro::Task<JoinInvite> ShopLink::addDevice() {
    if (m_state.role == LinkRole::member) throw std::invalid_argument("A member device cannot add devices");
    m_store.requireWritable();
    const QPointer<ShopLink> here(this);
    m_inviting = true;
    m_closed = false;
    co_await follow();
    if (!here || !m_host) throw ShopError(::tr("The shop network could not start."));
    co_return m_host->newInvite();
}

void ShopLink::answerJoin(JoinRequestPtr request, bool approve) {
    if (m_host) m_host->answer(std::move(request), approve);
}

void ShopLink::removeDevice(const QString& deviceId) {
    if (!m_host) throw ShopError(::tr("The shop network could not start."));
    m_host->remove(deviceId);
}

QList<DeviceEntry> ShopLink::devices() const {
    QList<DeviceEntry> devices;
    if (m_state.role != LinkRole::member)
        for (const auto& [id, device] : m_state.devices) devices << device;
    return devices;
}

void ShopLink::markSent(const QString& number) {
    if (m_host) m_host->markSent({number});
    if (m_member) m_member->markSent(number);
}

// ---- with the program ------------------------------------------------------------------------

QCoro::Task<> ShopLink::resume() {
    if (std::exchange(m_closed, false)) co_await follow();
}

QCoro::Task<> ShopLink::close() {
    cancelJoin();
    m_closed = true;
    const QPointer<ShopLink> here(this);
    co_await m_store.flush();  // whatever becomes of the others
    if (here) co_await follow();
}

void ShopLink::refresh() {
    const bool rests = m_closed || m_store.readOnly();
    if (std::exchange(m_rests, rests) != rests) follow();
    m_runtime.follow({.isMain = m_state.role == LinkRole::main,
                      .serves = m_state.role == LinkRole::main && m_host && !m_closed,
                      .devices = m_host ? m_host->connected() : 0,
                      .startWithComputer = m_store.settings().startWithComputer});
    if (m_runtime.closeRequested() == CloseAnswer::ask && !std::exchange(m_warned, true))
        QTimer::singleShot(0, this, [this] {  // not amid what the store is telling now
            m_store.log(::tr("The main computer could not stay running in the background."));
            m_store.saveQuietly();
        });
    LinkView view = look();
    if (view == m_view) return;
    m_view = std::move(view);
    emit m_notifier.changed();
}

LinkView ShopLink::look() const {
    const bool isMember = m_state.role == LinkRole::member;
    LinkView view{.role = m_state.role, .mainName = m_state.mainName, .removalBackup = m_state.removalBackup};
    if (m_member) {
        view.connection = m_member->connection();
        view.otherMain = view.connection == MemberConnection::otherMain;
        if (isMember) view.waiting = m_member->waiting();
    }
    if (m_host) {
        view.devices = m_host->connected();
        view.pending = m_host->pending();
        view.otherMain = m_host->otherMain();
        view.inviteSpent = m_host->inviteSpent();
        view.inviteUsed = m_host->inviteUsed();
    }
    view.toSend = isMember ? m_member->toSend() : m_state.toSend;
    view.mainBlocked = m_state.role == LinkRole::main && m_store.savingStopped();
    return view;
}
