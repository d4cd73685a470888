#pragma once
#include "ui/shared/shop.h"

namespace ui {

/// The job's notes, newest first, and the next one, whose text is kept by the page.
class NotesPanel : public ShopScreen {
public:
    NotesPanel(QString jobId, TextValue* draft) : m_jobId(std::move(jobId)), m_draft(draft) {}

protected:
    View build() override;

private:
    void add();

    const QString m_jobId;
    TextValue* const m_draft;
    bool m_internal = true;  ///< the next note is not for the customer
    bool m_showsAll = false;
};

}  // namespace ui
