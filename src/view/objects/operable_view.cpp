#include "view/objects/operable_view.h"

#include "battle/entity/player.h"
#include "core/log/diagnostic.h"
#include "shell/events/rooms.h"
#include "view/marl_game_view_mgr.h"

void CPlayerOprateViewBase::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  CreateName();
  SetNameShow(false);
  Listen({LMEvent_MapItemShowName::Key, LMEvent_OnPlalyerOprate::Key, LMEvent_OnTransmitData::Key});
}

bool CPlayerOprateViewBase::HandleEvent(BaseEvent& event) {
  if (event.EventKey() == LMEvent_OnTransmitData::Key) return OnTransmitData(event.As<LMEvent_OnTransmitData>());
  if (event.EventKey() == LMEvent_OnPlalyerOprate::Key) return OnPlayerOprate(event.As<LMEvent_OnPlalyerOprate>());
  return ObjectView::HandleEvent(event);
}

// --- the name

void CPlayerOprateViewBase::CreateName() {
  constexpr const char* path = "Prefab/Map/Goods/Event_Name";
  mNameCtrl = AddLabel<CRoomObjEventName>(path);
  if (!mNameCtrl) return Diagnostic::Error("CPlayerOprateViewBase load Prefab error:{0} ", path);
  ResetName();
}

void CPlayerOprateViewBase::ResetName() {
  if (auto* const label = dynamic_cast<CRoomObjEventName*>(mNameCtrl.Get())) label->Init(GetShowName(), *this);
}

// --- the tips

void CPlayerOprateViewBase::CreateTips() {
  mTips = AddLabel<CRoomObjEventTips>("Prefab/Map/Goods/Event_Tips");
  ResetTips();
  SetTipsShow(false);
}

void CPlayerOprateViewBase::ResetTips() {
  if (mTips) mTips->Init(GetTips(), *this, CRoomObjEventTips::noPrice);
}

void CPlayerOprateViewBase::SetTipsShow(bool show) {
  if (mTips) mTips->GetNode().SetActive(show);
}

void CPlayerOprateViewBase::ShowTipsIfOwnPress(const LMEvent_OnPlalyerOprate& press) {
  if (IsOwnHero(press.PlayerUin)) SetTipsShow(press.bShow);
}

Node* CPlayerOprateViewBase::AddModel(std::string_view path) {
  return path.empty() ? nullptr : AddObject(std::string(path), *child);
}
