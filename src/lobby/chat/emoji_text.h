// A text with small pictures, whose names are in brackets: "[smile]". In the layout, each picture is "%% ", and it is
// drawn in place of the two percent signs. Nothing uses this class: the chat has other tags (chat_text.h).
#pragma once

#include <array>

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class EmojiText2 : public Component {
 public:
  struct Vertex {
    Vector2 position;  // relative to the pivot
    Vector2 picture;   // the place on the sheet of pictures, from 0 to 1; (0, 0): a character
  };
  // The corners. Those of a character are clockwise from the upper left, and those of a picture counterclockwise from
  // the lower left.
  using Quad = std::array<Vertex, 4>;

  void Set(std::string text);
  std::string emojiText() const { return label->text; }  // "%% " in place of each picture
  float preferredWidth() const { return label->PreferredWidth(); }
  float preferredHeight() const { return label->PreferredHeight(); }
  std::vector<Quad> BuildMesh() const;
  bool richText = true;  // false: draws no pictures

 private:
  Child<Text> label{this};
  std::string source;  // with the names of the pictures
};
