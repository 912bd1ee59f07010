// Pictures in a chat message are tags: "<sprite=12>" in a widget, and the short form "<s12>" for the server. All other
// text stays as it is.
#pragma once

#include <string>
#include <string_view>

struct ChatText {
  static std::string ForServer(std::string_view typed);
  // Also breaks lines after 13 characters. A picture counts as a single one.
  static std::string ForDisplay(std::string_view received);
};
