#pragma once
#include <stdexcept>

#include "l10n/l10n.h"
#include "models/enums.h"
#include "util/told_error.h"

// What a store operation may throw. A call that the screens should have prevented
// throws std::invalid_argument instead; its text is not meant for people.

/// What the user asked for cannot be done now.
class ShopError : public ToldError {
    using ToldError::ToldError;
};

/// The record is no longer what the user saw when deciding. Nothing was changed.
class ChangedMeanwhile : public ShopError {
public:
    ChangedMeanwhile() : ShopError(tr("Someone changed this meanwhile. Check it and try again.")) {}
};

/// The person who works here lacks the right to do this. Nothing was changed.
class NotAllowed : public ShopError {
public:
    explicit NotAllowed(Permission missing)
        : ShopError(tr("This needs the permission \"{permission}\". Ask the owner.", {{"permission", label(missing)}})) {}
    NotAllowed() : ShopError(tr("Only an owner can do this.")) {}
};

/// A chosen file cannot be used.
class ShopFormatError : public ToldError {
    using ToldError::ToldError;
};

/// This needs the shop's main computer, which cannot be reached. Nothing was changed.
class MainUnavailable : public std::runtime_error {
public:
    MainUnavailable() : std::runtime_error("MainUnavailable") {}
};
