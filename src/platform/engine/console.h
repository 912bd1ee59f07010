// The engine's console.
#pragma once

#include <string>

enum class ConsoleLevel { Log, Warning, Error };

struct Console {
  static inline void (*write)(ConsoleLevel level,
                              const std::string& text) = nullptr;  // none: the standard error output
  static void Write(ConsoleLevel level, const std::string& text);
};
