# Read by ./run and ./test: installs what is missing, then builds.
# Both steps take a moment when there is nothing to do.

install_packages() {
    local wanted missing
    wanted=$(grep -v '^#' tools/packages.txt)
    missing=$(comm -23 <(sort <<< "$wanted") <(dpkg-query -W -f '${db:Status-Status} ${Package}\n' 2>/dev/null | sed -n 's/^installed //p' | sort -u))
    [ -z "$missing" ] && return
    echo "Installing:" $missing
    local as_root=""
    [ "$(id -u)" = 0 ] || as_root="sudo"
    # The package lists of a fresh machine may be missing or old.
    $as_root apt-get update -qq
    # shellcheck disable=SC2086
    $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing > /dev/null
}

build() { # targets...
    export CCACHE_BASEDIR=$PWD CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
    [ -f build/release/build.ninja ] || cmake --preset release > build.log 2>&1 || { cat build.log; return 1; }
    rm -f build.log
    cmake --build --preset release --target "$@"
}
