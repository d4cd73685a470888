#include "ui/frame/toolkit_texts.h"

#include <QCoreApplication>
#include <QTranslator>

#include "l10n/l10n.h"

namespace ui {
namespace {

/// Qt has no table for some of our languages: for these, what is seen most comes from ours.
constexpr const char* frequentTexts[] = {
    // In a text field
    TL_TEXT("Undo"), TL_TEXT("Redo"), TL_TEXT("Cut"), TL_TEXT("Copy"), TL_TEXT("Paste"), TL_TEXT("Delete"), TL_TEXT("Select All"),
    // Choosing a file
    TL_TEXT("Open"), TL_TEXT("Cancel"), TL_TEXT("Look in:"), TL_TEXT("File name:"), TL_TEXT("Files of type:"), TL_TEXT("Name"),
    TL_TEXT("Size"), TL_TEXT("Type"), TL_TEXT("Date Modified"), TL_TEXT("Computer"),
    // Printing
    TL_TEXT("Print"), TL_TEXT("Printer"), TL_TEXT("Name:"), TL_TEXT("Location:"), TL_TEXT("Copies:"), TL_TEXT("Copies"),
    TL_TEXT("Print range"), TL_TEXT("Print all"), TL_TEXT("Pages from"), TL_TEXT("to"), TL_TEXT("Options")};

/// Asked from any thread, so it keeps what it needs of the tables.
class ToolkitTexts : public QTranslator {
public:
    explicit ToolkitTexts(const QString& language) {
        if (load(QStringLiteral(":/qt/qtbase_%1.qm").arg(language))) return;
        for (const char* text : frequentTexts)
            if (const auto translated = L10n::lookup(language, text)) m_texts[text] = *translated;
    }
    bool isEmpty() const override { return m_texts.isEmpty() && QTranslator::isEmpty(); }
    QString translate(const char* context, const char* source, const char* detail, int n) const override {
        if (m_texts.isEmpty()) return QTranslator::translate(context, source, detail, n);
        return m_texts.value(QString::fromUtf8(source).remove('&'));
    }

private:
    QHash<QString, QString> m_texts;
};

class Toolkit {
public:
    Toolkit() { follow(); }
    ~Toolkit() { QCoreApplication::removeTranslator(m_texts.get()); }

private:
    void follow() {
        auto texts = std::make_unique<ToolkitTexts>(L10n::language());
        QCoreApplication::removeTranslator(m_texts.get());
        QCoreApplication::installTranslator(texts.get());
        m_texts = std::move(texts);
    }
    std::unique_ptr<ToolkitTexts> m_texts;
    std::shared_ptr<void> m_listener = L10n::onChange([this] { follow(); });
};

}  // namespace

std::shared_ptr<void> translateToolkit() { return std::make_shared<Toolkit>(); }

}  // namespace ui
