#include "lobby/chat/emoji_text.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <map>

#include "core/log/diagnostic.h"
#include "platform/text.h"

namespace {

struct EmojiInfo {
  float x = 0, y = 0, size = 0;  // place on the sheet of pictures
};
using Table = std::map<std::string, EmojiInfo, std::less<>>;

// The rows of the table are id, token, …, x, y, size, with tabs between them. The first row has the names of the
// columns.
Table ReadTable() {
  Table table;
  const std::string rows = Assets::ReadBytes("Emoji/emoji").value_or("");
  bool isHead = true;
  for (const std::string_view row : Split(rows, '\n')) {
    if (std::exchange(isHead, false) || Trim(row).empty()) continue;
    const auto cells = Split(row, '\t');
    const auto x = cells.size() < 6 ? std::nullopt : ParseFloat(cells[3]);
    const auto y = x ? ParseFloat(cells[4]) : std::nullopt, size = y ? ParseFloat(cells[5]) : std::nullopt;
    if (!size || !table.emplace(cells[1], EmojiInfo{*x, *y, *size}).second)
      Diagnostic::Error("EmojiText2 bad line: {0}", row);
  }
  return table;
}
const EmojiInfo* Find(std::string_view token) {
  static const Table table = ReadTable();
  const auto found = table.find(token);
  return found == table.end() ? nullptr : &found->second;
}

// The token at the start of the text, with its brackets: "[smile]". Empty: there is none.
std::string_view TokenAt(std::string_view text) {
  if (!text.starts_with('[')) return {};
  const auto isWord = [](char sign) { return std::isalnum(static_cast<unsigned char>(sign)) != 0; };
  const auto end = std::find_if_not(text.begin() + 1, text.end(), isWord);
  const auto length = std::size_t(end - text.begin());
  return length > 1 && end != text.end() && *end == ']' ? text.substr(0, length + 1) : std::string_view();
}

}  // namespace

void EmojiText2::Set(std::string text) {
  source = std::move(text);
  label->text.clear();
  for (std::string_view rest = source; !rest.empty();) {
    const std::string_view token = TokenAt(rest);
    label->text += token.empty() ? rest.substr(0, 1) : "%% ";
    rest.remove_prefix(std::max<std::size_t>(token.size(), 1));
  }
}

std::vector<EmojiText2::Quad> EmojiText2::BuildMesh() const {
  // Finds the pictures by the index of their first character in the layout. There, a space doesn't count, and a token
  // counts as two characters.
  std::map<std::size_t, const EmojiInfo*> pictures;
  std::size_t count = 0;
  const std::string plain = StripTags(source);
  for (std::string_view rest = plain; !rest.empty();) {
    const std::string_view token = TokenAt(rest);
    if (!token.empty()) {
      if (const EmojiInfo* const known = richText ? Find(token) : nullptr) pictures[count] = known;
      count += 2;
      rest.remove_prefix(token.size());
      continue;
    }
    const auto first = uint8_t(rest.front());
    const bool isRestOfSign = (first & 0xC0) == 0x80;
    if (!isRestOfSign && first != ' ' && first != '\n') count += first < 0xF0 ? 1 : 2;  // UTF-16 has two for a long one
    rest.remove_prefix(1);
  }

  // Lays out all characters, with the percent signs.
  std::vector<Quad> signs;
  const float height = float(label->fontSize);
  const auto lines = label->Lines();
  float top = std::round(height * float(lines.size()) / 2);
  for (const std::string& line : lines) {
    float left = -std::round(TextWidth(line, label->fontSize) / 2);
    for (const char16_t sign : ToUtf16(line)) {
      const float right = left + (sign > 0xFF ? height : height / 2);
      if (sign != u' ')
        signs.push_back({{{{left, top}}, {{right, top}}, {{right, top - height}}, {{left, top - height}}}});
      left = right;
    }
    top -= height;
  }

  // Puts each picture in place of its two percent signs.
  std::vector<Quad> mesh;
  for (std::size_t i = 0; i < signs.size(); ++i) {
    const auto picture = pictures.find(i);
    if (picture == pictures.end()) {
      mesh.push_back(signs[i]);
      continue;
    }
    const auto& [topLeft, topRight, bottomRight, bottomLeft] = signs[i++];  // skips the second percent sign
    const EmojiInfo& info = *picture->second;
    // A square of 70 % of the width of both percent signs, moved to the right, in the middle of the line's height.
    // `inset` leaves out the outermost pixels of the picture, which may mix with its neighbours on the sheet.
    const float width = topRight.position.x - topLeft.position.x, edge = 2 * width * 0.7f;
    const float above = (edge - height) / 2, start = 0.3f * edge, inset = info.size / 64;
    const Vector2 low{topLeft.position.x + start, bottomLeft.position.y - above};
    const float near = inset, far = info.size - inset;
    mesh.push_back({{{low, {info.x + near, info.y + near}},
                     {{low.x + edge, low.y}, {info.x + far, info.y + near}},
                     {{low.x + edge, low.y + edge}, {info.x + far, info.y + far}},
                     {{low.x, low.y + edge}, {info.x + near, info.y + far}}}});
  }
  return mesh;
}
