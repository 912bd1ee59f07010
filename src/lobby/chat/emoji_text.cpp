#include "lobby/chat/emoji_text.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <map>

#include "core/log/diagnostic.h"
#include "platform/text.h"

namespace {

struct EmojiInfo {  // the square of a picture on the sheet of pictures, whose edges are 1
  float x = 0, y = 0, size = 0;
};
using Table = std::map<std::string, EmojiInfo, std::less<>>;

// A row of the table has the cells id, token, …, x, y and size, with tabs between them. The first row has the names of
// the columns.
Table ReadTable() {
  Table table;
  const std::string rows = Assets::ReadBytes("Emoji/emoji").value_or("");
  bool isFirstRow = true;
  for (const std::string_view row : Split(rows, '\n')) {
    if (std::exchange(isFirstRow, false) || Trim(row).empty()) continue;
    const auto cells = Split(row, '\t');
    const auto x = cells.size() < 6 ? std::nullopt : ParseFloat(cells[3]);
    const auto y = x ? ParseFloat(cells[4]) : std::nullopt, size = y ? ParseFloat(cells[5]) : std::nullopt;
    if (!size || !table.emplace(cells[1], EmojiInfo{*x, *y, *size}).second)
      Diagnostic::Error("EmojiText2 bad line: {0}", row);
  }
  return table;
}

const EmojiInfo* FindPicture(std::string_view token) {  // null: there is no such picture
  static const Table table = ReadTable();
  const auto found = table.find(token);
  return found == table.end() ? nullptr : &found->second;
}

// The token at the start of the text, with its brackets: "[smile]". Empty: there is none.
std::string_view TokenAt(std::string_view text) {
  if (!text.starts_with('[')) return {};
  const auto isInName = [](char character) { return std::isalnum(static_cast<unsigned char>(character)) != 0; };
  const auto nameEnd = std::find_if_not(text.begin() + 1, text.end(), isInName);
  const auto length = std::size_t(nameEnd - text.begin());
  const bool isToken = length > 1 && nameEnd != text.end() && *nameEnd == ']';
  return isToken ? text.substr(0, length + 1) : std::string_view();
}

// --- the steps of BuildMesh()

// Finds the known pictures of a text. Their keys are the indices of their first percent signs in LayOutCharacters().
std::map<std::size_t, const EmojiInfo*> FindPictures(std::string_view text) {
  std::map<std::size_t, const EmojiInfo*> pictures;
  std::size_t index = 0;
  while (!text.empty()) {
    if (const std::string_view token = TokenAt(text); !token.empty()) {
      if (const EmojiInfo* const picture = FindPicture(token)) pictures[index] = picture;
      index += 2;  // the layout has two percent signs for a picture
      text.remove_prefix(token.size());
      continue;
    }
    const auto byte = uint8_t(text.front());  // of a character in UTF-8
    const bool isFirstByte = (byte & 0xC0) != 0x80;
    const int utf16Length = byte < 0xF0 ? 1 : 2;
    const bool isInLayout = byte != ' ' && byte != '\n';
    if (isFirstByte && isInLayout) index += std::size_t(utf16Length);
    text.remove_prefix(1);
  }
  return pictures;
}

// Returns the place of each UTF-16 character but spaces. The lines are centred around the pivot.
std::vector<EmojiText2::Quad> LayOutCharacters(const Text& label) {
  std::vector<EmojiText2::Quad> characters;
  const float height = float(label.fontSize);
  const auto lines = label.Lines();
  float top = std::round(height * float(lines.size()) / 2);
  for (const std::string& line : lines) {
    float left = -std::round(TextWidth(line, label.fontSize) / 2);
    for (const char16_t character : ToUtf16(line)) {
      const bool isWide = character > 0xFF;  // such as a Chinese character
      const float right = left + (isWide ? height : height / 2);
      if (character != u' ')
        characters.push_back({{{{left, top}}, {{right, top}}, {{right, top - height}}, {{left, top - height}}}});
      left = right;
    }
    top -= height;
  }
  return characters;
}

// Returns the square for a picture. Its edges are 70 % of the width of both percent signs. It begins a little to the
// right of the first percent sign, and is in the middle of the line's height.
EmojiText2::Quad PlacePicture(const EmojiInfo& picture, const EmojiText2::Quad& firstPercentSign) {
  const auto& [topLeft, topRight, bottomRight, bottomLeft] = firstPercentSign;
  const float width = topRight.position.x - topLeft.position.x, height = topLeft.position.y - bottomLeft.position.y;
  const float edge = 2 * width * 0.7f;
  const Vector2 lowerLeft{topLeft.position.x + 0.3f * edge, bottomLeft.position.y - (edge - height) / 2};
  // Leaves out the outermost pixels of the picture, which may mix with its neighbours on the sheet.
  const float inset = picture.size / 64;
  const float near = inset, far = picture.size - inset;
  return {{{lowerLeft, {picture.x + near, picture.y + near}},
           {{lowerLeft.x + edge, lowerLeft.y}, {picture.x + far, picture.y + near}},
           {{lowerLeft.x + edge, lowerLeft.y + edge}, {picture.x + far, picture.y + far}},
           {{lowerLeft.x, lowerLeft.y + edge}, {picture.x + near, picture.y + far}}}};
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
  const auto pictures = richText ? FindPictures(StripTags(source)) : std::map<std::size_t, const EmojiInfo*>();
  const std::vector<Quad> characters = LayOutCharacters(*label);
  std::vector<Quad> mesh;
  for (std::size_t i = 0; i < characters.size(); ++i) {
    const auto picture = pictures.find(i);
    if (picture == pictures.end()) {
      mesh.push_back(characters[i]);
    } else {
      mesh.push_back(PlacePicture(*picture->second, characters[i]));
      ++i;  // skips the second percent sign
    }
  }
  return mesh;
}
