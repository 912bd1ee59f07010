// The commands of the debug tool, in the order of its list. To add one, add a row to the list in gm_commands.cpp.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

using GmArguments = std::vector<std::string>;  // has at least one text, which may be empty

struct GmCommand {
  const char* text;                // the command's name in the list
  const char* key;                 // its name for code
  std::vector<const char*> hints;  // the names of its arguments
  std::function<void(const GmArguments&)> run;
};

std::span<const GmCommand> GmCommands();
