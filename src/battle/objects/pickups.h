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

// A pickup glides from where it fell to EndPosition. When a hero gets it, it hops, hangs in the air for a moment, and
// flies to him. Then GiveTo() gives him the content.
class PickupBase : public BaseEntity {
 public:
  PickupBase();
  ~PickupBase() override;

  enum class Stage {
    Gliding,
    Landed,
    Placed  // was put down, as on a booth. Doesn't glide, and never flies to a hero by itself
  } stage = Stage::Gliding;
  TSVector EndPosition;
  Ref<Player> receiver;  // the hero who gets the pickup; null: nobody yet

  void SetData(EventArg d);  // the content: a count, or a record such as DropItemData
  void SetEndPosition(TSVector endpos) { EndPosition = endpos; }
  // When the pickup lands: true if it flies to this hero, wherever he is. By default, each device of a team lets it fly
  // to its own hero, so that all players get the content.
  virtual bool FliesByItselfTo(const Player& hero) const;
  virtual int DropSound() const { return 0; }  // 0: none
  // Gives the hero to whom the pickup flies, or will fly, the content at once. Does nothing if there is no such hero. A
  // weapon that would cost him another one is lost.
  void GiveToReceiver();

  void CallStart() override;
  void FrameTick() override;
  void ReleaseRefs() override;

  // Gives the hero the content. Use the Pick functions of his CBattleData for this. In a team, only one device knows of
  // a pickup that flew by itself. These functions send the gift along with the hero's input, so that he gets it on all
  // devices in the same frame.
  virtual void GiveTo(Player& player) = 0;

  // --- nothing here calls these
  const EventArg& GetData() const { return data; }

 protected:
  struct Flight {
    FP hopEnd, start;  // s after the hero has got the pickup: the end of the hop, and the start of the flight
    FP speed;          // a factor
    bool turns;        // the pickup turns as it flies
  };
  virtual Flight GetFlight() const { return {.hopEnd = 0.12_fpf, .start = 0.4_fpf, .speed = 1, .turns = true}; }
  virtual void SetReceiver(Player& hero);
  virtual bool CanReceive(const Player& hero) const;               // false: not now. The pickup waits for this hero
  virtual bool CostsWeapon(const Player&) const { return false; }  // the hero would drop another one for it
  virtual void ApplyData() {}                                      // reads `data`
  void OnBindPhysics(int) override {}

  EventArg data;
  bool isReceivedAtOnce = false;  // true: the pickup doesn't fly to the hero

 private:
  void Glide();
  void Land();
  void FlyTo(Player& hero);
  // Gives the hero the content, and removes the pickup. side: where an effect shows this, seen from the hero
  void End(Player& hero, TSVector side);

  TSVector startPos;  // of the glide
  FP glideStart;      // s
  FP flightTime;      // s since the hop began, without the frames in which the hero can't have the pickup
};
using CGameObjFoodBaseEntity = PickupBase;  // old name

class GoldPickup : public PickupBase {
 public:
  int DropSound() const override { return 20026; }
  void GiveTo(Player& player) override;
};
using CGameObjFoodEntity2001 = GoldPickup;  // old name

class ExperiencePickup : public PickupBase {
 public:
  int DropSound() const override { return 20028; }
  void GiveTo(Player& player) override;
};
using CGameObjFoodEntity3001 = ExperiencePickup;  // old name

class EnergyPickup : public PickupBase {
 public:
  int DropSound() const override { return 20027; }
  void GiveTo(Player& player) override;
};
using CGameObjFoodEntity5001 = EnergyPickup;  // old name

// A pickup that a hero within reach can take with his context button. If it has a price, he pays with the gold of this
// run.
//
// A press goes through these steps: OnButtonPress(), TryToTake(), Take().
class InteractivePickup : public PickupBase, public Interactable {
 public:
  bool CanLookAd = false;  // true: free for a player who watches an ad. Not in a team
  bool CanPay(Player& hero);
  void TryToTake(Player& hero);
  void OnPlayerMove(Player& player);  // at each step of each hero
  bool FliesByItselfTo(const Player&) const override { return false; }
  void CallStart() override;
  void OnDispose() override;

  // --- nothing here calls these: the old names of TryToTake() and CanPay()
  void SetOprate(Player& hero) { TryToTake(hero); }
  int IsCanAbsorbing(Player& hero) { return CanPay(hero) ? 0 : 1; }

 protected:
  virtual bool IsAvailable() const = 0;              // false: a hero has taken it, or nobody can
  virtual bool IsUsableBy(Player&) { return true; }  // false: of no use to this hero. Tells the player why
  virtual void Take(Player& hero);                   // the hero pays, and gets the pickup
  virtual int& SalePrice() = 0;                      // gold; 0: free
  virtual FP Reach() const { return 2.5_fp; }
  virtual void ShowAd(std::function<void(OptStatusEnum)> /*onAnswer*/) {}

  Flight GetFlight() const override { return {.hopEnd = 0.3_fpf, .start = 0.5_fpf, .speed = 0.6_fpf, .turns = false}; }
  void SetReceiver(Player& hero) override;
  BaseEntity& GetEntity() override { return *this; }
  SkillBtnState ButtonState() const override;
  bool ServesEveryHero() const override { return true; }
  void OnButtonChanged(Player& player, bool gets) override;
  void OnButtonPress(Player& player) override;
  bool IsPressCostly(const Player&) override { return SalePrice() > 0; }
  void Pay(Player& hero);

 private:
  void OfferAd(Player& hero);
};

class ItemPickup : public InteractivePickup {
 public:
  // False: the item is only shown, as on the shelves of a shop. Then it isn't ticked either, so RemoveFromWorld() has
  // no effect before this is set again.
  bool CanOperate = true;
  Row<TItem> Item_Data;
  Ref<DropItemData> dropData;

  // Potions, such as an apple, change an attribute of the hero at once. False: the item is something else.
  static bool UsePotions(Player& hero, const TItem& item, int count, bool isOnAllDevices);

  bool IsOnItsWayTo(const Player& player) const;  // or will be, when the item has landed
  bool FliesByItselfTo(const Player& hero) const override;
  void GiveTo(Player& player) override;
  void FrameTick() override;

 protected:
  bool IsAvailable() const override;
  bool IsUsableBy(Player& player) override;
  bool CanReceive(const Player& hero) const override;
  bool CostsWeapon(const Player& hero) const override;
  void Take(Player& hero) override;
  void ApplyData() override;
  int& SalePrice() override { return dropData->SalePrice; }
  void ShowAd(std::function<void(OptStatusEnum)> onAnswer) override;
  void OnButtonChanged(Player& player, bool gets) override;
  bool IsPressCostly(const Player& hero) override;

  // Gives the hero this weapon. If he has to give up another one, that drops at the place.
  virtual void GiveWeaponTo(Player& player, TSVector place);

 private:
  bool IsWeapon() const;
  bool IsWeaponPart() const;
  bool IsEquipment() const;
  bool IsPotion() const;
  void ShowWeaponFormula(Player& hero) const;
  void HideWeaponFormula(Player& hero) const;
  void ShowTutorialHint();
  bool IsTutorialTarget() const;  // the tutorial waits for the player to take this item
  bool isHintShown = false;
};
using CGameObjFoodEntity4001 = ItemPickup;  // old name

class WeaponPickup : public ItemPickup {
 public:
  // --- for weapons on the town's rack, which the hero gets from the server. A press only sends the request for one.
  std::function<bool(WeaponPickup&)> PickCondition;          // false: the press does nothing. May be null
  std::function<void(WeaponPickup&)> BindReplacePickAction;  // sends the request. Null: the hero takes the weapon

  // --- nothing sets this
  bool ChangeCreatePos2PlayerPos = false;  // the weapon that the hero gives up falls where he stands

 protected:
  void OnButtonPress(Player& player) override;
  void GiveWeaponTo(Player& player, TSVector place) override;
};
using CGameObjFoodEntity4002 = WeaponPickup;  // old name

class SkillPickup : public InteractivePickup {  // a passive skill
 public:
  Row<TSkill_skill> Skill_Data;
  Ref<DropSkillData> dropData;
  void GiveTo(Player& player) override;

 protected:
  bool IsAvailable() const override { return !receiver && Skill_Data; }
  bool IsUsableBy(Player& player) override;
  void ApplyData() override;
  int& SalePrice() override { return dropData->SalePrice; }
  void ShowAd(std::function<void(OptStatusEnum)> onAnswer) override;
};
using CGameObjFoodEntity6001 = SkillPickup;  // old name

class BoxPickup : public InteractivePickup {  // a press opens the box, and its goods fly out
 public:
  Row<TBoxItem> Box_Data;
  Ref<DropBoxData> dropData;
  void GiveTo(Player&) override {}  // never called: the box flies to nobody

 protected:
  bool IsAvailable() const override { return !IsRemoved() && Box_Data; }
  void Take(Player& hero) override;
  void ApplyData() override;
  int& SalePrice() override { return dropData->SalePrice; }
  FP Reach() const override { return 1.5_fp; }
};
using CGameObjFoodEntity7001 = BoxPickup;  // old name
