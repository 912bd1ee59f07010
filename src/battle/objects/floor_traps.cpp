#include "battle/objects/floor_traps.h"

#include <algorithm>

#include "battle/combat/buff_mgr.h"
#include "battle/entity/player.h"
#include "battle/objects/operable.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"
#include "shell/events/views.h"
#include "shell/post.h"

// The trap has no body, so this only reads its row. If the row is missing, or has times that can't be read, this is
// logged as an error, and the trap does nothing.
void FloorSpikes::OnBindPhysics(int) {
  const auto row = CDTMgr::Instance().DT_Goods_Goods.GetItemByID(IDType);
  bool isReadable = bool(row);
  const auto seconds = [&](std::string_view cell) {
    isReadable = isReadable && ParseFloat(cell);
    return ParseFP(cell);
  };
  if (row) {
    SwtichToTrapTime = seconds(row->sTimeTrap);
    SwitchToNoTrapTime = seconds(row->sTimeNoTrap);
    _AttackSpace = seconds(row->sAttackSpace);
    _BuffAddSpace = seconds(row->sBuffSpace);
    attack = row->iAttack;
    buffID = row->iBuffID;
  }
  if (buffID > 0 && !CBuffMgr::Exists(buffID)) {
    Diagnostic::Error("the trap {0} has the buff {1}, which does not exist", IDType, buffID);
    buffID = 0;
  }
  if (isReadable) return;
  Diagnostic::Error("the trap {0} has no times that can be read", IDType);
  _bTrapEnable = bNeedSwitch = false;
}

void FloorSpikes::CallStart() {
  BaseEntity::CallStart();
  ListenToPlayerMoves({this, &FloorSpikes::OnPlayerMove});
}

void FloorSpikes::OnDispose() {
  BaseEntity::OnDispose();
  StopListeningToPlayerMoves({this, &FloorSpikes::OnPlayerMove});
  listPlayers.clear();
}

void FloorSpikes::ReleaseRefs() {
  listPlayers.clear();
  BaseEntity::ReleaseRefs();
}

bool FloorSpikes::IsOnTrap(const Player& player) const {
  constexpr FP radius = 0.6_fp;
  return player.Position().DistanceTo(Position()) < radius;
}

void FloorSpikes::OnPlayerMove(Player& player) {
  const Ref<Player> hero(&player);
  const bool isListed = std::ranges::find(listPlayers, hero) != listPlayers.end();
  if (!isListed && IsOnTrap(player)) listPlayers.push_back(hero);
  if (isListed && !IsOnTrap(player)) std::erase(listPlayers, hero);
}

void FloorSpikes::FrameTick() {
  BaseEntity::FrameTick();
  if (IsDisposed()) return;
  if (_bTrapEnable) {
    for (const auto& player : std::vector(listPlayers)) {
      // A hero may have left the trap without a call of OnPlayerMove(): by the charge of an active skill.
      if (!player->GetIsDead() && IsOnTrap(*player)) ApplyEffect(*player);
    }
  }
  const FP now = TimerSystem::Get()->AliveTime(), turn = _bTrapEnable ? SwitchToNoTrapTime : SwtichToTrapTime;
  if (!bNeedSwitch || now - _switchTime <= turn) return;
  _switchTime = now;
  _bTrapEnable = !_bTrapEnable;
  OnceViewIsBound([this, trap = _bTrapEnable] {
    X2MBridge::Post(LMEvent_Map_ChangeTrapState{.Entity = Ref<BaseEntity>(this), .bTrap = trap});
  });
}

bool FloorSpikes::TryStartCooldown(FP& last, FP interval) const {
  const FP now = TimerSystem::Get()->AliveTime();
  if (now - last <= interval) return false;
  last = now;
  return true;
}

void FloorSpikes::GiveBuff(Player& player) {
  if (TryStartCooldown(timeBuffAdd, _BuffAddSpace) && buffID > 0) player.AddBuff(buffID);
}

void FloorSpikes::ApplyEffect(Player& player) {
  if (player.IsInvisible) return;
  // A hero who is immune to the buff's element, such as fire, isn't hurt. But the interval begins again for all heroes.
  if (TryStartCooldown(timeAttack, _AttackSpace) && !mWorldMgr->CheckImmuneElem(&player, buffID)) {
    player.BeHit({.src = Body(), .num = attack});
  }
  GiveBuff(player);
}

void MudPatch::CallAwake() {
  FloorSpikes::CallAwake();
  bNeedSwitch = false;
}

void MudPatch::ApplyEffect(Player& player) { GiveBuff(player); }
