#pragma once
#include <map>
#include <random>

#include "support/kit_driver.h"

namespace drive {

/// How a hand or a scanner types, in ms: from key to key, and how long each stays down. Both differ by up to a third, as hands
/// do, unless it is a machine.
struct Typing {
    const char* name;
    int pace, held;
    bool isHand = true;
    int halt = 0, haltBefore = 0, haltAgain = 0;  // of a radio, or a busy PC, before these signs
};

constexpr Typing slowHand{"a slow hand", 350, 120}, usualHand{"a usual hand", 170, 90}, quickHand{"a quick hand", 85, 80};

/// What the places of the keys write, counted from that of the 1.
struct Keyboard {
    const char* name;
    QString plain, shifted;
};
inline const Keyboard usKeyboard{"US", "1234567890-=  qwertyuiop[]  asdfghjkl;'` \\zxcvbnm,./",
                                 "!@#$%^&*()_+  QWERTYUIOP{}  ASDFGHJKL:\"~ |ZXCVBNM<>?"};
inline const Keyboard keyboards[]{
    {"German", "1234567890ß´  qwertzuiopü+  asdfghjklöä^ #yxcvbnm,.-", "!\"§$%&/()=?`  QWERTZUIOPÜ*  ASDFGHJKLÖÄ° 'YXCVBNM;:_"},
    {"Danish", "1234567890+´  qwertyuiopå¨  asdfghjklæø½ 'zxcvbnm,.-", "!\"#¤%&/()=?`  QWERTYUIOPÅ^  ASDFGHJKLÆØ§ *ZXCVBNM;:_"},
    {"French", "&é\"'(-è_çà)=  azertyuiop^$  qsdfghjklmù² *wxcvbn,;:!", "1234567890°+  AZERTYUIOP¨£  QSDFGHJKLM%  µWXCVBN?./§"}};

/// Types into the window, wherever its focus is, by the system's clock. '\b' takes back, '\t' goes on, '\r' is Enter. A scanner
/// that believes in a US keyboard is told what a PC has instead.
inline void typeAs(const Typing& typing, QWidget& in, const QString& text, const Keyboard* instead = nullptr) {
    static quint64 time = 2'000'000'000'000;
    static std::mt19937 chance(7);
    const auto about = [&](int ms) {
        return typing.isHand ? quint64(std::uniform_int_distribution(ms * 2 / 3, ms * 4 / 3)(chance)) : quint64(ms);
    };
    struct Told {
        QEvent::Type type;
        int key;
        QString text;
        Qt::KeyboardModifiers modifiers;
        quint32 place;
    };
    std::multimap<quint64, Told> events;  // a finger may come down before the last one has left
    time = later(time);
    for (qsizetype i = 0; i < text.size(); ++i) {
        const qsizetype plain = usKeyboard.plain.indexOf(text[i]), shifted = usKeyboard.shifted.indexOf(text[i]);
        const bool isShifted = plain < 0 && shifted >= 0;
        const qsizetype place = isShifted ? shifted : plain;
        const QChar sign = instead && place >= 0 ? (isShifted ? instead->shifted : instead->plain)[place] : text[i];
        const int key = sign == '\r'   ? int(Qt::Key_Return)
                        : sign == '\t' ? int(Qt::Key_Tab)
                        : sign == '\b' ? int(Qt::Key_Backspace)
                                       : int(sign.toUpper().unicode());
        const auto modifiers = isShifted || sign.isUpper() ? Qt::ShiftModifier : Qt::NoModifier;
        time += i && (i == typing.haltBefore || i == typing.haltAgain) ? quint64(typing.halt) : about(typing.pace);
        const Told press{QEvent::KeyPress, key, sign, modifiers, place < 0 || !instead ? 0 : quint32(place) + 10};
        Told release = press;
        release.type = QEvent::KeyRelease;
        if (modifiers) events.insert({time - std::min(20, typing.pace / 2), {QEvent::KeyPress, Qt::Key_Shift, {}, {}, 0}});
        events.insert({time, press});
        events.insert({time + about(typing.held), release});
    }
    const QPointer<QWidget> window = in.window();
    for (const auto& [at, told] : events) {
        if (!window) return;
        QKeyEvent event(told.type, told.key, told.modifiers, told.place, 0, 0, told.text);
        event.setTimestamp(at);
        QCoreApplication::sendEvent(window->windowHandle(), &event);
        if (told.text == "\t" || told.text == "\r") settle();
    }
    settle();
}

}  // namespace drive
