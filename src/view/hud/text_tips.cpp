/*
 * Shows a text above the own hero for a limited time. SetText() wakes the node, and LateUpdate()
 * counts the time and follows the hero. The target only decides whether the text may stay, not
 * where it is.
 */
#include "view/hud/text_tips.h"

#include "core/framework/view_utils.h"
#include "platform/engine/engine.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

void TextTips::SetText(Weak<Node> newTarget, std::string text) {
  // Waking a hidden node runs OnEnable(), which sets the timer of a reused text back to 0.
  GetNode().SetActive(true);
  target = newTarget;
  TextContext->text = std::move(text);
  UpdatePosition();  // a new component gets its first LateUpdate() in the next frame
}

void TextTips::Reset() {
  target = {};
  TextContext->text.clear();
}

void TextTips::Dispose() {
  Reset();
  GetNode().SetActive(false);
  ReturnToPool();
}

// Enqueue() sorts by the static type, so each class needs its own version. With the base's, a
// TaskFinishTextTips would later be handed out as a plain TextTips.
void TextTips::ReturnToPool() { MarlGameViewMgr::Get().Enqueue(*this); }
void TaskFinishTextTips::ReturnToPool() { MarlGameViewMgr::Get().Enqueue(*this); }

void TextTips::LateUpdate() {
  Timmer += Time::Delta();
  if (Timmer >= MaxShowTime || !target) return Dispose();
  UpdatePosition();
}

void TextTips::UpdatePosition() {
  const BaseEntityView* const hero = MarlGameViewMgr::Get().OwnHeroView();
  const Node* const screen = GetNode().Parent();
  if (!hero || !screen) return;
  const Vector3 position = ViewUtils::CovertWorlPosToUIPos(*screen, hero->GetNode().WorldTransform().position);
  GetNode().local.position = {position.x, position.y + offsetY, 0};
}

void TextTips::CopyFrom(const Component& original) {
  const auto& tips = dynamic_cast<const TextTips&>(original);
  offsetY = tips.offsetY;
  MaxShowTime = tips.MaxShowTime;
}

void TaskFinishTextTips::SetText(std::string text) {
  const BaseEntityView* const hero = MarlGameViewMgr::Get().OwnHeroView();
  // Without a hero the target is empty, and the next LateUpdate() disposes of the text.
  TextTips::SetText(hero ? Weak<Node>(&hero->GetNode()) : Weak<Node>(), std::move(text));
}
