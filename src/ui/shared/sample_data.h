#pragma once
#include "ui/kit/kit.h"

/// The made-up records with which somebody looks around.
namespace ui {

void addSamples(QWidget* from);
Task<> removeSamples(Caller from);

}  // namespace ui
