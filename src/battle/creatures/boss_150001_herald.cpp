// Boss 150001 and his four skills: monsters who leap out of him, a dash about the room, a beam that he swings, and a
// ring of stands, 151001, which aim at his target and fire together.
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
#include "battle/entity/facing.h"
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

struct AIBehavior_move151001_Aiming : AIBehavior_told {  // a line grows to its target, and then follows it
  explicit AIBehavior_move151001_Aiming(::Entity& entity)
      : AIBehavior_told(entity),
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
      Turning().RotateHero(target);
      const TSVector way = target->Position() - Entity->Position();
      const FP pitch = 180 * Atan2(0.5_fp, way.Length()) / pi;
      curDistance = Min(curDistance + 1.4_fp, way.Length());
      preLineEff.Show(Entity->Position() + TSVector{0, 1.1_fp, 0}, Rotation::Euler(pitch, MathUtils::getAngle(way), 0));
      preLineEff.Stretch({curDistance, 0.2_fp});
      preCirEff.Show(target->Position() + TSVector::up);
    }
  }

  Mark preLineEff, preCirEff;
};

struct AIBehavior_move151001_Shoot : AIBehavior_move {
  using AIBehavior_move::AIBehavior_move;
  void Initialize() override {
    AIBehavior_move::Initialize();
    TakeUp(15000105);
  }
  EAIBehaviorState FrameTick(FP) override {
    ShootAimed();
    return SUCCESS;
  }
};

struct AIBehaviorTree_151001 : MonsterTree {  // aims until its boss lets it fire, and is gone
  TSVector targetPos;                         // where it fires

  void StartShoot(bool explodes) {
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
    return Selector({CondiSequence{{[this] { return !startShoot; }}, {Leaf<AIBehavior_move151001_Aiming>()}},
                     Sequence({Callback([this] { return TakeAim(); }), Pause(250), Leaf<AIBehavior_move151001_Shoot>(),
                               Callback([this] { Explode(); }), Pause(250), Callback([this] { Leave(); })})});
  }
  bool TakeAim() {
    const ::Entity* const target = Entity->AttackTarget();
    if (target) targetPos = target->Position();
    return target;
  }
  void Explode() {
    if (showsExplosion)
      LeaveFlash("Prefab/Monster/Bullet/Boss_150001_05_Boom", 1500, targetPos + TSVector{0, 0.1_fp, 0});
  }
  bool startShoot = false, showsExplosion = false;
};

AIBehaviorTree_151001* MindOfStand(const Entity* entity) {
  const auto* const stand = dynamic_cast<const AIEntity*>(entity);
  return stand ? dynamic_cast<AIBehaviorTree_151001*>(stand->BehaviorTree.Get()) : nullptr;
}

// --- bullets

class Bullet15000104 : public BulletSweepingBeam {
 public:
  Bullet15000104() : BulletSweepingBeam({.offsetAngle = 30, .beyond = 4, .beforeWall = 0}) {}
  FP Width() const override { return 0.3_fpf; }
  TSVector offset() const override { return {0, 0, 0.3_fp}; }
  FP LaunchHeight() const override { return 2.2_fpf; }
  void OnAwaked() override {
    sparkEffect = CreateEffect("Prefab/Monster/Bullet/Boss_150001_04_SheXianBoom");
    BulletSweepingBeam::OnAwaked();
  }
};

class Bullet15000105 : public BulletGroundBeam {  // ends where its stand has aimed
 public:
  FP Width() const override { return 0.6_fp; }
  FP LaunchHeight() const override { return 1.5_fp; }
  void OnAwaked() override {
    BulletGroundBeam::OnAwaked();
    const auto* const mind = MindOfStand(EntityOwn.Get());
    if (!mind) return;
    const TSVector way = mind->targetPos - EntityOwn->Position();
    Point(PitchTo(way.Length()), MathUtils::getAngle(way));
  }
  void OnTick() override {
    BulletGroundBeam::OnTick();
    Point(eulerAngle.x, eulerAngle.y);
  }
};

// --- skills

bool IsInner(const CRoomInstance& room, TSVector place, int margin) {  // farther from its edge than so many cells
  const auto [x, y] = room.GetRoomXY(place);
  return margin < x && x < room.RoomWidth() - margin && margin < y && y < room.RoomHeight() - margin;
}

struct AIBehavior_move15000101 : AIBehavior_told {  // monsters who leap out of him
  AIBehavior_move15000101(::Entity& entity, int total, FP interval)
      : AIBehavior_told(entity), totalCreateCount(total), genInterval(interval) {}
  Routine Run() override {
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || room->GetCurRoomMonsterCount() > 2) co_return;
    FP next;  // when another one comes
    for (int left = totalCreateCount;; co_await NextFrame()) {
      const ::Entity* const target = Target();
      if (!target) co_return;
      Turning().RotateHero(target);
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
    const auto monster = CallMonster(*Entity, id, room && IsInner(*room, ahead, 2) ? ahead : Entity->Position());
    if (monster) {
      monster->SetHide(true);  // until it leaps
      monster->ActionMode = 1;
    }
    Later(1.4_fp, [this] { Machine().ChangeState("Skill01"); });
  }

  const int totalCreateCount;
  const FP genInterval;
};

struct AIBehavior_move15000102_Warning : AIBehavior_told {  // gathers his strength
  AIBehavior_move15000102_Warning(::Entity& entity, FP warningInterval)
      : AIBehavior_told(entity),
        showInterval(warningInterval),
        chargeEff(entity, "Prefab/Monster/Bullet/Boss_150001_02_Xl") {}
  Routine Run() override {
    chargeEff.Show(Entity->Position() + TSVector::up);
    AtEnd("charge", [this] { chargeEff.Hide(); });
    Machine().ChangeState("Skill02");
    co_await For(showInterval);
  }

  const FP showInterval;
  Mark chargeEff;
};

struct AIBehavior_move15000104 : AIBehavior_told {  // a beam, after he has aimed for a while
  AIBehavior_move15000104(::Entity& entity, FP warnTime)
      : AIBehavior_told(entity), warnTime(warnTime), attackTime(AliveTime(15000104)) {}
  Routine Run() override {
    TakeUp(15000104);
    Machine().ChangeState("Skill04");
    co_await For(warnTime, [this] { Turning().RotateUpdate(Target()); });
    co_await NextFrame();
    if (!Target()) co_return;
    ShootAimed();
    co_await For(attackTime);
  }

  const FP warnTime, attackTime;
};

// Stands around himself, one after the other. They fire a moment after the last has come, or when he is cut short.
struct AIBehavior_move15000105 : AIBehavior_told {
  AIBehavior_move15000105(::Entity& entity, FP angleInterval, FP genInterval, FP dis, int totalCount)
      : AIBehavior_told(entity),
        angleInterval(angleInterval),
        genInterval(genInterval),
        distance(dis),
        genEffs(std::size_t(totalCount), Mark(entity, 4000176)) {}
  Routine Run() override {
    std::erase_if(standMonsters, [](const auto& stand) { return IsGone(stand.Get()); });
    Machine().ChangeState("Skill03");
    for (std::size_t i = 0; i < genEffs.size(); ++i) {
      if (i > 0) co_await For(genInterval);
      GenerateStand(int(i) * angleInterval, genEffs[i]);
    }
    co_await For(1.2_fp);
  }
  void LastAct() override {
    bool first = true;
    for (const auto& stand : standMonsters) {
      if (!IsGone(stand.Get())) MindOfStand(stand.Get())->StartShoot(std::exchange(first, false));
    }
  }
  void Dismiss() {
    for (const auto& stand : std::exchange(standMonsters, {})) {
      if (!IsGone(stand.Get())) MindOfStand(stand.Get())->Leave();
    }
  }

 private:
  void GenerateStand(FP angle, Mark& mark) {
    const TSVector place = Entity->Position() + TSVector{Sin(angle), 0, Cos(angle)} * distance;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    const auto stand = room && IsInner(*room, place, 1) ? CallMonster(*Entity, 151001, place) : nullptr;
    if (!stand) return;
    standMonsters.push_back(stand);
    mark.Show(stand->Position() + TSVector{0, 0.2_fp, 0}, 1200);
  }

  const FP angleInterval, genInterval, distance;
  std::vector<Mark> genEffs;  // one for each
  std::vector<Weak<MonsterEntity>> standMonsters;
};

struct AIBehaviorTree_150001 : AIBehaviorTree_judgedBoss {
  Skills CreateAIRoot() override {
    const auto dash =
        Leaf<AIBehavior_move15000102_Dash>(6, "Prefab/Monster/Bullet/Boss_150001_02_Canying", 1500010201, 1500010202);
    AI_GenerateStand = Leaf<AIBehavior_move15000105>(45, 0.2_fp, 6, 8);
    return {
        {"15000101", Sequence({Leaf<AIBehavior_move15000101_move>(1, 4), GetActionRotateToEntity(),
                               Leaf<AIBehavior_move15000101>(4, 1)})},
        {"15000102", Sequence({dash->Plan(), Leaf<AIBehavior_move15000102_Warning>(0.5_fp), dash->Plan(), dash})},
        {"15000104", Leaf<AIBehavior_move15000104>(0.8_fp)},
        {"15000105", AI_GenerateStand},
    };
  }
  void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) override {
    if (id != "15000103") AIBehaviorTree_judgedBoss::AddStep(cycle, id, seconds);  // for which he does not even pause
  }
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override { AI_GenerateStand->Dismiss(); }

  Ref<AIBehavior_move15000105> AI_GenerateStand;
};

}  // namespace

void ListBoss150001(const CreatureClasses& all) {
  all.bullets.Add<Bullet15000102>(15000102);
  all.bullets.Add<Bullet15000104>(15000104);
  all.bullets.Add<Bullet15000105>(15000105);
  all.bullets.Add<Bullet15000302>(1500010202);
  all.trees.Add<AIBehaviorTree_150001>(150001);
  all.trees.Add<AIBehaviorTree_151001>(151001);
}
