#pragma once

#include <string>

enum class ConsoleLevel { Log, Warning, Error };

// Shows a developer what the client logs.
struct Console {
  static void Write(ConsoleLevel level, const std::string& text);
  static inline void (*sink)(ConsoleLevel level,
                             const std::string& text) = nullptr;  // takes the lines. Null: stderr does
};
