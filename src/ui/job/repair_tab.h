#pragma once
#include "ui/shared/live_text.h"
#include "ui/shared/shop.h"

namespace ui {

/// The plan of the repair: its title and steps. Parts and labour stand beside it.
class RepairTab : public ShopScreen {
public:
    RepairTab(QString jobId, TextValue* newStep);

protected:
    View build() override;

private:
    View tiles(const Job& job);
    View plan(const Job& job);
    View steps(const Job& job);
    View stepRow(const RepairStep& step, int place, int count, const QString& key);

    void applyTemplate();
    void addStep();
    void moveStep(const QString& key, const std::function<qsizetype(const QStringList& keys)>& to);

    const QString m_jobId;
    LiveText m_title;
    TextValue* const m_newStep;
    QString m_template;  ///< the chosen one, by its name
};

}  // namespace ui
