#!/usr/bin/env bash
# Runs a Windows program of the build, with a Wine and a home folder of its own.
set -euo pipefail
here=$(dirname "$(dirname "$(realpath "$0")")")/build/windows
export WINEPREFIX=${WINEPREFIX:-$here/wine} HOME=$here/home
export WINEDEBUG=${WINEDEBUG:--all} WINEDLLOVERRIDES="${WINEDLLOVERRIDES:+$WINEDLLOVERRIDES;}mscoree,mshtml,winedbg.exe="
mkdir -p "$HOME"
exec wine "$@"
