// The commands of the debug tool, in the order of its list. A new one is a row in gm_commands.cpp, which calls whatever
// feature it is for.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

using GmArguments = std::vector<std::string>;  // never empty

struct GmCommand {
  const char* text;  // that the list shows
  const char* key;
  std::vector<const char*> hints;  // what to type, one for each argument
  std::function<void(const GmArguments&)> run;
};

std::span<const GmCommand> GmCommands();
