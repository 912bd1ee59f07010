// What lies on the floor for a hero to take. Gold, experience and energy fly to him by themselves; items, skills and
// boxes wait for his context button.
//
// A new one is its class with a line in ListPickups and one in EGameObjFoodType, whose drops BattleDropObject makes.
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

class CGameObjFoodBaseEntity : public BaseEntity {
 public:
  CGameObjFoodBaseEntity();
  ~CGameObjFoodBaseEntity() override;

  enum class Stage { Glides, Landed, Lies } stage = Stage::Glides;  // who was put there lies, and flies to nobody
  Ref<Player> playerObj;                                            // to whom it flies, also while it still glides
  bool BTween = true;                                               // else he has it at once
  TSVector EndPosition;                                             // of the glide
  static constexpr int FXID_GET_AWARDS = 4000213;

  void SetData(EventArg d);
  void SetEndPosition(TSVector endpos) { EndPosition = endpos; }
  virtual void OnPlayerMove(Player& player) { CheckAutoAbsorb(player, false); }
  virtual void CheckAutoAbsorb(Player& player, bool hasJustLanded);
  virtual bool IsSelfPick() const = 0;         // flies by itself, on each device to the hero who plays there
  virtual int DropSound() const { return 0; }  // 0: none

  void CallStart() override;
  void FrameTick() override;
  void OnDispose() override;
  void LetGo() override;

  // Whatever it gives goes through the hero's battle data. What flies by itself is known to one device only: there the
  // gift then travels with the hero's input, and reaches all devices in one frame.
  virtual void GiveTo(Player& player) = 0;

  // --- nothing here calls these
  const EventArg& GetData() const { return data; }

 protected:
  virtual bool CanHave(const Player& player) const;  // else it waits for him
  virtual void ApplyData() {}
  void OnBindPhysics(int) override {}

  EventArg data;  // as the drop gave it
  FP flyTime = 0.12_fpf, flyDelayTime = 0.4_fpf, flySpeed = 1;
  bool bFlyRotate = true;

 private:
  void Glide();
  void Absorbing(Player& player);
  void AbsorbEnd(Player& player, TSVector from);

  FP mAbsorbTime;     // of its flight; counts frames
  FP since;           // when its glide began, or ended
  TSVector startPos;  // of the glide
};

class CGameObjFoodEntity2001 : public CGameObjFoodBaseEntity {  // gold
 public:
  bool IsSelfPick() const override { return true; }
  int DropSound() const override { return 20026; }
  void GiveTo(Player& player) override;
};

class CGameObjFoodEntity3001 : public CGameObjFoodBaseEntity {  // experience
 public:
  bool IsSelfPick() const override { return true; }
  int DropSound() const override { return 20028; }
  void GiveTo(Player& player) override;
};

class CGameObjFoodEntity5001 : public CGameObjFoodBaseEntity {  // energy
 public:
  bool IsSelfPick() const override { return true; }
  int DropSound() const override { return 20027; }
  void GiveTo(Player& player) override;
};

// Waits for the context button of a hero within reach, who pays for it with the gold of the run.
class OfferedPickup : public CGameObjFoodBaseEntity, public ContextThing {
 public:
  bool CanLookAd = false;  // also free for who watches an ad, but not in a team battle
  bool IsSelfPick() const override { return false; }

  void SetOprate(Player& player);      // the button was pressed
  int IsCanAbsorbing(Player& player);  // 0, or 1: he lacks the gold
  virtual void SetCanAbsorbing(Player& player);
  void OnPlayerMove(Player& player) override;
  void CallStart() override;
  void OnDispose() override;

 protected:
  virtual bool IsOffered() const = 0;  // else it is nobody's to take, or taken already
  virtual int ContentID() const = 0;
  virtual int& SalePrice() = 0;
  virtual bool FitsFor(Player&) { return true; }
  virtual FP Reach() const { return 2.5_fp; }
  virtual void ShowAd(std::function<void(OptStatusEnum)>) {}
  virtual void OnOffered(Player&) {}
  virtual void OnWithdrawn(Player&) {}
  virtual void OnTaken(Player&) {}

  BaseEntity& Thing() override { return *this; }
  SkillBtnState Use() const override;
  void OnButton(Player& player, bool gets) override;
  void OnPress(Player& player) override;
  void Pay(Player& player);

 private:
  void OfferAd(Player& player);
};

class CGameObjFoodEntity4001 : public OfferedPickup {  // an item
 public:
  bool CanOperate = true;  // else it is only looked at
  Row<TItem> Item_Data;
  Ref<DropItemData> dropData;

  void GiveTo(Player& player) override;
  void CheckAutoAbsorb(Player& player, bool hasJustLanded) override;
  void FrameTick() override;
  bool IsOnItsWayTo(const Player& player) const;  // also while it still glides

 protected:
  bool FitsFor(Player& player) override;
  bool CanHave(const Player& player) const override;
  void ApplyData() override;
  bool IsOffered() const override;
  int ContentID() const override { return dropData->ItemId; }
  int& SalePrice() override { return dropData->SalePrice; }
  void ShowAd(std::function<void(OptStatusEnum)> onAnswer) override;
  void OnOffered(Player& player) override;
  void OnWithdrawn(Player& player) override;
  void OnTaken(Player& player) override;

  virtual void TakeInHand(Player& player, TSVector place);  // a weapon; the one before it comes to lie there

 private:
  bool ActsAtOnce() const;
  bool FliesTo(const Player& player) const;  // once it has landed
  bool IsGuided() const;                     // the tutorial waits for it
  int sendGuideEvtCount = 0;
};

class CGameObjFoodEntity4002 : public CGameObjFoodEntity4001 {  // a weapon
 public:
  bool HasPickCondition = false;
  std::function<bool(CGameObjFoodEntity4002&)> PickCondition;          // asked at the press
  std::function<void(CGameObjFoodEntity4002&)> BindReplacePickAction;  // in place of the pick: it lies there, and
                                                                       // nobody takes it before CanOperate is set again
  bool ChangeCreatePos2PlayerPos = false;

 protected:
  void OnPress(Player& player) override;
  void TakeInHand(Player& player, TSVector place) override;
};

class CGameObjFoodEntity6001 : public OfferedPickup {  // a passive skill
 public:
  Row<TSkill_skill> Skill_Data;
  Ref<DropSkillData> dropData;
  void GiveTo(Player& player) override;

 protected:
  void ApplyData() override;
  bool IsOffered() const override { return !playerObj && Skill_Data; }
  int ContentID() const override { return dropData->SkillID; }
  int& SalePrice() override { return dropData->SalePrice; }
  void ShowAd(std::function<void(OptStatusEnum)> onAnswer) override;
};

class CGameObjFoodEntity7001 : public OfferedPickup {  // a box: opened once, it scatters its drops
 public:
  Row<TBoxItem> Box_Data;
  Ref<DropBoxData> dropData;

  void SetCanAbsorbing(Player& player) override;
  void GiveTo(Player&) override {}  // its drops lie about

 protected:
  void ApplyData() override;
  bool IsOffered() const override { return !IsDeleate() && Box_Data; }
  int ContentID() const override { return dropData->BoxID; }
  int& SalePrice() override { return dropData->SalePrice; }
  FP Reach() const override { return 1.5_fp; }
};
