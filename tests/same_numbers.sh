#!/usr/bin/env bash
# Fixed-point numbers must have the same bits in every build: runs their test, which knows these bits, with both compilers,
# without optimisation and with -O3. The compiler flags are those of the client.
set -e
cd "$(dirname "$0")/.."
out=$(mktemp -d)
trap 'rm -rf "$out"' EXIT
for compiler in g++ clang++; do
  for level in -O0 -O3; do
    $compiler -std=c++20 $level -ffp-contract=off -Isrc src/platform/fixed.cpp tests/platform/fixed_test.cpp \
      -lgtest -lgtest_main -lpthread -o "$out/numbers"
    echo "$compiler $level"
    "$out/numbers" --gtest_brief=1
  done
done
