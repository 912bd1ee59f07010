// The Spinner, boss 150008. Its skills:
//   01  three rings of bullets spiral outward, the second one in the other direction
//   02  it calls four monsters, which appear along the walls of the room
//   03  24 shots in a row, up to 45 degrees aside of its target
//   04  a bullet that splits again and again
//   05  it vanishes, and comes back somewhere else in the room
#include "battle/ai/patterns/shots.h"
#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/vanishing.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/splitting_bullets.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

using enum EAIBehaviorState;

namespace {

// --- skill 01: rings of bullets that spiral outward

constexpr int spiralWeapon = 15000801;

// Circles around the place where the boss stood, farther and farther out.
class SpinnerSpiralingBullet : public BulletBaseEntity {  // old name: Bullet15000801
 public:
  bool turnsRight = true;  // set right after the bullet was made

  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    if (EntityOwn) center = {EntityOwn->Position().x, 1, EntityOwn->Position().z};
    fromCenter = transform->Forward();
  }
  void OnMove() override {}
  void FrameTick() override {
    BulletBaseEntity::FrameTick();
    if (IsDisposed()) return;
    constexpr int degreesPerFrame = 2;
    constexpr FP outwardPerFrame = 0.2_fp;  // m
    fromCenter = Rotation::Euler(0, turnsRight ? degreesPerFrame : -degreesPerFrame, 0) * fromCenter;
    SetPosition(center + fromCenter);
    fromCenter += fromCenter.Normalized() * outwardPerFrame;
  }

 private:
  TSVector center;
  TSVector fromCenter;  // to the bullet
};

struct SpinnerShootSpiralingRings : MonsterRoutine {  // old name: AIBehavior_move15000801
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(spiralWeapon);
    TurnToIfStanding(Target());
    PlayAttackAnimation();
    while (!TurnTowardsTarget()) co_await NextFrame();
    for (const bool toTheRight : {true, false, true}) {
      for (int frame = 0; frame < 8; ++frame) co_await NextFrame();  // half a second
      for (int i = 0; i < 8; ++i) {
        const auto made = ShootAimed(TSVector::up, 45 * i);
        if (auto* const bullet = dynamic_cast<SpinnerSpiralingBullet*>(made.Get())) bullet->turnsRight = toTheRight;
      }
    }
    co_await NextFrame();  // part of the boss's timing
  }
};

// --- skill 03: many shots in a row

constexpr int scatterWeapon = 15000803;

struct SpinnerShootScattered : ShootQuickly {  // old name: AIBehavior_move15000803
  explicit SpinnerShootScattered(::Entity& entity) : ShootQuickly(entity, {.weapon = scatterWeapon, .shots = 24}) {}
  void Fire() override {
    const int angle = RandomMgr::Get().Range(-45, 45);
    ShootAimed(TSVector::up, angle);
  }
};

// --- skill 04: a bullet that splits

constexpr int splittingWeapon = 15000804;

// Splits sooner and wider apart than others.
class SpinnerSplittingBullet : public DividingBullet {  // old name: Bullet15000804
  FP Divide() const override { return 0.35_fp; }        // s between two splits
  void OnInitialize() override {
    DividingBullet::OnInitialize();
    offsetAngle = 20;  // degrees
  }
};

// The bullet splits until there were eight. The skill ends when the last of them is made.
struct SpinnerShootSplittingBullet : FireBulletThatSplits {  // old name: AIBehavior_move15000804
  explicit SpinnerShootSplittingBullet(::Entity& entity)
      : FireBulletThatSplits(entity, {.weapon = splittingWeapon, .maxBullets = 8}) {}
  EAIBehaviorState FrameTick(FP deltaTime) override {
    return bulletCount == maxBulletCount ? SUCCESS : FireBulletThatSplits::FrameTick(deltaTime);
  }
};

// --- skill 05: vanishes, and comes back somewhere else

constexpr int carrierWeapon = 15000805;

// An invisible bullet that carries the vanished boss. It flies from one random place of the room to the next. When its
// time is over, an event tells the boss where it has ended.
class SpinnerCarrier : public BulletBaseEntity {  // old name: Bullet15000805
  void OnBindPhysics(int) override {}
  void OnMove() override {}
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    nextPlace = Position();
  }
  void FrameTick() override {
    BulletBaseEntity::FrameTick();
    if (IsDisposed()) return;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (room && Position().DistanceTo(nextPlace) < 0.5_fp) {
      nextPlace = room->RandomPositionInRoom(2);  // if possible, 2 cells or more from the walls
      direction = (nextPlace - Position()).Normalized();
      transform->LookAt(nextPlace);
    }
    // A fast bullet must not fly past its next place, out of the room.
    const FP distanceLeft = Position().DistanceTo(nextPlace);
    SetPosition(Position() + direction * Min(MoveSpd / framesPerSecond, distanceLeft));
  }
  void OnDispose() override {
    if (EntityOwn) EntityOwn->DispatchEvent(EntityEvent::BulletDestory, 0, {Position(), transform->GetRotation()});
    BulletBaseEntity::OnDispose();
  }
  TSVector nextPlace;
  TSVector direction;  // to nextPlace
};

struct SpinnerVanishAndFlyAbout : VanishAndReturn {  // old name: AIBehavior_move15000805
  static constexpr int vanishEffect = 4000344;
  explicit SpinnerVanishAndFlyAbout(::Entity& entity) : VanishAndReturn(entity, ReusableEffect(entity, vanishEffect)) {}
  EntityEventHandles DicEntityEventNHandle() override {
    auto all = VanishAndReturn::DicEntityEventNHandle();
    all.emplace_back(EntityEvent::BulletDestory, EventHandle{this, &SpinnerVanishAndFlyAbout::OnCarrierEnded});
    return all;
  }
  Routine Run() override {
    Vanish();
    hasCarrierEnded = false;
    // Vanish() lifts the boss out of the room after the same 0.28 s. Of two actions that are due together, the one that
    // was added last comes first. So the boss still stands on the ground here.
    LaterInRun(0.28_fp, [this] { FireCarrier(); });
    while (!hasCarrierEnded) co_await NextFrame();
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    ComeBack(room ? room->NearestFree(landing) : landing);
  }
  void FireCarrier() {
    EquipWeapon(carrierWeapon);
    landing = Entity->Position();
    const auto carrier = DisposeAtEnd(ShootFrom(landing, Entity->transform->GetRotation()));
    hasCarrierEnded = !carrier;  // without a bullet, the boss comes back at once
  }
  void OnCarrierEnded(const std::string&, int, const EventArgs& args) {  // args: place and rotation
    landing = args[0].As<TSVector>();
    Entity->transform->SetRotation(args[1].As<Rotation>());
    hasCarrierEnded = true;
  }

  TSVector landing;  // where the boss comes back
  bool hasCarrierEnded = false;
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct SpinnerTree : PhasedBossTree {  // old name: AIBehaviorTree_150008
  Skills CreateAIRoot() override {
    return {{"15000801", Leaf<SpinnerShootSpiralingRings>()},
            {"15000802", SummonAlongWalls({.kinds = {110018, 110019, 110020, 120015, 120016, 130017, 130018, 140009}})},
            {"15000803", Leaf<SpinnerShootScattered>()},
            {"15000804", Leaf<SpinnerShootSplittingBullet>()},
            {"15000805", Leaf<SpinnerVanishAndFlyAbout>()}};
  }
};

}  // namespace

void RegisterBoss150008(const CreatureClasses& all) {
  all.bullets.Add<SpinnerSpiralingBullet>(spiralWeapon);
  all.bullets.Add<SpinnerSplittingBullet>(splittingWeapon);
  all.bullets.Add<SpinnerCarrier>(carrierWeapon);
  all.trees.Add<SpinnerTree>(150008);
}
