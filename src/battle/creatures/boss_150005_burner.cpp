// The Burner, boss 150005. Its skills:
//   01  six strikes, each at the place where its target stood just before
//   02  a wall of fire in front of the boss, which also stops bullets
//   03  it calls four monsters, which appear along the walls of the room
//   04  two swarms of slow orbs: first in an arc before the boss, then along the walls
//   05  it pulls its target to itself, and fires two blasts along a marked strip
// The clips "Skill01" to "Skill05" don't belong to the skills with these numbers: a skill may show any of them.
#include <array>
#include <map>
#include <utility>

#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/bullet_against_heroes.h"
#include "battle/bullet/riding_blades.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

namespace {

// --- skill 01: strikes at its target

constexpr int strikeWeapon = 15000501;

// Hurts nobody in its first second.
class BurnerStrike : public BulletBaseEntity {  // old name: Bullet15000501
  void OnBindPhysics(int id) override {
    constexpr FP delay = 1;
    TimerSystem::Get()->AddDelayToTrrgger([self = Ref(this), id](FP) { self->AddBody(id); }, delay);
  }
  void AddBody(int id) {
    if (IsDeadOrRemoved(this)) return;
    constexpr FP length = 2, radius = 2;
    OnCreatePhxCapsule(id, length, radius);
    Body()->SetLayer(CLayerMgr::Bullet);
  }
};

// For each of its six strikes, the boss turns to its target, and notes where the target stands. It strikes there in the
// next frame.
struct BurnerStrikeTargetSixTimes : MonsterRoutine {  // old name: AIBehavior_move15000501
  explicit BurnerStrikeTargetSixTimes(::Entity& entity)
      : MonsterRoutine(entity), strikeSize(StrikeMarkSize(strikeWeapon)) {}
  Routine Run() override {
    hasAimed = false;
    PlayState("Skill01");
    EquipWeapon(strikeWeapon);
    for (int strike = 0; strike < 6; ++strike) {
      constexpr FP secondsApart = 0.4_fp;  // at least
      while (Now() - lastStrikeTime < secondsApart) co_await NextFrame();
      co_await TurnToTarget();
      const TSVector place = Target()->Position();
      lastStrikeTime = Now();
      hasAimed = true;
      co_await NextFrame();
      if (const auto bullet = ShootFrom(place, Rotation::identity)) bullet->scaleFactor = strikeSize;
      hasAimed = false;
      co_await NextFrame();
    }
  }
  bool CanContinue() override { return hasAimed || Target(); }

  const FP strikeSize;    // its scale
  FP lastStrikeTime;      // of the world. The next run of this skill counts from there, too
  bool hasAimed = false;  // it strikes in the next frame, even if its target is gone by then
};

// --- skill 02: a wall of fire

constexpr int fireWallWeapon = 15000502;

// Stops bullets. The fire hurts a hero when he has stood in it for two seconds, and again every two seconds.
class BurnerFireWall : public BulletBaseEntity {  // old name: Bullet15000502
 public:
  BurnerFireWall() { PassesShields = true; }

 private:
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    ForceResistBullet = true;
  }
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    constexpr TSVector size{11, 6, 1}, center{0, 3, 1};
    OnCreatePhxBox(id, size, center);
    Body()->SetLayer(CLayerMgr::Hide);  // heroes can walk through it
  }
  void OnCustomCollisionStay(const CustomTSCollision& col) override {
    const Ref<Entity> hero(col.EntityAs<Entity>());
    if (!hero || hero->TypeEntity != ETypeEntity::Hero) return;
    constexpr FP secondsUntilBurn = 2;
    const FP now = mWorldMgr->CurTime();
    const auto [burnStart, hasJustEntered] = burnStarts.try_emplace(hero->ID, now);
    if (hasJustEntered || now - burnStart->second < secondsUntilBurn) return;
    burnStart->second = now;
    TrigHurt(*hero);
  }
  void OnCustomCollisionExit(const CustomTSCollision& col) override {
    BulletBaseEntity::OnCustomCollisionExit(col);
    if (const Ref<Entity> hero(col.EntityAs<Entity>()); hero) burnStarts.erase(hero->ID);
  }
  std::map<int, FP> burnStarts;  // by a hero's ID: the world time at which he came in, or was hurt last
};

struct BurnerRaiseFireWall : MonsterRoutine {  // old name: AIBehavior_move15000502
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    PlayState("Skill02");
    EquipWeapon(fireWallWeapon);
    while (!IsTurnOver()) co_await NextFrame();
    const CustomTSTransform& self = *Entity->transform;
    ShootFrom(self.Position() + self.Forward() * 6, self.GetRotation());
  }
};

// --- skill 04: two swarms of orbs

constexpr int firstSwarmWeapon = 1500050401;
constexpr int secondSwarmWeapon = 1500050402;

class BurnerOrb : public BulletAgainstHeroes {  // waits, and then drifts
 public:
  void OnInitialize() override {
    BulletAgainstHeroes::OnInitialize();
    liveTime = 10;  // s, whatever its row says
  }
  void OnMove() override {}
  void OnTick() override {
    BulletAgainstHeroes::OnTick();
    if (driftStart <= mWorldMgr->CurTime()) SetPosition(Position() + Step());
  }

 protected:
  virtual TSVector Step() const = 0;  // its way in a logic frame
  FP driftStart;                      // world time
};

// The first swarm drifts away from the boss.
class BurnerOutwardOrb : public BurnerOrb {  // old name: Bullet1500050401
  void OnInitialize() override {
    BurnerOrb::OnInitialize();
    driftStart = mWorldMgr->CurTime() + 2;
  }
  TSVector Step() const override {
    constexpr int speed = 7;  // m a second
    return EntityOwn ? (Position() - EntityOwn->Position()).Normalized() * speed / framesPerSecond : TSVector::zero;
  }
};

// The second swarm. Each orb drifts straight on, over the boss's target or a cell beside it.
class BurnerInwardOrb : public BurnerOrb {  // old name: Bullet1500050402
  void OnInitialize() override {
    BurnerOrb::OnInitialize();
    driftStart = mWorldMgr->CurTime() + RandomMgr::Get().Range(1, 3);
    constexpr int speed = 5;  // m a second
    step = (ChooseAimPoint() - Position()).Normalized() * speed / framesPerSecond;
  }
  TSVector Step() const override { return step; }
  TSVector ChooseAimPoint() const {  // without a target, the middle of the room
    if (const Entity* const target = EntityOwn ? EntityOwn->AttackTarget() : nullptr) {
      const int column = target->Position().x.Floor(), row = target->Position().z.Floor();
      const int x = RandomMgr::Get().Range(column - 1, column + 2);
      const int z = RandomMgr::Get().Range(row - 1, row + 2);
      return {x, 0, z};
    }
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    return room ? room->GetRoomCenterWorldPos() : Position();
  }
  TSVector step;
};

// Makes eight orbs in an arc before the boss, and three seconds later twelve more along the walls.
struct BurnerReleaseOrbs : MonsterRoutine {  // old name: AIBehavior_move15000504
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    PlayState("Skill01");
    const ::Entity* const target = Target();
    if (!target) co_return;
    MakeFirstSwarm(*target);
    co_await For(3);
    MakeSecondSwarm();
  }

  void MakeFirstSwarm(const ::Entity& target) {
    struct Place {
      FP aside, ahead;
    };
    static constexpr std::array<Place, 8> arc{
        {{-7, 3.65_fp}, {-5, 4.3_fp}, {-3, 4.75_fp}, {-1, 5}, {1, 5}, {3, 4.75_fp}, {5, 4.3_fp}, {7, 3.65_fp}}};
    EquipWeapon(firstSwarmWeapon);
    const TSVector position = Entity->Position(), forward = Entity->transform->Forward();
    const TSVector side = DirectionAcross(target.Position() - position);
    for (const auto& [aside, ahead] : arc) ShootFrom(position + forward * ahead + side * aside, Rotation::identity);
  }
  void MakeSecondSwarm() {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room) return;
    EquipWeapon(secondSwarmWeapon);
    for (int i = 0; i < 12; ++i) ShootFrom(RandomPosition(*room), Rotation::identity);
  }
};

// --- skill 05: pulls its target to itself, and fires two blasts

constexpr int pullWeapon = 1500050501;
constexpr int firstBlastWeapon = 1500050502;
constexpr int secondBlastWeapon = 1500050503;

// Both blasts fill the marked strip ahead of the boss.
constexpr FP blastDistance = 6;          // from the boss to the middle of the strip
constexpr TSVector blastSize{2, 1, 10};  // width, height, length

// Only the picture of the pull.
class BurnerPull : public BulletBaseEntity {  // old name: Bullet1500050501
  void OnBindPhysics(int) override {}         // it hurts nobody
  void OnMove() override {}
};

class BurnerFirstBlast : public ChargeBlade {  // old name: Bullet1500050502
 public:
  BurnerFirstBlast() { PassesShields = true; }

 private:
  FP offset() const override { return blastDistance; }
  TSVector BodySize() const override { return blastSize; }
  void OnMove() override {}
};

// Hurts the heroes in it again and again.
class BurnerLastingBlast : public BreathStream {  // old name: Bullet1500050503
  FP offset() const override { return blastDistance; }
  TSVector BodySize() const override { return blastSize; }
  void OnMove() override {}
};

struct BurnerPullTargetAndBlast : MonsterRoutine {  // old name: AIBehavior_move15000505
  explicit BurnerPullTargetAndBlast(::Entity& entity) : MonsterRoutine(entity), strip(entity, stripEffect) {}
  bool CanContinue() override { return Target(); }
  void EachFrame() override {  // the strip grows
    if (stripLength < fullLength) SetStripLength(Min(stripLength + 0.2_fp, fullLength));
  }
  Routine Run() override {
    stripLength = fullLength;  // it doesn't grow before ShowStrip()
    EquipWeapon(pullWeapon);
    SetExtraClipSpeed("Skill01", 0.33_fp - 1);  // the clip plays at a third of its speed
    PlayState("Skill01");
    co_await NextFrame();
    Shoot(Ahead(1));  // the picture of the pull

    // The pull gets faster and faster. Shortly before its end, the strip appears.
    pullShare = shareBefore = 0;
    for (Pull(); pullShare <= 0.9_fp; Pull()) co_await NextFrame();
    ShowStrip();
    const Wait untilBlast = For(1.5_fp);  // from now on
    while (pullShare <= 1) {
      co_await NextFrame();
      Pull();
    }

    co_await untilBlast;
    FireBlast(firstBlastWeapon);
    co_await For(2);
    FireBlast(secondBlastWeapon);
    co_await For(2);
  }

  void Pull() {  // for a frame, by a growing share of the way that is left
    ::Entity& target = *Target();
    const bool isNewTarget = std::exchange(pulledID, target.ID) != target.ID;
    if (isNewTarget) shareBefore = pullShare;  // its pull begins slowly, too
    const TSVector end = Entity->Position() + Entity->transform->Forward();
    target.SetPosition(target.Position().Lerp(end, pullShare - shareBefore));
    CMapMgr::Get()->PutOnFreeCell(target);  // else the target would be stuck if the pull ended here
    target.IsMovedBySkill = true;
    pullShare += 0.032_fp;
  }
  void ShowStrip() {
    const CustomTSTransform& self = *Entity->transform;
    SetStripLength(0);
    const TSVector start = self.Position() - self.Forward() * 0.5_fp + TSVector::up * 0.1_fp;
    strip.ShowForMs(2000, start, self.GetRotation());
  }
  void SetStripLength(FP length) {
    constexpr FP width = 15;  // times the effect's own size, like the length
    stripLength = length;
    if (PureEffectEntity* const effect = strip.Effect()) effect->SetScale({width, 1, length});
  }
  void FireBlast(int weapon) {
    EquipWeapon(weapon);
    Shoot();
  }

  static constexpr int stripEffect = 4000257;
  static constexpr FP fullLength = 2.15_fp;
  ReusableEffect strip;
  FP stripLength;
  FP pullShare;      // by which the next Pull() shortens the first target's way to the boss. 1: it is there
  FP shareBefore;    // pullShare when the boss began to pull its present target. 0 for the first one
  int pulledID = 0;  // of the present target
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct BurnerTree : PhasedBossTree {  // old name: AIBehaviorTree_150005
  Skills CreateAIRoot() override {
    return {{"15000501", Leaf<BurnerStrikeTargetSixTimes>()},
            {"15000502", Leaf<BurnerRaiseFireWall>()},
            {"15000503", SummonAlongWalls({.kinds = {110009, 110010, 110011, 120008, 120010, 130009, 130010},
                                           .markSize = ArrivalMarkSize()})},
            {"15000504", Leaf<BurnerReleaseOrbs>()},
            {"15000505", Leaf<BurnerPullTargetAndBlast>()}};
  }
};

}  // namespace

void RegisterBoss150005(const CreatureClasses& all) {
  all.bullets.Add<BurnerStrike>(strikeWeapon);
  all.bullets.Add<BurnerFireWall>(fireWallWeapon);
  all.bullets.Add<BurnerOutwardOrb>(firstSwarmWeapon);
  all.bullets.Add<BurnerInwardOrb>(secondSwarmWeapon);
  all.bullets.Add<BurnerPull>(pullWeapon);
  all.bullets.Add<BurnerFirstBlast>(firstBlastWeapon);
  all.bullets.Add<BurnerLastingBlast>(secondBlastWeapon);
  all.trees.Add<BurnerTree>(150005);
}
