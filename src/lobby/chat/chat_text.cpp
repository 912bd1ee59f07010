#include "lobby/chat/chat_text.h"

#include <algorithm>
#include <cstdint>

static constexpr std::string_view shown = "<sprite=", sent = "<s";

// The length of the tag at the start of the text: `begin`, two digits and ">". 0: there is no tag.
static std::size_t LengthOfTag(std::string_view text, std::string_view begin) {
  const auto isDigit = [&](std::size_t at) { return text[at] >= '0' && text[at] <= '9'; };
  const std::size_t length = begin.size() + 3;
  const bool isTag = text.size() >= length && text.starts_with(begin) && isDigit(begin.size()) &&
                     isDigit(begin.size() + 1) && text[length - 1] == '>';
  return isTag ? length : 0;
}

std::string ChatText::ForServer(std::string_view typed) {
  std::string text;
  while (!typed.empty()) {
    const std::size_t tag = LengthOfTag(typed, shown);
    if (tag > 0) text += sent;
    const std::size_t taken = tag > 0 ? shown.size() : 1;
    if (tag == 0) text += typed.front();
    typed.remove_prefix(taken);
  }
  return text;
}

std::string ChatText::ForDisplay(std::string_view received) {
  constexpr int longest = 13;  // UTF-16 characters
  std::string text;
  for (int length = 0; !received.empty();) {
    const std::size_t tag = LengthOfTag(received, sent);
    const auto first = uint8_t(received.front());
    // The length of the next character in UTF-8, or of a whole tag.
    const std::size_t bytes = tag > 0 ? tag : first < 0xC0 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
    const int signs = tag == 0 && bytes == 4 ? 2 : 1;  // the length in UTF-16; a tag counts as 1
    if (first == '\n') {
      length = 0;
    } else if (length + signs > longest) {
      text += '\n';
      length = signs;
    } else {
      length += signs;
    }
    if (tag > 0) text += shown;
    text += received.substr(tag > 0 ? sent.size() : 0, bytes - (tag > 0 ? sent.size() : 0));
    received.remove_prefix(std::min(bytes, received.size()));
  }
  return text;
}
