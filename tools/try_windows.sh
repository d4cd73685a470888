#!/usr/bin/env bash
# Whether the Windows program works on a plain Windows 10: what it loads, and its use under Wine. Wine brings along more
# than Windows, so that is taken away.
set -euo pipefail
cd "$(dirname "$0")/.."
wine=$PWD/tools/wine.sh programs=$PWD/build/windows

# Every edition of Windows 10 has these. The "N" editions lack MF, MFPlat, MFReadWrite and EVR.
windows_has="advapi32 authz bcrypt comdlg32 crypt32 d3d11 d3d9 dwmapi dwrite dxgi dxva2 gdi32 hid imm32 iphlpapi kernel32
    mpr msvcrt netapi32 ole32 oleaut32 propsys secur32 setupapi shcore shell32 shlwapi user32 userenv uxtheme version winhttp
    winmm winspool.drv ws2_32 wtsapi32 api-ms-win-core-synch-l1-2-0 api-ms-win-core-winrt-l1-1-0
    api-ms-win-core-winrt-string-l1-1-0"
needs=$(x86_64-w64-mingw32-objdump -p $programs/tinkerloft.exe | sed -n 's/^\tDLL Name: //p' | tr A-Z a-z | sed 's/\.dll$//' | sort -u)
missing=$(comm -13 <(printf '%s\n' $windows_has | sort) <(echo "$needs"))
if [ -z "$needs" ] || [ -n "$missing" ]; then
    echo "A plain Windows 10 lacks what the program needs:" $missing
    exit 1
fi

# On a new computer with a screen of its own, without these libraries.
try() { # name libraries test options...
    export WINEPREFIX=$programs/wine-$1
    rm -rf "$WINEPREFIX"
    mkdir "$WINEPREFIX"
    cd "$WINEPREFIX"  # Wine's printers write a file "FILE:" where it was started
    exec 3< <(exec Xvfb -displayfd 1 -screen 0 1280x800x24 2> /dev/null)
    screen=$!
    trap 'wineserver -k || true; kill $screen' EXIT
    read -r -u 3 -t 20 number
    export DISPLAY=:$number
    "$wine" wineboot  # needs what is then taken away
    # No window manager is there, for which each window would wait two seconds when it closes.
    "$wine" reg add 'HKCU\Software\Wine\X11 Driver' /v Managed /d N /f > /dev/null
    WINEDLLOVERRIDES=$2 timeout 400 "$wine" "$programs/tests/$3" --gtest_brief=1 "${@:4}"
}
(try new "mf,mfplat,mfreadwrite,evr=" test_windows.exe) & tries=$!
(try cameras "" test_windows.exe --gtest_filter=-Printing.*) & tries+=" $!"
# What is typed on every page, and what fails there, in a program that is linked like the shops' own.
(try pages "" test_ui_hand.exe --gtest_filter='EveryPage.keeps*:EveryFailure.*') & tries+=" $!"
failed=0
for one in $tries; do wait "$one" || failed=1; done
exit $failed
