#include "ui/shared/camera.h"

#include <QCamera>
#include <QCoreApplication>
#include <QDir>
#include <QLibrary>
#include <QMediaCaptureSession>
#include <QMediaDevices>
#include <QPromise>
#include <QThread>
#include <QVideoFrame>
#include <QVideoSink>

namespace ui {
namespace {

/// Windows' "N" editions come without what cameras need, and end a program that calls it all the same.
bool systemCanFilm() {
#ifdef Q_OS_WIN
    static const bool can =
        QLibrary("mf").load() && QLibrary("mfplat").load() && QLibrary("mfreadwrite").load() && QLibrary("evr").load();
    return can;
#else
    return true;
#endif
}

/// The first look takes half a second. The library then tells the thread that looked what is plugged in or out, so that
/// one lives on, and only it may ask.
QFuture<QList<QCameraDevice>> findCameras() {
    static QObject* const finder = [] {
        auto* thread = new QThread;
        auto* made = new QObject;
        made->moveToThread(thread);
        QObject::connect(qApp, &QCoreApplication::aboutToQuit, thread, [thread] {
            thread->quit();
            thread->wait(QDeadlineTimer(2000));
        });
        thread->start();
        return made;
    }();
    const auto promise = std::make_shared<QPromise<QList<QCameraDevice>>>();
    promise->start();
    QMetaObject::invokeMethod(finder, [promise] {
        promise->addResult(systemCanFilm() ? QMediaDevices::videoInputs() : QList<QCameraDevice>());
        promise->finish();
    });
    return promise->future();
}

/// Of two that are called the same the second is "USB Camera (2)".
QStringList namesOf(const QList<QCameraDevice>& cameras) {
    QStringList names;
    for (const QCameraDevice& device : cameras) {
        QString name = device.description();
        for (int place = 2; names.contains(name); ++place) name = QStringLiteral("%1 (%2)").arg(device.description()).arg(place);
        names << name;
    }
    return names;
}

QCameraDevice cameraCalled(const QString& name, const QList<QCameraDevice>& cameras) {
    if (const auto place = namesOf(cameras).indexOf(name); place >= 0) return cameras[place];
    for (const QCameraDevice& device : cameras)
        if (name.isEmpty() && device.position() == QCameraDevice::BackFace) return device;
    const auto usual = std::ranges::find_if(cameras, &QCameraDevice::isDefault);
    return usual == cameras.end() ? cameras.value(0) : *usual;
}

/// Small print needs many pixels, but more than these only cost time.
QCameraFormat sharpestFormat(const QCameraDevice& device) {
    constexpr int widest = 1920, slowest = 10;
    QCameraFormat best;
    for (const QCameraFormat& format : device.videoFormats())
        if (format.resolution().width() <= widest && format.maxFrameRate() >= slowest &&
            format.resolution().width() > best.resolution().width())
            best = format;
    return best;
}

class SystemCamera : public Camera {
public:
    explicit SystemCamera(const QString& name) {
        // Whoever opens it listens from now on.
        QMetaObject::invokeMethod(
            this, [this, name] { start(name); }, Qt::QueuedConnection);
    }
    bool hasTorch() const override { return m_film && m_film->camera.isTorchModeSupported(QCamera::TorchOn); }
    void setTorch(bool on) override {
        if (m_film) m_film->camera.setTorchMode(on ? QCamera::TorchOn : QCamera::TorchOff);
    }

private:
    struct Film {
        explicit Film(const QCameraDevice& device) : camera(device) {}
        QCamera camera;
        QVideoSink sink;
        QMediaCaptureSession session;  // goes first, while what it connects is there
    };

    Flow start(QString name) {
        const QList<QCameraDevice> cameras = co_await findCameras();
        if (cameras.isEmpty()) co_return emit failed(systemCanFilm() ? "no camera" : "Windows' media features are missing");
        m_film = std::make_unique<Film>(cameraCalled(name, cameras));
        QCamera& camera = m_film->camera;
        connect(&camera, &QCamera::errorOccurred, this, [this](QCamera::Error, const QString& reason) { emit failed(reason); });
        connect(&m_film->sink, &QVideoSink::videoFrameChanged, this, [this](const QVideoFrame& frame) {
            if (const QImage picture = frame.toImage(); !picture.isNull()) emit seen(picture);
        });
        m_film->session.setCamera(&camera);
        m_film->session.setVideoSink(&m_film->sink);
        if (const QCameraFormat format = sharpestFormat(camera.cameraDevice()); !format.isNull()) camera.setCameraFormat(format);
        if (camera.isFocusModeSupported(QCamera::FocusModeAutoNear)) camera.setFocusMode(QCamera::FocusModeAutoNear);
        camera.start();
    }

    std::unique_ptr<Film> m_film;  // none while the camera is looked for
};

class SystemCameras : public Cameras {
public:
    bool any() override {
#ifdef Q_OS_LINUX
        return !QDir("/dev").entryList({"video*"}, QDir::System).isEmpty();  // without waking the multimedia library
#else
        return !findCameras().result().isEmpty();
#endif
    }
    Task<QStringList> names() override {
        const QList<QCameraDevice> cameras = co_await findCameras();
        co_return namesOf(cameras);
    }
    std::unique_ptr<Camera> open(const QString& name) override { return std::make_unique<SystemCamera>(name); }
};

Cameras* replacement = nullptr;

}  // namespace

Cameras& Cameras::current() {
    static SystemCameras system;
    return replacement ? *replacement : system;
}
void Cameras::replace(Cameras* cameras) { replacement = cameras; }

}  // namespace ui
