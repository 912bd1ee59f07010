/*
 * Recomputes the corners of characters that are already laid out. ModifyMesh() returns a new list
 * in which each character is cut into halves and runs through the whole gradient, which replaces
 * its former colours. TextVertical() moves the characters in place, without changing their size or
 * colour.
 */
#include "ui/texts/text_mesh.h"

#include <algorithm>

std::vector<UIVertex> GradientText3Colors::ModifyMesh(const std::vector<UIVertex>& triangles) const {
  if (!IsEnabled()) return triangles;
  std::vector<UIVertex> modified;
  modified.reserve(triangles.size() * 2);
  // Six corners become twelve. Corners 3 and 5 repeat 2 and 0, so they aren't read. An incomplete
  // group at the end is left out.
  for (std::size_t k = 0; k + 6 <= triangles.size(); k += 6) {
    const UIVertex &topLeft = triangles[k], &topRight = triangles[k + 1], &bottomRight = triangles[k + 2],
                   &bottomLeft = triangles[k + 4];
    const auto middle = [](const UIVertex& top, const UIVertex& bottom) {
      UIVertex between = top;
      between.position = (top.position + bottom.position) * 0.5f;
      // The place in the texture is halved like the position, so that the character isn't
      // distorted.
      between.uv0 = (top.uv0 + bottom.uv0) * 0.5f;
      return between;
    };
    const UIVertex left = middle(topLeft, bottomLeft), right = middle(topRight, bottomRight);
    // clang-format off
    const std::pair<const UIVertex&, const Color&> corners[] = {
        {topLeft, topColor}, {topRight, topColor}, {right, centerColor},  // the upper half
        {right, centerColor}, {left, centerColor}, {topLeft, topColor},
        {left, centerColor}, {right, centerColor}, {bottomRight, bottomColor},  // the lower half
        {bottomRight, bottomColor}, {bottomLeft, bottomColor}, {left, centerColor}};
    // clang-format on
    for (const auto& [corner, color] : corners) modified.emplace_back(corner).color = color;
  }
  return modified;
}

void VerticalText::TextVertical(std::vector<UIVertex>& quads, std::span<const int> lines, int visibleCount) const {
  const Text* const text = GetNode().Get<Text>();
  if (!IsVirtical || !IsEnabled() || !text) return;
  const Vector2 size = GetNode().Require<Rectangle>().Size();
  const float space = lineSpacing * float(text->fontSize), half = float(text->fontSize / 2);
  // The centre of the first character, measured from the middle of the rectangle. For 200 x 300,
  // font size 20 and spacing 1 it is (90, 140); the third character of the second line then comes
  // to (70, 100).
  const Vector2 first{size.x * 0.5f - half, size.y * 0.5f - half};
  for (std::size_t line = 0; line < lines.size(); ++line) {
    const bool isLast = line + 1 == lines.size();
    // With lines {0, 4} and a visibleCount of 7, the first column gets characters 0 to 2 and the
    // second 4 to 6.
    int end = isLast ? visibleCount : lines[line + 1] - 1;  // leaves out the line break
    end = std::min(end, int(quads.size() / 4));             // visibleCount may be too large
    for (int character = std::max(lines[line], 0); character < end; ++character) {
      UIVertex* const corners = &quads[std::size_t(character) * 4];
      // Two opposite corners give the centre. Shifting the four corners by the same distance
      // brings it to its place and keeps the shape.
      const Vector3 centre = (corners[0].position + corners[2].position) * 0.5f;
      const Vector3 place{first.x - space * float(line), first.y - space * float(character - lines[line])};
      for (int corner = 0; corner < 4; ++corner) {
        corners[corner].position = corners[corner].position + place - centre;
      }
    }
  }
}
