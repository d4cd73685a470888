#pragma once
#include <QStringList>
#include <chrono>
#include <optional>

/// What a PC needs to find and trust the main computer. The main computer shows it as a QR code.
struct JoinInvite {
    static constexpr std::chrono::minutes Life{10};  ///< for which its code is good

    QString shopId;
    QString shopName;
    QStringList addresses;  ///< in the order in which to try them
    int port = 0;
    QString code;
    QString fingerprint;  ///< of the main computer's key; empty: unknown

    /// An invite of which the user typed the code only; the main computer is still to be found by it.
    static JoinInvite typed(const QString& code) { return {.code = code.trimmed()}; }
    bool isTyped() const { return addresses.isEmpty(); }

    QString toQr() const;
    static std::optional<JoinInvite> fromQr(const QString& text);

    bool operator==(const JoinInvite&) const = default;
};
