# Shared by ./run and ./check: installs missing packages, then configures and builds one preset.
# Sourced from the project's root.

# Reads the lines of ninja ("[ 12%] ...") or of apt-get ("dlstatus:1:12.5:...") and shows how much is done: on a terminal
# in one line that is renewed, otherwise in a line for each fifth. Without such lines it is silent.
show_progress() {
    local line what shown="" step=20 format='%s\n'
    [ -t 1 ] && step=1 format='\r\033[K%s'
    while IFS= read -r line; do
        [[ $line =~ ^(\[|dlstatus|pmstatus)(\ *|:[^:]*:)([1-9][0-9]*)[.%:] ]] || continue
        case ${BASH_REMATCH[1]} in dl*) what="Fetching packages" ;; pm*) what="Installing packages" ;; *) what="Building" ;; esac
        line="$what: $((BASH_REMATCH[3] / step * step)) %"
        [ "$line" = "$shown" ] || printf "$format" "$line"
        shown=$line
    done
    [ "$step" = 20 ] || [ -z "$shown" ] || echo
}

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
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
        apt-get install -y -qq -o APT::Status-Fd=1 --no-install-recommends $missing | show_progress
}

# What the build of a preset will compile, and how. CMake writes what moc waits for in another order each time.
plan_of() {
    grep -v _autogen_timestamp_deps "build/$1/build.ninja" | cksum
    find "build/$1" -path '*/Unity/*.cxx' -exec cksum {} + | sort
}

# build PRESET [TARGET...]
build() {
    local preset=$1 plan=
    shift
    local log="build/$preset.log"
    mkdir -p build
    # Configuring takes longer than a build without changes. Ninja does it by itself when files come or go, but knows
    # neither the presets nor which sources must not be compiled as one any more: a build may fail because of that.
    if [ "build/$preset/build.ninja" -nt CMakePresets.json ]; then
        cmake --build "build/$preset" ${1:+--target "$@"} && return
        plan=$(plan_of "$preset")
    fi
    if ! cmake --preset "$preset" >"$log" 2>&1; then
        cat "$log" >&2
        return 1
    fi
    [ "$plan" = "$(plan_of "$preset")" ] && return 1 # the same fault again
    cmake --build "build/$preset" ${1:+--target "$@"}
}

# programs_with_tests PRESET NAME: those whose tests match, by their sources. Only programs that are built know the whole
# names of tests that run once for each of several values.
programs_with_tests() {
    {
        grep -rEo '^TEST(_F|_P)?\(\w+, \w+' tests --include='*.cpp' |
            sed -E 's|^tests/(\w+)/.*\((\w+), (\w+)$|\1.\2.\3|'
        ctest --test-dir "build/$1" -N 2>/dev/null | sed -nE 's/^ *Test +#[0-9]+: (.*)/\1/p'
    } | grep -E -- "$2" | sed -nE 's/^([A-Za-z]+)\..*/\1Tests/p' | sort -u
}

check_formatting() {
    find Source tests benchmarks tools \( -name '*.cpp' -o -name '*.h' \) -print0 |
        xargs -0 -P "$(nproc)" -n 64 clang-format --dry-run --Werror && return
    echo "These files are not formatted; \"tools/format all\" mends them." >&2
    return 1
}

# Texts that were added without their translation would go missing in silence.
check_translations() {
    local before
    before=$(cat resources/translations/*.ts)
    mkdir -p build
    tools/update-translations &>build/translations.log
    [ "$before" = "$(cat resources/translations/*.ts)" ] && ! grep -q 'type="unfinished"' resources/translations/*.ts && return
    cat build/translations.log >&2
    echo "The texts have changed: translate those that are new in resources/translations, and commit the files." >&2
    return 1
}
