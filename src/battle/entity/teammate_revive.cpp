// How a friend revives a dead hero: the friend presses the context button near the body, and stays there until the time
// is over.
#include "battle/entity/teammate_revive.h"

#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/world/frame_time.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/constants.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/post.h"

Player& CReviveComp::DeadHero() const { return static_cast<Player&>(*mEntity); }  // only heroes have this component

void CReviveComp::CallStart() {
  constexpr int revivalMs = 1001;  // id of a global setting
  BaseComponent::CallStart();
  duration = CDTMgr::Instance().DT_Global.Number(revivalMs).value_or(0);
  for (Player* const player : WorldMgr::Get()->GetPlayers()) {
    if (player->MoveComp) player->MoveComp->AddActionPlayerMove({this, &CReviveComp::OnPlayerMove});
    OnPlayerMove(*player);  // he may stand beside the dead hero already
  }
}

void CReviveComp::CallDestroy() {
  BaseComponent::CallDestroy();
  ReleaseButton();
  // The next map has begun, and revives all heroes. Otherwise, the bar would begin half full at the next death.
  if (std::exchange(reviver, nullptr)) X2MBridge::Post(LMEvent_PlayerRevive{.entityID = mEntity->ID, .bEnd = true});
  WorldMgr* const world = WorldMgr::Get();
  if (!world) return;
  for (Player* const player : world->GetPlayers()) {
    if (player->MoveComp) player->MoveComp->RemoveActionPlayerMove({this, &CReviveComp::OnPlayerMove});
  }
}

void CReviveComp::OnPlayerMove(Player& player) {
  if (&player == mEntity) return;
  constexpr FP reach = 2.5_fp;  // m
  const bool isInReach = player.Position().DistanceTo(DeadHero().Position()) < reach;
  UpdateHeroInReach(player, reach);
  if (reviver.Get() == &player && !isInReach) StopRevive(End::FriendLeft);
}

BaseEntity& CReviveComp::GetEntity() { return *mEntity; }
SkillBtnState CReviveComp::ButtonState() const { return SkillBtnState::eTalk; }
void CReviveComp::OnButtonChanged(Player& player, bool gets) {
  X2MBridge::Send_LMEvent_MapItemShowName(mEntity->ID, gets, player.IsSelf);
}

void CReviveComp::TriggerOprate(Player& player) {
  if (reviver) return;
  reviver = Ref<Player>(&player);
  passedTime = 0;
  X2MBridge::Post(LMEvent_PlayerRevive{.entityID = mEntity->ID, .bStart = true});
  OnWantsButtonChanged();
}

void CReviveComp::StopRevive(End end) {
  if (!reviver) return;
  if (end == End::Revived) ReleaseButton();
  reviver = nullptr;
  OnWantsButtonChanged();  // another friend beside the dead hero can revive him now
  X2MBridge::Post(LMEvent_PlayerRevive{.entityID = mEntity->ID, .bEnd = true, .isUp = end == End::Revived});
  DeadHero().OnRoleReviveSucc();
}

void CReviveComp::FrameTick() {
  BaseComponent::FrameTick();
  if (reviver && reviver->IsDisposed()) StopRevive(End::FriendLeft);  // his player has left the game
  if (!reviver || WorldMgr::Get()->AllPlayerIsDead()) return;
  passedTime += LogicFrameDelta;
  if (passedTime <= duration) {
    return X2MBridge::Post(LMEvent_PlayerRevive{.entityID = mEntity->ID, .progress = passedTime / duration});
  }
  constexpr int revivalSound = 20011;
  CSoundMgr::LPlaySound(revivalSound);
  StopRevive(End::Revived);
  Player& hero = DeadHero();
  hero.OnRevive();        // takes this component from him
  hero.ProtectRevived();  // he stands among the monsters that fight his friend
}
