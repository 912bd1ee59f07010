// The mind of the creatures of the pastures, who live in the rooms of a level. They wander about, eat what the hero at
// them gives, and may be tamed by it; a net catches them at once. Struck by a hero they fight back, in a room that is
// closed as for any other fight. Who is tamed leaves its egg.
#pragma once

#include "battle/ai/trees/monster_tree.h"
#include "battle/entity/context_button.h"

class AIBehaviorTree_EcoMonster : public MonsterTree, public ContextThing {
 public:
  enum Operation { TamedLine, FedLine, NameLabel, WalkingLine };  // of its head display

  void Feed(int feedID);  // with an item
  void CatchByGun();
  void Docile(bool GetIntoBag);  // else the egg drops
  void Talk(int iOp) { SetEcoMonsterUI(iOp, true); }
  bool IsCanDocile() const { return isCanDocile; }

  void Initialize(::Entity& entity) override;
  void Terminate() override;
  void FrameTick(FP deltaTime) override;
  bool ActsInPeace() const override { return true; }
  bool IsHostile() const override { return isInAttackState && !isCanDocile; }
  void FallAsleep() override;

 protected:
  BehaviorNode Build() override;
  bool ChangeToAttackState() override;
  void OnEntityEvent_Hitted(const std::string& eventString, int nType, const EventArgs& args) override;
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override { Withdraw(); }

  // --- what differs between them
  bool idlesNearHero = false;  // else it wanders on
  const char *FeedAnim = "Skill02", *DocileAnim = "Skill03";

  // --- the hero at it has it at his button, unless there is something else to do
  BaseEntity& Thing() override { return *Entity; }
  SkillBtnState Use() const override;
  bool ComesLast() const override { return true; }
  void OnButton(Player& hero, bool gets) override;
  void OnPress(Player& hero) override;

 private:
  void InitEgg();
  void LookForHeroes();
  void OpenDoors();
  void Chat();
  void DropAfterFeed();
  void DropEgg();
  void SetEcoMonsterUI(int iOprate, bool bShow);

  int eggID = 0;  // 0: none
  bool isInAttackState = false, isFeeding = false, isPlayerNear = false;
  bool isCanDocile = false, canFeed = true;  // it has been won; it has not been tamed yet
  bool shrinks = false;
  FP scale = 1;
  Ref<PureEffectEntity> docileEff;
};
