/*
 * Shows one change as a number that rises on the screen. SetTarget() places the text once and
 * derives from there the height at which it ends. Update() then only adds steps, without following
 * the target, and calls Dispose() when the height is reached or the target is gone.
 */
#include "view/hud/hp_change_text.h"

#include <algorithm>
#include <cstdlib>

#include "battle/world/hit.h"
#include "platform/engine/engine.h"
#include "view/hud/hp_slider.h"
#include "view/marl_game_view_mgr.h"

// Callers choose one color, and the text gets a gradient for it. These are the gradient's colors from top to bottom.
// Null: there is none for this color, and the template's colors stay.
static const GradientColors* FindGradient(Color color) {
  static constexpr std::pair<Color, GradientColors> gradients[] = {
      {red, {white, {1, 0.5f, 0.5f}, red}},
      {blue, {white, {0.5f, 0.92f, 1}, {0, 0.89f, 1}}},
      {yellow, {white, {1, 0.77f, 0.05f}, {1, 0.99f, 0.26f}}},
      {white, {white, {0.5f, 0.92f, 1}, {0, 0.89f, 1}}},
  };
  const auto found = std::ranges::find(gradients, color, &std::pair<Color, GradientColors>::first);
  return found != std::end(gradients) ? &found->second : nullptr;
}

void HpChangeText::SetTarget(Node& target, int changeNum, Color color, const std::string& sPreText,
                             EAttackType atkType) {
  Target = &target;
  PlaceOnScreen(GetNode(), target.WorldTransform().position + UpOffset);
  EndPos = GetNode().local.position + Vector3{EndOffset.x, EndOffset.y, 0};
  const bool isCrit = atkType == EAttackType::Crit && changeNum < 0;
  const char* const prefix = isCrit ? "暴击 " : "";  // "critical hit"
  // Widened before abs(), because the smallest int has no positive counterpart. With "HP", -5
  // gives "HP-5", and 0 gives "HP+0".
  NumAdd->text = prefix + sPreText + (changeNum < 0 ? "-" : "+") + std::to_string(std::abs(int64_t(changeNum)));
  if (const GradientColors* const colors = FindGradient(color)) static_cast<GradientColors&>(*GradientText3) = *colors;
  GetNode().SetActive(true);
}

void HpChangeText::Update() {
  if (!Target) return Dispose();
  // With the defaults, a frame of 0.02 s moves the text by 50 * 1.5 * 0.02 = 1.5 units.
  const Vector2 step = EndOffset * (Speed * float(Time::Delta()));
  Vector3& position = GetNode().local.position;
  position = position + Vector3{step.x, step.y, 0};
  // Only the height decides, so an EndOffset without a positive y ends the text in its first
  // Update().
  if (position.y >= EndPos.y) Dispose();
}

void HpChangeText::Dispose() {
  Target = {};
  GetNode().SetActive(false);
  MarlGameViewMgr::Get().Enqueue(*this);
}
