/*
 * Turns each call into one string for Requests::Make(), such as "FloatTipsManager.Show Hi".
 */
#pragma once

#include "lobby/requests.h"

struct FloatTipsManager {
  static void Destroy() { Requests::Make("FloatTipsManager.Destroy"); }
  static void Show(const std::string& text, const std::string&) { Requests::Make("FloatTipsManager.Show " + text); }
};
