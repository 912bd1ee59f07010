// Monsters 111002 to 111004: the halves into which the monsters of splitters_130001.cpp split. In a fight, two halves
// that both live become one again, unless the whole monster was killed. And the Offshoot (112002), which has no other
// half.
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

// --- Halves: meet and become one. A half without a partner wanders and attacks

// The half that begins the meeting walks straight to the place, for 0.8 s at most. Its partner waits where it is.
// Old names: AIBehavior_move111002_combine, AIBehavior_move111004_combine.
struct HalfWalkToPartner : MonsterRoutine {
  explicit HalfWalkToPartner(::Entity& entity) : MonsterRoutine(entity), meetingPlace(entity.Position()) {}
  Routine Run() override {
    const TSVector toMeeting = (meetingPlace - Entity->Position()).Normalized();
    AniMachine().ChangeState("Run");
    SetHeading(toMeeting);
    StartWalk();
    const FP start = Now();
    while (Entity->Position().DistanceTo(meetingPlace) >= 0.4_fp && !IsExpire(start, 0.8_fp)) {
      if (!isWaiting) {
        SetHeading(toMeeting);
        Walk();
      }
      co_await NextFrame();
    }
  }
  TSVector meetingPlace;
  bool isWaiting = true;
};

class HalfTree : public MonsterTree {  // old name: AIBehaviorTree_divide
 protected:
  explicit HalfTree(int attacks) : attacks(attacks) {}
  BehaviorNode Build() override {
    meetingPlace = Entity->Position();
    walkToPartner = Leaf<HalfWalkToPartner>();
    const auto hasPartner = [this] { return !IsDeadOrRemoved(partner.Get()); };
    return Attack({Selector(
        {ConditionalSequence{{hasPartner},
                             {Callback([this] { BeginMeeting(); }), walkToPartner, Callback([this] { BecomeOne(); })}},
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
    wholeMonster = args[0].Entity<::Entity>()->IDType;
    for (std::size_t i = 1; i < args.size(); ++i) {
      if (auto* const other = args[i].Entity<::Entity>(); other != Entity) partner = other;
    }
  }
  void OnEntityEvent_Combine(const std::string&, int, const EventArgs&) { hasMeetingBegun = true; }  // by the partner

  void BeginMeeting() {
    if (IsDeadOrRemoved(partner.Get()) || hasMeetingBegun) return;
    hasMeetingBegun = true;
    partner->DispatchEvent(EntityEvent::Combine, 0);
    meetingPlace = (Entity->Position() + partner->Position()) / 2;
    walkToPartner->meetingPlace = meetingPlace;
    walkToPartner->isWaiting = false;
  }
  void BecomeOne() {  // the half that comes first to this step puts the whole monster in the place of both
    hasMeetingBegun = false;
    if (IsDeadOrRemoved(partner.Get())) return;
    partner->RemoveFromWorld();
    const auto whole =
        WorldMgr::Get()->CreateEntity<MonsterEntity>(wholeMonster, meetingPlace, Entity->transform->GetRotation());
    CMapMgr::Get()->PutOnFreeCell(*whole);
    whole->DispatchEvent(EntityEvent::Combine, 0);
    Entity->RemoveFromWorld();
    constexpr int flashEffect = 4000166;
    LeaveEffectForMs(1000, CSkillUtil::EffectPath(flashEffect));
  }

  const int attacks;     // after each wander
  int wholeMonster = 0;  // its config id
  Weak<::Entity> partner;
  bool hasMeetingBegun = false;
  TSVector meetingPlace;  // the whole monster appears here
  Ref<HalfWalkToPartner> walkToPartner;
};

struct OneAttackHalfTree : HalfTree {  // old name: AIBehaviorTree_111002
  OneAttackHalfTree() : HalfTree(1) {}
};
struct TwoAttacksHalfTree : HalfTree {  // old name: AIBehaviorTree_111003
  TwoAttacksHalfTree() : HalfTree(2) {}
};
struct ThreeAttacksHalfTree : HalfTree {  // old name: AIBehaviorTree_111004
  ThreeAttacksHalfTree() : HalfTree(3) {}
};

// --- Offshoot: wanders, and attacks once if a hero is near or has hit it
//
// If a boss had split it off, it would begin with a leap at its target, but no boss does so today.

// Leaps for two seconds. Meanwhile the monster is hard to hit (see MakeHardToHit).
struct OffshootLeap : LeapAndStrike {  // old name: AIBehavior_move120001_Attack
  explicit OffshootLeap(::Entity& entity) : LeapAndStrike(entity, anywhereInRoom, longestLeap) { flightSeconds = 2; }
  void Initialize() override {
    AniMachine().ChangeState("Skill");
    SetExtraClipSpeed("AttackPrev", -0.4_fp);  // the clip plays 40 % slower
    MakeHardToHit();
    LeapAndStrike::Initialize();
  }
  static constexpr FP anywhereInRoom = 99, longestLeap = 7;
};

struct OffshootTree : MonsterTree {  // old name: AIBehaviorTree_112002
  BehaviorNode Build() override {
    landingFlash.emplace(*Entity, "Prefab/Monster/Bullet/Monster_120001");
    const auto isOrdinary = [this] { return Self().ActionMode == 0; };
    const auto isSplitOff = [this] { return Self().ActionMode == 1; };
    return Sequence({PauseMs(100), Selector({ConditionalSequence{{isOrdinary}, {Fight()}},
                                             ConditionalSequence{{isSplitOff}, {Selector({LeapOnce(), Fight()})}}})});
  }
  BehaviorNode Fight() { return Sequence({Wander(2), Attack({TurnToTarget(), ShootAhead()})}); }
  BehaviorNode LeapOnce() {
    constexpr int leapWeapon = 12000101;  // isn't fired: the strike comes from the weapon of the row
    const auto hasNotLeapt = [this] { return !hasLeapt; };
    return ConditionalSequence{{hasNotLeapt},
                               {EquipWeapon(leapWeapon), Leaf<OffshootLeap>(), Callback([this] { EndLeap(); })}};
  }
  void EndLeap() {
    hasLeapt = true;
    EquipWeaponNow(RowWeapon());
    landingFlash->ShowForMs(500, Entity->Position() + Entity->transform->Forward() * 0.5_fp);
  }
  bool hasLeapt = false;
  std::optional<ReusableEffect> landingFlash;
};

}  // namespace

void RegisterHalves111002(const CreatureClasses& all) {
  all.trees.Add<OneAttackHalfTree>(111002);
  all.trees.Add<TwoAttacksHalfTree>(111003);
  all.trees.Add<ThreeAttacksHalfTree>(111004);
  all.trees.Add<OffshootTree>(112002);
}
