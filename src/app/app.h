#pragma once

/// Runs the program until it is quit; returns its exit code.
__attribute__((visibility("default"))) int runTinkerloft(int argc, char** argv);
