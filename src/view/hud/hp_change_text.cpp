#include "view/hud/hp_change_text.h"

#include <algorithm>
#include <cstdlib>

#include "battle/world/hit.h"
#include "platform/engine/engine.h"
#include "view/hud/hp_slider.h"
#include "view/marl_game_view_mgr.h"

// The gradient from the top to the bottom of the text, for a color that callers ask for. Null: the template's gradient
// stays.
static const GradientColors* FindGradient(Color color) {
  static constexpr std::pair<Color, GradientColors> colors[] = {
      {red, {white, {1, 0.5f, 0.5f}, red}},
      {blue, {white, {0.5f, 0.92f, 1}, {0, 0.89f, 1}}},
      {yellow, {white, {1, 0.77f, 0.05f}, {1, 0.99f, 0.26f}}},
      {white, {white, {0.5f, 0.92f, 1}, {0, 0.89f, 1}}},
  };
  const auto found = std::ranges::find(colors, color, &std::pair<Color, GradientColors>::first);
  return found != std::end(colors) ? &found->second : nullptr;
}

void HpChangeText::SetTarget(Node& target, int changeNum, Color color, const std::string& sPreText,
                             EAttackType atkType) {
  Target = &target;
  PlaceOnScreen(GetNode(), target.WorldTransform().position + UpOffset);
  EndPos = GetNode().local.position + Vector3{EndOffset.x, EndOffset.y, 0};
  const bool isCrit = atkType == EAttackType::Crit && changeNum <= -1;
  NumAdd->text =
      (isCrit ? "暴击 " : "") + sPreText + (changeNum < 0 ? "-" : "+") + std::to_string(std::abs(int64_t(changeNum)));
  if (const GradientColors* const colors = FindGradient(color)) static_cast<GradientColors&>(*GradientText3) = *colors;
  GetNode().SetActive(true);
}

void HpChangeText::Update() {
  if (!Target) return Dispose();
  const Vector2 step = EndOffset * (Speed * float(Time::Delta()));
  Vector3& place = GetNode().local.position;
  place = place + Vector3{step.x, step.y, 0};
  if (place.y >= EndPos.y) Dispose();
}

void HpChangeText::Dispose() {
  Target = {};
  GetNode().SetActive(false);
  MarlGameViewMgr::Get().Enqueue(*this);
}
