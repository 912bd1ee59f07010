#pragma once

#include <string>

enum class ConsoleLevel { Log, Warning, Error };

// Shows a developer what the client logs.
struct Console {
  static void Write(ConsoleLevel level, const std::string& text);
  using Sink = void (*)(ConsoleLevel level, const std::string& text);
  static inline Sink sink = nullptr;  // gets the lines; null: they go to stderr
};
