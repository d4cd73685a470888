#pragma once

/// How far this run's local times are from the world's, in minutes: its records are dated by it.
int zoneOffset();

/// Whether somebody has set another time zone since the program was started, which goes on with the one before.
/// The first call, at the start, remembers that one.
bool zoneChanged();
