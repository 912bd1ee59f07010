/*
 * Gives an object a label for its name and, if a derived class calls CreateTips(), a second one
 * for its tips. Events about names show or hide the first through ObjectView; a press goes to
 * OnPlayerOprate(), whose overrides decide about the tips. The texts come from GetShowName() and
 * GetTips(), and a label that couldn't be made is skipped.
 */
#include "view/objects/operable_view.h"

#include "battle/entity/player.h"
#include "core/log/diagnostic.h"
#include "shell/events/rooms.h"
#include "view/marl_game_view_mgr.h"

void UsableObjectView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  // Has to follow the base call, because overrides of GetShowName() read the bound entity.
  CreateName();
  SetNameShow(false);
  Listen({LMEvent_MapItemShowName::Key, LMEvent_OnPlalyerOprate::Key, LMEvent_OnTransmitData::Key});
}

bool UsableObjectView::HandleEvent(BaseEvent& event) {
  if (event.EventKey() == LMEvent_OnTransmitData::Key) return OnTransmitData(event.As<LMEvent_OnTransmitData>());
  if (event.EventKey() == LMEvent_OnPlalyerOprate::Key) return OnPlayerOprate(event.As<LMEvent_OnPlalyerOprate>());
  return ObjectView::HandleEvent(event);
}

// --- the name

void UsableObjectView::CreateName() {
  constexpr const char* path = "Prefab/Map/Goods/Event_Name";
  mNameCtrl = AddLabel<ObjectNameLabel>(path);
  if (!mNameCtrl) return Diagnostic::Error("CPlayerOprateViewBase load Prefab error:{0} ", path);
  ResetName();
}

void UsableObjectView::ResetName() {
  if (auto* const label = dynamic_cast<ObjectNameLabel*>(mNameCtrl.Get())) label->Init(GetShowName(), *this);
}

// --- the tips

void UsableObjectView::CreateTips() {
  mTips = AddLabel<ObjectTipsLabel>("Prefab/Map/Goods/Event_Tips");
  ResetTips();
  SetTipsShow(false);
}

void UsableObjectView::ResetTips() {
  if (mTips) mTips->Init(GetTips(), *this, ObjectTipsLabel::noPrice);
}

void UsableObjectView::SetTipsShow(bool show) {
  if (mTips) mTips->GetNode().SetActive(show);
}

void UsableObjectView::ShowTipsIfOwnPress(const LMEvent_OnPlalyerOprate& press) {
  // The event carries the wanted state, so it can also hide the tips again.
  if (IsOwnHero(press.PlayerUin)) SetTipsShow(press.bShow);
}

Node* UsableObjectView::AddModel(std::string_view path) {
  return path.empty() ? nullptr : AddObject(std::string(path), *child);
}
