#!/usr/bin/env bash
# The same run must end in the same line whatever built the client, and on one, two or three threads:
# same_run.sh BUILD_FOLDER...
set -euo pipefail
expected=
for build in "$@"; do
  for threads in 0 1 2; do
    line=$("$build/src/play" --content "$build/content" --fast --frames 60000 --threads $threads | tail -n 1) ||
      { echo "$build, threads $threads does not end: $line" >&2; exit 1; }
    echo "$build, threads $threads: $line"
    : "${expected:=$line}"
    if [ "$line" != "$expected" ]; then
      echo "differs from the first run" >&2
      exit 1
    fi
  done
done
