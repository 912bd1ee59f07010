// What is packed with the application, by path and without extension. Texts and data files are real: a missing one is
// missing, and never made up.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class Assets {
 public:
  static void SetRoot(std::string folder);                          // where the packed files lie
  static void Provide(std::string path, std::string bytes);         // before any packed file of that path
  static void Clear();                                              // of what was provided
  static std::optional<std::string> Bytes(std::string_view path);   // any thread
};
