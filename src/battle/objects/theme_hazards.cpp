#include "battle/objects/theme_hazards.h"

#include "battle/entity/ai_entity.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/objects/operable.h"
#include "battle/objects/theme_hazard_turns.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/events/effects.h"
#include "shell/post.h"

static constexpr std::string_view WarnEffPath = "circle_Pev";
static constexpr int strikeBuff = 9523, noBuff = 0;  // of spikes and lightning plates

void ThemeHazard::CallStart() {
  BaseEntity::CallStart();
  ListenToPlayerMoves({this, &ThemeHazard::OnPlayerMove});
}

void ThemeHazard::OnDispose() {
  BaseEntity::OnDispose();
  StopListeningToPlayerMoves({this, &ThemeHazard::OnPlayerMove});
}

void ThemeHazard::OnSetScale(FP scale) { transform->SetScale(TSVector::one * scale); }

void ThemeHazard::SetOn(bool on) {
  isOn = on;
  SetActive(on);
  OnSwitched();
}

bool ThemeHazard::IsNear(const BaseEntity& entity, FP range) const {
  return entity.Position().DistanceTo(Position()) < range;
}

void ThemeHazard::Hurt(Entity& target, int damage) { target.BeHit({.src = Body(), .num = damage}); }

void ThemeHazard::HurtHeroes(FP range, int damage, int buff) {
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (player->IsDead() || !IsNear(*player, range)) continue;
    Hurt(*player, damage);
    if (buff > 0) mWorldMgr->SendBuff(player, buff);
  }
}

void ThemeHazard::PlayEffect(std::string_view path, bool active, FP duration) {
  X2MBridge::Post(LMEvent_PlayMechanismEffect{
      .Ent = Ref(this), .path = std::string(path), .bActive = active, .duration = duration});
}

// --- quicksand

static constexpr FP OutRange = 4, InRange = 2;  // the radius of the quicksand, and of its middle

// Where the player steers his hero; zero: nowhere.
static TSVector2 Steering(const Player& player) { return player.IsDizzy() ? TSVector2() : player.Input.inputDir; }

static void ReleaseHero(Player& player) {
  if (!player.MoveComp) return;
  player.MoveComp->ResetSpdAndDir();
  player.MoveComp->SetEnablePlayRunAnim(true);
}

void QuicksandHazard::CallStart() {
  ThemeHazard::CallStart();
  constexpr FP ScaleRadiusRate = 0.4_fp;  // the picture's scale for each m of the radius
  SetScale(OutRange * ScaleRadiusRate);
}

void QuicksandHazard::OnDispose() {
  ThemeHazard::OnDispose();
  ReleaseAll();
}

void QuicksandHazard::OnSwitched() {
  if (!IsOn()) ReleaseAll();
}

bool QuicksandHazard::Holds(const Player& player) const {
  const auto found = mPlayerRangeDic.find(player.ID);
  return found != mPlayerRangeDic.end() && found->second.inOutRange;
}

void QuicksandHazard::ReleaseAll() {
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (Holds(*player)) ReleaseHero(*player);
  }
}

void QuicksandHazard::OnPlayerMove(Player& player) {
  const PlayerRangeData now{.inOutRange = IsNear(player, OutRange), .inInRange = IsNear(player, InRange)};
  const PlayerRangeData before = std::exchange(mPlayerRangeDic[player.ID], now);
  if (before.inOutRange && !now.inOutRange) ReleaseHero(player);
  if (!before.inInRange && now.inInRange) TriggerTrap();
}

void QuicksandHazard::TriggerTrap() {
  if (std::exchange(bTriggerTrap, true)) return;
  TriggerTrapTime = mWorldMgr->CurTime();
  PlayEffect(mAtkEffPath(), true, 1.5_fp);
  PlayEffect(WarnEffPath, true, 0.6_fp);
}

void QuicksandHazard::FrameTick() {
  ThemeHazard::FrameTick();
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (!Holds(*player) || !player->MoveComp) continue;
    player->MoveComp->SetSpdAndDirTemporarily(GetSinkVec(*player));
    player->MoveComp->SetEnablePlayRunAnim(Steering(*player) != TSVector2());
  }
  constexpr FP TrapAtkDelay = 1;  // s
  if (bTriggerTrap && IsTrapEnabled && mWorldMgr->CurTime() > TriggerTrapTime + TrapAtkDelay) Attack();
}

TSVector2 QuicksandHazard::GetSinkVec(const Player& player) const {
  constexpr FP SinkSpeed = 4;
  const TSVector toMiddle = Position() - player.Position();
  return TSVector2{toMiddle.x, toMiddle.z}.Normalized() * SinkSpeed + Steering(player).Normalized() * player.MoveSpd;
}

void QuicksandHazard::Attack() {
  bTriggerTrap = false;
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (IsNear(*player, InRange)) TriHurt(*player);
  }
  for (MonsterEntity* const monster : mWorldMgr->GetMonsters()) {
    if (IsNear(*monster, InRange)) TriHurt(*monster);
  }
}

void QuicksandHazard::TriHurt(Entity& target) {
  constexpr int damage = 4;
  Hurt(target, damage);
}

// --- the shark

void SharkHazard::TriHurt(Entity& target) {
  QuicksandHazard::TriHurt(target);
  const auto* const player = dynamic_cast<const Player*>(&target);
  if (!player) return;
  const TSVector2 steering = Steering(*player);
  const TSVector2 direction = steering != TSVector2() ? steering : TSVector2{1, 0};
  popingPlayerLst.insert({player->ID, {direction, mWorldMgr->CurTime()}});
}

TSVector2 SharkHazard::GetSinkVec(const Player& player) const {
  constexpr FP popOutSpeed = 16;
  const auto thrown = popingPlayerLst.find(player.ID);
  if (thrown == popingPlayerLst.end()) return QuicksandHazard::GetSinkVec(player);
  return thrown->second.PopOutVec.Normalized() * popOutSpeed;
}

// A bitten hero flies until he is out of the shark's reach, but for no more than half a second: a rock may stop him.
void SharkHazard::FrameTick() {
  constexpr FP maxFlight = 0.5_fp;
  QuicksandHazard::FrameTick();
  const FP now = mWorldMgr->CurTime();
  for (Player* const player : mWorldMgr->GetPlayers()) {
    const auto thrown = popingPlayerLst.find(player->ID);
    if (thrown == popingPlayerLst.end()) continue;
    if (!Holds(*player) || now > thrown->second.start + maxFlight) popingPlayerLst.erase(thrown);
  }
}

void SharkHazard::OnSwitched() {
  QuicksandHazard::OnSwitched();
  popingPlayerLst.clear();
}

// --- burning tiles

static constexpr FP lenOfSide = 0.6_fp;  // half of it, in fact: the tile reaches so far to each side

void BurningTile::CallAwake() {
  ThemeHazard::CallAwake();
  constexpr FP scaleRadiusRate = 0.9_fp;
  SetScale(lenOfSide * scaleRadiusRate);
}

void BurningTile::OnPlayerMove(Player& player) {
  if (!IsOn()) return;
  const TSVector fromMiddle = player.Position() - Position();
  const bool isOnTile = Abs(fromMiddle.x) < lenOfSide && Abs(fromMiddle.z) < lenOfSide;
  if (isOnTile == heroesOnTile.contains(player.ID)) return;
  if (isOnTile) {
    heroesOnTile.insert(player.ID);
  } else {
    heroesOnTile.erase(player.ID);
  }
  if (RoomMgrHelper) RoomMgrHelper->AddPlayerHurtData(player, isOnTile);
}

// --- spikes

void HazardSpikes::OnSwitched() {
  triggerTime = mWorldMgr->CurTime();
  bIsAtkFinish = !IsOn();
}

void HazardSpikes::FrameTick() {
  ThemeHazard::FrameTick();
  constexpr FP WarnInterval = 2, trapRange = 0.8_fp;  // s, m
  constexpr int damage = 2;
  if (bIsAtkFinish || mWorldMgr->CurTime() <= triggerTime + WarnInterval) return;
  HurtHeroes(trapRange, damage, strikeBuff);
  bIsAtkFinish = true;
}

// --- lightning plates

static constexpr FP triggerRadius = 2, warnInterval = 1.5_fp;  // m, s

void LightningPlate::OnPlayerMove(Player& player) {
  if (isTriggered || !IsTrapEnabled || !IsNear(player, triggerRadius)) return;
  SetWarn(true);
  isTriggered = true;
  lastTriggerTime = mWorldMgr->CurTime();
}

void LightningPlate::SetWarn(bool on) {
  constexpr int strikeDamage = 2;
  constexpr std::string_view strikeEffect = "JiGuan_DianJi";
  isWarning = on;
  if (on) return PlayEffect(WarnEffPath, true, warnInterval);
  HurtHeroes(triggerRadius, strikeDamage, strikeBuff);
  PlayEffect(strikeEffect, true, 0.5_fp);
}

void LightningPlate::SetLightningCircle(bool on) {
  constexpr std::string_view circleEffect = "JiGuan_DianQuan";
  constexpr FP untilHidden = -1;
  isLightningCircle = on;
  PlayEffect(circleEffect, on, untilHidden);
  if (on) lightningCirHurtTime = mWorldMgr->CurTime();
}

void LightningPlate::FrameTick() {
  ThemeHazard::FrameTick();
  if (!isTriggered) return;
  constexpr FP circleBegins = warnInterval + 0.4_fp, circleEnds = circleBegins + 2;  // s after the warning began
  const FP now = mWorldMgr->CurTime(), passed = now - lastTriggerTime;
  if (passed > circleEnds) {
    SetLightningCircle(false);
    isTriggered = false;
    return;
  }
  if (isWarning && passed > warnInterval) SetWarn(false);
  if (!isLightningCircle && passed > circleBegins) SetLightningCircle(true);
  constexpr FP lightningCirHurtInterval = 1;  // s
  constexpr int circleDamage = 1;
  if (!isLightningCircle || now <= lightningCirHurtTime + lightningCirHurtInterval) return;
  HurtHeroes(triggerRadius, circleDamage, noBuff);
  lightningCirHurtTime = now;
}
