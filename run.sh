#!/usr/bin/env bash
# Builds the program when needed and starts it, on a copy of the demonstration job unless a job file is named.
set -euo pipefail
cd "$(dirname "$0")"
. cmake/prepare.sh

install_packages
build release build QVOrvexODGiK
if [ $# -eq 0 ]; then
    demo=${XDG_DATA_HOME:-$HOME/.local/share}/Orvex/Demo.pqf
    [ -f "$demo" ] || install -D -m 644 data/Roboty/Demo.pqf "$demo"
    set -- "$demo"
fi
exec build/bin/QVOrvexODGiK "$@"
