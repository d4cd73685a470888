#pragma once
#include <QString>

/// What the store needs of the shop network while this PC is a member of a shop.
class MemberClient {
public:
    virtual ~MemberClient() = default;
    /// A number beginning "T-", for any kind of document; the main computer gives the real one later. Throws FileError
    /// when it cannot be noted as given out.
    virtual QString nextTempNumber() = 0;
    virtual bool mainReachable() const = 0;
};
