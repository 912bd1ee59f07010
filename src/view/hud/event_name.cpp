#include "view/hud/event_name.h"

#include "view/base_entity_view.h"
#include "view/hud/hp_slider.h"

void CRoomObjEventName::Init(const std::string& name, BaseEntityView& view) {
  objShow = &view;
  Text_Name->text = name;
  Rectangle& ground = Image_BG->GetNode().Require<Rectangle>();
  ground.SetSize({Text_Name->PreferredWidth() + 60, ground.Size().y});
}

void CRoomObjEventName::LateUpdate() {
  if (!objShow) return GetNode().SetActive(false);
  PlaceOnScreen(GetNode(), objShow->GetNode().World().position);
  GetNode().local.position = GetNode().local.position + Vector3{offsetX, offsetY, 0};
}
