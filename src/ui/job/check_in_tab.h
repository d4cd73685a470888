#pragma once
#include "ui/shared/live_text.h"
#include "ui/shared/shop.h"

namespace ui {

/// What was handed in, in which state, how it is unlocked and what the customer signed.
class CheckInTab : public ShopScreen {
public:
    explicit CheckInTab(QString jobId);

protected:
    View build() override;

private:
    View parcel(const Job& job);
    View handedIn(const Job& job);
    View photos(const Job& job);
    View signature(const Job& job);
    View unlocking(const Job& job);
    View unlockSecret(const Job& job);
    View terms(const Job& job);

    Task<> addPhotos();
    Task<> sign();
    Flow changeUnlockKind(UnlockKind kind);
    Flow drawPattern();
    void acceptTerms(const QStringList& terms, bool accepted);
    UnlockKind shownKind(const Job& job) const;

    const QString m_jobId;
    LiveText m_accessories, m_condition, m_cameWith, m_sentWith, m_code;
    std::optional<QStringList> m_newTerms;  ///< ticked since the customer signed
    std::optional<UnlockKind> m_wanted;     ///< a way to unlock the device for which nothing was given yet
};

}  // namespace ui
