// What lies on the floor for a hero to take. Gold, experience and energy fly to him by themselves; items, skills and
// boxes wait for his context button.
#pragma once

#include <functional>

#include "battle/entity/base_entity.h"
#include "battle/level/drop_object.h"
#include "config/row.h"

class CurveGroup;
struct TBoxItem;
struct TItem;
struct TSkill_skill;

class CGameObjFoodBaseEntity : public BaseEntity {
 public:
  CGameObjFoodBaseEntity();
  ~CGameObjFoodBaseEntity() override;

  bool IsCanAbsorb = false;  // reserved for playerObj
  bool BTween = true;        // flies to the hero; else he has it at once
  bool UpdateSelf = true;    // glides and can be absorbed by itself
  bool bTrailShow = false;
  Ref<Player> playerObj, AbsorbEntity;
  TSVector EndPosition;
  static constexpr int FXID_GET_AWARDS = 4000213;

  void SetData(EventArg d);
  const EventArg& GetData() const { return data; }
  virtual void SetEndPosition(TSVector startpos, TSVector endpos);
  virtual void OnPlayerMove(Player& player);
  virtual bool CheckAutoAbsorb(Player& player, bool onlyDistance);
  bool IsSelfPick() const;

  void CallAwake() override;
  void CallStart() override;
  void FrameTick() override;
  void DisposeAll() override;
  void OnDispose() override;
  void LetGo() override;

 protected:
  virtual void ApplyData() {}
  virtual void DropUpdateProcess();
  void OnBindPhysics(int) override {}
  void DropInitLast(TSVector startpos, TSVector endpos);
  void BeAbsorb();
  void AbsorbDirect(Player& player);
  void ListenToMoves(bool listen);

  EventArg data;
  FP flyStartDelayTime, flyTime = 0.12_fpf, flyDelayTime = 0.4_fpf, flySpeed = 1;
  bool bFlyRotate = true;

 private:
  void Absorbing();
  void AbsorbEnd();

  bool bStartAbsorb = false, _bDrop_Update = false, _bDelay = false, _bDropEndAction = false, IsAbsorbDirect = false;
  FP mAbsorbStartTime, mAbsoryUpdateTime, _fDrop_x, _fDrop_y, _fDrop_StartTime, _fDrop_start_x, _fDrop_start_y;
  FP _fDrop_jumpTime = 1.2_fpf, _fDelay_Time, _fPercent;
};

class CGameObjFoodEntity2001 : public CGameObjFoodBaseEntity {};  // gold
class CGameObjFoodEntity3001 : public CGameObjFoodBaseEntity {};  // experience
class CGameObjFoodEntity5001 : public CGameObjFoodBaseEntity {};  // energy

class CGameObjFoodEntity4001 : public CGameObjFoodBaseEntity {  // an item
 public:
  CGameObjFoodEntity4001();
  ~CGameObjFoodEntity4001() override;

  bool CanOperate = true;  // else it is only looked at
  Row<TItem> Item_Data;
  Ref<DropItemData> dropData;

  void SetOprate(Player& player);
  int IsCanAbsorbing(Player& player);  // 1: he lacks the gold
  void SetCanAbsorbing(bool bCan, Player& player);
  bool CheckAutoAbsorb(Player& player, bool onlyDistance) override;
  void OnPlayerMove(Player& player) override;
  void CallStart() override;
  void FrameTick() override;

 protected:
  void ApplyData() override;

 private:
  int sendGuideEvtCount = 0;
};

class CGameObjFoodEntity4002 : public CGameObjFoodEntity4001 {  // a weapon
 public:
  bool HasPickCondition = false;
  std::function<bool(CGameObjFoodEntity4002&)> PickCondition;
  std::function<void(CGameObjFoodEntity4002&)> BindReplacePickAction;  // in place of the pick
  bool ChangeCreatePos2PlayerPos = false;
};

class CGameObjFoodEntity6001 : public CGameObjFoodBaseEntity {  // a passive skill
 public:
  CGameObjFoodEntity6001();
  ~CGameObjFoodEntity6001() override;

  Row<TSkill_skill> Skill_Data;
  Ref<DropSkillData> dropData;

  void SetOprate(Player& player);
  int IsCanAbsorbing(Player& player);
  void SetCanAbsorbing(bool bCan, Player& player);
  void OnPlayerMove(Player& player) override;
  void CallStart() override;

 protected:
  void ApplyData() override;
};

class CGameObjFoodEntity7001 : public CGameObjFoodBaseEntity {  // a box: opened once, it scatters its drops
 public:
  CGameObjFoodEntity7001();
  ~CGameObjFoodEntity7001() override;

  Row<TBoxItem> Box_Data;
  Ref<DropBoxData> dropData;

  void SetOprate(Player& player);
  int IsCanAbsorbing(Player& player);
  void SetCanAbsorbing(bool bCan, Player& player);
  void OnPlayerMove(Player& player) override;
  void CallStart() override;

 protected:
  void ApplyData() override;

 private:
  bool bOpened = false;
};
