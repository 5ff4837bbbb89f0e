#!/usr/bin/env bash
# Builds everything and runs all tests under the sanitizers, and the program's own once more as users get it.
set -euo pipefail
cd "$(dirname "$0")"
. cmake/prepare.sh

install_packages
build suite build/suite
build release build QVOrvexODGiK test_gui_program
export UBSAN_OPTIONS=print_stacktrace=1
ctest --test-dir build/suite --timeout 600 --output-on-failure -j "$(nproc)"
ctest --test-dir build --timeout 600 --output-on-failure -R '^test_gui_program$'
