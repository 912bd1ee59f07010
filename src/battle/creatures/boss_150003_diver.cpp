// Boss 150003 has five skills:
//   01  it comes near and breathes fire
//   02  it flies up, and slams down beside its target
//   03  three walls of bullets, which weave left and right
//   04  it dashes at its target unseen, and then fires a row of bullets
//   05  marks five places around its target, and strikes them one after the other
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

// --- bullets

// Skill 01: the fire ahead of the boss. Every 0.85 s, it hurts one of those who stand in it.
class Bullet15000301 : public Bullet15000102 {
  FP offset() const override { return 5; }
  TSVector BodySize() const override { return {3, 3, 7.5_fp}; }
  void OnTick() override {
    duration += LogicFrameDeltaFP;
    Bullet15000102::OnTick();
  }
  void OnCustomCollisionEnter(const CustomTSCollision&) override {}
  void OnCustomCollisionStay(const CustomTSCollision& col) override {
    if (duration < 0.85_fp) return;
    duration = 0;
    const Ref<Entity> target(col.EntityAs<Entity>());
    if (target && target != EntityOwn && !WorldMgr::IsSameTeam(EntityOwn.Get(), target.Get())) TrigHurt(*target);
  }
  FP duration;  // s since the last touch that counted
};

class Bullet1500030401 : public Bullet15000102 {  // rides ahead of the dash of skill 04, and hurts heroes in the way
  bool HitWall() const override { return false; }
  FP offset() const override { return 2; }
  TSVector BodySize() const override { return {3, 0.4_fp, 0.4_fp}; }
};

// --- skills

// Skill 01: turns to its target for half a second, and breathes fire.
struct AIBehavior_move15000301 : AIBehavior_routine {
  explicit AIBehavior_move15000301(::Entity& entity)
      : AIBehavior_routine(entity), attackTime(BulletLifetime(15000301)) {}
  Routine Run() override {
    EquipWeapon(15000301);
    AniMachine().ChangeState("Skill01");
    co_await For(0.5_fp, [this] { TurnToIfStanding(Target()); });
    const FP startAtkTime = Now();
    co_await NextFrame();
    Shoot();
    while (!IsExpire(startAtkTime, attackTime)) co_await NextFrame();
  }

  const FP attackTime;  // s until the fire has ended
};

struct AIBehavior_move15000302 : AIBehavior_move_FlyAndFallAttack {  // skill 02: slams down beside its target
  explicit AIBehavior_move15000302(::Entity& entity)
      : AIBehavior_move_FlyAndFallAttack(entity, 1.5_fp, 10, "Skill02"),
        size(AoeRange(15000302, 2.5f)),
        bulletEff(entity, "Prefab/Monster/Bullet/Boss_150003_02") {}
  void Initialize() override {
    AIBehavior_move_FlyAndFallAttack::Initialize();
    SetClipSpeed("Run", 3);
    AniMachine().ChangeState("Run");
  }
  void OnEndIfAlive() override {
    Shoot();
    bulletEff.ShowForMs(500, Entity->Position() + TSVector::up * 0.2_fp);
    if (PureEffectEntity* const slam = bulletEff.Effect()) slam->SetScale(TSVector::one * size);
  }

  const FP size;  // scale of the slam's effect, along all axes
  ReusableEffect bulletEff;
};

// Skill 03: three walls of ten bullets across the way to its target, one after the other. A wall is invisible until it
// is complete, and flies half a second later. The bullets of the second wall weave to the other side first.
struct AIBehavior_move15000303 : AIBehavior_routine {
  using AIBehavior_routine::AIBehavior_routine;
  bool CanContinue() override { return Target(); }
  Routine Run() override {
    EquipWeapon(15000303);
    if (!Target()) co_return;
    for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();
    AniMachine().ChangeState("Skill03");
    for (int group = 0; group < 3; ++group) {
      std::vector<Ref<BulletBaseEntity>> wall;
      for (int i = 0; i < 10; ++i) {
        if (i % 2 == 0) co_await NextFrame();
        if (const auto bullet = AddBullet(i, group == 1 ? -1 : 1)) wall.push_back(bullet);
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
  FP maxRotateTime() const override { return 1.2_fp; }
  void OnEndIfAlive() override { AniMachine().ChangeState("Idle"); }

  // Makes bullet i of a wall, from the middle outward, the left one of a pair first. Null: its place is outside the
  // room. rotPositive: 1 or -1, the side to which it weaves first.
  Ref<BulletBaseEntity> AddBullet(int i, int rotPositive) {
    const FP lateral = (1.25_fp + i / 2 * 2.5_fp) * (i % 2 != 0 ? 1 : -1);
    const CustomTSTransform& self = *Entity->transform;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !room->IsPosInRoom(self.Position() + self.Forward() * 2 + self.Right() * lateral, {1.5_fp, 0, 1.5_fp}))
      return nullptr;
    const auto bullet = ShootAimed({lateral, 0, 2});
    if (auto* const weaving = dynamic_cast<Bullet15000303*>(bullet.Get())) weaving->rotPositive = rotPositive;
    HoldBullet(bullet, {.visible = false});
    return bullet;
  }
};

// Skill 04, first half: dashes towards its target. The boss is invisible after 0.1 s, and appears again at the end.
struct AIBehavior_move15000304_Dash : AIBehavior_impact {
  explicit AIBehavior_move15000304_Dash(::Entity& entity)
      : AIBehavior_impact(entity, 200), finishEff(entity, 4000227) {}
  void Initialize() override {
    AIBehavior_impact::Initialize();
    EquipWeapon(1500030401);
    DisposeAtEnd(Shoot());
    MakeHardToHit();
    LaterInRun(0.1_fp, [this] {
      if (State() != RUNNING) return;
      Entity->SetActive(false);
      MakeHardToHit();  // a slam right before it may have ended that
      AtEnd("unseen", [this] { Entity->SetActive(true); });
    });
  }
  void SetRushDirection() override {
    const ::Entity* const target = Target();
    rushDir = target ? target->Position() - Entity->Position() : Entity->transform->Forward();
  }
  void OnEndIfAlive() override {
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) {
      const Vector2Int cell = room->GetRoomXY_NoClamp(Entity->Position());
      const auto inner = [](int at, int size) { return std::max(2, std::min(at, size - 2)); };
      TeleportTo(room->NearestFree(
          CMapMgr::Get()->GetWorldPositionInRoom(inner(cell.x, room->RoomWidth()), inner(cell.y, room->RoomHeight()))));
    }
    finishEff.ShowForMs(1000, Entity->Position() + TSVector::up * 0.5_fp, Entity->transform->GetRotation());
  }

  ReusableEffect finishEff;
};

// Skill 04, second half: a row of bullets side by side, one a frame, from the middle outward.
struct AIBehavior_move15000304_Shoot : AIBehavior_routine {
  using AIBehavior_routine::AIBehavior_routine;
  Routine Run() override {
    EquipWeapon(1500030402);
    AniMachine().ChangeState("Skill03");
    for (Rotate(); !isRotateFinish; Rotate()) co_await NextFrame();
    for (const int aside : {0, 3, -3, 6, -6, 9}) {
      co_await NextFrame();
      Shoot({aside, 0, 2});
    }
  }
  void OnEndIfAlive() override { AniMachine().ChangeState("Idle"); }
};

// Skill 05: marks five places around its target, and strikes them 0.6 s later, one a frame.
struct AIBehavior_move15000305 : AIBehavior_routine {
  AIBehavior_move15000305(::Entity& entity, const FP& judged)
      : AIBehavior_routine(entity),
        lastSkillTime(judged),
        attackTime(BulletLifetime(15000305) + 0.5_fp),
        radius(AoeRange(15000305)),
        warningEffs(5, ReusableEffect(entity, 4000163, radius / 1.5_fp)) {}
  bool CanContinue() override { return isAttacked || Target(); }
  Routine Run() override {
    isAttacked = false;
    EquipWeapon(15000305);
    AniMachine().ChangeState("Skill05");
    const ::Entity* const target = Target();
    if (!target) co_return;
    const FP distance = Entity->Position().DistanceTo(target->Position());
    while (!isRotateFinish) {
      Rotate();
      isRotateFinish |= IsExpire(lastSkillTime, 1.2_fp);
      co_await NextFrame();
    }
    const std::vector<TSVector> warningPos = Warning(distance);
    co_await For(0.6_fp);
    HideMarks();
    isAttacked = true;
    const FP startAtkTime = Now();
    std::size_t struck = 0;
    do {
      co_await NextFrame();
      if (struck < warningPos.size()) Strike(warningPos[struck++]);
    } while (!IsExpire(startAtkTime, attackTime));
  }
  FP maxRotateTime() const override { return 1.2_fp; }

  std::vector<TSVector> Warning(FP distance) {
    AtEnd("marks", [this] { HideMarks(); });
    const CustomTSTransform& self = *Entity->transform;
    std::vector<TSVector> warningPos;
    for (ReusableEffect& mark : warningEffs) {
      const TSVector place = warningPos.emplace_back(GetPosByIndex(warningPos, distance));
      mark.Show(self.Position() + self.Forward() * place.z + self.Right() * place.x);
    }
    return warningPos;
  }
  void Strike(TSVector place) {
    if (const auto bullet = Shoot(place)) bullet->scaleFactor = radius / 1.5_fp;
  }
  void HideMarks() {
    for (ReusableEffect& mark : warningEffs) mark.Hide();
  }

  // Draws the next place, as seen from the boss (x: right, z: ahead). The first lies straight ahead, then come two to
  // the left and two to the right. distance: from the boss to its target.
  TSVector GetPosByIndex(const std::vector<TSVector>& earlier, FP distance) const {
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

  const FP& lastSkillTime;  // when the boss chose its last skill, in world time. It turns until 1.2 s after that at the
                            // latest
  const FP attackTime, radius;  // s until the skill ends, from its first strike on; of a strike
  std::vector<ReusableEffect> warningEffs;
  bool isAttacked = false;  // it has begun to strike, and goes on even if the target is gone
};

struct AIBehaviorTree_150003 : AIBehaviorTree_cycleBoss {
  Skills CreateAIRoot() override {
    return {{"15000301", Sequence({Approach(7.5_fp), Leaf<AIBehavior_move15000301>()})},
            {"15000302", Leaf<AIBehavior_move15000302>()},
            {"15000303", Leaf<AIBehavior_move15000303>()},
            {"15000304",
             Sequence({TurnToTarget(), Callback([this] { AniMachine().ChangeState("Skill04"); }), PauseMs(120),
                       Leaf<AIBehavior_move15000304_Dash>(), PauseMs(100), Leaf<AIBehavior_move15000304_Shoot>()})},
            {"15000305", Leaf<AIBehavior_move15000305>(lastSkillTime)}};
  }
  void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) override {
    lastSkillTime = WorldMgr::Get()->CurTime();
    AIBehaviorTree_cycleBoss::AddStep(cycle, id, seconds);
  }
  FP lastSkillTime;  // world time at which the boss last chose a skill
};

}  // namespace

void RegisterBoss150003(const CreatureClasses& all) {
  all.bullets.Add<Bullet15000301>(15000301);
  all.bullets.Add<Bullet15000302>(15000302);
  all.bullets.Add<Bullet15000303>(15000303);
  all.bullets.Add<Bullet1500030401>(1500030401);
  all.bullets.Add<BulletBaseEntity>(1500030402);
  all.bullets.Add<Bullet15000302>(15000305);
  all.trees.Add<AIBehaviorTree_150003>(150003);
}
