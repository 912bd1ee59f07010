/*
 * Lets a player near a dead hero bring him back after a countdown. Movement callbacks store the
 * player in reach in playerObj and offer him the talk button, TriggerOprate() starts the
 * countdown, and FrameTick() advances it until OnRevive(). While playerObj is set, moves of other
 * players are ignored, so it must be cleared before somebody else can help.
 */
#include "battle/entity/revive_comp.h"

#include "battle/entity/move_comp.h"
#include "battle/entity/player.h"
#include "battle/sync/frame_time.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "platform/text.h"
#include "shell/app/common_function.h"
#include "shell/post.h"

Player& CReviveComp::Dead() const { return static_cast<Player&>(*mEntity); }

void CReviveComp::CallStart() {
  constexpr int reviveTime = 1001;
  BaseComponent::CallStart();
  const auto row = CDTMgr::Instance().DT_Global.GetItemByID(reviveTime);
  // A missing row or unreadable number gives 0, and then the first tick of the countdown revives
  // him.
  reviveTimeCfg = row ? ParseInt(row->sParam1).value_or(0) : 0;
  for (Player* const player : WorldMgr::Get()->GetPlayers()) {
    if (player->MoveComp) player->MoveComp->AddActionPlayerMove({this, &CReviveComp::OnPlayerMove});
  }
}

void CReviveComp::CallDestroy() {
  BaseComponent::CallDestroy();
  // Needs playerObj, so it comes before the reset below.
  SetHideName();
  if (playerObj && playerObj->OptTarget.Get() == mEntity) playerObj->OptTarget = nullptr;
  playerObj = nullptr;
  WorldMgr* const world = WorldMgr::Get();
  if (!world) return;
  for (Player* const player : world->GetPlayers()) {
    if (player->MoveComp) player->MoveComp->RemoveActionPlayerMove({this, &CReviveComp::OnPlayerMove});
  }
}

void CReviveComp::OnPlayerMove(Player& player) {
  if (&player == mEntity || (playerObj && playerObj.Get() != &player)) return;
  constexpr FP reach = 2.5_fp;
  // The limit itself is outside: at 2.4 he can help, at 2.5 he can't.
  if (player.Position().DistanceTo(Dead().Position()) >= reach) {
    SetHideName();
    StopRevive();
    if (playerObj) playerObj->OptTarget = nullptr;
    playerObj = nullptr;
    return;
  }
  if (bRevive || playerObj) return;
  playerObj = Ref<Player>(&player);
  if (player.GetSkillBtnState() == SkillBtnState::eTalk) return;
  player.SetSkillBtnState(SkillBtnState::eTalk);
  player.OptTarget = Ref<BaseEntity>(mEntity);
  X2MBridge::Send_LMEvent_MapItemShowName(mEntity->ID, true, "", player.IsSelf);
}

void CReviveComp::SetHideName() {
  // A button that shows something else by now is left alone.
  if (!playerObj || playerObj->GetSkillBtnState() != SkillBtnState::eTalk) return;
  playerObj->SetSkillBtnState(SkillBtnState::eNull);
  X2MBridge::Send_LMEvent_MapItemShowName(mEntity->ID, false, "", playerObj->IsSelf);
}

void CReviveComp::TriggerOprate(Player&) {
  // Another press during the countdown doesn't start it again.
  if (!bRevive) {
    bRevive = true;
    curReviveTime = 0;
    X2MBridge::Send_LMEvent_PlayerRevive(mEntity->ID, 0, true, false);
  }
  SetHideName();
}

void CReviveComp::StopRevive() {
  if (!bRevive) return;
  bRevive = false;
  curReviveTime = 0;
  playerObj = nullptr;
  X2MBridge::Send_LMEvent_PlayerRevive(mEntity->ID, 0, false, true);
}

void CReviveComp::FrameTick() {
  BaseComponent::FrameTick();
  if (playerObj && playerObj->IsDisposed()) {  // he left the game: the next one may help
    StopRevive();
    playerObj = nullptr;
  }
  if (playerObj && playerObj->IsDead() && !bRevive) {  // nor does who fell beside him keep the others away
    SetHideName();
    playerObj = nullptr;
  }
  // The time passed so far is kept.
  if (!bRevive || WorldMgr::Get()->AllPlayerIsDead()) return;  // with the last one the game is over
  curReviveTime += LogicFrameDelta;
  if (curReviveTime <= reviveTimeCfg) {
    // With 3000 ms configured, 1500 ms passed are sent as 0.5. A configured 0 never gets here,
    // since the time passed is already greater.
    return X2MBridge::Send_LMEvent_PlayerRevive(mEntity->ID, curReviveTime / reviveTimeCfg, false, false);
  }
  constexpr int revived = 20011;
  CSoundMgr::LPlaySound(revived);
  StopRevive();
  Dead().OnRevive();
}
