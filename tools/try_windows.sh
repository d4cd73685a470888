#!/usr/bin/env bash
# Whether the Windows program starts on a plain Windows 10: what it loads, and once from its start on a new computer
# to its end under Wine. Wine brings along more than Windows, so that is taken away.
set -euo pipefail
cd "$(dirname "$0")/.."
program_file=build/windows/tinkerloft.exe

# Every edition of Windows 10 has these. The "N" editions lack MF, MFPlat, MFReadWrite and EVR.
windows_has="advapi32 authz bcrypt comdlg32 crypt32 d3d11 d3d9 dwmapi dwrite dxgi dxva2 gdi32 hid imm32 iphlpapi kernel32
    mpr msvcrt netapi32 ole32 oleaut32 propsys secur32 setupapi shcore shell32 shlwapi user32 userenv uxtheme version winhttp
    winmm winspool.drv ws2_32 wtsapi32 api-ms-win-core-synch-l1-2-0 api-ms-win-core-winrt-l1-1-0
    api-ms-win-core-winrt-string-l1-1-0"
needs=$(x86_64-w64-mingw32-objdump -p $program_file | sed -n 's/^\tDLL Name: //p' | tr A-Z a-z | sed 's/\.dll$//' | sort -u)
missing=$(comm -13 <(printf '%s\n' $windows_has | sort) <(echo "$needs"))
if [ -z "$needs" ] || [ -n "$missing" ]; then
    echo "A plain Windows 10 lacks what the program needs:" $missing
    exit 1
fi

export WINEPREFIX=$PWD/build/windows/wine-new
rm -rf "$WINEPREFIX"

exec 3< <(exec Xvfb -displayfd 1 -screen 0 1280x800x24 2> /dev/null)
screen=$!
trap 'WINEPREFIX=$WINEPREFIX wineserver -k || true; kill $screen' EXIT
read -r -u 3 -t 20 number
export DISPLAY=:$number

tools/wine.sh wineboot  # needs what is then taken away
WINEDLLOVERRIDES="mf,mfplat,mfreadwrite,evr=" timeout 120 tools/wine.sh $program_file &
program=$!
lock=$WINEPREFIX/drive_c/users/*/AppData/Roaming/Tinkerloft/tinkerloft.lock
until compgen -G "$lock" > /dev/null; do
    kill -0 $program || exit 1
    sleep 0.2
done
# Asks it to close, as a click on the window's cross does. Until the window is there, nobody hears it.
while kill -0 $program 2> /dev/null; do
    tools/wine.sh taskkill /im tinkerloft.exe > /dev/null 2>&1 || true
    sleep 1
done
wait $program
if compgen -G "$lock"; then
    echo "The program did not let go of its data."
    exit 1
fi
echo "The Windows program starts and ends."
