/*
 * Keeps track of what a view takes while it is bound, and gives it up in one place. Listen() and
 * AddObject() add to the two lists; UnbindView() and OnCache() both empty them through
 * ReleaseResources() before the base class does its part. HandleEvent() turns events into calls of
 * OnShowName() and OnPressReply(), which derived views override.
 */
#include "view/objects/object_view.h"

#include "battle/entity/player.h"
#include "core/framework/game_common_funs.h"
#include "shell/events/rooms.h"
#include "shell/nodes/bridges.h"
#include "view/marl_game_view_mgr.h"

void ViewResources::Listen(std::vector<eFakeEventIdDefs> keys) {
  const auto bridge = X2MBridge::Instance();
  if (!bridge) return;
  for (const auto key : keys) bridge->AttachListener(key, this);
  eventKeys.insert(eventKeys.end(), keys.begin(), keys.end());
}

Node* ViewResources::AddObject(const std::string& path, Node& parent) {
  const Weak<PoolLease> object = MarlGameViewMgr::Get().ObjCache().Get(path);
  if (!object) return nullptr;
  Node& node = object->GetNode();
  GameCommonFuns::SetParentNormal(node, parent);
  addedObjects.push_back(&node);
  return &node;
}

bool ViewResources::IsOwnHero(int64_t uin) {
  const BaseEntityView* const view = MarlGameViewMgr::Get().OwnHeroView();
  const auto* const hero = view ? dynamic_cast<const Player*>(view->BaseEntSelf.Get()) : nullptr;
  return hero && hero->PlayerUinID == uin;
}

Node& ViewResources::ScreenRoot() { return *MarlGameViewMgr::Get().UIRoot_Common(); }

// Destroys the models instead of returning them to the pool. Otherwise the next view might get a box that is open.
void ViewResources::ReleaseResources() {
  const auto bridge = X2MBridge::Instance();
  // std::exchange() empties the list before the loop, so a second call, such as OnCache() after
  // UnbindView(), finds nothing left to release.
  for (const auto key : std::exchange(eventKeys, {})) {
    if (bridge) bridge->DetachListener(key, this);
  }
  for (const auto& node : std::exchange(addedObjects, {})) {
    if (node) node->Destroy();
  }
}

void ObjectView::UnbindView() {
  ReleaseResources();
  BaseEntityView::UnbindView();
}

void ObjectView::OnCache() {
  ReleaseResources();
  BaseEntityView::OnCache();
}

void ObjectView::Say(const std::string& text) { MarlGameViewMgr::Get().ShowTextTips(GetNode(), text); }

// --- names and presses

bool ObjectView::HandleEvent(BaseEvent& event) {
  // Doesn't return here. The event ends as passed on below, so that the views of other entities
  // get it, too.
  if (event.EventKey() == LMEvent_MapItemShowName::Key) OnShowName(event.As<LMEvent_MapItemShowName>());
  if (event.EventKey() != LMEvent_SkillBtnPressTick::Key) return eventPassedOn;
  const auto& press = event.As<LMEvent_SkillBtnPressTick>();
  if (press.entityID != EntID) return eventPassedOn;
  // The press of another hero is consumed as well, but gets no reply on this device.
  if (press.IsSelf) OnPressReply(press.errorCode);
  return eventConsumed;
}

void ObjectView::SetNameShow(bool show) {
  if (mNameCtrl) mNameCtrl->GetNode().SetActive(show);
}

void ObjectView::OnShowName(const LMEvent_MapItemShowName& event) {
  if (event.entityID == EntID) {
    SetNameShow(event.bShow);
  } else if (IsNameShown()) {
    SetNameShow(false);
  }
}
