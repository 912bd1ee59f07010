// The behaviour tree of pasture animals (lambs, hens, piglets), which also live in the rooms of a level. An animal
// wanders about, and a hero beside it can feed it. Each feeding may tame it; a net catches it at once. If a hero hits
// it while no room fights, it fights back, and the doors of its room stay shut until the fight is over. A tamed animal
// vanishes and leaves an egg, or the egg goes into the hero's bag.
#pragma once

#include "battle/ai/trees/monster_tree.h"
#include "battle/entity/context_button.h"

class PastureAnimalTree : public MonsterTree, public Interactable {
 public:
  // What is shown above its head. A "Line" is a sentence that it says; FedLine is for food that hasn't tamed it.
  enum HeadLabel { TamedLine, FedLine, NameLabel, WalkingLine };

  void Feed(int feedID);  // the config id of a food item
  void CatchByGun();      // by the net
  static constexpr bool EggIntoBag = true, EggOnGround = false;
  void Docile(bool GetIntoBag);  // tames an animal that was caught by food or the net. GetIntoBag: see above
  void Talk(HeadLabel line) { SetEcoMonsterUI(line, true); }
  bool IsCanDocile() const { return isCaught; }

  void Initialize(::Entity& entity) override;
  void Terminate() override;
  void FrameTick(FP deltaTime) override;
  bool ActsInPeace() const override { return true; }
  bool IsHostile() const override { return isFighting && !isCaught; }
  void Deactivate() override;

 protected:
  BehaviorNode Build() override;
  bool ChangeToAttackState() override;
  void OnEntityEvent_Hitted(const std::string& eventString, int nType, const EventArgs& args) override;
  void OnEntityEvent_WillDead(const std::string&, int, const EventArgs&) override { ReleaseButton(); }

  // --- what differs between the kinds
  bool idlesNearHero = false;  // it stands still while a hero is near; else it wanders on
  const char *FeedAnim = "Skill02", *DocileAnim = "Skill03";

  // --- the hero beside it: his button acts on the animal, unless there is something else for the button to do
  BaseEntity& GetEntity() override { return *Entity; }
  SkillBtnState ButtonState() const override;
  bool HasLowPriority() const override { return true; }
  void OnButtonChanged(Player& hero, bool gets) override;
  void OnButtonPress(Player& hero) override;

 private:
  // --- the branches of its tree
  BehaviorNode EatFood();
  BehaviorNode StandBesideHero();
  BehaviorNode WanderAndTalk();
  BehaviorNode FightBack();

  void FindEgg();
  void LookForHeroes();
  void LeaveFight();
  void Chat();
  void Strike();
  void DropItemAfterFeed();
  void VanishAndLeaveEgg(bool isEggForBag);
  void DropEgg();
  void SetEcoMonsterUI(HeadLabel label, bool bShow);

  int eggID = 0;  // the item; 0: none, and a tamed animal stays
  bool isFighting = false, isEating = false, isHeroNear = false;
  bool isCaught = false;  // by food or the net. It does nothing by itself any more
  bool isTamed = false;   // Docile() has run
  bool shrinks = false;   // it gets smaller in each frame, and drops its egg
  FP scale = 1;
  Ref<PureEffectEntity> tamingFlash;
};
using AIBehaviorTree_EcoMonster = PastureAnimalTree;  // old name
