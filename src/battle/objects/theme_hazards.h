// The hazards of themed rooms: spikes, quicksand, sharks, tiles and lightning plates. They have no body, but watch the
// heroes' steps. The room's helper (theme_hazard_turns.h) ticks them, and switches them on and off.
#pragma once

#include <map>
#include <set>
#include <string_view>

#include "battle/world/base_entity.h"

class MechanismEarthCoreRoomMgrHelper;

enum class EMechanismType { EHill = 2, EDesert = 4, EEarthCore, EIce, EOcean, EBiohazard = 9, EMagic };

class MechanismEntity : public BaseEntity {
 public:
  MechanismEntity() { TypeEntity = ETypeEntity::Mechanism; }
  bool IsTrapEnabled = true;  // quicksand and plates strike only while the room fights
  void SwitchOn(bool on);     // at once on each device, whenever its view comes to show it
  virtual void OnPlayerMove(Player&) {}
  void CallStart() override;
  void OnDispose() override;

 protected:
  void OnBindPhysics(int) override {}
  void OnSetScale(FP scale) override;
  virtual void OnSwitched() {}
  bool IsOn() const { return isOn; }
  bool IsNear(const BaseEntity& entity, FP range) const;
  void Hurt(Entity& target, int damage);
  void HurtHeroes(FP range, int damage, int buff);
  void PlayEffect(std::string_view path, bool active, FP duration);  // s; -1: until it is switched off

 private:
  bool isOn = true;
};

class MechanismEntityDesert : public MechanismEntity {  // quicksand pulls heroes in, and strikes in its middle
 public:
  void OnPlayerMove(Player& player) override;
  void CallStart() override;
  void FrameTick() override;
  void OnDispose() override;

 protected:
  void OnSwitched() override;
  virtual std::string_view mAtkEffPath() const { return "JiGuan_TieKuai"; }
  virtual void TriHurt(Entity& target);
  virtual TSVector2 GetSinkVec(const Player& player) const;  // where he goes, units a second
  bool Holds(const Player& player) const;

 private:
  void TriggerTrap();
  void Attack();
  void ReleaseAll();
  struct PlayerRangeData {
    bool inOutRange = false, inInRange = false;
  };
  std::map<int, PlayerRangeData> mPlayerRangeDic;  // at the last step of each hero, by his id
  bool bTriggerTrap = false;
  FP TriggerTrapTime;
};

class MechanismEntityOcean : public MechanismEntityDesert {  // a shark, which throws out whom it bites
 public:
  void FrameTick() override;

 protected:
  void OnSwitched() override;
  std::string_view mAtkEffPath() const override { return "JiGuan_Shayu"; }
  void TriHurt(Entity& target) override;
  TSVector2 GetSinkVec(const Player& player) const override;

 private:
  struct PlayerPopOutData {
    TSVector2 PopOutVec;
    FP start;
  };
  std::map<int, PlayerPopOutData> popingPlayerLst;  // by the heroes' ids
};

class MechanismEntityEarthCore : public MechanismEntity {  // a tile, which tells the room's helper who stands on it
 public:
  Weak<MechanismEarthCoreRoomMgrHelper> RoomMgrHelper;
  void OnPlayerMove(Player& player) override;
  void CallAwake() override;

 protected:
  void OnSwitched() override { onIt.clear(); }

 private:
  std::set<int> onIt;  // heroes' ids
};
class MechanismEntityBio : public MechanismEntityEarthCore {};

class MechanismEntityHill : public MechanismEntity {  // spikes strike once each time, 2 s after they show
 public:
  void FrameTick() override;

 protected:
  void OnSwitched() override;

 private:
  FP triggerTime;
  bool bIsAtkFinish = false;
};

class MechanismEntityMagic
    : public MechanismEntity {  // a plate warns whoever steps on it, strikes, and goes on glowing
 public:
  void OnPlayerMove(Player& player) override;
  void FrameTick() override;

 private:
  void SetWarn(bool on);
  void SetLightningCircle(bool on);
  FP lastTriggerTime, lightningCirHurtTime;
  bool isTriggered = false, isWarning = false, isLightningCircle = false;
};
