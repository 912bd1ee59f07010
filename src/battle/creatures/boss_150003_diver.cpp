// Boss 150003 and his five skills: a blaze, a slam from above, walls of weaving bullets, an unseen dash, and strikes on
// marked places.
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
#include "battle/entity/facing.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"

using enum EAIBehaviorState;

namespace {

// --- bullets

class Bullet15000301 : public Bullet15000102 {  // a blaze that hurts one of those in it at a time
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
  FP duration;  // since it last met anything
};

class Bullet1500030401 : public Bullet15000102 {  // the front of a dash
  bool HitWall() const override { return false; }
  FP offset() const override { return 2; }
  TSVector BodySize() const override { return {3, 0.4_fp, 0.4_fp}; }
};

// --- skills

// Turns to its target for a moment, and breathes fire.
struct AIBehavior_move15000301 : AIBehavior_move {
  explicit AIBehavior_move15000301(::Entity& entity) : AIBehavior_move(entity), attackTime(AliveTime(15000301)) {}
  void Initialize() override {
    AIBehavior_move::Initialize();
    isAttacked = false;
    TakeUp(15000301);
    Machine().ChangeState("Skill01");
  }
  EAIBehaviorState FrameTick(FP) override {
    if (!isRotateFinish) {
      Turning().RotateUpdate(Target());
      isRotateFinish = IsExpire(startRotateTime, 0.5_fp);
      startAtkTime = Now();
      return RUNNING;
    }
    if (!std::exchange(isAttacked, true)) Shoot({}, 0, true);
    return IsExpire(startAtkTime, attackTime) ? SUCCESS : RUNNING;
  }

  const FP attackTime;
  FP startAtkTime;
  bool isAttacked = false;
};

struct AIBehavior_move15000302 : AIBehavior_move_FlyAndFallAttack {  // slams down beside its target
  explicit AIBehavior_move15000302(::Entity& entity)
      : AIBehavior_move_FlyAndFallAttack(entity, 1.5_fp, 4, 10, 1, "Skill02"),
        size(AoeRange(15000302, 2.5f)),
        bulletEff(entity, "Prefab/Monster/Bullet/Boss_150003_02") {}
  void Initialize() override {
    AIBehavior_move_FlyAndFallAttack::Initialize();
    SetClipSpeed("Run", 3);
    Machine().ChangeState("Run");
  }
  void LastAct() override {
    Shoot({}, 0, true);
    bulletEff.Show(Entity->Position() + TSVector::up * 0.2_fp, 500);
    if (PureEffectEntity* const slam = bulletEff.Effect()) slam->SetScale(TSVector::one * size);
  }

  const FP size;  // of the slam, also upward
  Mark bulletEff;
};

// Three walls of bullets across its way, one after the other. Each is seen when it is complete, and flies a moment
// later.
struct AIBehavior_move15000303 : AIBehavior_move {
  using AIBehavior_move::AIBehavior_move;
  void Initialize() override {
    AIBehavior_move::Initialize();
    TakeUp(15000303);
    curGroup = curCountInGroup = 0;
    wall.clear();
  }
  EAIBehaviorState FrameTick(FP) override {
    if (!Target()) return SUCCESS;
    if (!isRotateFinish) {
      Rotate();
      if (isRotateFinish) Machine().ChangeState("Skill03");
      return RUNNING;
    }
    if (curCountInGroup < totalCountInGroup) {
      for (int i = 0; i < 2; ++i) AddBullet();
      lastLaunchTime = Now();
      return RUNNING;
    }
    for (const auto& bullet : std::exchange(wall, {})) {
      bullet->SetActive(true);
      bullet->transform->SetRotation(Entity->transform->GetRotation());
    }
    if (!IsExpire(lastLaunchTime, 0.5_fp)) return RUNNING;
    LetFly();
    curCountInGroup = 0;
    return ++curGroup == 3 ? SUCCESS : RUNNING;
  }
  FP maxRotateTime() const override { return 1.2_fp; }
  void LastAct() override { Machine().ChangeState("Idle"); }

  void AddBullet() {  // from the middle outward, the left one of a pair first
    const int i = curCountInGroup++;
    const FP lateral = (1.25_fp + i / 2 * 2.5_fp) * (i % 2 != 0 ? 1 : -1);
    const CustomTSTransform& self = *Entity->transform;
    const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
    if (!room || !room->IsPosInRoom(self.Position() + self.Forward() * 2 + self.Right() * lateral, {1.5_fp, 0, 1.5_fp}))
      return;
    const auto bullet = ShootAimed({lateral, 0, 2}, 0, true);
    if (!bullet) return;
    if (auto* const weaving = dynamic_cast<Bullet15000303*>(bullet.Get()))
      weaving->rotPositive = curGroup == 1 ? -1 : 1;
    Hold(bullet, true, false);
    wall.push_back(bullet);
  }

  static constexpr int totalCountInGroup = 10;
  std::vector<Ref<BulletBaseEntity>> wall;  // until it is seen
  int curGroup = 0, curCountInGroup = 0;
  FP lastLaunchTime;  // when the wall was complete
};

struct AIBehavior_move15000304_Dash : AIBehavior_impact {  // unseen, to where its target stands
  explicit AIBehavior_move15000304_Dash(::Entity& entity)
      : AIBehavior_impact(entity, 0, 200), finishEff(entity, 4000227) {}
  void Initialize() override {
    AIBehavior_impact::Initialize();
    TakeUp(1500030401);
    Carry(Shoot({}, 0, true));
    SetLayer(CLayerMgr::Bullet);
    LaterInRun(0.1_fp, [this] {
      if (State() != RUNNING) return;
      Entity->SetActive(false);
      SetLayer(CLayerMgr::Bullet);  // a slam right before it may have ended that
      AtEnd("unseen", [this] { Entity->SetActive(true); });
    });
  }
  void SetRushDirection() override {
    const ::Entity* const target = Target();
    rushDir = target ? target->Position() - Entity->Position() : Entity->transform->Forward();
  }
  void LastAct() override {
    if (const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance()) {
      const Vector2Int cell = room->GetRoomXY_NoClamp(Entity->Position());
      const auto inner = [](int at, int size) { return std::max(2, std::min(at, size - 2)); };
      AppearAt(room->NearestFree(
          CMapMgr::Get()->GetWorldPositionInRoom(inner(cell.x, room->RoomWidth()), inner(cell.y, room->RoomHeight()))));
    }
    finishEff.Show(Entity->Position() + TSVector::up * 0.5_fp, 1000, Entity->transform->GetRotation());
  }

  Mark finishEff;
};

struct AIBehavior_move15000304_Shoot : AIBehavior_move {  // a row of bullets, from its middle outward
  using AIBehavior_move::AIBehavior_move;
  void Initialize() override {
    AIBehavior_move::Initialize();
    TakeUp(1500030402);
    curBulletCount = 0;
    Machine().ChangeState("Skill03");
  }
  EAIBehaviorState FrameTick(FP) override {
    if (!isRotateFinish) {
      Rotate();
      return RUNNING;
    }
    const int pair = (curBulletCount + 1) / 2;
    Shoot({curBulletCount % 2 != 0 ? 3 * pair : -3 * pair, 0, 2}, 0, true);
    return ++curBulletCount == 6 ? SUCCESS : RUNNING;
  }
  void LastAct() override { Machine().ChangeState("Idle"); }

  int curBulletCount = 0;
};

// Marks five places around its target, and strikes them one after the other.
struct AIBehavior_move15000305 : AIBehavior_move {
  AIBehavior_move15000305(::Entity& entity, const FP& judged)
      : AIBehavior_move(entity),
        judged(judged),
        attackTime(AliveTime(15000305) + 0.5_fp),
        radius(AoeRange(15000305)),
        warningEffs(5, Mark(entity, 4000163, radius / 1.5_fp)) {}
  void Initialize() override {
    AIBehavior_move::Initialize();
    TakeUp(15000305);
    warningPos.clear();
    curBulletCount = 0;
    startAtkTime = 0;
    Machine().ChangeState("Skill05");
    if (const ::Entity* const target = Target()) distance = Entity->Position().DistanceTo(target->Position());
  }
  EAIBehaviorState FrameTick(FP) override {
    if (startAtkTime != 0) {
      if (curBulletCount < warningPos.size()) Strike();
      return IsExpire(startAtkTime, attackTime) ? SUCCESS : RUNNING;
    }
    if (!Target()) return SUCCESS;
    if (!isRotateFinish) {
      Rotate();
      isRotateFinish |= IsExpire(judged, 1.2_fp);
      return RUNNING;
    }
    if (warningPos.empty()) Warning();
    if (IsExpire(warningTime, 0.6_fp)) {
      HideMarks();
      startAtkTime = Now();
    }
    return RUNNING;
  }
  FP maxRotateTime() const override { return 1.2_fp; }

  void Warning() {
    warningTime = Now();
    AtEnd("marks", [this] { HideMarks(); });
    const CustomTSTransform& self = *Entity->transform;
    for (std::size_t i = 0; i < warningEffs.size(); ++i) {
      const TSVector place = GetPosByIndex(i);
      warningPos.push_back(place);
      warningEffs[i].Show(self.Position() + self.Forward() * place.z + self.Right() * place.x);
    }
  }
  void HideMarks() {
    for (Mark& mark : warningEffs) mark.Hide();
  }
  void Strike() {
    if (const auto bullet = Shoot(warningPos[curBulletCount], 0, true)) bullet->scaleFactor = radius / 1.5_fp;
    ++curBulletCount;
  }

  // From where it stands and faces: the first straight ahead, then two to its left and two to its right, apart from
  // each other if that can be.
  TSVector GetPosByIndex(std::size_t index) {
    constexpr int redraws = 15;
    TSVector place;
    for (int i = 0; i <= redraws; ++i) {
      place = DrawPlace(index);
      if (std::ranges::none_of(warningPos, [&](TSVector other) { return place.DistanceTo(other) < radius * 2; })) break;
    }
    return place;
  }
  TSVector DrawPlace(std::size_t index) const {
    constexpr FP maxDistance = 15;
    const FP nearest = Clamp(distance - 4, 1.5_fp, maxDistance - 1);
    const FP farthest = Clamp(distance + 2, nearest, maxDistance);
    const FP z = FP(RandomMgr::Get().Range((nearest * 1000).Floor(), (farthest * 1000).Floor())) / 1000;
    if (index == 0) return {0, 0, z};
    const FP aside = Tan(RandomMgr::Get().Range(FP(10), FP(30))) * z;
    return {index <= 2 ? -aside : aside, 0, z};
  }

  const FP& judged;  // when its boss chose it. It turns no longer than 1.2 s after that
  const FP attackTime, radius;
  std::vector<Mark> warningEffs;
  std::vector<TSVector> warningPos;
  std::size_t curBulletCount = 0;
  FP distance, warningTime, startAtkTime;  // distance: to its target at the start
};

struct AIBehaviorTree_150003 : AIBehaviorTree_judgedBoss {
  Skills CreateAIRoot() override {
    return {{"15000301", Sequence({Leaf<AIBehavior_nearTarget>(7.5_fp), Leaf<AIBehavior_move15000301>()})},
            {"15000302", Leaf<AIBehavior_move15000302>()},
            {"15000303", Leaf<AIBehavior_move15000303>()},
            {"15000304",
             Sequence({GetActionRotateToEntity(),
                       Callback([this] { Entity->AnimComp->AniFSMMachine->ChangeState("Skill04"); }), Pause(120),
                       Leaf<AIBehavior_move15000304_Dash>(), Pause(100), Leaf<AIBehavior_move15000304_Shoot>()})},
            {"15000305", Leaf<AIBehavior_move15000305>(judged)}};
  }
  void AddStep(AIBehavior_sequence& cycle, std::string_view id, int seconds) override {
    judged = WorldMgr::Get()->CurTime();
    AIBehaviorTree_judgedBoss::AddStep(cycle, id, seconds);
  }
  FP judged;
};

}  // namespace

void ListBoss150003(const CreatureClasses& all) {
  all.bullets.Add<Bullet15000301>(15000301);
  all.bullets.Add<Bullet15000302>(15000302);
  all.bullets.Add<Bullet15000303>(15000303);
  all.bullets.Add<Bullet1500030401>(1500030401);
  all.bullets.Add<BulletBaseEntity>(1500030402);
  all.bullets.Add<Bullet15000302>(15000305);
  all.trees.Add<AIBehaviorTree_150003>(150003);
}
