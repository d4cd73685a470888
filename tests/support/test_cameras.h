#pragma once
#include <QPointer>

#include "support/kit_driver.h"
#include "ui/shared/camera.h"

/// Shows what a test holds in front of it.
class TestCameras : public ui::Cameras {
public:
    TestCameras() { replace(this); }
    ~TestCameras() override { replace(nullptr); }
    bool any() override { return !known.isEmpty(); }
    ui::Task<QStringList> names() override { co_return QStringList(known); }
    std::unique_ptr<ui::Camera> open(const QString& name) override {
        auto camera = std::make_unique<ui::Camera>();
        last = camera.get();
        opened << name;
        return camera;
    }
    void show(const QImage& picture) {
        emit last->seen(picture);
        drive::settle();
    }
    QStringList known{"Microscope"}, opened;
    QPointer<ui::Camera> last;
};
