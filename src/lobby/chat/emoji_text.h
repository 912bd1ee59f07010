// A text with small pictures, whose names are in brackets: "[smile]". Two percent signs and a space keep the place for
// each. Nothing here uses this class. The chat has other tags (chat_text.h).
#pragma once

#include <array>

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class EmojiText2 : public Component {
 public:
  struct Vertex {
    Vector2 position;  // relative to the pivot
    Vector2 picture;   // place on the sheet of pictures; (0, 0): a character
  };
  // The corners of a character, clockwise from the upper left. Those of a picture, counterclockwise from the lower
  // left.
  using Quad = std::array<Vertex, 4>;

  void Set(std::string text);
  std::string emojiText() const { return label->text; }  // "%% " in place of each picture
  float preferredWidth() const { return label->PreferredWidth(); }
  float preferredHeight() const { return label->PreferredHeight(); }
  std::vector<Quad> BuildMesh() const;
  bool richText = true;  // false: draws no pictures

 private:
  Child<Text> label{this, ""};
  std::string source;
};
