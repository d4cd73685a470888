#pragma once
#include <QTimer>

#include "ui/shared/camera.h"

namespace ui {

/// The bench's camera, which all that show it share. It looks for as long as somebody shows it, and comes back by itself
/// after it was unplugged or in use elsewhere.
class BenchCamera : public QObject {
    Q_OBJECT
public:
    static BenchCamera& get();

    /// The camera looks while there is one of these.
    class User {
    public:
        User() { get().hold(); }
        ~User() { get().letGo(); }
        Q_DISABLE_COPY_MOVE(User)
    };
    void choose(const QString& name);
    void toggleFreeze();
    /// What was frozen of one board is never kept for another.
    void lookAt(const QString& board);

    const QStringList& names() const { return m_names; }
    const QString& name() const { return m_name; }
    const QImage& picture() const { return m_frozen.isNull() ? m_seen : m_frozen; }  ///< none before the first one came
    bool isFrozen() const { return !m_frozen.isNull(); }
    const QString& problem() const { return m_problem; }  ///< translated; empty while it works or is looked for

signals:
    void seen();     ///< another picture
    void changed();  ///< anything else

private:
    void hold();
    void letGo();
    void stop();
    Flow look();
    void take(const QImage& picture);
    void fail(const QString& problem);

    int m_users = 0, m_looks = 0;
    std::unique_ptr<Camera> m_camera;
    QStringList m_names;
    QString m_name, m_wanted, m_problem, m_board;
    QImage m_seen, m_frozen;
    QTimer m_waiting;  ///< for a picture, or for the next attempt
};

/// What a camera's own words about its trouble mean to the user.
QString cameraProblem(const QString& reason);
QByteArray encoded(const QImage& picture, const char* format);

}  // namespace ui
