#include "lobby/chat/chat_text.h"

#include <algorithm>
#include <cstdint>

// The beginning of a picture's tag. Two digits and ">" follow.
static constexpr std::string_view widgetTag = "<sprite=", serverTag = "<s";

// The length of the whole tag at the start of the text. 0: there is no tag.
static std::size_t TagLength(std::string_view text, std::string_view beginning) {
  const auto isDigit = [&](std::size_t index) { return text[index] >= '0' && text[index] <= '9'; };
  const std::size_t length = beginning.size() + 3;
  const bool isTag = text.size() >= length && text.starts_with(beginning) && isDigit(beginning.size()) &&
                     isDigit(beginning.size() + 1) && text[length - 1] == '>';
  return isTag ? length : 0;
}

std::string ChatText::ForServer(std::string_view typed) {
  std::string text;
  while (!typed.empty()) {
    const bool isTag = TagLength(typed, widgetTag) > 0;
    text += isTag ? serverTag : typed.substr(0, 1);
    typed.remove_prefix(isTag ? widgetTag.size() : 1);
  }
  return text;
}

// The number of bytes of a character in UTF-8, by its first byte.
static std::size_t CharacterLength(uint8_t firstByte) {
  return firstByte < 0xC0 ? 1 : firstByte < 0xE0 ? 2 : firstByte < 0xF0 ? 3 : 4;
}

std::string ChatText::ForDisplay(std::string_view received) {
  constexpr int maxLineLength = 13;  // UTF-16 characters, like the two lengths below
  std::string text;
  int lineLength = 0;
  while (!received.empty()) {
    const std::size_t tagLength = TagLength(received, serverTag);
    const bool isTag = tagLength > 0;
    const auto firstByte = uint8_t(received.front());
    const std::size_t byteCount = isTag ? tagLength : CharacterLength(firstByte);
    const int length = !isTag && byteCount == 4 ? 2 : 1;
    if (firstByte == '\n') {
      lineLength = 0;
    } else if (lineLength + length > maxLineLength) {
      text += '\n';
      lineLength = length;
    } else {
      lineLength += length;
    }
    if (isTag) {
      text += widgetTag;
      text += received.substr(serverTag.size(), tagLength - serverTag.size());
    } else {
      text += received.substr(0, byteCount);
    }
    received.remove_prefix(std::min(byteCount, received.size()));
  }
  return text;
}
