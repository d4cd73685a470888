#pragma once

/// What people set in their system for all programs: larger text, less motion, more contrast.
namespace ui {

/// Reads it anew, and shows it as soon as the system has answered.
void followAccessibility();

/// The shop's own wish for larger text, on top of the system's.
void setLargeText(bool on);

}  // namespace ui
