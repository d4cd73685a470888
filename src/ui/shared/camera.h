#pragma once
#include <QImage>
#include <QObject>
#include <QStringList>
#include <memory>

#include "ui/kit/action.h"

/// The computer's cameras, behind which tests put pictures of their own.
namespace ui {

/// Looks from when it is opened until it goes.
class Camera : public QObject {
    Q_OBJECT
public:
    virtual bool hasTorch() const { return false; }
    virtual void setTorch(bool) {}

signals:
    void seen(const QImage& picture);
    void failed(const QString& reason);  ///< for the log
};

class Cameras {
public:
    virtual ~Cameras() = default;
    virtual bool any() = 0;  ///< may take a moment: never ask before a screen is shown
    virtual Task<QStringList> names() = 0;
    /// The one of this name; without one that which looks away from the user, if there are several.
    virtual std::unique_ptr<Camera> open(const QString& name = {}) = 0;

    static Cameras& current();
    static void replace(Cameras* cameras);  ///< nullptr brings the system's back
};

}  // namespace ui
