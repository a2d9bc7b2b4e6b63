# Shared by ./run and ./check: installs missing packages, then configures and builds one preset.
# Sourced from the project's root.

# install_missing_packages [LIST]
install_missing_packages() {
    local wanted missing as_root=()
    wanted=$(grep -v '^#' "${1:-packages.txt}")
    # A package counts as there only when it is fully installed.
    missing=$(comm -23 <(sort <<<"$wanted") \
        <(dpkg-query -W -f '${db:Status-Abbrev}${Package}\n' $wanted 2>/dev/null | sed -n 's/^ii //p' | sort -u))
    [ -z "$missing" ] && return
    [ "$(id -u)" = 0 ] || as_root=(sudo)
    echo "Installing:" $missing
    "${as_root[@]}" apt-get update -qq
    DEBIAN_FRONTEND=noninteractive "${as_root[@]}" apt-get install -y -qq --no-install-recommends $missing >/dev/null
}

# build PRESET [TARGET...]
build() {
    local preset=$1
    shift
    local log="build/$preset.log"
    mkdir -p build
    if ! cmake --preset "$preset" >"$log" 2>&1; then
        cat "$log" >&2
        return 1
    fi
    cmake --build "build/$preset" ${1:+--target "$@"}
}

check_formatting() {
    find Source tests benchmarks tools \( -name '*.cpp' -o -name '*.h' \) -print0 |
        xargs -0 -P "$(nproc)" -n 64 clang-format --dry-run --Werror && return
    echo "These files are not formatted; \"tools/format all\" mends them." >&2
    return 1
}
