// The game's data for a test, and what is logged meanwhile.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// These rows, and no others, are the game's data from here on: loaded like the copy that is packed with the client.
// config/content_writer.h shows how rows are written.
void LoadConfig(std::string_view rows);

std::string SampleGameFolder();
// The sample game's packed files are there, and its data are loaded.
void LoadSampleGame();
void AddToSampleGame(std::string_view rows);  // more of them

// The error records that are written while it exists.
class ErrorLog {
 public:
  ErrorLog();
  ~ErrorLog();
  ErrorLog(const ErrorLog&) = delete;
  std::vector<std::string> Take();  // oldest first, without their dates
};
