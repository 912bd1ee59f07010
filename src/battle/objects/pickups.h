// Pickups: what lies on the floor for a hero to take. Gold, experience and energy fly to him by themselves, and so do
// many items, such as those that a monster drops. For other items, skills and boxes, he presses his context button.
//
// A new kind of pickup needs a class here, a line in RegisterPickups, a value in EGameObjFoodType, and a case in
// BattleDropObject::CreateDropObj, which makes the drops for it.
#pragma once

#include <functional>

#include "battle/entity/context_button.h"
#include "battle/level/drop_chances.h"
#include "battle/world/base_entity.h"
#include "config/row.h"

enum class OptStatusEnum;
struct TBoxItem;
struct TItem;
struct TSkill_skill;

class PickupBase : public BaseEntity {
 public:
  PickupBase();
  ~PickupBase() override;

  enum class Stage {
    Gliding,  // from where it fell to EndPosition
    Landed,   // lies at EndPosition
    Placed    // was put there, as on a booth, and never flies to a hero by itself
  } stage = Stage::Gliding;
  TSVector EndPosition;
  Ref<Player> playerObj;  // the hero who gets it; null: nobody yet. May be set while the pickup still glides
  bool BTween = true;     // true: the pickup flies to this hero; false: he has it at once
  static constexpr int FXID_GET_AWARDS = 4000213;

  void SetData(EventArg d);
  void SetEndPosition(TSVector endpos) { EndPosition = endpos; }
  virtual void OnPlayerMove(Player& player) { CheckAutoAbsorb(player, false); }
  virtual void CheckAutoAbsorb(Player& player, bool hasJustLanded);  // may let the pickup fly to this hero by itself
  virtual bool IsSelfPick() const = 0;         // true: each device lets the pickup fly to its own hero
  virtual int DropSound() const { return 0; }  // 0: none

  void CallStart() override;
  void FrameTick() override;
  void OnDispose() override;
  void ReleaseRefs() override;

  // Gives the hero the content. Use the Pick functions of his CBattleData for this. In a team, only one device knows of
  // a pickup that flew by itself. These functions send the gift along with the hero's input, so that he gets it on all
  // devices in the same frame.
  virtual void GiveTo(Player& player) = 0;

  // --- nothing here calls these
  const EventArg& GetData() const { return data; }

 protected:
  virtual bool CanGiveTo(const Player& player) const;  // false: not now. The pickup waits for this hero
  virtual void ApplyData() {}                          // reads `data`
  void OnBindPhysics(int) override {}

  EventArg data;  // a count, or a record such as DropItemData
  // On its way to the hero, the pickup first hops.
  FP flyTime = 0.12_fpf;      // s: how long it hops
  FP flyDelayTime = 0.4_fpf;  // s from the start of the hop to that of the flight
  FP flySpeed = 1;            // a factor
  bool bFlyRotate = true;     // true: turns as it flies

 private:
  void Glide();
  void Absorbing(Player& player);                 // a frame of its way to the hero
  void AbsorbEnd(Player& player, TSVector side);  // he has it. side: where an effect shows this, seen from him

  FP mAbsorbTime;     // s since the hop began, without the frames in which the hero can't have the pickup
  FP stageStart;      // s: when the glide began, and later when the pickup landed
  TSVector startPos;  // of the glide
};
using CGameObjFoodBaseEntity = PickupBase;  // its name in the game

class GoldPickup : public PickupBase {  // gold
 public:
  bool IsSelfPick() const override { return true; }
  int DropSound() const override { return 20026; }
  void GiveTo(Player& player) override;
};
using CGameObjFoodEntity2001 = GoldPickup;  // its name in the game

class ExperiencePickup : public PickupBase {  // experience
 public:
  bool IsSelfPick() const override { return true; }
  int DropSound() const override { return 20028; }
  void GiveTo(Player& player) override;
};
using CGameObjFoodEntity3001 = ExperiencePickup;  // its name in the game

class EnergyPickup : public PickupBase {  // energy
 public:
  bool IsSelfPick() const override { return true; }
  int DropSound() const override { return 20027; }
  void GiveTo(Player& player) override;
};
using CGameObjFoodEntity5001 = EnergyPickup;  // its name in the game

// A pickup that a hero within reach can take with his context button. He pays with the gold of this run.
class InteractivePickup : public PickupBase, public Interactable {
 public:
  bool CanLookAd = false;  // true: free for a player who watches an ad. Not in a team
  bool IsSelfPick() const override { return false; }

  void SetOprate(Player& player);                // a press: offers the ad, tells that gold is missing, or sells
  int IsCanAbsorbing(Player& player);            // 0: yes; 1: the hero lacks the gold
  virtual void SetCanAbsorbing(Player& player);  // the hero pays and gets the pickup, if it is of use to him
  void OnPlayerMove(Player& player) override;
  void CallStart() override;
  void OnDispose() override;

 protected:
  virtual bool IsAvailable() const = 0;              // false: a hero has taken it, or nobody can
  virtual int ContentID() const = 0;                 // of the item, the skill or the box
  virtual int& SalePrice() = 0;                      // gold; 0: free
  virtual bool IsUsableBy(Player&) { return true; }  // false: of no use to this hero. Tells the player why
  virtual FP Reach() const { return 2.5_fp; }
  virtual void ShowAd(std::function<void(OptStatusEnum)> /*onAnswer*/) {}
  virtual void OnButtonGained(Player&) {}   // from now on, the hero's button is for this pickup
  virtual void OnButtonLost(Player&) {}     // it isn't any more
  virtual void OnPressAccepted(Player&) {}  // the hero has pressed, and has the gold. He may still have no use for it

  BaseEntity& GetEntity() override { return *this; }
  SkillBtnState ButtonState() const override;
  void OnButtonChanged(Player& player, bool gets) override;
  void OnButtonPress(Player& player) override;
  void TakePayment(Player& player);

 private:
  void OfferAd(Player& player);
};

class ItemPickup : public InteractivePickup {  // an item
 public:
  // False: the item is only shown, as on the shelves of a shop. Then it isn't ticked either, so RemoveFromWorld()
  // removes it only after this was set again.
  bool CanOperate = true;
  Row<TItem> Item_Data;
  Ref<DropItemData> dropData;

  void GiveTo(Player& player) override;
  void CheckAutoAbsorb(Player& player, bool hasJustLanded) override;
  void FrameTick() override;
  bool IsOnItsWayTo(const Player& player) const;  // or will be, when the item has landed

 protected:
  bool IsUsableBy(Player& player) override;
  bool CanGiveTo(const Player& player) const override;
  void ApplyData() override;
  bool IsAvailable() const override;
  int ContentID() const override { return dropData->ItemId; }
  int& SalePrice() override { return dropData->SalePrice; }
  void ShowAd(std::function<void(OptStatusEnum)> onAnswer) override;
  void OnButtonGained(Player& player) override;
  void OnButtonLost(Player& player) override;
  void OnPressAccepted(Player& player) override;

  // Gives the hero this weapon. If he has to give up another one, that drops at the place.
  virtual void GiveWeaponTo(Player& player, TSVector place);

 private:
  bool IsWeapon() const;
  bool IsUsedOnPickup() const;               // changes the hero at once, and goes into no bag
  bool FliesTo(const Player& player) const;  // by itself, when it lands
  bool IsTutorialTarget() const;             // the tutorial waits for the player to take this item
  int sendGuideEvtCount = 0;                 // steps of the tutorial that this item has shown
};
using CGameObjFoodEntity4001 = ItemPickup;  // its name in the game

class WeaponPickup : public ItemPickup {  // a weapon
 public:
  bool HasPickCondition = false;                     // a press asks PickCondition first
  std::function<bool(WeaponPickup&)> PickCondition;  // false: the press does nothing
  // If set, a press calls this function, and the hero doesn't get the weapon. Nobody can press again before CanOperate
  // is set.
  std::function<void(WeaponPickup&)> BindReplacePickAction;

  // --- nothing sets this
  bool ChangeCreatePos2PlayerPos = false;  // the weapon that the hero gives up falls where he stands

 protected:
  void OnButtonPress(Player& player) override;
  void GiveWeaponTo(Player& player, TSVector place) override;
};
using CGameObjFoodEntity4002 = WeaponPickup;  // its name in the game

class SkillPickup : public InteractivePickup {  // a passive skill
 public:
  Row<TSkill_skill> Skill_Data;
  Ref<DropSkillData> dropData;
  void GiveTo(Player& player) override;

 protected:
  void ApplyData() override;
  bool IsAvailable() const override { return !playerObj && Skill_Data; }
  int ContentID() const override { return dropData->SkillID; }
  int& SalePrice() override { return dropData->SalePrice; }
  void ShowAd(std::function<void(OptStatusEnum)> onAnswer) override;
};
using CGameObjFoodEntity6001 = SkillPickup;  // its name in the game

class BoxPickup : public InteractivePickup {  // a box. A press opens it, and its goods fly out
 public:
  Row<TBoxItem> Box_Data;
  Ref<DropBoxData> dropData;

  void SetCanAbsorbing(Player& player) override;
  void GiveTo(Player&) override {}  // never called: the box flies to nobody

 protected:
  void ApplyData() override;
  bool IsAvailable() const override { return !IsRemoved() && Box_Data; }
  int ContentID() const override { return dropData->BoxID; }
  int& SalePrice() override { return dropData->SalePrice; }
  FP Reach() const override { return 1.5_fp; }
};
using CGameObjFoodEntity7001 = BoxPickup;  // its name in the game
