// Boss 150001 has four skills:
//   01  up to four monsters leap out of the boss
//   02  it dashes to three places, the last of which is where its target stands, and strikes there
//   04  it aims for a moment, and sweeps a beam over the floor
//   05  up to eight stands (monsters 151001) appear around the boss, aim at its target, and fire together
// A stand is a monster that does nothing else, and vanishes after its shot.
// The clips "Skill01" to "Skill05" have numbers of their own: a skill may show any of them.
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

constexpr int standMonster = 151001;

// --- weapons. Each fires the bullet with the same id
constexpr int beamWeapon = 15000104;       // of the boss
constexpr int standBeamWeapon = 15000105;  // of a stand
constexpr int dashWeapon = 1500010201;     // hurts heroes in the way of the dash
constexpr int dashEndWeapon = 1500010202;  // strikes where the dash ends

// --- stands

// Shows a player that a stand aims at him: a line grows from the stand to its target, and then follows the target. It
// goes on until the stand's tree is aborted.
struct LookoutAim : MonsterRoutine {  // in the game: AIBehavior_move151001_Aiming
  explicit LookoutAim(::Entity& entity)
      : MonsterRoutine(entity),
        preLineEff(entity, "Prefab/Monster/Pev/Line_Pev"),
        preCirEff(entity, "Prefab/Monster/Pev/Point_Pev") {}
  Routine Run() override {
    AtEnd("marks", [this] {
      preLineEff.Hide();
      preCirEff.Hide();
    });
    constexpr FP growthPerFrame = 1.4_fp, lineWidth = 0.2_fp;
    constexpr FP startHeight = 1.1_fp, drop = 0.5_fp;  // the line begins on the stand, and leads down a little
    for (FP lineLength = 0;; co_await NextFrame()) {
      const ::Entity* const target = Target();
      if (!target) continue;
      TurnTo(target);
      const TSVector toTarget = target->Position() - Entity->Position();
      const FP pitch = 180 * Atan2(drop, toTarget.Length()) / pi;
      lineLength = Min(lineLength + growthPerFrame, toTarget.Length());
      preLineEff.Show(Entity->Position() + TSVector{0, startHeight, 0},
                      Rotation::Euler(pitch, MathUtils::getAngle(toTarget), 0));
      preLineEff.SetLineSize({lineLength, lineWidth});
      preCirEff.Show(target->Position() + TSVector::up);
    }
  }

  ReusableEffect preLineEff, preCirEff;  // the line, and a circle on the target
};

// in the game: AIBehavior_move151001_Shoot
struct LookoutFireBeam : MonsterPattern {  // a stand's shot
  using MonsterPattern::MonsterPattern;
  void Initialize() override {
    MonsterPattern::Initialize();
    EquipWeapon(standBeamWeapon);
  }
  EAIBehaviorState FrameTick(FP) override {
    ShootAimed();
    return SUCCESS;
  }
};

// A stand aims until its boss calls StartShoot(). Then it fires a beam at the place where its target stands, and
// vanishes.
struct LookoutTree : MonsterTree {  // in the game: AIBehaviorTree_151001
  TSVector targetPos;               // the beam ends there. Set right before the shot

  void StartShoot(bool withExplosion) {  // withExplosion: at the beam's end
    if (std::exchange(startShoot, true)) return;
    showsExplosion = withExplosion;
    Abort();
  }
  void Vanish() {
    Entity->SetActive(false);
    Entity->OnKillSelf();
  }

 private:
  BehaviorNode Build() override {
    const auto isAiming = [this] { return !startShoot; };
    return Selector({ConditionalSequence{{isAiming}, {ShowAim()}},
                     Sequence({Callback([this] { return ChooseEndOfBeam(); }), PauseMs(250), FireBeam(),
                               Callback([this] { ShowExplosion(); }), PauseMs(250), Callback([this] { Vanish(); })})});
  }
  BehaviorNode ShowAim() { return Leaf<LookoutAim>(); }
  BehaviorNode FireBeam() { return Leaf<LookoutFireBeam>(); }
  bool ChooseEndOfBeam() {  // false: there is no target, and the stand tries again
    const ::Entity* const target = Entity->AttackTarget();
    if (target) targetPos = target->Position();
    return target;
  }
  void ShowExplosion() {
    if (!showsExplosion) return;
    LeaveEffectForMs(1500, "Prefab/Monster/Bullet/Boss_150001_05_Boom", targetPos + TSVector{0, 0.1_fp, 0});
  }
  bool startShoot = false, showsExplosion = false;
};

LookoutTree* TreeOfStand(const Entity* entity) {  // null: the entity isn't a stand
  const auto* const stand = dynamic_cast<const AIEntity*>(entity);
  return stand ? dynamic_cast<LookoutTree*>(stand->BehaviorTree.Get()) : nullptr;
}

// --- bullets

// in the game: Bullet15000104
class HeraldSweepingBeam : public SweepingBeam {  // the boss's own beam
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

// in the game: Bullet15000105
class LookoutBeam : public GroundBeam {  // a stand's beam. It ends on the floor where the stand has aimed
 public:
  FP Width() const override { return 0.6_fp; }
  FP LaunchHeight() const override { return 1.5_fp; }
  void OnAwaked() override {
    GroundBeam::OnAwaked();
    const auto* const tree = TreeOfStand(EntityOwn.Get());
    if (!tree) return;
    const TSVector way = tree->targetPos - EntityOwn->Position();
    SetAngles(PitchTo(way.Length()), MathUtils::getAngle(way));
  }
  void OnTick() override {
    GroundBeam::OnTick();
    SetAngles(eulerAngle.x, eulerAngle.y);  // keeps its direction
  }
};

// --- skills

// True if a place is farther than "margin" cells from each edge of the room.
bool IsInner(const CRoomInstance& room, TSVector place, int margin) {
  const auto [x, y] = room.GetRoomXY(place);
  return margin < x && x < room.RoomWidth() - margin && margin < y && y < room.RoomHeight() - margin;
}

// Skill 01: four monsters leap out of the boss, one after the other. Fewer come if there are many already.
struct HeraldLetMonstersOut : MonsterRoutine {  // in the game: AIBehavior_move15000101
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    constexpr int monsters = 4;
    constexpr FP secondsApart = 1;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || room->GetCurRoomMonsterCount() > 2) co_return;  // counts the boss, too
    FP nextTime = 0;  // of the world: when the next monster comes. The first one comes at once
    for (int left = monsters;; co_await NextFrame()) {
      const ::Entity* const target = Target();
      if (!target) co_return;
      TurnTo(target);
      if (left == 0 || worldMgr->GetMonsters().size() > 5) co_return;
      if (Now() <= nextTime) continue;
      GenerateMonster();
      nextTime = Now() + secondsApart;
      --left;
    }
  }

  void GenerateMonster() {
    static constexpr std::array genMonsterID{110002, 110003, 110004, 120003};
    const int id = genMonsterID[std::size_t(RandomMgr::Get().Range(0, int(genMonsterID.size())))];
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    const TSVector ahead = Entity->Position() + Entity->transform->Forward() * 1.1_fp;
    const auto monster = SummonMonster(*Entity, id, room && IsInner(*room, ahead, 2) ? ahead : Entity->Position());
    monster->SetHide(true);           // until it leaps
    monster->ActionMode = 1;          // its tree begins with the leap
    constexpr FP untilLeap = 1.4_fp;  // s. New monsters stand still for a second
    LaterIfAlive(untilLeap, [this] { AniMachine().ChangeState("Skill01"); });
  }
};

// in the game: AIBehavior_move15000102_Warning
struct HeraldWarnOfDash : MonsterRoutine {  // skill 02: a glow warns of the dash
  explicit HeraldWarnOfDash(::Entity& entity)
      : MonsterRoutine(entity), chargeEff(entity, "Prefab/Monster/Bullet/Boss_150001_02_Xl") {}
  Routine Run() override {
    chargeEff.Show(Entity->Position() + TSVector::up);
    AtEnd("charge", [this] { chargeEff.Hide(); });
    AniMachine().ChangeState("Skill02");
    co_await For(0.5_fp);
  }

  ReusableEffect chargeEff;
};

// Skill 04: turns to its target for 0.8 s, and fires its sweeping beam. It stays until the beam has ended.
struct HeraldAimAndSweep : MonsterRoutine {  // in the game: AIBehavior_move15000104
  explicit HeraldAimAndSweep(::Entity& entity) : MonsterRoutine(entity), beamSeconds(BulletLifetime(beamWeapon)) {}
  Routine Run() override {
    EquipWeapon(beamWeapon);
    AniMachine().ChangeState("Skill04");
    co_await For(0.8_fp, [this] { TurnToIfStanding(Target()); });
    co_await NextFrame();
    if (!Target()) co_return;
    ShootAimed();
    co_await For(beamSeconds);
  }

  const FP beamSeconds;
};

// Skill 05: eight stands appear in a ring around the boss, one after the other. None comes where the ring leads out of
// the room. All are told to fire 1.2 s after the last one has come, or at once if the boss is interrupted.
struct HeraldSetUpLookouts : MonsterRoutine {  // in the game: AIBehavior_move15000105
  explicit HeraldSetUpLookouts(::Entity& entity)
      : MonsterRoutine(entity), genEffs(standCount, ReusableEffect(entity, arrivalEffect)) {}
  Routine Run() override {
    std::erase_if(standMonsters, [](const auto& stand) { return IsDeadOrRemoved(stand.Get()); });
    AniMachine().ChangeState("Skill03");
    for (int i = 0; i < standCount; ++i) {
      if (i > 0) co_await For(0.2_fp);
      GenerateStand(i * (360 / standCount), genEffs[std::size_t(i)]);
    }
    co_await For(1.2_fp);
  }
  void OnEndIfAlive() override {
    bool withExplosion = true;  // of the first beam. All beams end at the same target, so that is enough
    for (const auto& stand : standMonsters) {
      if (IsDeadOrRemoved(stand.Get())) continue;
      TreeOfStand(stand.Get())->StartShoot(withExplosion);
      withExplosion = false;
    }
  }
  void Dismiss() {  // the stands vanish without a shot
    for (const auto& stand : std::exchange(standMonsters, {})) {
      if (!IsDeadOrRemoved(stand.Get())) TreeOfStand(stand.Get())->Vanish();
    }
  }

 private:
  void GenerateStand(FP angle, ReusableEffect& arrival) {
    constexpr FP radius = 6;  // of the ring
    const TSVector place = Entity->Position() + TSVector{Sin(angle), 0, Cos(angle)} * radius;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !IsInner(*room, place, 1)) return;
    const auto stand = SummonMonster(*Entity, standMonster, place);
    standMonsters.push_back(stand);
    arrival.ShowForMs(1200, stand->Position() + TSVector{0, 0.2_fp, 0});
  }

  static constexpr int standCount = 8;
  std::vector<ReusableEffect> genEffs;  // shows where each stand appears
  std::vector<Weak<MonsterEntity>> standMonsters;
};

// --- the boss. Its skills have the ids with which the config chooses them (ai/trees/boss_phases.h)

struct HeraldTree : CyclingBossTree {  // in the game: AIBehaviorTree_150001
  Skills CreateAIRoot() override {
    const auto dash =
        Leaf<DashAlongThreePoints>(ThreePointDash{.speed = 6,
                                                  .carriedWeapon = dashWeapon,
                                                  .strikeWeapon = dashEndWeapon,
                                                  .trail = "Prefab/Monster/Bullet/Boss_150001_02_Canying"});
    AI_GenerateStand = Leaf<HeraldSetUpLookouts>();
    return {
        {"15000101", Sequence({LeaveRoomEdge({.ifWithin = 1, .stopAt = 4}), TurnToTarget(), LetMonstersOut()})},
        // Planned twice: without a target, the first plan makes the skill fail. The second aims anew after the warning.
        {"15000102", Sequence({dash->PlanPath(), WarnOfDash(), dash->PlanPath(), dash})},
        {"15000104", AimAndSweepBeam()},
        {"15000105", AI_GenerateStand},
    };
  }
  BehaviorNode LetMonstersOut() { return Leaf<HeraldLetMonstersOut>(); }
  BehaviorNode WarnOfDash() { return Leaf<HeraldWarnOfDash>(); }
  BehaviorNode AimAndSweepBeam() { return Leaf<HeraldAimAndSweep>(); }

  void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) override {
    // The config may name a skill 03, which doesn't exist. The boss goes on at once; for other unknown ids, it pauses.
    if (id != "15000103") CyclingBossTree::AddStep(cycle, id, seconds);
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override { AI_GenerateStand->Dismiss(); }

  Ref<HeraldSetUpLookouts> AI_GenerateStand;  // skill 05. Its stands vanish when the boss dies
};

}  // namespace

void RegisterBoss150001(const CreatureClasses& all) {
  all.bullets.Add<UnturningBlade>(15000102);  // the boss doesn't fire this one
  all.bullets.Add<HeraldSweepingBeam>(beamWeapon);
  all.bullets.Add<LookoutBeam>(standBeamWeapon);
  all.bullets.Add<SlamStrike>(dashEndWeapon);
  all.trees.Add<HeraldTree>(150001);
  all.trees.Add<LookoutTree>(standMonster);
}
