#pragma once
#include <QString>

namespace ui {

/// "E-Mail" and "Hi-Fi" are read as one word: no line ends at a hyphen beside one or two letters. Nor does one end in "149 €".
QString withFirmJoints(QString text);

}  // namespace ui
