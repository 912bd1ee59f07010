// Weapons of heroes that do more than shoot or swing. The list at the end has the id of each one.
#include <algorithm>
#include <limits>

#include "battle/bullet/bombs.h"
#include "battle/bullet/orbit_bullet.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/assist_entity.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/objects/boxes.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/thunder_link.h"
#include "battle/weapon/hero_weapon.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/frame_time.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

namespace {

// Towards `direction`, and turned to the right by so many degrees.
Rotation Heading(TSVector direction, FP degreesToRight = 0) {
  return Rotation::Euler(0, MathUtils::getAngle(direction.Normalized()) + degreesToRight, 0);
}

// The middle of the room that a hero of the team has entered last. If this hero isn't in it: where he stands.
TSVector MiddleOfRoom(const Player& player) {
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  return room && room->IsPosInRoom(player.Position()) ? room->GetRoomCenterWorldPos() : player.Position();
}

// An effect that the players see until the weapon calls Hide().
class ShownEffect {
 public:
  void Show(Ref<EffectEntity> created) {
    Hide();
    effect = std::move(created);
  }
  void Hide() {
    if (const auto old = std::exchange(effect, nullptr)) old->DisposeAll();
  }
  // True between Show() and Hide(), unless something else has ended the effect: a dead hero's effects end with the map.
  explicit operator bool() const { return effect && !effect->IsDisposed(); }

  static void EndAfter(int ms, const Ref<EffectEntity>& created) {
    if (!created) return;
    created->AutoDeleteLogic = true;
    created->SetAutoDeletTime(ms);
  }

 private:
  Ref<EffectEntity> effect;
};

// --- guns that keep track of their bullets

// old name: HeroWeapon80021
class SteadyRifle : public HeroGun {  // waits while the bullets of four shots fly
  bool RecordBullets() const override { return true; }
  bool AttackCondition() override {
    constexpr std::size_t limit = 4;
    // A talent adds bullets to each shot. The shot counts until the first of them has ended, so the talent never makes
    // the rifle slower.
    const auto hasEnded = [](const auto& bullet) { return bullet->IsDisposed(); };
    std::erase_if(flyingShots, [&](const auto& bullets) { return std::ranges::any_of(bullets, hasEnded); });
    return flyingShots.size() < limit;
  }
  void OnAttack() override {
    if (!AttackCondition()) return;  // OnChosen() attacks without this check
    CreatedBullets.clear();
    HeroGun::OnAttack();
    // Delayed bullets of the same shot don't count.
    if (!CreatedBullets.empty()) flyingShots.push_back(CreatedBullets);
  }
  std::vector<std::vector<Ref<BulletBaseEntity>>> flyingShots;
};

// Its bullets gather around the hero. Once there are as many as a full charge has steps, the next shot sends them to
// his target.
class Astrolabe : public HeroGun {  // old name: HeroWeapon80028
  bool RecordBullets() const override { return true; }
  void OnAttack() override {
    const auto isLeft = [](const auto& bullet) { return !IsDeadOrRemoved(bullet.Get()); };
    const bool gathersMore = std::ranges::count_if(CreatedBullets, isLeft) < weapon->GetCumulateGridNum();
    if (gathersMore) return HeroGun::OnAttack();  // calls AttackCustom(), as the weapon's attack type says
    for (const auto& bullet : std::exchange(CreatedBullets, {})) {
      auto* const gathered = dynamic_cast<GatheringBullet*>(bullet.Get());
      if (gathered && isLeft(bullet)) gathered->StartTrace(player->AttackTarget());
    }
  }
  void AttackCustom() override {
    for (int left = weapon->BulletsPerShot(); left > 0; --left) {
      const auto bullet = FireSingleBullet({.rot = Heading(player->transform->Forward())});
      auto* const gathered = dynamic_cast<GatheringBullet*>(bullet.Get());
      if (gathered) gathered->SetData(player.Get());
    }
  }
};

// Its bullets stick to walls and enemies. 3 s after the second bullet, beams join all that have stuck, and hurt the
// enemies between them.
class LightningRodGun : public HeroGun {  // old name: HeroWeapon80013
  int firedBullets = 0;                   // since the last beams
  bool isCountingDown = false;            // to the beams, from the second bullet on
  FP timePast;                            // s of the countdown

  bool RecordBullets() const override { return true; }
  void OnInitialize() override {
    HeroGun::OnInitialize();
    CMapMgr::Get()->AddEvent(QVMapEvent::PassRoom, {this, &LightningRodGun::OnPassRoom});
    TimerSystem::Get()->AddToUpdater({this, &LightningRodGun::OnTick});
  }
  void OnPassRoom(const std::string&, int, const EventArgs&) {  // the fight in a room is won
    for (const auto& bullet : std::exchange(CreatedBullets, {})) {
      bullet->IsCached = true;  // a bullet that has just hit must not stick now
      bullet->DisposeAll();
    }
    Restart();
  }
  void OnGotoNextMap() override { Restart(); }  // all bullets have ended with their map
  void Restart() {
    firedBullets = 0;
    isCountingDown = false;
  }
  void OnAttack() override {
    std::erase_if(CreatedBullets, [](const auto& bullet) { return bullet->IsDisposed(); });
    HeroGun::OnAttack();
    firedBullets += bulletsOfLastAttack;
    if (isCountingDown || firedBullets < 2) return;
    timePast = 0;
    isCountingDown = true;
  }
  void OnTick(FP) {
    constexpr FP countdown = 3;  // s
    if (!isCountingDown) return;
    timePast += LogicFrameDeltaFP;
    if (timePast < countdown) return;
    Restart();
    // Bullets that still fly wait for the next beams.
    std::vector<Ref<BulletBaseEntity>> stuck;
    std::erase_if(CreatedBullets, [&](const auto& bullet) {
      if (bullet->AttachedToTarget && !bullet->IsDisposed()) stuck.push_back(bullet);
      return bullet->AttachedToTarget;
    });
    LinkByBeams(stuck);
  }
  void LinkByBeams(const std::vector<Ref<BulletBaseEntity>>& stuck) {
    constexpr int duration = 100;  // ms
    for (const auto& bullet : stuck) {
      if (auto* const rod = dynamic_cast<StickingBomb*>(bullet.Get())) rod->MoveToTarget();
    }
    for (std::size_t i = 0; i < stuck.size() && player; ++i) {
      const BulletBaseEntity& next = *stuck[(i + 1) % stuck.size()];  // the last bullet is joined to the first
      CreateHurtingThunderLink(*player, {stuck[i]->Position(), next.Position()}, duration);
    }
    for (const auto& bullet : stuck) bullet->DisposeAll();
  }
};

// A ring of bullets that circles the hero. The weapon fires a new one only when no bullet of the ring is left.
class MoonRingWeapon : public HeroGun {  // old name: HeroWeapon81105
  bool RecordBullets() const override { return true; }
  void OnPickUp() override {
    HeroGun::OnPickUp();
    Attack();
  }
  bool AttackCondition() override {
    const auto isLeft = [](const auto& member) { return !IsDeadOrRemoved(member.Get()); };
    return std::ranges::none_of(CreatedBullets, [&](const auto& bullet) {
      const auto* const ring = dynamic_cast<CirclingRing*>(bullet.Get());
      return ring && std::ranges::any_of(ring->Members(), isLeft);
    });
  }
  void OnAttack() override {
    if (!AttackCondition()) return;  // OnPickUp() attacks without this check
    EndRing();
    HeroGun::OnAttack();
  }
  void OnGotoNextMap() override { EndRing(); }
  void OnRoleDead() override { EndRing(); }
  void EndRing() {
    for (const auto& bullet : std::exchange(CreatedBullets, {})) {
      const auto* const ring = dynamic_cast<CirclingRing*>(bullet.Get());
      if (!ring) continue;
      for (const auto& member : ring->Members()) member->RemoveFromWorld();
      bullet->RemoveFromWorld();
    }
  }
};

// --- guns that aim in their own way

// old name: HeroWeapon80009
class HornetNest : public HeroGun {  // the bullets of its fan follow the enemies in turn
  void OnAttack() override {
    const auto targets = EnemiesInRange();
    if (targets.empty()) return HeroGun::OnAttack();
    const int count = weapon->AddSideBullets(weapon->BulletsPerShot());
    const ShotOrigin origin = GetShotOrigin();
    fanStep = usualFanStep;
    const FP startAngle = FirstFanAngle(count, fanStep);
    for (int i = 0; i < count; ++i) {
      const auto followTarget = [target = targets[std::size_t(i) % targets.size()]](BulletBaseEntity& bullet) {
        if (IsDeadOrRemoved(target.Get())) return;
        bullet.OriginTraceTarget = bullet.TraceTarget = target.Get();
        bullet.TraceTargetList = {target.Get()};
      };
      const FanBullet bullet{.startAngle = startAngle, .index = i, .showEff = i == 0, .onCreate = followTarget};
      Later(FP(i * weapon->GetBulletInterval()) / 1000, [=, this] { FireFanBullet(origin, bullet); });
    }
  }
};

// old name: HeroWeapon83022
class MarksmanRifle : public HeroGun {  // a bullet for each of the nearest enemies
  void OnAttack() override {
    const auto shoot = [this](TSVector direction) { FireSingleBullet({.rot = Heading(direction, GetAngleOffset(0))}); };
    const auto targets = EnemiesInRange();
    if (targets.empty()) return shoot(player->transform->Forward());
    const TSVector muzzle = player->GetBulletCreatePos(player->Position(), 0);
    const std::size_t count = std::min(std::size_t(std::max(weapon->GetMaxAttackNum(), 0)), targets.size());
    for (std::size_t i = 0; i < count; ++i) shoot(targets[i]->Position() - muzzle);
  }
};

// old name: HeroWeapon81002
class PiercingGun : public HeroGun {  // its bullet passes through the bodies that it hits
  virtual bool CanThrough() const { return true; }
  void OnAttack() override {
    const auto pass = [through = CanThrough()](BulletBaseEntity& bullet) { bullet.ThroughEntity = through; };
    FireFanBullet(GetShotOrigin(), {.onCreate = pass});
  }
};

// old name: HeroWeapon80016
class ChargedPiercingGun : public PiercingGun {  // the same, but only after a charge of two steps
  bool CanThrough() const override {
    const int chargedSteps = weapon->GetCurCumulateGrid(player->LastCumulatedTime);
    return chargedSteps >= 2;
  }
};

// old name: HeroWeaponRemoteMeanwhile
template <int bulletCount>
class MultiBarrelGun : public HeroGun {  // fires different bullets at once, side by side
  void OnInitialize() override {
    HeroGun::OnInitialize();
    ChooseBullets();
  }
  void OnAttack() override {
    for (int i = 0; i < bulletCount; ++i) {
      FireSingleBullet({.rot = Heading(player->transform->Forward(), GetAngleOffset(i)), .index = i});
    }
  }
};

// old name: HeroWeapon81004
class BoxBreakingGun : public HeroGun {  // breaks the nearest box if there is no enemy
  void OnAttack() override {
    if (!EnemiesInRange().empty()) return HeroGun::OnAttack();
    PlayCastEffect();
    const auto boxes =
        WorldMgr::Get()->GetRoundDestructibleBoxByPos(player->Position(), weapon->GetAttackRange(), nullptr);
    if (boxes.empty()) return HeroGun::OnAttack();
    constexpr int breaksAnyBox = std::numeric_limits<int>::max();  // hits
    dynamic_cast<BreakableBox&>(*boxes[0]).BeHitted(breaksAnyBox);
  }
};

// --- guns that fire from above

// The hero throws the weapon itself into the air, and loses it. It comes down in the middle of the room as a bomb.
class LastShotGun : public HeroGun {  // old name: HeroWeapon80056
  void OnAttack() override {
    const TSVector start = player->Position(), ground = MiddleOfRoom(*player);
    const auto throwWeapon = [=, this](BulletBaseEntity& bullet) {
      auto* const bomb = dynamic_cast<BombFromTheSky*>(&bullet);
      if (!bomb) return;
      const auto turnAtTop = [bomb] { bomb->transform->Rotate({0, 0, 180}); };  // upside down
      bomb->BindFirePos(start, ground, turnAtTop);
      CWeaponComp& comp = *player->WeaponComp;
      if (comp.IsMainWeapon(weapon)) comp.DestroyMainWeapon(player->Position(), CWeaponComp::AfterLoss::NextWeapon);
    };
    FireFanBullet({.pos = start}, {.onCreate = throwWeapon});  // without axes: a bomb has no heading
  }
};

// Three bombs fall across the middle of the room, one after the other. The weapon can fire again 6 s after the shot.
class SignalGun : public HeroGun {  // old name: HeroWeapon80062
  static constexpr int bombCount = 3;
  static constexpr FP distance = 8;  // m between two bombs
  FP cooldownLeft;                   // s until it can fire again
  int firedBombs = 0;                // bombs of this attack

  bool AttackCondition() override { return cooldownLeft <= 0; }
  void FrameTick() override { cooldownLeft = Max(cooldownLeft - LogicFrameDeltaFP, 0); }
  void OnAttack() override {
    constexpr int signalFx = 8100009;        // above the hero
    constexpr FP timeBetweenBombs = 0.5_fp;  // s
    ChooseBullets();
    firedBombs = 0;
    cooldownLeft = 6;
    ShowEffect(signalFx, player->Position() + TSVector{0, 3.5_fp, 0});
    const TSVector first = MiddleOfRoom(*player) - TSVector{distance * (bombCount / 2), 0, 0};
    for (int i = 0; i < bombCount; ++i) Later(timeBetweenBombs * i, [this, first] { DropBomb(first); });
  }
  void DropBomb(TSVector first) {
    constexpr int warningFx = 8100008;  // where a bomb will fall
    // The hero's bonus Bullet_QuickShoot repeats each bomb, so all places may be taken before the third call.
    if (firedBombs >= bombCount) return;
    const auto nextPlace = [=, this] { return first + TSVector{distance * firedBombs, 0, 0}; };
    const auto letFall = [=, this](BulletBaseEntity& bullet) {
      auto* const bomb = dynamic_cast<BombFromTheSky*>(&bullet);
      if (!bomb) return;
      if (firedBombs >= bombCount) return bomb->DisposeAll();  // a repetition for which no place is left
      const TSVector ground = nextPlace();
      ShowEffect(warningFx, ground);
      const auto turnAtTop = [bomb] { bomb->transform->Rotate({90, 0, 90}); };  // it points down
      bomb->BindFirePos(ground + TSVector::up * bomb->bulletMaxAniPosY(), ground, turnAtTop);
      ++firedBombs;
    };
    FireFanBullet({.pos = nextPlace()}, {.onCreate = letFall});
  }
};

// --- weapons that help their hero

// old name: HeroWeapon80025
class Amulet : public HeroGun {  // never fires, but saves its hero's life, and is used up
  ShownEffect carriedEffect;
  void OnPickUp() override {
    HeroGun::OnPickUp();
    const auto effects = weapon->GetPickExFx();
    const auto id = effects.empty() ? std::nullopt : ParseInt(effects[0]);
    if (id) carriedEffect.Show(player->CreatePureEffectByID(*id, player->transform->GetRotation(), {}));
  }
  void OnLost() override {
    HeroGun::OnLost();
    carriedEffect.Hide();
  }
  void OnAttack() override {}
  void OnSavesHero() override {
    constexpr int savedFx = 4000214;
    constexpr int speedBuff = 9527;  // the hero runs faster for a moment
    ShownEffect::EndAfter(2000, player->CreatePureEffectByID(savedFx, player->transform->GetRotation(), {}));
    WorldMgr::Get()->SendBuff(player.Get(), speedBuff);
    carriedEffect.Hide();
  }
};

// Its charge burns the enemies nearby once a second. The first burn of each charge is free. The others cost energy, and
// don't come if the hero has too little.
class EmberBlade : public MeleeWeapon {  // old name: HeroWeapon90012
  ShownEffect flames;                    // an area that burns each enemy in it once
  FP timePast;                           // s of charging since a price was last due. Short charges add up

  void BurnEnemiesNearby() {
    const auto area = player->CreatePhysicEffectByID(weapon->GetLongPressXuliFxId());
    ShownEffect::EndAfter(1000, area);
    flames.Show(area);
  }
  void OnChargeBegin() override {
    MeleeWeapon::OnChargeBegin();
    const bool goesOn = player->CumulatedTime > 0;  // true: he has only begun or stopped to walk
    if (!goesOn) BurnEnemiesNearby();
  }
  void OnChargeEnd() override {
    MeleeWeapon::OnChargeEnd();
    flames.Hide();
  }
  void OnLost() override {  // for a hero who leaves the battle: his charge doesn't end by itself
    MeleeWeapon::OnLost();
    flames.Hide();
  }
  void FrameTick() override {
    if (!IsCharging()) return;
    timePast += LogicFrameDeltaFP;
    if (timePast < 1) return;
    timePast = 0;
    const int price = weapon->GetXuliCostMp();
    if (player->DataEntity->GetCurrentMPValue() < price) return;
    SpendEnergy(price);
    BurnEnemiesNearby();
  }
};

// When the player releases a full charge, it strikes every monster of the room. For that, the hero's largest HP fall by
// his current HP less 1, and the weapon becomes the weapon 90014. Without an enemy in the room, nothing happens: a
// friend may have ended the fight during the charge.
class InfinityGlove : public MeleeWeapon {  // old name: HeroWeapon90013
  ShownEffect chargeEffect;
  FP chargedTime;  // s
  bool isChargeHeld = false;
  bool hasStruck = false;

  void OnAttack() override {}
  void OnChargeBegin() override {
    MeleeWeapon::OnChargeBegin();
    isChargeHeld = true;
  }
  void FrameTick() override {
    if (!isChargeHeld || hasStruck) return StopCharge();
    chargedTime += LogicFrameDeltaFP;
    if (!IsFullyCharged() && !chargeEffect) {
      chargeEffect.Show(
          player->CreatePureEffectByID(weapon->GetLongPressXuliFxId(), player->transform->GetRotation(), {}));
    }
  }
  void OnChargeEnd() override {
    MeleeWeapon::OnChargeEnd();
    isChargeHeld = false;
    CWeaponComp& comp = *player->WeaponComp;
    // A charge may also end because the hero dies, or changes weapons.
    const bool wasReleased = !player->IsTriggerFire() && !player->IsDead() && comp.IsMainWeapon(weapon);
    const bool strikes = wasReleased && IsFullyCharged() && !hasStruck && HasEnemies() && comp.CostMP(weapon);
    StopCharge();
    if (strikes) StrikeRoom();
  }
  void OnLost() override {
    MeleeWeapon::OnLost();
    StopCharge();
  }
  bool IsFullyCharged() const {
    return chargedTime > 0 && chargedTime >= weapon->GetCumulateEachTime() * weapon->GetCumulateGridNum();
  }
  static bool HasEnemies() {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    return room && room->GetCurRoomMonsterCount() > 0;
  }
  void StopCharge() {
    chargedTime = 0;
    chargeEffect.Hide();
  }
  void StrikeRoom() {
    constexpr int strikeFx = 4000299, spentGlove = 90014;
    constexpr int damage = 9999;  // to each monster
    hasStruck = true;
    ShownEffect::EndAfter(2000, player->CreatePureEffectByID(strikeFx, player->transform->GetRotation(), {}));
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    for (const auto& monster : room ? room->GetCurRoomMonsters() : std::vector<Ref<MonsterEntity>>()) {
      if (!monster->CanBeHatred) continue;
      if (monster->AnimComp) monster->AnimComp->ForceState("Hitted");
      WorldMgr::Get()->SendHit_Skill(monster.Get(), -damage, player.Get());
    }
    player->DataEntity->ExcuteAttributes("HPMax", 1 - player->HPValue());  // adds a number below 0
    SpendEnergy(weapon->GetShowMpCost());
    if (!player->WeaponComp->Replace2NewWeapon(weapon->UID, spentGlove)) {
      Diagnostic::Error("【无限手套】释放完秒杀技能后切换id失败 要切换的id:{0}", spentGlove);
    }
  }
};

// If the weapon is ready and the hero has enough energy, an attack calls a helper instead of swinging. The helper stays
// for 17 s. After another 5 s the weapon is ready again.
class SummoningBanner : public MeleeWeapon {  // old name: HeroWeapon90015
  Ref<AssistCalledEntity> helper;             // or null
  FP helperTimeLeft;                          // s until the helper leaves
  FP cooldownLeft;                            // s until the weapon is ready, once the helper has left
  ShownEffect readyEffect, helperEffect;

  bool IsReady() const { return !helper && cooldownLeft <= 0; }
  bool AttackCondition() override {
    const int cost = weapon->GetShowMpCost();
    const bool isAffordable = player->DataEntity->GetCurrentMPValue() >= cost;
    if (!IsReady() || !isAffordable) return true;  // an ordinary blow
    CallHelper(cost);
    return false;
  }
  void CallHelper(int cost) {
    constexpr int helperID = 160001, helperFx = 4000262;
    if (!CMapMgr::Get()->GetCurRoomInstance()) return;
    helper = CMapMgr::Get()->AddRoleToPos(helperID, player->Position(), player.Get());
    helperTimeLeft = 17;
    if (helper) helperEffect.Show(helper->CreatePureEffectByID(helperFx, Rotation::identity, {}));
    SpendEnergy(cost);
  }
  void DismissHelper() {
    constexpr int farewellFx = 4000263;
    helperEffect.Hide();
    if (const auto leaving = std::exchange(helper, nullptr)) leaving->Leave(farewellFx);
  }
  void FrameTick() override {
    constexpr int readyFx = 4000302;  // on the hero
    if (!IsReady()) {
      readyEffect.Hide();
    } else if (!readyEffect) {
      readyEffect.Show(player->CreatePureEffectByID(readyFx, Rotation::identity, {}));
    }
    if (helper) {
      helperTimeLeft -= LogicFrameDeltaFP;
      const bool hasEndedWithMap = IsDeadOrRemoved(helper.Get());
      if (helperTimeLeft > 0 && !hasEndedWithMap) return;
      DismissHelper();
      cooldownLeft = 5;
    }
    cooldownLeft = Max(cooldownLeft - LogicFrameDeltaFP, 0);
  }
  void OnLost() override {
    MeleeWeapon::OnLost();
    readyEffect.Hide();
    DismissHelper();
    cooldownLeft = 0;
  }
};

}  // namespace

void RegisterHeroWeapons(Classes<HeroWeapon>& classes) {
  classes.Add<HeroGun>(80004);  // a plain gun
  classes.Add<HornetNest>(80009);
  classes.Add<LightningRodGun>(80013);
  classes.Add<ChargedPiercingGun>(80016);
  classes.Add<SteadyRifle>(80021);
  classes.Add<Amulet>(80025);
  classes.Add<Astrolabe>(80028);
  classes.Add<MultiBarrelGun<2>>(80034);
  classes.Add<MultiBarrelGun<3>>(80035);
  classes.Add<MultiBarrelGun<4>>(80036);
  classes.Add<LastShotGun>(80056);
  classes.Add<SignalGun>(80062);
  classes.Add<PiercingGun>(81002);
  classes.Add<BoxBreakingGun>(81004);
  classes.Add<MoonRingWeapon>(81105);
  classes.Add<MultiBarrelGun<2>>(83017);
  classes.Add<MarksmanRifle>(83022);
  classes.Add<EmberBlade>(90012);
  classes.Add<InfinityGlove>(90013);
  classes.Add<SummoningBanner>(90015);
}
