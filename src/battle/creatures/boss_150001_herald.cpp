// The Herald, boss 150001. Its skills:
//   01  up to four monsters leap out of the boss
//   02  it dashes to three places, the last of which is where its target stands, and strikes there
//   04  it aims for a moment, and sweeps a beam over the floor
//   05  up to eight Lookouts appear around the boss, aim at its target, and fire together
// A Lookout (monster 151001) does nothing else, and vanishes after its shot.
//
// The clips "Skill01" to "Skill05" don't belong to the skills with these numbers: a skill may show any of them.
#include <array>
#include <vector>

#include "battle/ai/patterns/dashes.h"
#include "battle/ai/patterns/summons.h"
#include "battle/ai/patterns/volleys.h"
#include "battle/ai/patterns/wandering.h"
#include "battle/ai/trees/boss_phases.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/ground_beams.h"
#include "battle/bullet/riding_blades.h"
#include "battle/bullet/strikes.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/math_utils.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"

namespace {

// True if a place is farther than "margin" cells from each edge of the room.
bool IsInner(const CRoomInstance& room, TSVector place, int margin) {
  const auto [x, y] = room.GetRoomXY(place);
  return margin < x && x < room.RoomWidth() - margin && margin < y && y < room.RoomHeight() - margin;
}

// --- skill 01: monsters leap out of the boss

// Lets four monsters out, a second apart. It begins only if there are hardly any monsters in the room, and ends early
// when there are many in the world.
struct HeraldLetMonstersOut : MonsterRoutine {  // old name: AIBehavior_move15000101
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || room->GetCurRoomMonsterCount() > 2) co_return;  // counts the boss, too
    constexpr FP secondsApart = 1;
    FP nextTime = 0;  // of the world: when the next monster comes. The first one comes at once
    for (int left = 4;; co_await NextFrame()) {
      const ::Entity* const target = Target();
      if (!target) co_return;
      TurnTo(target);
      if (left == 0 || worldMgr->GetMonsters().size() > 5) co_return;
      if (Now() <= nextTime) continue;
      LetMonsterOut();
      nextTime = Now() + secondsApart;
      --left;
    }
  }

  void LetMonsterOut() {
    static constexpr std::array kinds{110002, 110003, 110004, 120003};
    const int kind = kinds[std::size_t(RandomMgr::Get().Range(0, int(kinds.size())))];
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    const TSVector ahead = Entity->Position() + Entity->transform->Forward() * 1.1_fp;
    const auto monster = SummonMonster(*Entity, kind, room && IsInner(*room, ahead, 2) ? ahead : Entity->Position());
    monster->SetHide(true);   // until it leaps
    monster->ActionMode = 1;  // its tree begins with a leap out of the boss
    constexpr FP clipDelay = 1.4_fp;
    LaterIfAlive(clipDelay, [this] { AniMachine().ChangeState("Skill01"); });  // the boss's own clip
  }
};

// --- skill 02: dashes to its target, and strikes

constexpr int dashWeapon = 1500010201;     // its bullet hurts heroes in the way of the dash
constexpr int dashEndWeapon = 1500010202;  // strikes where the dash ends

// Warns of the dash by a glow.
struct HeraldWarnOfDash : MonsterRoutine {  // old name: AIBehavior_move15000102_Warning
  explicit HeraldWarnOfDash(::Entity& entity)
      : MonsterRoutine(entity), glow(entity, "Prefab/Monster/Bullet/Boss_150001_02_Xl") {}
  Routine Run() override {
    glow.Show(Entity->Position() + TSVector::up);
    AtEnd("glow", [this] { glow.Hide(); });
    AniMachine().ChangeState("Skill02");
    co_await For(0.5_fp);
  }

  ReusableEffect glow;
};

// --- skill 04: sweeps a beam over the floor

constexpr int sweepingWeapon = 15000104;

class HeraldSweepingBeam : public SweepingBeam {  // old name: Bullet15000104
 public:
  HeraldSweepingBeam() : SweepingBeam({.offsetAngle = 30, .behindTarget = 4, .beforeWall = 0}) {}
  FP Width() const override { return 0.3_fpf; }
  TSVector offset() const override { return {0, 0, 0.3_fp}; }
  FP LaunchHeight() const override { return 2.2_fpf; }
  void OnAwaked() override {
    sparkEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150001_04_SheXianBoom");
    SweepingBeam::OnAwaked();
  }
};

// Turns to its target for 0.8 s, and fires the beam. The boss stands still until the beam has ended.
struct HeraldAimAndSweep : MonsterRoutine {  // old name: AIBehavior_move15000104
  explicit HeraldAimAndSweep(::Entity& entity) : MonsterRoutine(entity), beamSeconds(BulletLifetime(sweepingWeapon)) {}
  Routine Run() override {
    EquipWeapon(sweepingWeapon);
    AniMachine().ChangeState("Skill04");
    co_await For(0.8_fp, [this] { TurnToIfStanding(Target()); });
    co_await NextFrame();  // the body follows the turn a frame later
    if (!Target()) co_return;
    ShootAimed();
    co_await For(beamSeconds);
  }

  const FP beamSeconds;
};

// --- skill 05: Lookouts appear around the boss, and fire together

constexpr int lookoutMonster = 151001;
constexpr int lookoutWeapon = 15000105;

// A beam that ends on the floor where its Lookout has aimed.
class LookoutBeam : public GroundBeam {  // old name: Bullet15000105
 public:
  FP Width() const override { return 0.6_fp; }
  FP LaunchHeight() const override { return 1.5_fp; }
  void PointAt(TSVector place) {
    const TSVector way = place - EntityOwn->Position();
    SetAngles(PitchTo(way.Length()), MathUtils::getAngle(way));
  }
  void OnTick() override {
    GroundBeam::OnTick();
    SetAngles(eulerAngle.x, eulerAngle.y);  // keeps its direction
  }
};

// Shows the player that a Lookout aims at him: a line grows from the Lookout to its target, and then follows the
// target. This goes on until the Lookout's tree is aborted.
struct LookoutAim : MonsterRoutine {  // old name: AIBehavior_move151001_Aiming
  explicit LookoutAim(::Entity& entity)
      : MonsterRoutine(entity),
        line(entity, "Prefab/Monster/Pev/Line_Pev"),
        circleOnTarget(entity, "Prefab/Monster/Pev/Point_Pev") {}
  Routine Run() override {
    AtEnd("marks", [this] {
      line.Hide();
      circleOnTarget.Hide();
    });
    constexpr FP growthPerFrame = 1.4_fp, lineWidth = 0.2_fp;
    constexpr FP startHeight = 1.1_fp, drop = 0.5_fp;  // the line begins on the Lookout, and leads down a little
    for (FP lineLength = 0;; co_await NextFrame()) {
      const ::Entity* const target = Target();
      if (!target) continue;
      TurnTo(target);
      const TSVector toTarget = target->Position() - Entity->Position();
      const FP pitch = 180 * Atan2(drop, toTarget.Length()) / pi;
      lineLength = Min(lineLength + growthPerFrame, toTarget.Length());
      line.Show(Entity->Position() + TSVector{0, startHeight, 0},
                Rotation::Euler(pitch, MathUtils::getAngle(toTarget), 0));
      line.SetLineSize({lineLength, lineWidth});
      circleOnTarget.Show(target->Position() + TSVector::up);
    }
  }

  ReusableEffect line, circleOnTarget;
};

struct LookoutFireBeam : MonsterRoutine {  // old name: AIBehavior_move151001_Shoot
  LookoutFireBeam(::Entity& entity, const TSVector& goal) : MonsterRoutine(entity), goal(goal) {}
  Routine Run() override {
    EquipWeapon(lookoutWeapon);
    const auto made = ShootAimed();
    if (auto* const beam = dynamic_cast<LookoutBeam*>(made.Get())) beam->PointAt(goal);
    co_return;
  }

  const TSVector& goal;  // where the beam ends, from the tree
};

// A Lookout aims until its boss calls Fire(). Then it fires a beam at the place where its target stands, and vanishes.
struct LookoutTree : MonsterTree {  // old name: AIBehaviorTree_151001
  void Fire(bool withExplosion) {   // withExplosion: at the beam's end
    if (!isAiming) return;
    isAiming = false;
    showsExplosion = withExplosion;
    Abort();  // the next tick begins the tree again
  }
  void Vanish() {
    Entity->SetActive(false);
    Entity->OnKillSelf();
  }

 private:
  BehaviorNode Build() override {
    return Selector({ConditionalSequence{{[this] { return isAiming; }}, {Leaf<LookoutAim>()}},
                     Sequence({Callback([this] { return ChooseGoal(); }), PauseMs(250), Leaf<LookoutFireBeam>(goal),
                               Callback([this] { ShowExplosion(); }), PauseMs(250), Callback([this] { Vanish(); })})});
  }
  bool ChooseGoal() {  // false: there is no target, and the Lookout tries again
    const ::Entity* const target = Entity->AttackTarget();
    if (target) goal = target->Position();
    return target;
  }
  void ShowExplosion() {
    if (!showsExplosion) return;
    LeaveEffectForMs(1500, "Prefab/Monster/Bullet/Boss_150001_05_Boom", goal + TSVector{0, 0.1_fp, 0});
  }
  TSVector goal;  // where the beam ends
  bool isAiming = true, showsExplosion = false;
};

// Sets up eight Lookouts in a ring around the boss, one after the other. None comes where the ring leads out of the
// room. All are told to fire 1.2 s after the last one has come, or at once if the boss is interrupted.
struct HeraldSetUpLookouts : MonsterRoutine {  // old name: AIBehavior_move15000105
  explicit HeraldSetUpLookouts(::Entity& entity)
      : MonsterRoutine(entity), arrivals(lookoutCount, ReusableEffect(entity, arrivalEffect)) {}
  Routine Run() override {
    std::erase_if(lookouts, [](const auto& lookout) { return IsDeadOrRemoved(lookout.Get()); });
    AniMachine().ChangeState("Skill03");
    for (int i = 0; i < lookoutCount; ++i) {
      if (i > 0) co_await For(0.2_fp);
      AddLookout(i * (360 / lookoutCount), arrivals[std::size_t(i)]);
    }
    co_await For(1.2_fp);
  }
  void OnEndIfAlive() override {
    bool withExplosion = true;  // of the first beam. All beams end at the same target, so that is enough
    for (const auto& lookout : lookouts) {
      if (IsDeadOrRemoved(lookout.Get())) continue;
      TreeOf(*lookout).Fire(withExplosion);
      withExplosion = false;
    }
  }
  void Dismiss() {  // the Lookouts vanish without a shot
    for (const auto& lookout : lookouts) {
      if (!IsDeadOrRemoved(lookout.Get())) TreeOf(*lookout).Vanish();
    }
    lookouts.clear();
  }

 private:
  static LookoutTree& TreeOf(const MonsterEntity& lookout) { return dynamic_cast<LookoutTree&>(*lookout.BehaviorTree); }
  void AddLookout(FP angle, ReusableEffect& arrival) {
    constexpr FP radius = 6;  // of the ring
    const TSVector place = Entity->Position() + TSVector{Sin(angle), 0, Cos(angle)} * radius;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !IsInner(*room, place, 1)) return;
    const auto lookout = SummonMonster(*Entity, lookoutMonster, place);
    lookouts.push_back(lookout);
    arrival.ShowForMs(1200, lookout->Position() + TSVector{0, 0.2_fp, 0});
  }

  static constexpr int lookoutCount = 8;
  std::vector<ReusableEffect> arrivals;  // shows where each Lookout appears
  std::vector<Weak<MonsterEntity>> lookouts;
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct HeraldTree : CyclingBossTree {  // old name: AIBehaviorTree_150001
  Skills CreateAIRoot() override {
    const auto dash =
        Leaf<DashAlongThreePoints>(ThreePointDash{.speed = 6,
                                                  .carriedWeapon = dashWeapon,
                                                  .strikeWeapon = dashEndWeapon,
                                                  .trail = "Prefab/Monster/Bullet/Boss_150001_02_Canying"});
    setUpLookouts = Leaf<HeraldSetUpLookouts>();
    return {
        {"15000101",
         Sequence({LeaveRoomEdge({.ifWithin = 1, .stopAt = 4}), TurnToTarget(), Leaf<HeraldLetMonstersOut>()})},
        // Planned twice: without a target, the first plan makes the skill fail. The second aims anew after the warning.
        {"15000102", Sequence({dash->PlanPath(), Leaf<HeraldWarnOfDash>(), dash->PlanPath(), dash})},
        {"15000104", Leaf<HeraldAimAndSweep>()},
        {"15000105", setUpLookouts},
    };
  }
  void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) override {
    // The config may name a skill 03, which doesn't exist. The boss goes on at once; for other unknown ids, it pauses.
    if (id != "15000103") CyclingBossTree::AddStep(cycle, id, seconds);
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override { setUpLookouts->Dismiss(); }

  Ref<HeraldSetUpLookouts> setUpLookouts;  // the Lookouts vanish when the boss dies
};

}  // namespace

void RegisterBoss150001(const CreatureClasses& all) {
  all.bullets.Add<UnturningBlade>(15000102);  // no skill fires this one
  all.bullets.Add<HeraldSweepingBeam>(sweepingWeapon);
  all.bullets.Add<LookoutBeam>(lookoutWeapon);
  all.bullets.Add<SlamStrike>(dashEndWeapon);
  all.trees.Add<HeraldTree>(150001);
  all.trees.Add<LookoutTree>(lookoutMonster);
}
