#pragma once
#include <QKeyEvent>

#ifdef Q_OS_WIN
#include <QAbstractNativeEventFilter>
#include <vector>
#endif

namespace ui {

#ifdef Q_OS_WIN
/// When keys were pressed and let go, in ms. Qt for Windows dates a key when the program gets to it: what a finger typed while
/// the PC was busy would come as fast as a scanner's. The system's message tells when it was pressed.
class KeyTimes : public QAbstractNativeEventFilter {
public:
    KeyTimes();
    quint64 of(const QKeyEvent& key);  ///< asked once for each event, and in their order

private:
    struct Told {
        quint32 key;
        bool isDown;
        quint32 at;
    };
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;

    std::vector<Told> m_told;  // and not asked for yet
    quint64 m_offset = 0;      // from Qt's clock to the system's
};
#else
struct KeyTimes {
    quint64 of(const QKeyEvent& key) { return key.timestamp(); }
};
#endif

}  // namespace ui
