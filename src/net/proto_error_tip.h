// The texts for the error codes with which the lobby server refuses a request.
#pragma once

#include <string>

struct ProtoErrorTip {
  static std::string GetErrorText(int code);
  static void ShowTips(int code);  // shows the text to the player for a moment
};
