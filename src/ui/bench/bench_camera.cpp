#include "ui/bench/bench_camera.h"

#include <QBuffer>

#include "bench/bench_prefs.h"
#include "l10n/l10n.h"
#include "ui/shared/shop.h"

namespace ui {

namespace {
constexpr std::chrono::seconds patience(6), tryEvery(3);
}

BenchCamera& BenchCamera::get() {
    static auto* camera = [] {
        auto* made = new BenchCamera;  // outlives every screen that listens
        made->m_waiting.setSingleShot(true);
        made->m_waiting.callOnTimeout(made, [made] {
            if (made->m_problem.isEmpty()) made->fail(cameraProblem({}));
            made->look();
        });
        return made;
    }();
    return *camera;
}

void BenchCamera::hold() {
    if (m_users++) return;
    m_wanted = BenchPrefs::of(store()).camera;
    // The screen is shown before.
    QTimer::singleShot(0, this, [this] {
        if (m_users && !m_camera) look();
    });
}

/// Not at once: a card may only move between the bench and a window of its own.
void BenchCamera::letGo() {
    if (--m_users) return;
    QTimer::singleShot(0, this, [this] {
        if (!m_users) stop();
    });
}

void BenchCamera::stop() {
    ++m_looks;
    m_waiting.stop();
    m_camera.reset();
    m_seen = m_frozen = {};
    m_problem.clear();
}

void BenchCamera::choose(const QString& name) {
    m_wanted = name;
    m_seen = m_frozen = {};
    m_problem.clear();
    look();
}

/// What an earlier camera still has to say is heard no more.
Flow BenchCamera::look() {
    m_camera.reset();
    const int look = ++m_looks;
    const QStringList names = co_await Cameras::current().names();
    if (look != m_looks) co_return;  // somebody chose another one meanwhile, or nobody wants it any more
    m_names = names;
    if (m_names.isEmpty()) co_return fail(::tr("No camera found"));
    m_name = m_names.contains(m_wanted) ? m_wanted : m_names.first();
    m_camera = Cameras::current().open(m_name);
    connect(m_camera.get(), &Camera::seen, this, &BenchCamera::take);
    connect(m_camera.get(), &Camera::failed, this, [this](const QString& reason) {
        qWarning("bench camera: %s", qPrintable(reason));
        fail(cameraProblem(reason));
    });
    m_waiting.start(patience);
    emit changed();
}

void BenchCamera::take(const QImage& picture) {
    const bool isFirst = m_seen.isNull();
    m_seen = picture;
    m_waiting.start(patience);
    if (isFirst) {
        m_problem.clear();
        // Only a camera that works is remembered.
        BenchPrefs& prefs = BenchPrefs::of(store());
        if (m_name == m_wanted && std::exchange(prefs.camera, m_name) != m_name) prefs.save();
        emit changed();
    }
    if (m_frozen.isNull()) emit seen();
}

void BenchCamera::fail(const QString& problem) {
    m_problem = problem;
    m_seen = m_frozen = {};
    m_waiting.start(tryEvery);
    emit changed();
}

void BenchCamera::toggleFreeze() {
    m_frozen = isFrozen() ? QImage() : m_seen;
    emit changed();
    emit seen();
}

void BenchCamera::lookAt(const QString& board) {
    if (std::exchange(m_board, board) != board && isFrozen()) toggleFreeze();
}

QString cameraProblem(const QString& reason) {
    const auto says = [&](std::initializer_list<const char*> words) {
        return std::ranges::any_of(words,
                                   [&](const char* word) { return reason.contains(QLatin1String(word), Qt::CaseInsensitive); });
    };
    if (says({"denied", "restricted", "permission"}))
        return ::tr("The camera is not available. Allow camera access for Tinkerloft in system settings.");
    if (says({"in use", "busy", "being used"})) return ::tr("The camera is in use by another app");
    if (says({"notfound", "not_found", "no camera"})) return ::tr("No camera found");
    return ::tr("The camera could not be opened");
}

QByteArray encoded(const QImage& picture, const char* format) {
    QByteArray bytes;
    QBuffer target(&bytes);
    const int quality = qstrcmp(format, "PNG") == 0 ? -1 : 92;  // for a PNG it would mean: hardly compressed
    if (!picture.save(&target, format, quality)) throw std::runtime_error("a picture could not be encoded");
    return bytes;
}

}  // namespace ui
