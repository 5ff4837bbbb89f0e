#!/usr/bin/env bash
# Builds the program when needed and starts it, on the demonstration job unless a job file is named.
set -euo pipefail
cd "$(dirname "$0")"
. cmake/prepare.sh

install_packages
build release build QVOrvexODGiK
exec build/bin/QVOrvexODGiK "${@:-data/Roboty/Demo.pqf}"
