#include "platform/failure.h"

#include <cxxabi.h>

#include <cstdio>
#include <cstdlib>

static void PrintToStderr(const char* boundary, const char* text) { std::fprintf(stderr, "%s: %s\n", boundary, text); }

void (*onFailure)(const char*, const char*) = PrintToStderr;

void ReportFailure(const char* boundary) noexcept {
  try {
    throw;  // the exception that the caller has just caught, to find out its type
  } catch (const std::exception& failure) { onFailure(boundary, failure.what()); } catch (...) {
    onFailure(boundary, "unknown failure");
  }
}

std::string ClassName(std::type_index type) {
  char* name = abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr);
  std::string text = name ? name : type.name();
  std::free(name);
  return text;
}
