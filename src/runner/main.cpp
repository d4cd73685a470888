#include "app/app.h"

#ifdef _WIN32
#include <windows.h>

#include <cstdio>
#include <initializer_list>

namespace {

/// A program with windows has no console here: it writes to the one that it was started from, or gets one in a debugger.
void openConsole() {
    if (!AttachConsole(ATTACH_PARENT_PROCESS) && !(IsDebuggerPresent() && AllocConsole())) return;
    for (std::FILE* stream : {stdout, stderr})
        if (_fileno(stream) < 0) std::freopen("CONOUT$", "w", stream);  // else it goes to a file or another program
}

}  // namespace

int main(int argc, char** argv) {
    openConsole();
    const int code = runTinkerloft(argc, argv);
    // All is saved. An ordinary exit may wait forever for threads that the system has ended already.
    std::fflush(nullptr);
    TerminateProcess(GetCurrentProcess(), UINT(code));
    return code;
}
#else
int main(int argc, char** argv) { return runTinkerloft(argc, argv); }
#endif
