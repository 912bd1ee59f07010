// Boss 150008 has five skills:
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

// --- weapons. Each fires the bullet with the same id
constexpr int spiralWeapon = 15000801;
constexpr int scatterWeapon = 15000803;
constexpr int splittingWeapon = 15000804;
constexpr int carrierWeapon = 15000805;

// --- bullets

// Skill 01: circles around the place where the boss stood, farther and farther out.
class SpinnerSpiralingBullet : public BulletBaseEntity {  // in the game: Bullet15000801
 public:
  bool RotateDir = true;  // to the right, else to the left. Set right after the bullet was made

  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    if (EntityOwn) m_CenterPos = {EntityOwn->Position().x, 1, EntityOwn->Position().z};
    m_oldPos = transform->Forward();
  }
  void OnMove() override {}
  void FrameTick() override {
    BulletBaseEntity::FrameTick();
    if (IsDisposed()) return;
    constexpr int degreesPerFrame = 2;
    constexpr FP outwardPerFrame = 0.2_fp;  // m
    m_oldPos = Rotation::Euler(0, RotateDir ? degreesPerFrame : -degreesPerFrame, 0) * m_oldPos;
    SetPosition(m_CenterPos + m_oldPos);
    m_oldPos += m_oldPos.Normalized() * outwardPerFrame;
  }

 private:
  TSVector m_CenterPos;  // the middle
  TSVector m_oldPos;     // the bullet's place, as seen from there
};

// Skill 04: splits sooner and wider apart than others.
class SpinnerSplittingBullet : public DividingBullet {  // in the game: Bullet15000804
  FP Divide() const override { return 0.35_fp; }        // s between two splits
  void OnInitialize() override {
    DividingBullet::OnInitialize();
    offsetAngle = 20;  // degrees
  }
};

// Skill 05: an invisible bullet that carries the vanished boss. It flies from one random place of the room to the next.
// When its time is over, an event tells the boss where it has ended.
class SpinnerCarrier : public BulletBaseEntity {  // in the game: Bullet15000805
  void OnBindPhysics(int) override {}
  void OnMove() override {}
  void OnInitialize() override {
    BulletBaseEntity::OnInitialize();
    m_TargetPosition = Position();
  }
  void FrameTick() override {
    BulletBaseEntity::FrameTick();
    if (IsDisposed()) return;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (room && Position().DistanceTo(m_TargetPosition) < 0.5_fp) {
      m_TargetPosition = room->RandomPositionInRoom(2);
      m_MoveDir = (m_TargetPosition - Position()).Normalized();
      transform->LookAt(m_TargetPosition);
    }
    // A fast bullet must not fly past its next place, out of the room.
    const FP distanceLeft = Position().DistanceTo(m_TargetPosition);
    SetPosition(Position() + m_MoveDir * Min(MoveSpd / framesPerSecond, distanceLeft));
  }
  void OnDispose() override {
    if (EntityOwn) EntityOwn->DispatchEvent(EntityEvent::BulletDestory, 0, {Position(), transform->GetRotation()});
    BulletBaseEntity::OnDispose();
  }
  TSVector m_TargetPosition;  // its next place
  TSVector m_MoveDir;         // the direction there
};

// --- skills

// in the game: AIBehavior_move15000801
struct SpinnerShootSpiralingRings : MonsterRoutine {  // skill 01: three rings of eight, about half a second apart
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(spiralWeapon);
    TurnToIfStanding(Target());
    PlayAttackAnimation();
    for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();  // turns to its target
    for (const bool toTheRight : {true, false, true}) {
      for (int frame = 0; frame < 8; ++frame) co_await NextFrame();  // half a second
      for (int i = 0; i < 8; ++i) {
        const auto made = ShootAimed(TSVector::up, 45 * i);
        if (auto* const bullet = dynamic_cast<SpinnerSpiralingBullet*>(made.Get())) bullet->RotateDir = toTheRight;
      }
    }
    co_await NextFrame();
  }
};

// in the game: AIBehavior_move15000803
struct SpinnerShootScattered : ShootQuickly {  // skill 03
  explicit SpinnerShootScattered(::Entity& entity) : ShootQuickly(entity, {.weapon = scatterWeapon, .shots = 24}) {}
  void Fire() override {
    const int angle = RandomMgr::Get().Range(-45, 45);
    ShootAimed(TSVector::up, angle);
  }
};

// Skill 04: one bullet splits until there were eight. The skill ends when the last of them is made.
struct SpinnerShootSplittingBullet : FireBulletThatSplits {  // in the game: AIBehavior_move15000804
  explicit SpinnerShootSplittingBullet(::Entity& entity)
      : FireBulletThatSplits(entity, {.weapon = splittingWeapon, .maxBullets = 8}) {}
  EAIBehaviorState FrameTick(FP deltaTime) override {
    return bulletCount == maxBulletCount ? SUCCESS : FireBulletThatSplits::FrameTick(deltaTime);
  }
};

// Skill 05: vanishes, and comes back at the place where the bullet that carries the boss has ended.
struct SpinnerVanishAndFlyAbout : VanishAndReturn {  // in the game: AIBehavior_move15000805
  static constexpr int vanishEffect = 4000344;
  explicit SpinnerVanishAndFlyAbout(::Entity& entity) : VanishAndReturn(entity, ReusableEffect(entity, vanishEffect)) {}
  EntityEventHandles DicEntityEventNHandle() override {
    auto all = VanishAndReturn::DicEntityEventNHandle();
    all.emplace_back(EntityEvent::BulletDestory, EventHandle{this, &SpinnerVanishAndFlyAbout::OnBulletDestroy});
    return all;
  }
  Routine Run() override {
    Vanish();
    Show = false;
    // Vanish() lifts the boss out of the room after the same 0.28 s. Of two actions that are due together, the one that
    // was added last comes first. So the boss still stands on the ground here.
    LaterInRun(0.28_fp, [this] { FireCarrier(); });
    while (!Show) co_await NextFrame();
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    ComeBack(room ? room->NearestFree(landing) : landing);
  }
  void FireCarrier() {
    EquipWeapon(carrierWeapon);
    landing = Entity->Position();
    const auto carrier = DisposeAtEnd(ShootFrom(landing, Entity->transform->GetRotation()));
    Show = !carrier;  // without a bullet, the boss comes back at once
  }
  void OnBulletDestroy(const std::string&, int, const EventArgs& args) {
    landing = args[0].As<TSVector>();
    Entity->transform->SetRotation(args[1].As<Rotation>());
    Show = true;
  }

  TSVector landing;   // where the boss comes back
  bool Show = false;  // the bullet has ended, and the boss may come back
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct SpinnerTree : PhasedBossTree {  // in the game: AIBehaviorTree_150008
  Skills CreateAIRoot() override {
    return {{"15000801", ShootThreeSpiralingRings()},
            {"15000802", SummonAlongWalls({.kinds = {110018, 110019, 110020, 120015, 120016, 130017, 130018, 140009}})},
            {"15000803", ShootScattered()},
            {"15000804", ShootBulletThatSplits()},
            {"15000805", VanishAndFlyAbout()}};
  }
  BehaviorNode ShootThreeSpiralingRings() { return Leaf<SpinnerShootSpiralingRings>(); }
  BehaviorNode ShootScattered() { return Leaf<SpinnerShootScattered>(); }
  BehaviorNode ShootBulletThatSplits() { return Leaf<SpinnerShootSplittingBullet>(); }
  BehaviorNode VanishAndFlyAbout() { return Leaf<SpinnerVanishAndFlyAbout>(); }
};

}  // namespace

void RegisterBoss150008(const CreatureClasses& all) {
  all.bullets.Add<SpinnerSpiralingBullet>(spiralWeapon);
  all.bullets.Add<SpinnerSplittingBullet>(splittingWeapon);
  all.bullets.Add<SpinnerCarrier>(carrierWeapon);
  all.trees.Add<SpinnerTree>(150008);
}
