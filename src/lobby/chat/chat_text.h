// Tags for pictures in a message. The widgets use "<sprite=12>", and the server gets the short form "<s12>". All other
// text stays as it is.
#pragma once

#include <string>
#include <string_view>

struct ChatText {
  static std::string ForServer(std::string_view typed);
  static std::string ForDisplay(
      std::string_view received);  // breaks lines after 13 characters; a picture counts as one
};
