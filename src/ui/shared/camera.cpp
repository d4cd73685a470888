#include "ui/shared/camera.h"

#include <QCamera>
#include <QDir>
#include <QLibrary>
#include <QMediaCaptureSession>
#include <QMediaDevices>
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

QCameraDevice cameraCalled(const QString& name) {
    for (const QCameraDevice& device : QMediaDevices::videoInputs())
        if (name.isEmpty() ? device.position() == QCameraDevice::BackFace : device.description() == name) return device;
    return QMediaDevices::defaultVideoInput();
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
    explicit SystemCamera(const QString& name) : m_camera(cameraCalled(name)) {
        connect(&m_camera, &QCamera::errorOccurred, this, [this](QCamera::Error, const QString& reason) { emit failed(reason); });
        connect(&m_sink, &QVideoSink::videoFrameChanged, this, [this](const QVideoFrame& frame) {
            if (const QImage picture = frame.toImage(); !picture.isNull()) emit seen(picture);
        });
        m_session.setCamera(&m_camera);
        m_session.setVideoSink(&m_sink);
        if (const QCameraFormat format = sharpestFormat(m_camera.cameraDevice()); !format.isNull())
            m_camera.setCameraFormat(format);
        if (m_camera.isFocusModeSupported(QCamera::FocusModeAutoNear)) m_camera.setFocusMode(QCamera::FocusModeAutoNear);
        m_camera.start();
    }
    bool hasTorch() const override { return m_camera.isTorchModeSupported(QCamera::TorchOn); }
    void setTorch(bool on) override { m_camera.setTorchMode(on ? QCamera::TorchOn : QCamera::TorchOff); }

private:
    QCamera m_camera;
    QVideoSink m_sink;
    QMediaCaptureSession m_session;  // goes first, while what it connects is there
};

class SystemCameras : public Cameras {
public:
    bool any() override {
#ifdef Q_OS_LINUX
        // The first look through the multimedia library takes more than a second.
        return !QDir("/dev").entryList({"video*"}, QDir::System).isEmpty();
#else
        return systemCanFilm() && !QMediaDevices::videoInputs().isEmpty();
#endif
    }
    QStringList names() override {
        QStringList names;
        if (!systemCanFilm()) return names;
        for (const QCameraDevice& device : QMediaDevices::videoInputs()) names << device.description();
        return names;
    }
    std::unique_ptr<Camera> open(const QString& name) override {
        if (systemCanFilm()) return std::make_unique<SystemCamera>(name);
        auto none = std::make_unique<Camera>();
        QMetaObject::invokeMethod(
            none.get(), [camera = none.get()] { emit camera->failed("Windows' media features are missing"); },
            Qt::QueuedConnection);
        return none;
    }
};

Cameras* replacement = nullptr;

}  // namespace

Cameras& Cameras::current() {
    static SystemCameras system;
    return replacement ? *replacement : system;
}
void Cameras::replace(Cameras* cameras) { replacement = cameras; }

}  // namespace ui
