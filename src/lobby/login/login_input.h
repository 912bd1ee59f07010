// Checks what the player has typed. The functions whose names end in "Valid" also show him the first thing that is
// wrong.
#pragma once

#include <string>

#include "config/common_text.h"

struct LoginInput {
  static bool IsInputPhone(const std::string& text);  // a 1 and ten more digits
  // 6 to 18 letters of any script, digits and "_", beginning with a Latin letter.
  static bool IsInputAccountValid(const std::string& text);
  static bool IsInputPasswordValid(const std::string& text);  // 6 to 20 characters
  static bool IsInputPhoneNumValid(const std::string& text);  // 11 characters, and no Latin letter
  static bool ShowError(ECommonText text);                    // always returns false

  // --- nothing here calls these
  static bool IsInputAccount(const std::string& text) { return !IsInputPhone(text); }
};
