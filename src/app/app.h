#pragma once

/// Runs the program until it is quit; returns its exit code.
int runTinkerloft(int argc, char** argv);
