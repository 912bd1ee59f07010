#!/usr/bin/env bash
# A player's way through the game, and the run alone, must each end in the same line whatever built the client, and on
# one, two or three threads: same_run.sh BUILD_FOLDER...
set -euo pipefail
runs() {  # also what was built for phones
  if [[ $1 = */aarch64/* ]]; then qemu-aarch64 "$@"; else "$@"; fi
}
for way in "" --run; do
  expected=
  for build in "$@"; do
    for threads in 0 1 2; do
      line=$(runs "$build/src/play" --content "$build/content" --fast --frames 60000 --threads $threads $way | tail -n 1) ||
        { echo "$build, threads $threads $way does not end: $line" >&2; exit 1; }
      echo "$build, threads $threads $way: $line"
      : "${expected:=$line}"
      if [ "$line" != "$expected" ]; then
        echo "differs from the first one" >&2
        exit 1
      fi
    done
  done
done
