#include "battle/objects/operable.h"

#include "battle/entity/move_comp.h"
#include "battle/entity/player.h"
#include "battle/world/game_mgr.h"
#include "battle/world/world_mgr.h"
#include "shell/events/screen.h"
#include "shell/nodes/bridges.h"

namespace {

// The game's bus finds the key of each object by the part that all of them share.
std::string DestroyedKey(const BaseEntity& object) { return EntityEvent::PLAYER_DESTROYED + std::to_string(object.ID); }

constexpr eFakeEventIdDefs heard[] = {EventId::M2L_DisableOprate, EventId::M2L_TransmitData};

}  // namespace

void ForgetTarget(Player* player, const BaseEntity& target, SkillBtnState own) {
  if (!player || player->OptTarget.Get() != &target) return;
  player->OptTarget = nullptr;
  if (player->GetSkillBtnState() == own) player->SetSkillBtnState(SkillBtnState::eNull);
}

CPlayerOprateEntityBase::CPlayerOprateEntityBase() = default;
CPlayerOprateEntityBase::~CPlayerOprateEntityBase() = default;

void CPlayerOprateEntityBase::CallAwake() {
  BaseEntity::CallAwake();
  if (const auto bridge = X2LBridge::Instance()) {
    for (const auto key : heard) bridge->AttachListener(key, this);
  }
  GameMgr::AddEvent(DestroyedKey(*this), {this, &CPlayerOprateEntityBase::OnPlayerDetroyed});
}

void CPlayerOprateEntityBase::CallStart() {
  BaseEntity::CallStart();
  FollowPlayerMoves({this, &CPlayerOprateEntityBase::OnPlayerMove}, true);
}

void CPlayerOprateEntityBase::OnDispose() {
  BaseEntity::OnDispose();
  FollowPlayerMoves({this, &CPlayerOprateEntityBase::OnPlayerMove}, false);
  if (const auto bridge = X2LBridge::Instance(); bridge && ListenerStatus != AttachableStatus::Detached) {
    for (const auto key : heard) bridge->DetachListener(key, this);
  }
  GameMgr::RemoveEvent(DestroyedKey(*this));
  ForgetTarget(playerObj.Get(), *this, SkillBtnState::eTalk);
  playerObj = nullptr;
}

void CPlayerOprateEntityBase::LetGo() {
  playerObj = nullptr;
  BaseEntity::LetGo();
}

bool CPlayerOprateEntityBase::HandleEvent(BaseEvent& inEvent) {
  switch (inEvent.EventKey()) {
    case EventId::M2L_TransmitData: return OnTransmitData(inEvent.As<MLEvent_TransmitData>());
    case EventId::M2L_DisableOprate: return OnDisableOprate(inEvent.As<MLEvent_DisableOprate>());
    default: return false;
  }
}

void CPlayerOprateEntityBase::OnPlayerMove(Player& player) {
  if (IsDisposed() || (playerObj && playerObj.Get() != &player)) return;
  if (bEnableOprate && player.Position().DistanceTo(Position()) < GetOprateDistance()) {
    if (!playerObj) InInteractiveDistance(player);
    return;
  }
  OprateTimes = 0;
  SetHideName();
}

void CPlayerOprateEntityBase::InInteractiveDistance(Player& player) {
  playerObj = Ref<Player>(&player);
  if (player.GetSkillBtnState() == SkillBtnState::eTalk) return;  // the button is another object's
  player.SetSkillBtnState(SkillBtnState::eTalk);
  player.OptTarget = Ref<BaseEntity>(this);
  OnOprateStart();
  X2MBridge::Send_LMEvent_MapItemShowName(ID, true, "商店", player.IsSelf);
}

void CPlayerOprateEntityBase::SetHideName() {
  if (!playerObj) return;
  if (playerObj->GetSkillBtnState() == SkillBtnState::eTalk) {
    playerObj->SetSkillBtnState(SkillBtnState::eNull);
    X2MBridge::Send_LMEvent_MapItemShowName(ID, false, "", playerObj->IsSelf);
  }
  playerObj->OptTarget = nullptr;
  playerObj = nullptr;
}

void CPlayerOprateEntityBase::SetHideNameBetweenPresses() {
  if (!playerObj) return;
  const bool between = OprateTimes == 1 || OprateTimes == 2;
  if (playerObj->GetSkillBtnState() == SkillBtnState::eTalk) {
    if (!between) playerObj->SetSkillBtnState(SkillBtnState::eNull);
    X2MBridge::Send_LMEvent_MapItemShowName(ID, false, "", playerObj->IsSelf);
  }
  if (between) return;
  OprateTimes = 0;
  SendShowTips(playerObj->PlayerUinID, false);
  playerObj->OptTarget = nullptr;
  playerObj = nullptr;
}

void CPlayerOprateEntityBase::OnPlayerDetroyed(const std::string&, int, const EventArgs& args) {
  if (args.empty() || !playerObj || args[0].Entity<Player>() != playerObj.Get()) return;
  OprateTimes = 0;  // in the middle of two presses it would keep him
  SetHideName();
}

void FollowPlayerMoves(Handler<Player&> callback, bool follow) {
  WorldMgr* const world = WorldMgr::Get();
  if (!world) return;
  for (Player* const player : world->GetPlayers()) {
    if (!player->MoveComp) continue;
    if (follow) {
      player->MoveComp->AddActionPlayerMove(callback);
    } else {
      player->MoveComp->RemoveActionPlayerMove(callback);
    }
  }
}
