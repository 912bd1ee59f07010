#include "view/hud/object_label.h"

#include "view/base_entity_view.h"
#include "view/hud/hp_slider.h"

void ObjectLabel::LateUpdate() {
  if (!objShow) return GetNode().SetActive(false);
  PlaceOnScreen(GetNode(), objShow->GetNode().WorldTransform().position);
  GetNode().local.position = GetNode().local.position + Vector3{offsetX, offsetY, 0};
}

void FitBackground(const Image& ground, float content, float margins) {
  Rectangle& place = ground.GetNode().Require<Rectangle>();
  place.SetSize({content + margins, place.Size().y});
}
