#!/usr/bin/env bash
# Plays the sample game with several builds, each on one, two and three threads: same_run.sh BUILD_FOLDER...
# The last lines of all plays must be the same, such as "result=won maps=6 …": once for a new player's whole way, whose
# last line README.md shows, and once for a run alone. .ci/run does this with all builds.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
print_last_line() {  # BUILD_FOLDER EXTRA_THREADS (0: one thread does everything)
  local program=("$1/src/play") line
  if [[ $1 = */aarch64 ]]; then program=(qemu-aarch64 "${program[@]}"); fi  # built for the processors of phones
  line=$(CLIENT_DATA=$(mktemp -d -p "$folder") \
    "${program[@]}" --content "$1/content" --fast --frames 60000 --threads "$2" $way | tail -n 1) ||
    { echo "$1, threads $2 $way does not end: $line" >&2; exit 1; }
  [[ $line != result=stopped* ]] || { echo "$1, threads $2 $way has no result: $line" >&2; exit 1; }
  echo "$line  $1, threads $2 $way"  # the two spaces divide the line from the build
}
export folder
export -f print_last_line
for way in "" --run; do
  export way
  for build in "$@"; do printf "$build %s\n" 0 1 2; done |
    xargs -P "$(nproc)" -n 2 bash -c 'set -o pipefail; print_last_line "$@"' bash | tee "$folder/lines"
  if [ "$(sed 's/  .*//' "$folder/lines" | sort -u | wc -l)" != 1 ]; then
    echo "not all end alike" >&2
    exit 1
  fi
  if [ -z "$way" ] && ! grep -qxF "$(sed 's/  .*//;q' "$folder/lines")" "$(dirname "$0")/../README.md"; then
    echo "README.md shows another last line" >&2
    exit 1
  fi
done
