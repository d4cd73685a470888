#include "util/plain_letters.h"

#include <QHash>

QString plainLetters(const QString& text) {
    // These have no accent that could be taken off.
    static const QHash<QChar, QString> others{{u'ø', "o"}, {u'æ', "ae"}, {u'œ', "oe"}, {u'ß', "ss"},
                                              {u'ł', "l"}, {u'đ', "d"},  {u'ı', "i"}};
    if (std::ranges::all_of(text, [](QChar c) { return c.unicode() < 0x80; })) return text.toLower();
    QString plain;
    plain.reserve(text.size());
    for (const QChar c : text.toLower().normalized(QString::NormalizationForm_D)) {
        if (c.unicode() < 0x80)
            plain += c;
        else if (!c.isMark())
            plain += others.value(c, c);
    }
    return plain;
}

QStringList searchWords(const QString& typed) { return plainLetters(typed).simplified().split(u' ', Qt::SkipEmptyParts); }
