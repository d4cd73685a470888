# Read by ./run, ./test and ./windows: installs what is missing, then builds.
# Both steps take a moment when there is nothing to do.

install_packages() { # further lists...
    local wanted missing
    wanted=$(grep -hv '^#' tools/packages.txt "$@")
    missing=$(comm -23 <(sort <<< "$wanted") <(dpkg-query -W -f '${db:Status-Status} ${Package}\n' 2>/dev/null | sed -n 's/^installed //p' | sort -u))
    [ -z "$missing" ] && return
    echo "Installing:" $missing
    local as_root=()
    if [ "$(id -u)" != 0 ]; then
        as_root=(sudo)
        sudo -v || { echo "Only an administrator can install packages. Ask one to run: apt-get install" $missing >&2; return 1; }
    fi
    # The package lists of a fresh machine may be missing or old.
    "${as_root[@]}" apt-get update -qq || true
    # shellcheck disable=SC2086
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing > /dev/null && return
    echo "Not all packages could be installed. Tinkerloft is built on Debian 12 (bookworm) with an internet connection; this is" \
        "$(. /etc/os-release && echo "$PRETTY_NAME")." >&2
    return 1
}

build() { build_preset release "$@"; }

build_preset() { # preset targets...
    local preset=$1
    shift
    export CCACHE_BASEDIR=$PWD CCACHE_SLOPPINESS=pch_defines,time_macros
    [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset" > build.log 2>&1 || { cat build.log; return 1; }
    rm -f build.log
    cmake --build --preset "$preset" --target "$@" && return
    # The compiler doesn't tell why two files that never meet can't have the same name.
    if cmake --build --preset "$preset" --target "$@" 2>&1 | grep -q "redefinition of"; then
        echo "The files of a folder are compiled a few at once: names in their anonymous namespaces must differ." >&2
    fi
    return 1
}
