#include "platform/failure.h"

#include <cstdio>

static void Print(const char* boundary, const char* text) { std::fprintf(stderr, "%s: %s\n", boundary, text); }

void (*onFailure)(const char*, const char*) = Print;

void ReportFailure(const char* boundary) noexcept {
  try {
    throw;
  } catch (const std::exception& failure) {
    onFailure(boundary, failure.what());
  } catch (...) {
    onFailure(boundary, "unknown failure");
  }
}
