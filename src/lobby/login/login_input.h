// How accounts, passwords and phone numbers have to look. The first thing that is wrong is told.
#pragma once

#include <string>

#include "config/common_text.h"

struct LoginInput {
  static bool IsInputPhone(const std::string& text);  // looks like one
  static bool IsInputAccountValid(const std::string& text);
  static bool IsInputPasswordValid(const std::string& text);
  static bool IsInputPhoneNumValid(const std::string& text);
  static bool Tell(ECommonText text);  // false

  // --- nothing here calls these
  static bool IsInputAccount(const std::string& text) { return !IsInputPhone(text); }
};
