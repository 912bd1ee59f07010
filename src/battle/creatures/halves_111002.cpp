// Monsters 111002 to 111004: the halves into which 130001 to 130006 split (splitters_130001.cpp). In a fight, two
// halves that both live become one again, unless the whole monster was killed. And 112002, which has no other half.
#include <optional>
#include <utility>

#include "battle/ai/patterns/leaps.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/creatures/creatures.h"
#include "battle/entity/animator.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/skill_util.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"

namespace {

constexpr int combineEffect = 4000166;  // the flash when two halves become one

// --- patterns: the steps that only these trees have

// in the game: AIBehavior_move111002_combine
struct WalkToMeetingPlace : MonsterRoutine {  // walks straight to the place where two halves meet
  using MonsterRoutine::MonsterRoutine;
  Routine Run() override {
    startTime = Now();
    const TSVector toMeeting = (CombinePos - Entity->Position()).Normalized();
    AniMachine().ChangeState("Run");
    SetHeading(toMeeting);
    StartWalk();
    for (; !CheckEnd(); co_await NextFrame()) {
      if (!combineStart) continue;
      SetHeading(toMeeting);
      Walk();
    }
  }
  virtual bool CheckEnd() const { return IsNear(0.25_fp); }  // never runs: the only subclass replaces it
  bool IsNear(FP distance) const { return Entity->Position().DistanceTo(CombinePos) < distance; }
  bool combineStart = false;  // false: this half stands, and the other half comes
  TSVector CombinePos;        // where they meet
  FP startTime;               // s, of the world
};

// in the game: AIBehavior_move111004_combine
struct HalfWalkToPartner : WalkToMeetingPlace {  // for 0.8 s at most
  explicit HalfWalkToPartner(::Entity& entity) : WalkToMeetingPlace(entity) { CombinePos = entity.Position(); }
  bool CheckEnd() const override { return IsNear(0.4_fp) || IsExpire(startTime, 0.8_fp); }
};

// A leap at its target that takes two seconds. Meanwhile the monster is hard to hit (see MakeHardToHit).
struct OffshootLeap : LeapAndStrike {  // in the game: AIBehavior_move120001_Attack
  explicit OffshootLeap(::Entity& entity) : LeapAndStrike(entity, findRange, longestLeap) { alltime = 2; }
  void Initialize() override {
    AniMachine().ChangeState("Skill");
    SetExtraClipSpeed("AttackPrev", -0.4_fp);
    MakeHardToHit();
    LeapAndStrike::Initialize();
  }
  static constexpr FP findRange = 99, longestLeap = 7;
};

// --- behaviour trees: what each monster does
// Wander(3) wanders for 3 s.

// The tree of a half. While its partner lives, the two become one again: the half that begins tells its partner (event
// Combine), and walks to the middle between them, while the partner waits where it is. The half that is ready first
// removes both, and the whole monster appears. Without a partner, a half wanders for two seconds and attacks "attacks"
// times.
class HalfTree : public MonsterTree {  // in the game: AIBehaviorTree_divide
 protected:
  explicit HalfTree(int attacks) : attacks(attacks) {}
  BehaviorNode Build() override {
    combinePos = Entity->Position();
    behavior_combine = Leaf<HalfWalkToPartner>();
    const auto hasPartner = [this] { return isAbleToCombine && !IsDeadOrRemoved(combinePartner.Get()); };
    return Attack({Selector({ConditionalSequence{{hasPartner},
                                                 {Callback([this] { Combine(); }), behavior_combine,
                                                  Callback([this] { DoCombineAction(); })}},
                             Fight()})});
  }
  EntityEventHandles DicEntityEventNHandle() override {
    auto all = MonsterTree::DicEntityEventNHandle();
    all.emplace_back(EntityEvent::Divide, EventHandle(this, &HalfTree::OnEntityEvent_Divide));
    all.emplace_back(EntityEvent::Combine, EventHandle(this, &HalfTree::OnEntityEvent_Combine));
    return all;
  }

 private:
  BehaviorNode Fight() {
    BehaviorNodes steps{Wander(2)};
    for (int i = 0; i < attacks; ++i) steps.push_back(Attack({TurnToTarget(), ShootAhead()}));
    return Sequence(std::move(steps));
  }
  // args: the monster that has split, and then both halves. If the monster was killed, its halves get the event
  // LastDivide instead. Nothing listens to that, so these halves stay apart.
  void OnEntityEvent_Divide(const std::string&, int, const EventArgs& args) {
    isAbleToCombine = true;
    parentID = args[0].Entity<::Entity>()->IDType;
    for (std::size_t i = 1; i < args.size(); ++i) {
      if (auto* const other = args[i].Entity<::Entity>(); other != Entity) combinePartner = other;
    }
  }
  void OnEntityEvent_Combine(const std::string&, int, const EventArgs&) { isDoingCombineAction = true; }
  void Combine() {  // begins, unless the partner has begun
    if (IsDeadOrRemoved(combinePartner.Get()) || std::exchange(isDoingCombineAction, true)) return;
    combinePartner->DispatchEvent(EntityEvent::Combine, 0);
    combinePos = (Entity->Position() + combinePartner->Position()) / 2;
    behavior_combine->CombinePos = combinePos;
    behavior_combine->combineStart = true;
  }
  void DoCombineAction() {  // puts the whole monster in the place of both halves
    isDoingCombineAction = false;
    if (IsDeadOrRemoved(combinePartner.Get())) return;
    combinePartner->RemoveFromWorld();
    const auto whole =
        WorldMgr::Get()->CreateEntity<MonsterEntity>(parentID, combinePos, Entity->transform->GetRotation());
    CMapMgr::Get()->PutOnFreeCell(*whole);
    whole->DispatchEvent(EntityEvent::Combine, 0);
    Entity->RemoveFromWorld();
    LeaveEffectForMs(1000, CSkillUtil::EffectPath(combineEffect));
  }

  const int attacks;                                           // after each wander
  int parentID = 0;                                            // the config id of the whole monster
  bool isAbleToCombine = false, isDoingCombineAction = false;  // it knows its partner; one of the two has begun
  Weak<::Entity> combinePartner;
  TSVector combinePos;  // where the whole will appear
  Ref<HalfWalkToPartner> behavior_combine;
};

// in the game: AIBehaviorTree_111002
struct OneAttackHalfTree : HalfTree {  // attacks once after each wander
  OneAttackHalfTree() : HalfTree(1) {}
};
// in the game: AIBehaviorTree_111003
struct TwoAttacksHalfTree : HalfTree {  // twice
  TwoAttacksHalfTree() : HalfTree(2) {}
};
// in the game: AIBehaviorTree_111004
struct ThreeAttacksHalfTree : HalfTree {  // three times
  ThreeAttacksHalfTree() : HalfTree(3) {}
};

// Wanders, and attacks once if a hero is near or has hit it. If a boss had split it off, it would begin with a leap at
// its target, but no boss does so today.
struct OffshootTree : MonsterTree {  // in the game: AIBehaviorTree_112002
  BehaviorNode Build() override {
    mAtkEff.emplace(*Entity, "Prefab/Monster/Bullet/Monster_120001");
    const auto isOrdinary = [this] { return Self().ActionMode == 0; };
    const auto isSplitOff = [this] { return Self().ActionMode == 1; };
    return Sequence({PauseMs(100), Selector({ConditionalSequence{{isOrdinary}, {Fight()}},
                                             ConditionalSequence{{isSplitOff}, {Selector({LeapOnce(), Fight()})}}})});
  }
  BehaviorNode Fight() { return Sequence({Wander(2), Attack({TurnToTarget(), ShootAhead()})}); }
  BehaviorNode LeapOnce() {
    constexpr int leapWeapon = 12000101;
    const auto hasNotLeapt = [this] { return !hasJumpOut; };
    return ConditionalSequence{{hasNotLeapt},
                               {EquipWeapon(leapWeapon), LeapAtTarget(), Callback([this] { EndLeap(); })}};
  }
  BehaviorNode LeapAtTarget() { return Leaf<OffshootLeap>(); }
  void EndLeap() {
    Entity->ChangeWeapon(RowWeapon());
    hasJumpOut = true;
    mAtkEff->ShowForMs(500, Entity->Position() + Entity->transform->Forward() * 0.5_fp);
  }
  bool hasJumpOut = false;  // the leap is over
  std::optional<ReusableEffect> mAtkEff;
};

}  // namespace

void RegisterHalves111002(const CreatureClasses& all) {
  all.trees.Add<OneAttackHalfTree>(111002);
  all.trees.Add<TwoAttacksHalfTree>(111003);
  all.trees.Add<ThreeAttacksHalfTree>(111004);
  all.trees.Add<OffshootTree>(112002);
}
