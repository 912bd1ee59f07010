/*
 * Places widgets over positions of the scene, and keeps a bar above its target until the target is
 * gone.
 */
#include "view/hud/hp_slider.h"

#include "core/framework/view_utils.h"

void PlaceOnScreen(Node& widget, Vector3 scenePosition) {
  if (const Node* const screen = widget.Parent()) {
    widget.local.position = ViewUtils::CovertWorlPosToUIPos(*screen, scenePosition);
  }
}

void HpSlider::SetProcess(int cur, int max) {
  MaxHPValue = max;
  CurHPValue = cur;
  // A maximum of 0 would divide by zero. 30 of 120 fills 0.25.
  SetFillAmount(max != 0 ? float(cur) / float(max) : 0);
}

void HpSlider::LateUpdate() {
  if (Target)
    PlaceOnScreen(GetNode(), Target->WorldTransform().position + GetUpOffset());
  else
    GetNode().Destroy();
}
