// The hazards of themed rooms: spikes, quicksand, sharks, burning tiles and lightning plates. They have no body, but
// watch where the heroes step. Each room has a helper that ticks them, and switches them on and off
// (theme_hazard_turns.h). No level has such hazards yet.
#pragma once

#include <map>
#include <set>
#include <string_view>

#include "battle/world/base_entity.h"

class MechanismEarthCoreRoomMgrHelper;

// Each value is also the id of the level's theme, and the config id of the hazard.
enum class EMechanismType { EHill = 2, EDesert = 4, EEarthCore, EIce, EOcean, EBiohazard = 9, EMagic };

class MechanismEntity : public BaseEntity {
 public:
  MechanismEntity() { TypeEntity = ETypeEntity::Mechanism; }
  bool IsTrapEnabled = true;  // quicksand, sharks and plates strike. False after the room's fight
  void SetOn(bool on);        // takes effect at once, even if there is no view yet
  virtual void OnPlayerMove(Player&) {}
  void CallStart() override;
  void OnDispose() override;

 protected:
  void OnBindPhysics(int) override {}
  void OnSetScale(FP scale) override;
  virtual void OnSwitched() {}  // IsOn() tells the new state
  bool IsOn() const { return isOn; }
  bool IsNear(const BaseEntity& entity, FP range) const;
  void Hurt(Entity& target, int damage);
  void HurtHeroes(FP range, int damage, int buff);  // buff 0: none
  // Shows or hides a part of the hazard's model. Duration: s; -1: until it is hidden.
  void PlayEffect(std::string_view path, bool active, FP duration);

 private:
  bool isOn = true;
};

// Quicksand: pulls heroes to its middle. A second after a hero comes there, it hurts everybody in the middle, also
// monsters.
class MechanismEntityDesert : public MechanismEntity {
 public:
  void OnPlayerMove(Player& player) override;
  void CallStart() override;
  void FrameTick() override;
  void OnDispose() override;

 protected:
  void OnSwitched() override;
  virtual std::string_view mAtkEffPath() const { return "JiGuan_TieKuai"; }
  virtual void TriHurt(Entity& target);
  virtual TSVector2 GetSinkVec(const Player& player) const;  // the velocity of a hero in it, m/s
  bool Holds(const Player& player) const;                    // he is in it, and pulled

 private:
  void TriggerTrap();
  void Attack();
  void ReleaseAll();
  struct PlayerRangeData {
    bool inOutRange = false, inInRange = false;  // in the quicksand, and in its middle
  };
  std::map<int, PlayerRangeData> mPlayerRangeDic;  // by the heroes' ids, as of the last step of each
  bool bTriggerTrap = false;                       // a strike follows
  FP TriggerTrapTime;                              // s: when that began
};

class MechanismEntityOcean : public MechanismEntityDesert {  // a shark: like quicksand, but throws out bitten heroes
 public:
  void FrameTick() override;

 protected:
  void OnSwitched() override;
  std::string_view mAtkEffPath() const override { return "JiGuan_Shayu"; }
  void TriHurt(Entity& target) override;
  TSVector2 GetSinkVec(const Player& player) const override;

 private:
  struct PlayerPopOutData {  // a hero in the air
    TSVector2 PopOutVec;     // his direction
    FP start;                // s
  };
  std::map<int, PlayerPopOutData> popingPlayerLst;  // by the heroes' ids
};

class MechanismEntityEarthCore : public MechanismEntity {  // a burning tile. The room's helper hurts the heroes on it
 public:
  Weak<MechanismEarthCoreRoomMgrHelper> RoomMgrHelper;
  void OnPlayerMove(Player& player) override;
  void CallAwake() override;

 protected:
  void OnSwitched() override { heroesOnTile.clear(); }

 private:
  std::set<int> heroesOnTile;  // heroes' ids
};
class MechanismEntityBio : public MechanismEntityEarthCore {};

class MechanismEntityHill : public MechanismEntity {  // spikes: strike once, 2 s after they are switched on
 public:
  void FrameTick() override;

 protected:
  void OnSwitched() override;

 private:
  FP triggerTime;
  bool bIsAtkFinish = false;
};

// A lightning plate. When a hero steps on it, it warns, strikes 1.5 s later, and then has a circle of lightning for 2
// s.
class MechanismEntityMagic : public MechanismEntity {
 public:
  void OnPlayerMove(Player& player) override;
  void FrameTick() override;

 private:
  void SetWarn(bool on);  // false: the warning is over, and the plate strikes
  void SetLightningCircle(bool on);
  FP lastTriggerTime, lightningCirHurtTime;  // s: when it began to warn, and when the circle last hurt
  bool isTriggered = false, isWarning = false, isLightningCircle = false;
};
