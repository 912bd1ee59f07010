/*
 * Lets hazards hurt heroes and push them about. From CallStart() to OnDispose(), the steps of
 * heroes reach OnPlayerMove(), which notes where they are and may start a countdown; FrameTick()
 * carries out what is due, and OnSwitched() resets or starts the state that depends on SetOn().
 * Burning tiles are the exception: they only remember who stands on them, and ScatteredHazardTurns
 * does the damage.
 */
#include "battle/objects/theme_hazards.h"

#include "battle/entity/ai_entity.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/objects/operable.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "shell/events/effects.h"
#include "shell/post.h"

static constexpr std::string_view warningEffect = "circle_Pev";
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
  // Set before OnSwitched(), whose overrides read IsOn(). They also run if nothing has changed.
  isOn = on;
  SetActive(on);
  OnSwitched();
}

bool ThemeHazard::IsNear(const BaseEntity& entity, FP range) const {
  return entity.Position().DistanceTo(Position()) < range;
}

void ThemeHazard::HurtHeroes(FP range, int damage, int buff) {
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (player->IsDead() || !IsNear(*player, range)) continue;
    player->BeHit({.num = damage});
    if (buff > 0) mWorldMgr->SendBuff(player, buff);
  }
}

void ThemeHazard::ShowEffect(std::string_view node, FP duration) {
  X2MBridge::Post(
      LMEvent_PlayMechanismEffect{.Ent = Ref(this), .path = std::string(node), .bActive = true, .duration = duration});
}

void ThemeHazard::HideEffect(std::string_view node) {
  X2MBridge::Post(LMEvent_PlayMechanismEffect{.Ent = Ref(this), .path = std::string(node), .bActive = false});
}

// --- quicksand

static constexpr FP quicksandRadius = 4, middleRadius = 2;

// Where the player steers his hero; zero: nowhere.
static TSVector2 Steering(const Player& player) { return player.IsDizzy() ? TSVector2() : player.Input.inputDir; }

// Undoes the speed and animation that QuicksandHazard::FrameTick() has set. It is needed wherever
// the quicksand lets go of a hero: when he leaves, at switching off and at disposal.
static void ReleaseHero(Player& player) {
  if (!player.MoveComp) return;
  player.MoveComp->ResetSpdAndDir();
  player.MoveComp->SetEnablePlayRunAnim(true);
}

void QuicksandHazard::CallStart() {
  ThemeHazard::CallStart();
  constexpr FP scalePerMeter = 0.4_fp;  // of the picture
  SetScale(quicksandRadius * scalePerMeter);
}

void QuicksandHazard::OnDispose() {
  ThemeHazard::OnDispose();
  ReleaseAll();
}

void QuicksandHazard::OnSwitched() {
  if (!IsOn()) ReleaseAll();
}

bool QuicksandHazard::Holds(const Player& player) const {
  const auto zone = zones.find(player.ID);
  return zone != zones.end() && zone->second != Zone::Outside;
}

void QuicksandHazard::ReleaseAll() {
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (Holds(*player)) ReleaseHero(*player);
  }
}

void QuicksandHazard::OnPlayerMove(Player& player) {
  Zone now = Zone::Outside;
  // The zones are nested: at 1.5 m both tests hold and the second one wins; at 3 m, the hero is at
  // the edge.
  if (IsNear(player, quicksandRadius)) now = Zone::Edge;
  if (IsNear(player, middleRadius)) now = Zone::Middle;
  const Zone before = std::exchange(zones[player.ID], now);
  if (before != Zone::Outside && now == Zone::Outside) ReleaseHero(player);

  const bool hasComeToMiddle = before != Zone::Middle && now == Zone::Middle;
  // Only a step into the middle triggers a strike, and only if none is pending. A hero who stays
  // there isn't struck again until somebody steps in.
  if (!hasComeToMiddle || triggerTime) return;
  triggerTime = mWorldMgr->CurTime();
  ShowEffect(StrikeEffect(), 1.5_fp);
  ShowEffect(warningEffect, 0.6_fp);
}

void QuicksandHazard::FrameTick() {
  ThemeHazard::FrameTick();
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (!Holds(*player) || !player->MoveComp) continue;
    player->MoveComp->SetSpdAndDirTemporarily(VelocityOf(*player));
    player->MoveComp->SetEnablePlayRunAnim(Steering(*player) != TSVector2());
  }
  constexpr FP strikeDelay = 1;  // s
  const bool isStrikeDue = triggerTime && mWorldMgr->CurTime() > *triggerTime + strikeDelay;
  // While IsTrapEnabled is false, a triggered strike stays pending, so no new warning is shown
  // either.
  if (isStrikeDue && IsTrapEnabled) StrikeAllInMiddle();
}

TSVector2 QuicksandHazard::VelocityOf(const Player& player) const {
  constexpr FP pull = 4;
  const TSVector toMiddle = Position() - player.Position();
  // The pull and the hero's own speed are added: with a MoveSpd of 6, he gets away from the middle
  // at 2 and towards it at 10.
  return TSVector2{toMiddle.x, toMiddle.z}.Normalized() * pull + Steering(player).Normalized() * player.MoveSpd;
}

void QuicksandHazard::StrikeAllInMiddle() {
  // Lets the next step into the middle trigger again. The strike hits whoever is there now, so a
  // hero can escape in the second after the warning.
  triggerTime.reset();
  for (Player* const player : mWorldMgr->GetPlayers()) {
    if (IsNear(*player, middleRadius)) Strike(*player);
  }
  for (MonsterEntity* const monster : mWorldMgr->GetMonsters()) {
    if (IsNear(*monster, middleRadius)) Strike(*monster);
  }
}

void QuicksandHazard::Strike(Entity& target) {
  constexpr int damage = 4;
  target.BeHit({.num = damage});
}

// --- the shark

void SharkHazard::Strike(Entity& target) {
  QuicksandHazard::Strike(target);
  const auto* const player = dynamic_cast<const Player*>(&target);
  // Monsters are bitten but not thrown.
  if (!player) return;
  // The hero is thrown in the direction in which the player steers him, or to the right if he stands.
  const TSVector2 steering = Steering(*player);
  const TSVector2 direction = steering != TSVector2() ? steering : TSVector2{1, 0};
  thrownHeroes.insert({player->ID, {direction, mWorldMgr->CurTime()}});
}

TSVector2 SharkHazard::VelocityOf(const Player& player) const {
  constexpr FP throwSpeed = 16;
  const auto thrown = thrownHeroes.find(player.ID);
  // QuicksandHazard::FrameTick() calls this for each hero it holds. In flight, the throw replaces
  // both the pull and his own steering.
  if (thrown == thrownHeroes.end()) return QuicksandHazard::VelocityOf(player);
  return thrown->second.direction.Normalized() * throwSpeed;
}

// A bitten hero flies until he is out of the shark's reach, but for no more than half a second: a rock may stop him.
void SharkHazard::FrameTick() {
  // Enough for a free flight: at a speed of 16, he covers 8 m in this time, and the longest way
  // out from the middle zone is 2 + 4 = 6 m.
  constexpr FP maxFlight = 0.5_fp;
  QuicksandHazard::FrameTick();
  const FP now = mWorldMgr->CurTime();
  for (Player* const player : mWorldMgr->GetPlayers()) {
    const auto thrown = thrownHeroes.find(player->ID);
    if (thrown == thrownHeroes.end()) continue;
    if (!Holds(*player) || now > thrown->second.start + maxFlight) thrownHeroes.erase(thrown);
  }
}

void SharkHazard::OnSwitched() {
  QuicksandHazard::OnSwitched();
  thrownHeroes.clear();
}

// --- burning tiles

static constexpr FP halfTile = 0.6_fp;  // from the middle to each side

void BurningTile::CallAwake() {
  ThemeHazard::CallAwake();
  constexpr FP scalePerMeter = 0.9_fp;
  SetScale(halfTile * scalePerMeter);
}

void BurningTile::OnPlayerMove(Player& player) {
  if (!IsOn()) return;
  const TSVector fromMiddle = player.Position() - Position();
  // A square, not a circle: a hero at 0.5 m on both axes is on the tile, though he is 0.7 m from
  // its middle.
  const bool isOnTile = Abs(fromMiddle.x) < halfTile && Abs(fromMiddle.z) < halfTile;
  if (isOnTile) {
    heroesOnTile.insert(player.ID);
  } else {
    heroesOnTile.erase(player.ID);
  }
}

bool BurningTile::IsTouchedBy(const Player& hero) const { return heroesOnTile.contains(hero.ID); }

// --- spikes

void HazardSpikes::OnSwitched() {
  // Spikes that are switched off before their 2 s are over don't strike, and those switched on
  // again start anew.
  switchedOn.reset();
  if (IsOn()) switchedOn = mWorldMgr->CurTime();
}

void HazardSpikes::FrameTick() {
  ThemeHazard::FrameTick();
  constexpr FP strikeDelay = 2, range = 0.8_fp;  // s, m
  constexpr int damage = 2;
  const bool isStrikeDue = switchedOn && mWorldMgr->CurTime() > *switchedOn + strikeDelay;
  if (!isStrikeDue) return;
  HurtHeroes(range, damage, strikeBuff);
  switchedOn.reset();
}

// --- lightning plates

static constexpr FP plateRange = 2, warningTime = 1.5_fp;  // m, s
static constexpr std::string_view circleEffect = "JiGuan_DianQuan";

void LightningPlate::OnPlayerMove(Player& player) {
  // IsTrapEnabled only matters here: a plate that has begun its warning goes through to the end,
  // even if the fight is over.
  if (phase != Phase::Waiting || !IsTrapEnabled || !IsNear(player, plateRange)) return;
  phase = Phase::Warning;
  warningStart = mWorldMgr->CurTime();
  ShowEffect(warningEffect, warningTime);
}

void LightningPlate::FrameTick() {
  ThemeHazard::FrameTick();
  if (phase == Phase::Waiting) return;
  // The strike comes after 1.5 s, and the circle lasts from 1.9 s to 3.9 s. The end is tested
  // first, so a plate that wasn't ticked for longer than that returns to waiting without a strike.
  constexpr FP circleStart = warningTime + 0.4_fp, circleEnd = circleStart + 2;  // s after the warning began
  const FP now = mWorldMgr->CurTime(), passed = now - warningStart;
  if (passed > circleEnd) {
    HideEffect(circleEffect);
    phase = Phase::Waiting;
    return;
  }
  if (phase == Phase::Warning && passed > warningTime) {
    constexpr int damage = 2;
    constexpr std::string_view strikeEffect = "JiGuan_DianJi";
    HurtHeroes(plateRange, damage, strikeBuff);
    ShowEffect(strikeEffect, 0.5_fp);
    phase = Phase::Struck;
  }
  if (phase == Phase::Struck && passed > circleStart) {
    ShowEffect(circleEffect, untilHidden);
    // Delays the circle's own damage by 1 s, to about 2.9 s. A second hurt would be due after 3.9
    // s, when the plate has already ended: a hero who stays loses 2 + 1.
    lastCircleHurt = now;
    phase = Phase::Circle;
  }
  constexpr FP hurtInterval = 1;  // s
  if (phase == Phase::Circle && now > lastCircleHurt + hurtInterval) {
    constexpr int damage = 1;
    HurtHeroes(plateRange, damage, noBuff);
    lastCircleHurt = now;
  }
}
