// The Diver, boss 150003. Its skills:
//   01  it comes near and breathes fire
//   02  it flies up, and slams down beside its target
//   03  three walls of bullets, which weave left and right
//   04  it dashes at its target unseen, and then fires a row of bullets
//   05  it marks five places around its target, and strikes them one after the other
// Each skill shows the clip with its number, "Skill01" to "Skill05". For its row of bullets, skill 04 shows "Skill03".
#include <map>
#include <vector>

#include "battle/ai/patterns/chases.h"
#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/leaps.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/bullet/curving_bullets.h"
#include "battle/bullet/riding_blades.h"
#include "battle/bullet/strikes.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/entity/entity.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

using enum EAIBehaviorState;

namespace {

// --- skill 01: breathes fire

constexpr int fireWeapon = 15000301;

// The fire ahead of the boss. It hurts each enemy in it every 0.85 s, but nobody in its first 0.85 s.
class DiverFire : public UnturningBlade {  // old name: Bullet15000301
  FP offset() const override { return 5; }
  TSVector BodySize() const override { return {3, 3, 7.5_fp}; }
  void OnTick() override {
    burningSeconds += LogicFrameDeltaFP;
    UnturningBlade::OnTick();
  }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void OnCustomCollisionStay(const CustomTSCollision& col) override {
    const Ref<Entity> target(col.EntityAs<Entity>());
    if (!target || target == EntityOwn || WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) return;
    FP& lastHurt = lastHurts[target->ID];
    if (burningSeconds - lastHurt < 0.85_fp) return;
    lastHurt = burningSeconds;
    TrigHurt(*target);
  }
  FP burningSeconds;            // since its start
  std::map<int, FP> lastHurts;  // burningSeconds at the last hit of each enemy, by his ID
};

struct DiverBreatheFire : MonsterRoutine {  // old name: AIBehavior_move15000301
  explicit DiverBreatheFire(::Entity& entity) : MonsterRoutine(entity), fireSeconds(BulletLifetime(fireWeapon)) {}
  Routine Run() override {
    EquipWeapon(fireWeapon);
    AniMachine().ChangeState("Skill01");
    co_await For(0.5_fp, [this] { TurnToIfStanding(Target()); });
    const FP turned = Now();  // from here, it stands for as long as the fire burns
    co_await NextFrame();     // the body follows the turn a frame later
    Shoot();
    while (!IsExpire(turned, fireSeconds)) co_await NextFrame();
  }

  const FP fireSeconds;
};

// --- skill 02: flies up, and slams down beside its target

constexpr int slamWeapon = 15000302;

struct DiverFlyUpAndSlam : RiseAndDive {  // old name: AIBehavior_move15000302
  explicit DiverFlyUpAndSlam(::Entity& entity)
      : RiseAndDive(entity, riseSpeed, height, "Skill02"),
        size(AoeRange(slamWeapon, slamEffectRadius)),
        slamEffect(entity, "Prefab/Monster/Bullet/Boss_150003_02") {}
  void Initialize() override {
    RiseAndDive::Initialize();
    SetClipSpeed("Run", 3);  // the clip plays three times a second
    AniMachine().ChangeState("Run");
  }
  void OnEndIfAlive() override {
    Shoot();  // the slam, with the weapon that RiseAndDive has equipped
    slamEffect.ShowForMs(500, Entity->Position() + TSVector::up * 0.2_fp);
    if (PureEffectEntity* const slam = slamEffect.Effect()) slam->SetScale(TSVector::one * size);
  }

  static constexpr FP riseSpeed = 1.5_fp, height = 10;  // times its own speed; m
  static constexpr float slamEffectRadius = 2.5f;       // m, at its own size
  const FP size;                                        // of slamEffect, along all axes
  ReusableEffect slamEffect;
};

// --- skill 03: walls of bullets, which weave left and right

constexpr int wallWeapon = 15000303;

// Makes three walls of ten bullets across the way to its target, one after the other. A wall is invisible until it is
// complete, and flies half a second later. The bullets of the second wall weave to the other side first.
struct DiverShootWeavingWalls : MonsterRoutine {  // old name: AIBehavior_move15000303
  using MonsterRoutine::MonsterRoutine;
  enum Side { Left, Right };
  bool CanContinue() override { return Target(); }
  Routine Run() override {
    EquipWeapon(wallWeapon);
    if (!Target()) co_return;
    while (!TurnTowardsTarget()) co_await NextFrame();
    AniMachine().ChangeState("Skill03");
    for (const Side firstSide : {Left, Right, Left}) {
      std::vector<Ref<BulletBaseEntity>> wall;
      for (int pair = 0; pair < 5; ++pair) {  // from the middle outward
        co_await NextFrame();
        for (const Side side : {Left, Right}) {
          if (const auto bullet = AddBullet(pair, side, firstSide)) wall.push_back(bullet);
        }
      }
      const FP complete = Now();
      co_await NextFrame();
      for (const auto& bullet : wall) {
        bullet->SetActive(true);
        bullet->transform->SetRotation(Entity->transform->GetRotation());
      }
      while (!IsExpire(complete, 0.5_fp)) co_await NextFrame();
      ReleaseBullets();
    }
  }
  FP MaxTurnSeconds() const override { return 1.2_fp; }
  void OnEndIfAlive() override { AniMachine().ChangeState("Idle"); }

  // Null: its place is outside the room. firstSide: to which the bullet weaves first.
  Ref<BulletBaseEntity> AddBullet(int pair, Side side, Side firstSide) {
    constexpr FP gap = 2.5_fp, ahead = 2;
    const FP fromMiddle = gap / 2 + pair * gap, aside = side == Right ? fromMiddle : -fromMiddle;
    const CustomTSTransform& self = *Entity->transform;
    const TSVector place = self.Position() + self.Forward() * ahead + self.Right() * aside;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !room->IsPosInRoom(place, {1.5_fp, 0, 1.5_fp})) return nullptr;
    const auto bullet = ShootAimed({aside, 0, ahead});
    if (auto* const weaving = dynamic_cast<WeavingBullet*>(bullet.Get())) {
      weaving->rotPositive = firstSide == Left ? 1 : -1;
    }
    HoldBullet(bullet, {.visible = false});
    return bullet;
  }
};

// --- skill 04: dashes at its target unseen, and fires a row of bullets

constexpr int dashWeapon = 1500030401;
constexpr int rowWeapon = 1500030402;

// Hurts heroes in the way of the dash.
class DiverDashBlade : public UnturningBlade {  // old name: Bullet1500030401
  bool HitWall() const override { return false; }
  FP offset() const override { return 2; }
  TSVector BodySize() const override { return {3, 0.4_fp, 0.4_fp}; }
};

// Dashes towards its target. The boss is invisible after 0.1 s, and appears again at the end.
struct DiverDashUnseen : RushAhead {  // old name: AIBehavior_move15000304_Dash
  explicit DiverDashUnseen(::Entity& entity)
      : RushAhead(entity, percentOfItsSpeed), appearance(entity, appearanceEffect) {}
  void Initialize() override {
    RushAhead::Initialize();
    EquipWeapon(dashWeapon);
    DisposeAtEnd(Shoot());
    MakeHardToHit();
    LaterInRun(0.1_fp, [this] {
      if (State() != RUNNING) return;  // the dash is over already
      Entity->SetActive(false);
      MakeHardToHit();  // once more: after a slam, the boss becomes easy to hit again with a delay
      AtEnd("unseen", [this] { Entity->SetActive(true); });
    });
  }
  void SetRushDirection() override {
    const ::Entity* const target = Target();
    rushDir = target ? target->Position() - Entity->Position() : Entity->transform->Forward();
  }
  void OnEndIfAlive() override {
    MoveAwayFromWalls();
    appearance.ShowForMs(1000, Entity->Position() + TSVector::up * 0.5_fp, Entity->transform->GetRotation());
  }
  void MoveAwayFromWalls() {
    constexpr int distance = 2;  // cells
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room) return;
    const Vector2Int cell = room->GetRoomXY_NoClamp(Entity->Position());
    const int x = std::max(distance, std::min(cell.x, room->RoomWidth() - distance));
    const int y = std::max(distance, std::min(cell.y, room->RoomHeight() - distance));
    TeleportTo(room->NearestFree(CMapMgr::Get()->GetWorldPositionInRoom(x, y)));
  }

  static constexpr int percentOfItsSpeed = 200;
  static constexpr int appearanceEffect = 4000227;
  ReusableEffect appearance;
};

// After the dash: a row of bullets side by side, one a frame, from the middle outward.
struct DiverShootRow : MonsterRoutine {  // old name: AIBehavior_move15000304_Shoot
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    EquipWeapon(rowWeapon);
    AniMachine().ChangeState("Skill03");
    while (!TurnTowardsTarget()) co_await NextFrame();
    for (const int toTheRight : {0, 3, -3, 6, -6, 9}) {
      co_await NextFrame();
      Shoot({toTheRight, 0, 2});
    }
  }
  void OnEndIfAlive() override { AniMachine().ChangeState("Idle"); }
};

// --- skill 05: marks five places around its target, and strikes them

constexpr int strikeWeapon = 15000305;

struct DiverStrikeMarkedPlaces : MonsterRoutine {  // old name: AIBehavior_move15000305
  DiverStrikeMarkedPlaces(::Entity& entity, const FP& timeOfChoice)
      : MonsterRoutine(entity),
        timeOfChoice(timeOfChoice),
        strikeSeconds(BulletLifetime(strikeWeapon) + 0.5_fp),
        radius(AoeRange(strikeWeapon)),
        marks(5, ReusableEffect(entity, strikeMarkEffect, radius / strikeMarkRadius)) {}
  bool CanContinue() override { return isStriking || Target(); }
  Routine Run() override {
    isStriking = false;
    EquipWeapon(strikeWeapon);
    AniMachine().ChangeState("Skill05");
    const ::Entity* const target = Target();
    if (!target) co_return;
    const FP distance = Entity->Position().DistanceTo(target->Position());
    for (bool hasTurned = false; !hasTurned; co_await NextFrame()) {
      hasTurned = TurnTowardsTarget() || IsExpire(timeOfChoice, MaxTurnSeconds());
    }
    const std::vector<TSVector> places = MarkPlaces(distance);
    co_await For(0.6_fp);
    HideMarks();

    // Strikes, one place a frame, and stands still for a while.
    isStriking = true;
    const FP firstStrike = Now();
    std::size_t struck = 0;
    do {
      co_await NextFrame();
      if (struck < places.size()) Strike(places[struck++]);
    } while (!IsExpire(firstStrike, strikeSeconds));
  }
  FP MaxTurnSeconds() const override { return 1.2_fp; }

  // Returns the places as seen from the boss (x: right, z: ahead). distance: from the boss to its target.
  std::vector<TSVector> MarkPlaces(FP distance) {
    AtEnd("marks", [this] { HideMarks(); });
    const CustomTSTransform& self = *Entity->transform;
    std::vector<TSVector> places;
    for (ReusableEffect& mark : marks) {
      const TSVector place = places.emplace_back(DrawNextPlace(places, distance));
      mark.Show(self.Position() + self.Forward() * place.z + self.Right() * place.x);
    }
    return places;
  }
  void Strike(TSVector place) {
    if (const auto bullet = Shoot(place)) bullet->scaleFactor = radius / strikeMarkRadius;
  }
  void HideMarks() {
    for (ReusableEffect& mark : marks) mark.Hide();
  }

  // The first place lies straight ahead, then come two to the left and two to the right.
  TSVector DrawNextPlace(const std::vector<TSVector>& earlier, FP distance) const {
    constexpr int redraws = 15;  // while the strike would overlap an earlier one. The last draw holds in any case
    TSVector place;
    for (int i = 0; i <= redraws; ++i) {
      place = RandomPlace(earlier.size(), distance);
      if (std::ranges::none_of(earlier, [&](TSVector other) { return place.DistanceTo(other) < radius * 2; })) break;
    }
    return place;
  }
  static TSVector RandomPlace(std::size_t index, FP distance) {
    constexpr FP maxDistance = 15;
    const FP nearest = Clamp(distance - 4, 1.5_fp, maxDistance - 1);
    const FP farthest = Clamp(distance + 2, nearest, maxDistance);
    const FP z = FP(RandomMgr::Get().Range((nearest * 1000).Floor(), (farthest * 1000).Floor())) / 1000;
    if (index == 0) return {0, 0, z};
    const FP aside = Tan(RandomMgr::Get().Range(FP(10), FP(30))) * z;
    return {index <= 2 ? -aside : aside, 0, z};
  }

  // The world time at which the boss chose its current skills, from the tree. The boss turns until 1.2 s after that at
  // the latest. So if a longer walk came before this skill, the turn lasts for a single frame.
  const FP& timeOfChoice;
  const FP strikeSeconds;  // from the first strike to the end of the skill
  const FP radius;         // of a strike
  std::vector<ReusableEffect> marks;
  bool isStriking = false;  // it goes on even if the target is gone
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct DiverTree : CyclingBossTree {  // old name: AIBehaviorTree_150003
  Skills CreateAIRoot() override {
    return {{"15000301", Sequence({Approach(7.5_fp), Leaf<DiverBreatheFire>()})},
            {"15000302", Leaf<DiverFlyUpAndSlam>()},
            {"15000303", Leaf<DiverShootWeavingWalls>()},
            {"15000304", Sequence({TurnToTarget(), ChangeAniState("Skill04"), PauseMs(120), Leaf<DiverDashUnseen>(),
                                   PauseMs(100), Leaf<DiverShootRow>()})},
            {"15000305", Leaf<DiverStrikeMarkedPlaces>(timeOfChoice)}};
  }
  void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) override {
    timeOfChoice = WorldMgr::Get()->CurTime();
    CyclingBossTree::AddStep(cycle, id, seconds);
  }
  FP timeOfChoice;  // of its current skills, in world time
};

}  // namespace

void RegisterBoss150003(const CreatureClasses& all) {
  all.bullets.Add<DiverFire>(fireWeapon);
  all.bullets.Add<SlamStrike>(slamWeapon);
  all.bullets.Add<WeavingBullet>(wallWeapon);
  all.bullets.Add<DiverDashBlade>(dashWeapon);
  all.bullets.Add<BulletBaseEntity>(rowWeapon);
  all.bullets.Add<SlamStrike>(strikeWeapon);
  all.trees.Add<DiverTree>(150003);
}
