/*
 * Keeps labels beside their views and fits backgrounds to their content.
 */
#include "view/hud/object_label.h"

#include "view/base_entity_view.h"
#include "view/hud/hp_slider.h"

void ObjectLabel::LateUpdate() {
  if (!objShow) return GetNode().SetActive(false);
  PlaceOnScreen(GetNode(), objShow->GetNode().WorldTransform().position);
  // Added after the conversion, so the offset counts in units of the screen, not of the scene.
  GetNode().local.position = GetNode().local.position + Vector3{offsetX, offsetY, 0};
}

void FitBackground(const Image& background, float contentWidth, float margins) {
  Rectangle& area = background.GetNode().Require<Rectangle>();
  area.SetSize({contentWidth + margins, area.Size().y});
}
