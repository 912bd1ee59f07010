// Boss 150005 has five skills:
//   01  six strikes, each at the place where its target stood just before
//   02  a wall of fire in front of the boss, which also stops bullets
//   03  it calls four monsters, which appear along the walls of the room
//   04  two swarms of slow orbs: first in an arc before the boss, then along the walls
//   05  it pulls its target to itself, and fires two blasts along a marked strip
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

// --- bullets

class Bullet15000501 : public BulletBaseEntity {  // a strike of skill 01. It hurts nobody in its first second
  void OnBindPhysics(int id) override {
    TimerSystem::Get()->AddDelayToTrrgger(
        [self = Ref(this), id](FP) {
          if (IsDeadOrRemoved(self.Get())) return;
          self->OnCreatePhxCapsule(id, 2, 2);
          self->GoLogic->SetLayer(CLayerMgr::Bullet);
        },
        1);
  }
};

// Skill 02: a wall of fire, which stops bullets. It hurts a hero when he has stood in it for two seconds, and again
// every two seconds.
class Bullet15000502 : public BulletBaseEntity {
 public:
  Bullet15000502() { PassesShields = true; }

 private:
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    ForceResistBullet = true;
  }
  void OnBindPhysics(int id) override {
    if (!OnBeforePhysics(id)) return;
    OnCreatePhxBox(id, {11, 6, 1}, {0, 3, 1});
    GoLogic->SetLayer(CLayerMgr::Hide);
  }
  void OnCustomCollisionStay(const CustomTSCollision& col) override {
    const Ref<Entity> hero(col.EntityAs<Entity>());
    if (!hero || hero->TypeEntity != ETypeEntity::Hero) return;
    const FP now = mWorldMgr->CurTime();
    const auto [burn, entered] = heroInFireDict.try_emplace(hero->ID, now);
    if (entered || now - burn->second < 2) return;
    burn->second = now;
    TrigHurt(*hero);
  }
  void OnCustomCollisionExit(const CustomTSCollision& col) override {
    BulletBaseEntity::OnCustomCollisionExit(col);
    if (const Ref<Entity> hero(col.EntityAs<Entity>()); hero) heroInFireDict.erase(hero->ID);
  }
  std::map<int, FP> heroInFireDict;  // when each was burned last, or came in
};

// Skill 04: an orb that waits, and then drifts. It lives for ten seconds, whatever its row says.
class Orb : public BulletAgainstHeroes {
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
  virtual TSVector Step() const = 0;  // its way in a logic frame. There are 15 a second
  FP waitTime;                        // the world time at which it begins to drift
};

class Bullet1500050401 : public Orb {  // the first swarm drifts away from the boss
  void OnInitialize() override {
    Orb::OnInitialize();
    waitTime = mWorldMgr->CurTime() + 2;
  }
  TSVector Step() const override {
    return EntityOwn ? (Position() - EntityOwn->Position()).Normalized() * 7 / 15 : TSVector::zero;
  }
};

// The second swarm: each orb drifts straight on over a random cell at most one away from the boss's target.
class Bullet1500050402 : public Orb {
  void OnInitialize() override {
    Orb::OnInitialize();
    waitTime = mWorldMgr->CurTime() + RandomMgr::Get().Range(1, 3);
    step = (ChooseAimPoint() - Position()).Normalized() * 5 / 15;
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

class Bullet1500050501 : public BulletBaseEntity {  // the picture of the pull. It hurts nobody
  void OnBindPhysics(int) override {}
  void OnMove() override {}
};

class Bullet1500050502 : public Bullet12000401 {  // the first blast along the strip ahead of the boss
 public:
  Bullet1500050502() { PassesShields = true; }

 private:
  FP offset() const override { return 6; }
  TSVector BodySize() const override { return {2, 1, 10}; }
  void OnMove() override {}
};

class Bullet1500050503 : public Bullet11001001 {  // the second blast. It hurts the heroes in it again and again
  FP offset() const override { return 6; }
  TSVector BodySize() const override { return {2, 1, 10}; }
  void OnMove() override {}
};

// --- skills

// Skill 01: six strikes, each where its target stood a frame before. The boss turns to its target before each.
struct AIBehavior_move15000501 : AIBehavior_move {
  explicit AIBehavior_move15000501(::Entity& entity) : AIBehavior_move(entity), radiusRatio(AoeRange(15000501, 1.5f)) {}
  void Initialize() override {
    AIBehavior_move::Initialize();
    curBulletCount = 0;
    nextStrikePos.reset();
    PlayState("Skill01");
    EquipWeapon(15000501);
  }
  EAIBehaviorState FrameTick(FP) override {
    if (nextStrikePos) {
      Attack(*std::exchange(nextStrikePos, std::nullopt));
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

  void Attack(TSVector pos) {
    if (const auto bullet = ShootFrom(pos, Rotation::identity)) bullet->scaleFactor = radiusRatio;
  }

  static constexpr FP atkTimeRate = 0.4_fp;  // s between two strikes at least
  const FP radiusRatio;                      // scale of a strike
  int curBulletCount = 0;                    // strikes so far
  FP atkTime;                                // world time of the last strike. The next run counts from there, too
  std::optional<TSVector> nextStrikePos;     // the place to strike in the next frame. None: it has to aim first
};

struct AIBehavior_move15000502 : AIBehavior_routine {  // skill 02: a wall of fire, 6 m ahead
  using AIBehavior_routine::AIBehavior_routine;
  Routine Run() override {
    PlayState("Skill02");
    EquipWeapon(15000502);
    while (!HasTurned()) co_await NextFrame();
    const CustomTSTransform& at = *Entity->transform;
    ShootFrom(at.Position() + at.Forward() * 6, at.GetRotation());
  }
};

// Skill 04: eight orbs in an arc before the boss, and three seconds later twelve more along the walls.
struct AIBehavior_move15000504 : AIBehavior_routine {
  using AIBehavior_routine::AIBehavior_routine;
  Routine Run() override {
    PlayState("Skill01");
    const ::Entity* const target = Target();
    if (!target) co_return;
    CreateBulletTypeOne(*target);
    co_await For(3);
    CreateBulletTypeTwo();
  }

  void CreateBulletTypeOne(const ::Entity& target) {
    struct Place {
      FP aside, ahead;
    };
    static constexpr std::array<Place, 8> arc{
        {{-7, 3.65_fp}, {-5, 4.3_fp}, {-3, 4.75_fp}, {-1, 5}, {1, 5}, {3, 4.75_fp}, {5, 4.3_fp}, {7, 3.65_fp}}};
    EquipWeapon(1500050401);
    const TSVector position = Entity->Position(), forward = Entity->transform->Forward();
    const TSVector side = GetVerticalDir(target.Position() - position);
    for (const auto& [aside, ahead] : arc) { ShootFrom(position + forward * ahead + side * aside, Rotation::identity); }
  }
  void CreateBulletTypeTwo() {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room) return;
    EquipWeapon(1500050402);
    for (int i = 0; i < 12; ++i) ShootFrom(RandomPosition(*room), Rotation::identity);
  }
};

// Skill 05: pulls its target to itself, marks the strip ahead, and fires two blasts along the strip.
struct AIBehavior_move15000505 : AIBehavior_routine {
  explicit AIBehavior_move15000505(::Entity& entity) : AIBehavior_routine(entity), warningEffect(entity, 4000257) {}
  bool CanContinue() override { return Target(); }
  void EachFrame() override {  // the mark grows
    if (zSize < fullSize) SetStripLength(zSize + 0.2_fp);
  }
  Routine Run() override {
    zSize = fullSize;
    EquipWeapon(1500050501);
    SetExtraClipSpeed("Skill01", 0.33_fp - 1);
    PlayState("Skill01");
    co_await NextFrame();
    Shoot(Entity->transform->Forward());
    FP dtMoveSpeed;  // the share of its target's remaining way that is pulled in this frame. It grows from 0 to 1
    for (Pull(dtMoveSpeed); dtMoveSpeed <= 0.9_fp; Pull(dtMoveSpeed)) co_await NextFrame();
    Warning();
    const Wait blast = For(1.5_fp);
    while (dtMoveSpeed <= 1) {
      co_await NextFrame();
      Pull(dtMoveSpeed);
    }
    co_await blast;
    Attack(1500050502);
    co_await For(2);
    Attack(1500050503);
    co_await For(2);
  }

  void Pull(FP& share) {
    ::Entity& target = *Target();
    target.SetPosition(target.Position().Lerp(Entity->Position() + Entity->transform->Forward(), share));
    CMapMgr::Get()->PutOnFreeCell(target);  // else the target would be stuck if the pull ended here
    share += 0.032_fp;
  }
  void Warning() {
    const CustomTSTransform& at = *Entity->transform;
    SetStripLength(0);
    warningEffect.ShowForMs(2000, at.Position() - at.Forward() * 0.5_fp + TSVector::up * 0.1_fp, at.GetRotation());
  }
  void SetStripLength(FP size) {
    zSize = size;
    if (PureEffectEntity* const strip = warningEffect.Effect()) strip->SetScale({15, 1, Min(zSize, 2.15_fp)});
  }
  void Attack(int id) {
    EquipWeapon(id);
    Shoot();
  }

  static constexpr FP fullSize = 2;
  ReusableEffect warningEffect;
  FP zSize;  // the strip's length, as a scale of its picture. fullSize: it doesn't grow
};

struct AIBehaviorTree_150005 : AIBehaviorTree_phaseBoss {
  Skills CreateAIRoot() override {
    return {{"15000501", Leaf<AIBehavior_move15000501>()},
            {"15000502", Leaf<AIBehavior_move15000502>()},
            {"15000503", SummonAlongWalls({.kinds = {110009, 110010, 110011, 120008, 120010, 130009, 130010},
                                           .markSize = AoeRange(1500050501, 1.5f)})},
            {"15000504", Leaf<AIBehavior_move15000504>()},
            {"15000505", Leaf<AIBehavior_move15000505>()}};
  }
};

}  // namespace

void RegisterBoss150005(const CreatureClasses& all) {
  all.bullets.Add<Bullet15000501>(15000501);
  all.bullets.Add<Bullet15000502>(15000502);
  all.bullets.Add<Bullet1500050401>(1500050401);
  all.bullets.Add<Bullet1500050402>(1500050402);
  all.bullets.Add<Bullet1500050501>(1500050501);
  all.bullets.Add<Bullet1500050502>(1500050502);
  all.bullets.Add<Bullet1500050503>(1500050503);
  all.trees.Add<AIBehaviorTree_150005>(150005);
}
