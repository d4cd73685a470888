#!/usr/bin/env bash
# The Windows program under Wine, once from its start on a new computer to its end.
set -euo pipefail
cd "$(dirname "$0")/.."
export WINEPREFIX=$PWD/build/windows/wine-new
rm -rf "$WINEPREFIX"

exec 3< <(exec Xvfb -displayfd 1 -screen 0 1280x800x24 2> /dev/null)
screen=$!
trap 'WINEPREFIX=$WINEPREFIX wineserver -k || true; kill $screen' EXIT
read -r -u 3 -t 20 number
export DISPLAY=:$number

timeout 120 tools/wine.sh build/windows/tinkerloft.exe &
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
