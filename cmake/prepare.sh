# Shared by run.sh and test.sh: installs what is missing and builds one preset.

fail() {
    echo "$1" >&2
    exit 1
}

missing_packages() {
    local package
    while read -r package; do
        [ "$(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || echo "$package"
    done < <(grep -v '^#' packages.txt)
}

install_packages() {
    command -v dpkg-query >/dev/null || fail "This script installs packages on Debian only; packages.txt lists what the build needs."
    local missing as_root=()
    mapfile -t missing < <(missing_packages)
    [ ${#missing[@]} -eq 0 ] && return
    if [ "$(id -u)" -ne 0 ]; then
        command -v sudo >/dev/null || fail "Missing packages, and no sudo to install them: ${missing[*]}"
        as_root=(sudo)
    fi
    echo "Installing ${missing[*]}"
    "${as_root[@]}" apt-get update -qq || fail "The package lists cannot be fetched: is there a connection?"
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" \
        >/dev/null || fail "Installing failed: ${missing[*]}"
}

# build PRESET FOLDER [TARGET...]
build() {
    local preset=$1 folder=$2
    shift 2
    # A build folder that was moved or copied along with the sources still names those of the old place.
    local sources
    sources=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null || true)
    if ! [ -f "$folder/build.ninja" ] || ! [ "$sources" -ef . ]; then
        cmake --fresh --preset "$preset" >/dev/null || fail "CMake could not configure the build."
    fi
    cmake --build "$folder" ${1:+--target "$@"} || fail "The build failed."
}
