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

// The trap has no body, so this only reads its row.
void FloorTrap::OnBindPhysics(int) {
  row = CDTMgr::Instance().DT_Goods_Goods.GetItemByID(IDType);
  if (row) {
    const std::string_view times[] = {row->sTimeTrap, row->sTimeNoTrap, row->sAttackSpace, row->sBuffSpace};
    isUsable = std::ranges::all_of(times, [](std::string_view time) { return ParseFloat(time).has_value(); });
    buffCooldown.interval = ParseFP(row->sBuffSpace);
    buffID = row->iBuffID;
  }
  if (buffID > 0 && !CBuffMgr::Exists(buffID)) {
    Diagnostic::Error("the trap {0} has the buff {1}, which does not exist", IDType, buffID);
    buffID = 0;
  }
  if (!isUsable) Diagnostic::Error("the trap {0} has no times that can be read", IDType);
}

// --- the heroes on the trap

void FloorTrap::CallStart() {
  BaseEntity::CallStart();
  ListenToPlayerMoves({this, &FloorTrap::OnPlayerMove});
}

void FloorTrap::OnDispose() {
  BaseEntity::OnDispose();
  StopListeningToPlayerMoves({this, &FloorTrap::OnPlayerMove});
  heroesOnTrap.clear();
}

bool FloorTrap::IsOnTrap(const Player& player) const {
  constexpr FP radius = 0.6_fp;
  return player.Position().DistanceTo(Position()) < radius;
}

void FloorTrap::OnPlayerMove(Player& player) {
  const Ref<Player> hero(&player);
  const bool wasOnTrap = std::ranges::find(heroesOnTrap, hero) != heroesOnTrap.end();
  const bool isOnTrap = IsOnTrap(player);
  if (isOnTrap && !wasOnTrap) heroesOnTrap.push_back(hero);
  if (wasOnTrap && !isOnTrap) std::erase(heroesOnTrap, hero);
}

void FloorTrap::FrameTick() {
  BaseEntity::FrameTick();
  if (!IsDisposed() && isUsable) OnTick();
}

void FloorTrap::AffectHeroes() {
  const auto heroes = heroesOnTrap;  // a copy, in case a hit changes the list
  for (const auto& hero : heroes) {
    // The charge of an active skill may have moved a hero off the trap without a call of OnPlayerMove().
    if (!IsDeadOrRemoved(hero.Get()) && IsOnTrap(*hero)) Affect(*hero);
  }
}

bool FloorTrap::Cooldown::TryStart(const Player& hero) {
  const FP now = TimerSystem::Get()->AliveTime();
  FP& start = starts[hero.ID];
  if (now - start <= interval) return false;
  start = now;
  return true;
}

void FloorTrap::GiveBuff(Player& hero) {
  if (buffCooldown.TryStart(hero) && buffID > 0) hero.AddBuff(buffID);
}

// --- spikes

void FloorSpikes::OnBindPhysics(int id) {
  FloorTrap::OnBindPhysics(id);
  if (!isUsable) return;
  timeIn = ParseFP(row->sTimeTrap);
  timeOut = ParseFP(row->sTimeNoTrap);
  damage = row->iAttack;
  hitCooldown.interval = ParseFP(row->sAttackSpace);
}

void FloorSpikes::OnTick() {
  if (areOut) AffectHeroes();
  const FP now = TimerSystem::Get()->AliveTime();
  const bool isTurnOver = now - lastTurn > (areOut ? timeOut : timeIn);
  if (!isTurnOver) return;
  lastTurn = now;
  areOut = !areOut;
  OnceViewIsBound([this, areOut = areOut] {
    X2MBridge::Post(LMEvent_Map_ChangeTrapState{.Entity = Ref<BaseEntity>(this), .bTrap = areOut});
  });
}

void FloorSpikes::Affect(Player& hero) {
  if (hero.IsInvisible) return;
  // A hero who is immune to the buff's element, such as fire, isn't hurt. But the cooldown begins all the same.
  const bool isHit = hitCooldown.TryStart(hero) && !mWorldMgr->CheckImmuneElem(&hero, buffID);
  if (isHit) hero.BeHit({.num = damage});
  GiveBuff(hero);
}
