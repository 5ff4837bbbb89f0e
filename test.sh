#!/usr/bin/env bash
# Builds everything and runs all tests: first as users get them, then under the sanitizers.
set -euo pipefail
cd "$(dirname "$0")"
. cmake/prepare.sh

install_packages
build release build
build sanitizers build/sanitizers
export UBSAN_OPTIONS=print_stacktrace=1
ctest --test-dir build/sanitizers --timeout 600 --output-on-failure -j "$(nproc)"
ctest --test-dir build --timeout 600 --output-on-failure -j "$(nproc)"
