// Texts with a gradient, and vertical texts. ModifyMesh() and TextVertical() change the corners of the characters, for
// a host that draws them. Nothing here calls these two.
#pragma once

#include <span>
#include <vector>

#include "platform/engine/widgets.h"

struct UIVertex {
  Vector3 position;
  Color color;
  Vector2 uv0;  // place in the font's texture
};

// A gradient over three colours, from top to bottom. The component belongs on the node of the text.
struct GradientColors {
  Color topColor{160 / 255.f, 150 / 255.f, 120 / 255.f}, centerColor{120 / 255.f, 90 / 255.f, 55 / 255.f},
      bottomColor{50 / 255.f, 50 / 255.f, 50 / 255.f};
};
class GradientText3Colors : public Widget<GradientColors> {
 public:
  // Takes two triangles for each character: top left, top right, bottom right, bottom right, bottom left, top left.
  // Returns four triangles for each: the upper and the lower half. If the component is disabled, returns the old ones.
  std::vector<UIVertex> ModifyMesh(const std::vector<UIVertex>& triangles) const;
};

// Writes from top to bottom, in columns from right to left. Nothing here uses it.
struct VerticalState {
  bool IsVirtical = true;  // vertical; false: TextVertical() does nothing
  float lineSpacing = 1;   // in font heights, from column to column and from character to character
};
class VerticalText : public Widget<VerticalState> {
 public:
  // --- nothing here calls these
  // quads: four corners for each character: top left, top right, bottom right, bottom left. lines: the index of the
  // first character of each line. visibleCount: the end of the last line.
  void TextVertical(std::vector<UIVertex>& quads, std::span<const int> lines, int visibleCount) const;
};
