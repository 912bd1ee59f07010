// Boss 150005 has five skills:
//   01  six strikes, each at the place where its target stood just before
//   02  a wall of fire in front of the boss, which also stops bullets
//   03  it calls four monsters, which appear along the walls of the room
//   04  two swarms of slow orbs: first in an arc before the boss, then along the walls
//   05  it pulls its target to itself, and fires two blasts along a marked strip
// The clips "Skill01" to "Skill05" have numbers of their own: a skill may show any of them.
#include <array>
#include <map>
#include <optional>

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

using enum EAIBehaviorState;

namespace {

// --- weapons. Each fires the bullet with the same id
constexpr int strikeWeapon = 15000501;
constexpr int fireWallWeapon = 15000502;
constexpr int firstSwarmWeapon = 1500050401;
constexpr int secondSwarmWeapon = 1500050402;
constexpr int pullWeapon = 1500050501;
constexpr int firstBlastWeapon = 1500050502;
constexpr int secondBlastWeapon = 1500050503;

// --- bullets

// in the game: Bullet15000501
class BurnerStrike : public BulletBaseEntity {  // a strike of skill 01. It hurts nobody in its first second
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

// Skill 02: a wall of fire, which stops bullets. It hurts a hero when he has stood in it for two seconds, and again
// every two seconds.
class BurnerFireWall : public BulletBaseEntity {  // in the game: Bullet15000502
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
    Body()->SetLayer(CLayerMgr::Hide);
  }
  void OnCustomCollisionStay(const CustomTSCollision& col) override {
    const Ref<Entity> hero(col.EntityAs<Entity>());
    if (!hero || hero->TypeEntity != ETypeEntity::Hero) return;
    constexpr FP secondsUntilBurn = 2;
    const FP now = mWorldMgr->CurTime();
    const auto [hurtTime, hasJustEntered] = heroInFireDict.try_emplace(hero->ID, now);
    if (hasJustEntered || now - hurtTime->second < secondsUntilBurn) return;
    hurtTime->second = now;
    TrigHurt(*hero);
  }
  void OnCustomCollisionExit(const CustomTSCollision& col) override {
    BulletBaseEntity::OnCustomCollisionExit(col);
    if (const Ref<Entity> hero(col.EntityAs<Entity>()); hero) heroInFireDict.erase(hero->ID);
  }
  std::map<int, FP> heroInFireDict;  // by a hero's ID: the world time at which he was hurt last, or came in
};

// Skill 04: an orb that waits, and then drifts. It lives for ten seconds, whatever its row says.
class BurnerOrb : public BulletAgainstHeroes {  // in the game: Orb
 public:
  void OnInitialize() override {
    BulletAgainstHeroes::OnInitialize();
    liveTime = 10;  // s
  }
  void OnMove() override {}
  void OnTick() override {
    BulletAgainstHeroes::OnTick();
    if (waitTime <= mWorldMgr->CurTime()) SetPosition(Position() + Step());
  }

 protected:
  virtual TSVector Step() const = 0;  // its way in a logic frame
  FP waitTime;                        // the world time at which it begins to drift
};

// in the game: Bullet1500050401
class BurnerOutwardOrb : public BurnerOrb {  // the first swarm drifts away from the boss
  void OnInitialize() override {
    BurnerOrb::OnInitialize();
    waitTime = mWorldMgr->CurTime() + 2;
  }
  TSVector Step() const override {
    constexpr int speed = 7;  // m a second
    return EntityOwn ? (Position() - EntityOwn->Position()).Normalized() * speed / framesPerSecond : TSVector::zero;
  }
};

// The second swarm: each orb drifts straight on over a random cell at most one away from the boss's target.
class BurnerInwardOrb : public BurnerOrb {  // in the game: Bullet1500050402
  void OnInitialize() override {
    BurnerOrb::OnInitialize();
    waitTime = mWorldMgr->CurTime() + RandomMgr::Get().Range(1, 3);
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
  TSVector step;  // in a frame
};

// in the game: Bullet1500050501
class BurnerPull : public BulletBaseEntity {  // the picture of the pull. It hurts nobody
  void OnBindPhysics(int) override {}
  void OnMove() override {}
};

// in the game: Bullet1500050502
class BurnerFirstBlast : public ChargeBlade {  // the first blast along the strip ahead of the boss
 public:
  BurnerFirstBlast() { PassesShields = true; }

 private:
  FP offset() const override { return 6; }
  TSVector BodySize() const override { return {2, 1, 10}; }
  void OnMove() override {}
};

// in the game: Bullet1500050503
class BurnerLastingBlast : public BreathStream {  // the second blast. It hurts the heroes in it again and again
  FP offset() const override { return 6; }
  TSVector BodySize() const override { return {2, 1, 10}; }
  void OnMove() override {}
};

// --- skills

// Skill 01: six strikes, each where its target stood a frame before. The boss turns to its target before each.
struct BurnerStrikeTargetSixTimes : MonsterPattern {  // in the game: AIBehavior_move15000501
  explicit BurnerStrikeTargetSixTimes(::Entity& entity)
      : MonsterPattern(entity), radiusRatio(StrikeMarkSize(strikeWeapon)) {}
  void Initialize() override {
    MonsterPattern::Initialize();
    curBulletCount = 0;
    nextStrikePos.reset();
    PlayState("Skill01");
    EquipWeapon(strikeWeapon);
  }
  // For each strike, the boss waits, turns to its target, and keeps in mind where the target stands. It strikes there
  // in the next frame.
  EAIBehaviorState FrameTick(FP) override {
    if (nextStrikePos) {
      Strike(*std::exchange(nextStrikePos, std::nullopt));
      return RUNNING;
    }
    if (curBulletCount == 6) return SUCCESS;
    const ::Entity* const target = Target();
    if (!target) return SUCCESS;
    if (Now() - atkTime < atkTimeRate) return RUNNING;
    if (!isRotateFinish) {
      Rotate();
      return RUNNING;
    }
    isRotateFinish = false;
    atkTime = Now();
    nextStrikePos = target->Position();
    ++curBulletCount;
    return RUNNING;
  }

  void Strike(TSVector place) {
    if (const auto bullet = ShootFrom(place, Rotation::identity)) bullet->scaleFactor = radiusRatio;
  }

  static constexpr FP atkTimeRate = 0.4_fp;  // s between two strikes at least
  const FP radiusRatio;                      // scale of a strike
  int curBulletCount = 0;                    // strikes so far
  FP atkTime;                                // world time of the last strike. The next run counts from there, too
  std::optional<TSVector> nextStrikePos;     // the place to strike in the next frame. None: it has to aim first
};

// in the game: AIBehavior_move15000502
struct BurnerRaiseFireWall : MonsterRoutine {  // skill 02: a wall of fire, 6 m ahead
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    PlayState("Skill02");
    EquipWeapon(fireWallWeapon);
    while (!HasTurned()) co_await NextFrame();
    const CustomTSTransform& self = *Entity->transform;
    ShootFrom(self.Position() + self.Forward() * 6, self.GetRotation());
  }
};

// Skill 04: eight orbs in an arc before the boss, and three seconds later twelve more along the walls.
struct BurnerReleaseOrbs : MonsterRoutine {  // in the game: AIBehavior_move15000504
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    PlayState("Skill01");
    const ::Entity* const target = Target();
    if (!target) co_return;
    CreateBulletTypeOne(*target);
    co_await For(3);
    CreateBulletTypeTwo();
  }

  void CreateBulletTypeOne(const ::Entity& target) {  // the arc
    struct Place {
      FP aside, ahead;
    };
    static constexpr std::array<Place, 8> arc{
        {{-7, 3.65_fp}, {-5, 4.3_fp}, {-3, 4.75_fp}, {-1, 5}, {1, 5}, {3, 4.75_fp}, {5, 4.3_fp}, {7, 3.65_fp}}};
    EquipWeapon(firstSwarmWeapon);
    const TSVector position = Entity->Position(), forward = Entity->transform->Forward();
    const TSVector side = GetVerticalDir(target.Position() - position);
    for (const auto& [aside, ahead] : arc) ShootFrom(position + forward * ahead + side * aside, Rotation::identity);
  }
  void CreateBulletTypeTwo() {  // those along the walls
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room) return;
    EquipWeapon(secondSwarmWeapon);
    for (int i = 0; i < 12; ++i) ShootFrom(RandomPosition(*room), Rotation::identity);
  }
};

// Skill 05: pulls its target to itself, marks the strip ahead, and fires two blasts along the strip.
struct BurnerPullTargetAndBlast : MonsterRoutine {  // in the game: AIBehavior_move15000505
  explicit BurnerPullTargetAndBlast(::Entity& entity) : MonsterRoutine(entity), warningEffect(entity, stripEffect) {}
  bool CanContinue() override { return Target(); }
  void EachFrame() override {  // the strip grows
    if (zSize < fullSize) SetStripLength(zSize + 0.2_fp);
  }
  Routine Run() override {
    zSize = fullSize;
    EquipWeapon(pullWeapon);
    SetExtraClipSpeed("Skill01", 0.33_fp - 1);  // the clip plays at a third of its speed
    PlayState("Skill01");
    co_await NextFrame();
    Shoot(Entity->transform->Forward());

    // The pull gets faster and faster. Shortly before its end, the strip appears.
    FP share = 0;
    for (Pull(share); share <= 0.9_fp; Pull(share)) co_await NextFrame();
    ShowStrip();
    const Wait untilBlast = For(1.5_fp);
    while (share <= 1) {
      co_await NextFrame();
      Pull(share);
    }

    co_await untilBlast;
    FireBlast(firstBlastWeapon);
    co_await For(2);
    FireBlast(secondBlastWeapon);
    co_await For(2);
  }

  // Moves the target by a share of its remaining way. The share grows with each call.
  void Pull(FP& share) {
    ::Entity& target = *Target();
    target.SetPosition(target.Position().Lerp(Entity->Position() + Entity->transform->Forward(), share));
    CMapMgr::Get()->PutOnFreeCell(target);  // else the target would be stuck if the pull ended here
    share += 0.032_fp;
  }
  void ShowStrip() {
    const CustomTSTransform& self = *Entity->transform;
    SetStripLength(0);
    const TSVector start = self.Position() - self.Forward() * 0.5_fp + TSVector::up * 0.1_fp;
    warningEffect.ShowForMs(2000, start, self.GetRotation());
  }
  void SetStripLength(FP size) {
    constexpr FP width = 15, maxLength = 2.15_fp;  // times the effect's own size
    zSize = size;
    if (PureEffectEntity* const strip = warningEffect.Effect()) strip->SetScale({width, 1, Min(zSize, maxLength)});
  }
  void FireBlast(int weapon) {
    EquipWeapon(weapon);
    Shoot();
  }

  static constexpr int stripEffect = 4000257;
  static constexpr FP fullSize = 2;
  ReusableEffect warningEffect;  // the strip
  FP zSize;                      // the strip's scale along z. It grows up to fullSize
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct BurnerTree : PhasedBossTree {  // in the game: AIBehaviorTree_150005
  Skills CreateAIRoot() override {
    return {{"15000501", StrikeTargetSixTimes()},
            {"15000502", RaiseFireWall()},
            {"15000503", SummonAlongWalls({.kinds = {110009, 110010, 110011, 120008, 120010, 130009, 130010},
                                           .markSize = ArrivalMarkSize()})},
            {"15000504", ReleaseOrbs()},
            {"15000505", PullTargetAndBlast()}};
  }
  BehaviorNode StrikeTargetSixTimes() { return Leaf<BurnerStrikeTargetSixTimes>(); }
  BehaviorNode RaiseFireWall() { return Leaf<BurnerRaiseFireWall>(); }
  BehaviorNode ReleaseOrbs() { return Leaf<BurnerReleaseOrbs>(); }
  BehaviorNode PullTargetAndBlast() { return Leaf<BurnerPullTargetAndBlast>(); }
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
