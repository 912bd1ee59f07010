// Boss 150001 has four skills:
//   01  up to four monsters leap out of the boss
//   02  it dashes to three places, the last of which is where its target stands, and strikes there
//   04  it aims for a moment, and sweeps a beam over the floor
//   05  up to eight stands (monsters 151001) appear around the boss, aim at its target, and fire together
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

using enum EAIBehaviorState;

namespace {

// --- stands

// Shows a player that a stand aims at him: a line grows from the stand to its target, and then follows the target. It
// goes on until the stand's tree is aborted.
struct AIBehavior_move151001_Aiming : AIBehavior_routine {
  explicit AIBehavior_move151001_Aiming(::Entity& entity)
      : AIBehavior_routine(entity),
        preLineEff(entity, "Prefab/Monster/Pev/Line_Pev"),
        preCirEff(entity, "Prefab/Monster/Pev/Point_Pev") {}
  Routine Run() override {
    AtEnd("marks", [this] {
      preLineEff.Hide();
      preCirEff.Hide();
    });
    for (FP curDistance;; co_await NextFrame()) {
      const ::Entity* const target = Target();
      if (!target) continue;
      TurnTo(target);
      const TSVector way = target->Position() - Entity->Position();
      const FP pitch = 180 * Atan2(0.5_fp, way.Length()) / pi;
      curDistance = Min(curDistance + 1.4_fp, way.Length());  // a frame's growth
      preLineEff.Show(Entity->Position() + TSVector{0, 1.1_fp, 0}, Rotation::Euler(pitch, MathUtils::getAngle(way), 0));
      preLineEff.SetLineSize({curDistance, 0.2_fp});
      preCirEff.Show(target->Position() + TSVector::up);
    }
  }

  ReusableEffect preLineEff, preCirEff;
};

struct AIBehavior_move151001_Shoot : AIBehavior_move {  // a stand's shot
  using AIBehavior_move::AIBehavior_move;
  void Initialize() override {
    AIBehavior_move::Initialize();
    EquipWeapon(15000105);
  }
  EAIBehaviorState FrameTick(FP) override {
    ShootAimed();
    return SUCCESS;
  }
};

// A stand aims until its boss calls StartShoot. Then it fires a beam at the place where its target stands, and
// vanishes.
struct AIBehaviorTree_151001 : MonsterTree {
  TSVector targetPos;  // the beam ends there. Set right before the shot

  void StartShoot(bool explodes) {  // explodes: shows an explosion at the beam's end
    if (std::exchange(startShoot, true)) return;
    showsExplosion = explodes;
    Abort();
  }
  void Leave() {
    Entity->SetActive(false);
    Entity->OnKillSelf();
  }

 private:
  BehaviorNode Build() override {
    return Selector(
        {CondiSequence{{[this] { return !startShoot; }}, {Leaf<AIBehavior_move151001_Aiming>()}},
         Sequence({Callback([this] { return TakeAim(); }), PauseMs(250), Leaf<AIBehavior_move151001_Shoot>(),
                   Callback([this] { Explode(); }), PauseMs(250), Callback([this] { Leave(); })})});
  }
  bool TakeAim() {
    const ::Entity* const target = Entity->AttackTarget();
    if (target) targetPos = target->Position();
    return target;
  }
  void Explode() {
    if (showsExplosion)
      LeaveEffectForMs(1500, "Prefab/Monster/Bullet/Boss_150001_05_Boom", targetPos + TSVector{0, 0.1_fp, 0});
  }
  bool startShoot = false, showsExplosion = false;
};

AIBehaviorTree_151001* TreeOfStand(const Entity* entity) {  // null: the entity isn't a stand
  const auto* const stand = dynamic_cast<const AIEntity*>(entity);
  return stand ? dynamic_cast<AIBehaviorTree_151001*>(stand->BehaviorTree.Get()) : nullptr;
}

// --- bullets

class Bullet15000104 : public BulletSweepingBeam {  // the boss's own beam
 public:
  Bullet15000104() : BulletSweepingBeam({.offsetAngle = 30, .behindTarget = 4, .beforeWall = 0}) {}
  FP Width() const override { return 0.3_fpf; }
  TSVector offset() const override { return {0, 0, 0.3_fp}; }
  FP LaunchHeight() const override { return 2.2_fpf; }
  void OnAwaked() override {
    sparkEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150001_04_SheXianBoom");
    BulletSweepingBeam::OnAwaked();
  }
};

class Bullet15000105 : public BulletGroundBeam {  // a stand's beam. It ends on the floor where the stand has aimed
 public:
  FP Width() const override { return 0.6_fp; }
  FP LaunchHeight() const override { return 1.5_fp; }
  void OnAwaked() override {
    BulletGroundBeam::OnAwaked();
    const auto* const tree = TreeOfStand(EntityOwn.Get());
    if (!tree) return;
    const TSVector way = tree->targetPos - EntityOwn->Position();
    SetAngles(PitchTo(way.Length()), MathUtils::getAngle(way));
  }
  void OnTick() override {
    BulletGroundBeam::OnTick();
    SetAngles(eulerAngle.x, eulerAngle.y);  // keeps its direction
  }
};

// --- skills

// True if a place is farther than "margin" cells from each edge of the room.
bool IsInner(const CRoomInstance& room, TSVector place, int margin) {
  const auto [x, y] = room.GetRoomXY(place);
  return margin < x && x < room.RoomWidth() - margin && margin < y && y < room.RoomHeight() - margin;
}

// Skill 01: monsters leap out of the boss, one after the other, unless there are many in the room already.
struct AIBehavior_move15000101 : AIBehavior_routine {
  AIBehavior_move15000101(::Entity& entity, int total, FP interval)
      : AIBehavior_routine(entity), totalCreateCount(total), genInterval(interval) {}
  Routine Run() override {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || room->GetCurRoomMonsterCount() > 2) co_return;
    FP next;  // world time after which another monster comes; the first comes at once
    for (int left = totalCreateCount;; co_await NextFrame()) {
      const ::Entity* const target = Target();
      if (!target) co_return;
      TurnTo(target);
      if (left == 0 || worldMgr->GetMonsters().size() > 5) co_return;
      if (Now() <= next) continue;
      GenerateMonster();
      next = Now() + genInterval;
      --left;
    }
  }

  void GenerateMonster() {
    static constexpr std::array genMonsterID{110002, 110003, 110004, 120003};
    const int id = genMonsterID[std::size_t(RandomMgr::Get().Range(0, int(genMonsterID.size())))];
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    const TSVector ahead = Entity->Position() + Entity->transform->Forward() * 1.1_fp;
    const auto monster = SummonMonster(*Entity, id, room && IsInner(*room, ahead, 2) ? ahead : Entity->Position());
    if (monster) {
      monster->SetHide(true);   // until it leaps
      monster->ActionMode = 1;  // its tree begins with the leap
    }
    LaterIfAlive(1.4_fp, [this] { AniMachine().ChangeState("Skill01"); });
  }

  const int totalCreateCount;
  const FP genInterval;  // s
};

struct AIBehavior_move15000102_Warning : AIBehavior_routine {  // a glow warns of the dash
  AIBehavior_move15000102_Warning(::Entity& entity, FP warningInterval)
      : AIBehavior_routine(entity),
        showInterval(warningInterval),
        chargeEff(entity, "Prefab/Monster/Bullet/Boss_150001_02_Xl") {}
  Routine Run() override {
    chargeEff.Show(Entity->Position() + TSVector::up);
    AtEnd("charge", [this] { chargeEff.Hide(); });
    AniMachine().ChangeState("Skill02");
    co_await For(showInterval);
  }

  const FP showInterval;  // s
  ReusableEffect chargeEff;
};

// Skill 04: turns to its target for warnTime, and fires its sweeping beam. It stays until the beam has ended.
struct AIBehavior_move15000104 : AIBehavior_routine {
  AIBehavior_move15000104(::Entity& entity, FP warnTime)
      : AIBehavior_routine(entity), warnTime(warnTime), attackTime(BulletLifetime(15000104)) {}
  Routine Run() override {
    EquipWeapon(15000104);
    AniMachine().ChangeState("Skill04");
    co_await For(warnTime, [this] { TurnToIfStanding(Target()); });
    co_await NextFrame();
    if (!Target()) co_return;
    ShootAimed();
    co_await For(attackTime);
  }

  const FP warnTime, attackTime;  // s
};

// Skill 05: monsters that fire a beam ("stands") appear in a ring around the boss, one after the other. All are told to
// fire 1.2 s after the last one has come, or at once if the boss is interrupted.
struct AIBehavior_move15000105 : AIBehavior_routine {
  AIBehavior_move15000105(::Entity& entity, FP angleInterval, FP genInterval, FP dis, int totalCount)
      : AIBehavior_routine(entity),
        angleInterval(angleInterval),
        genInterval(genInterval),
        distance(dis),
        genEffs(std::size_t(totalCount), ReusableEffect(entity, 4000176)) {}
  Routine Run() override {
    std::erase_if(standMonsters, [](const auto& stand) { return IsDeadOrRemoved(stand.Get()); });
    AniMachine().ChangeState("Skill03");  // an animation; it has another number than the skill
    for (std::size_t i = 0; i < genEffs.size(); ++i) {
      if (i > 0) co_await For(genInterval);
      GenerateStand(int(i) * angleInterval, genEffs[i]);
    }
    co_await For(1.2_fp);
  }
  void OnEndIfAlive() override {
    bool first = true;  // all beams end at the same target, so one explosion is enough
    for (const auto& stand : standMonsters) {
      if (!IsDeadOrRemoved(stand.Get())) TreeOfStand(stand.Get())->StartShoot(std::exchange(first, false));
    }
  }
  void Dismiss() {  // the stands vanish without a shot
    for (const auto& stand : std::exchange(standMonsters, {})) {
      if (!IsDeadOrRemoved(stand.Get())) TreeOfStand(stand.Get())->Leave();
    }
  }

 private:
  void GenerateStand(FP angle, ReusableEffect& mark) {
    const TSVector place = Entity->Position() + TSVector{Sin(angle), 0, Cos(angle)} * distance;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    const auto stand = room && IsInner(*room, place, 1) ? SummonMonster(*Entity, 151001, place) : nullptr;
    if (!stand) return;
    standMonsters.push_back(stand);
    mark.ShowForMs(1200, stand->Position() + TSVector{0, 0.2_fp, 0});
  }

  const FP angleInterval, genInterval, distance;  // between neighbours: degrees, s; from the boss
  std::vector<ReusableEffect> genEffs;            // shows where each stand appears
  std::vector<Weak<MonsterEntity>> standMonsters;
};

struct AIBehaviorTree_150001 : AIBehaviorTree_cycleBoss {
  Skills CreateAIRoot() override {
    const auto dash =
        Leaf<AIBehavior_move15000102_Dash>(ThreePointDash{.speed = 6,
                                                          .carriedWeapon = 1500010201,
                                                          .strikeWeapon = 1500010202,
                                                          .trail = "Prefab/Monster/Bullet/Boss_150001_02_Canying"});
    AI_GenerateStand = Leaf<AIBehavior_move15000105>(45, 0.2_fp, 6, 8);  // eight stands, 45 degrees apart
    return {
        {"15000101",
         Sequence({LeaveRoomEdge({.ifWithin = 1, .stopAt = 4}), TurnToTarget(), Leaf<AIBehavior_move15000101>(4, 1)})},
        // Planned twice: without a target, the first plan makes the skill fail. The second aims anew after the warning.
        {"15000102",
         Sequence({dash->PlanPath(), Leaf<AIBehavior_move15000102_Warning>(0.5_fp), dash->PlanPath(), dash})},
        {"15000104", Leaf<AIBehavior_move15000104>(0.8_fp)},
        {"15000105", AI_GenerateStand},
    };
  }
  void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) override {
    // The config may name a skill 03, which doesn't exist. The boss goes on at once; for other unknown ids, it pauses.
    if (id != "15000103") AIBehaviorTree_cycleBoss::AddStep(cycle, id, seconds);
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override { AI_GenerateStand->Dismiss(); }

  Ref<AIBehavior_move15000105> AI_GenerateStand;
};

}  // namespace

void RegisterBoss150001(const CreatureClasses& all) {
  all.bullets.Add<Bullet15000102>(15000102);
  all.bullets.Add<Bullet15000104>(15000104);
  all.bullets.Add<Bullet15000105>(15000105);
  all.bullets.Add<Bullet15000302>(1500010202);
  all.trees.Add<AIBehaviorTree_150001>(150001);
  all.trees.Add<AIBehaviorTree_151001>(151001);
}
