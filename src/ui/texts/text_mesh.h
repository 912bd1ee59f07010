// Texts whose signs are coloured or placed otherwise than usual: plain functions over the corners that would be drawn.
#pragma once

#include <span>
#include <vector>

#include "platform/engine/widgets.h"

struct UIVertex {
  Vector3 position;
  Color color;
  Vector2 uv0;  // on the font's picture
};

// Three bands, from top to bottom. On the node of the text.
struct GradientColors {
  Color topColor{160 / 255.f, 150 / 255.f, 120 / 255.f}, centerColor{120 / 255.f, 90 / 255.f, 55 / 255.f},
      bottomColor{50 / 255.f, 50 / 255.f, 50 / 255.f};
};
class GradientText3Colors : public Widget<GradientColors> {
 public:
  // Six corners a sign go in (top left, top right, bottom right, bottom right, bottom left, top left), twelve come out.
  std::vector<UIVertex> ModifyMesh(const std::vector<UIVertex>& triangles) const;
};

// Signs from top to bottom, in columns from right to left.
struct VerticalState {
  bool IsVirtical = true;
  float lineSpacing = 1;  // in font heights, between columns as between signs
};
class VerticalText : public Widget<VerticalState> {
 public:
  // --- nothing here calls these
  // Four corners a sign: top left, top right, bottom right, bottom left. Each line begins with the sign of that index.
  void TextVertical(std::vector<UIVertex>& quads, std::span<const int> lines, int visibleCount) const;
};
