// Loads data of the game for a test, and collects logged errors.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Replaces the game's data by these rows, also for later tests, until one of them loads other data.
// config/content_writer.h shows the format.
void LoadConfig(std::string_view rows);

std::string SampleGameFolder();
// Loads the data of the sample game, and makes its packed files available.
void LoadSampleGame();
void AddToSampleGame(std::string_view rows);  // adds new rows to the loaded data

// Collects the errors that are logged while it exists.
class ErrorLog {
 public:
  ErrorLog();
  ~ErrorLog();
  ErrorLog(const ErrorLog&) = delete;
  std::vector<std::string> Take();  // since the last call, without their time
};
