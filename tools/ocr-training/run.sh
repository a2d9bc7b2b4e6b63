#!/usr/bin/env bash
# Trains the tables of our own text engine and writes them, with a report, into data/ocr or another folder.
# The same fonts give the same files on every machine, with any number of threads:  run.sh [FOLDER [THREADS]]
set -euo pipefail
folder=${1:+$(realpath -m -- "$1")}
cd "$(dirname "$(readlink -f "$0")")/../.."
. tools/build.sh
install_missing_packages
install_missing_packages tools/ocr-training/packages.txt
build release ocr-training

fonts=$(dpkg-query -W -f '${Package} ${Version}\n' $(grep '^fonts-' tools/ocr-training/packages.txt) | LC_ALL=C sort)
mkdir -p "${folder:=data/ocr}"
build/release/bin/ocr-training train "$folder" "${2:-$(nproc)}" "${fonts//$'\n'/, }"
cat "$folder/report.md"
