// Pictures within the text of a message. While one types and reads they are tags, "<sprite=12>"; servers and peers have
// them shorter, "<s12>". All else that a player types stays as it is.
#pragma once

#include <string>
#include <string_view>

struct ChatText {
  static std::string ToSend(std::string_view typed);
  static std::string ToRead(std::string_view received);  // in lines of at most 13 signs; a picture is one
};
