// A text with small pictures in it, which it names in brackets: "[smile]". Each takes the place of two percent signs.
// Nothing here uses it, since the chat has tags of its own: it is for other texts with such pictures.
#pragma once

#include <array>

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"

class EmojiText2 : public Component {
 public:
  struct Vertex {
    Vector2 position;  // seen from the pivot
    Vector2 picture;   // on the sheet of pictures; (0, 0) for signs
  };
  // Of one sign, from its upper left corner clockwise; pictures from the lower left.
  using Quad = std::array<Vertex, 4>;

  void Set(std::string text);
  std::string emojiText() const { return label->text; }  // with the signs that hold the places
  float preferredWidth() const { return label->PreferredWidth(); }
  float preferredHeight() const { return label->PreferredHeight(); }
  std::vector<Quad> BuildMesh() const;
  bool richText = true;  // without it no picture is drawn

 private:
  Child<Text> label{this, ""};
  std::string source;
};
