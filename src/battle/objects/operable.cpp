#include "battle/objects/operable.h"

#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/world/world_mgr.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "shell/nodes/bridges.h"

// What these objects listen to. Only cages handle the last one.
static constexpr eFakeEventIdDefs eventKeys[] = {EventId::M2L_DisableOprate, EventId::M2L_TransmitData,
                                                 EventId::M2L_ReleaseNPC};

UsableObject::UsableObject() = default;
UsableObject::~UsableObject() = default;

void UsableObject::CallAwake() {
  BaseEntity::CallAwake();
  if (const auto bridge = X2LBridge::Instance()) {
    for (const auto key : eventKeys) bridge->AttachListener(key, this);
  }
}

void UsableObject::CallStart() {
  BaseEntity::CallStart();
  ListenToPlayerMoves({this, &UsableObject::OnPlayerMove});
}

void UsableObject::OnDispose() {
  BaseEntity::OnDispose();
  StopListeningToPlayerMoves({this, &UsableObject::OnPlayerMove});
  if (const auto bridge = X2LBridge::Instance(); bridge && ListenerStatus != AttachableStatus::Detached) {
    for (const auto key : eventKeys) bridge->DetachListener(key, this);
  }
  ReleaseButton();
}

bool UsableObject::HandleEvent(BaseEvent& inEvent) {
  switch (inEvent.EventKey()) {
    case EventId::M2L_TransmitData: return OnTransmitData(inEvent.As<MLEvent_TransmitData>());
    case EventId::M2L_DisableOprate: return OnDisableOprate(inEvent.As<MLEvent_DisableOprate>());
    default: return false;
  }
}

void UsableObject::OnPlayerMove(Player& player) {
  UpdateHeroInReach(player, !IsDisposed() && bEnableOprate ? GetOprateDistance() : 0);
  // The player reads the tips, but his hero has walked away, or another hero uses the object.
  if (HeroInReach() != &player && tipViewers.contains(player.ID)) ShowTips(player, false);
}

SkillBtnState UsableObject::ButtonState() const { return SkillBtnState::eTalk; }

void UsableObject::OnButtonChanged(Player& player, bool gets) {
  OprateTimes = 0;
  if (gets) OnOprateStart();
  LMEvent_MapItemShowName name{.bShow = gets, .Name = gets ? "商店" : ""};  // "shop". Views show names of their own
  AddOfferToName(name);
  ShowName(*this, player, std::move(name));
  if (!gets) ShowTips(player, false);
}

void UsableObject::ShowTips(const Player& player, bool show) {
  if (show) {
    tipViewers.insert(player.ID);
  } else {
    tipViewers.erase(player.ID);
  }
  SendShowTips(player.PlayerUinID, show);
}

void UsableObject::OnButtonPress(Player& player) {
  TriggerOprate(player);
  if (SetNullOnOprate) ReleaseButton();  // at his next step, the hero gets the button again
}

void UsableObject::SetHideNameBetweenPresses() {
  const bool isAfterPress = OprateTimes == 1 || OprateTimes == 2;
  if (!isAfterPress) return ReleaseButton();
  if (HeroInReach()) X2MBridge::Send_LMEvent_MapItemShowName(ID, false, HeroInReach()->IsSelf);
}

void ShowName(BaseEntity& thing, const Player& hero, LMEvent_MapItemShowName name) {
  if (!hero.IsSelf) return;
  name.entityID = thing.ID;
  if (!name.bShow) return X2MBridge::Post(std::move(name));
  thing.OnceViewIsBound([&thing, name] {
    WorldMgr* const world = WorldMgr::Get();
    const Player* const host = world ? world->EntHost() : nullptr;
    if (host && host->OptTarget.Get() == &thing) X2MBridge::Post(name);
  });
}

void ListenToPlayerMoves(const Handler<Player&>& callback) {
  WorldMgr* const world = WorldMgr::Get();
  if (!world) return;
  for (Player* const player : world->GetPlayers()) {
    if (player->MoveComp) player->MoveComp->AddActionPlayerMove(callback);
  }
}

void StopListeningToPlayerMoves(const Handler<Player&>& callback) {
  WorldMgr* const world = WorldMgr::Get();
  if (!world) return;
  for (Player* const player : world->GetPlayers()) {
    if (player->MoveComp) player->MoveComp->RemoveActionPlayerMove(callback);
  }
}
