// The hazards of themed rooms: spikes, quicksand, sharks, burning tiles and lightning plates. They have no body, but
// notice where the heroes step. theme_hazard_turns.h ticks them, and switches them on and off. No level has such
// hazards yet.
#pragma once

#include <map>
#include <set>
#include <string_view>

#include "battle/world/base_entity.h"

class ScatteredHazardTurns;

// Each value is also the id of the level's theme, and the config id of the hazard.
enum class HazardTheme {
  EHill = 2,       // spikes
  EDesert = 4,     // quicksand
  EEarthCore = 5,  // burning tiles
  EIce = 6,        // has none
  EOcean = 7,      // a shark
  EBiohazard = 9,  // burning tiles
  EMagic = 10      // lightning plates
};
using EMechanismType = HazardTheme;  // its name in the game

class ThemeHazard : public BaseEntity {
 public:
  ThemeHazard() { TypeEntity = ETypeEntity::Mechanism; }
  bool IsTrapEnabled = true;  // for quicksand, sharks and plates. False after the room's fight: they don't strike
  void SetOn(bool on);        // counts at once, even if there is no view yet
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
  // Shows or hides a part of the hazard's model. duration: s; -1: until the part is hidden
  void PlayEffect(std::string_view path, bool active, FP duration);

 private:
  bool isOn = true;
};
using MechanismEntity = ThemeHazard;  // its name in the game

// Quicksand: pulls heroes to its middle. A second after a hero gets there, everybody in the middle is hurt, also
// monsters.
class QuicksandHazard : public ThemeHazard {
 public:
  void OnPlayerMove(Player& player) override;
  void CallStart() override;
  void FrameTick() override;
  void OnDispose() override;

 protected:
  void OnSwitched() override;
  virtual std::string_view mAtkEffPath() const { return "JiGuan_TieKuai"; }
  virtual void TriHurt(Entity& target);
  virtual TSVector2 GetSinkVec(const Player& player) const;  // the velocity of a hero in the quicksand, m/s
  bool Holds(const Player& player) const;                    // the hero is in the quicksand

 private:
  void TriggerTrap();
  void Attack();
  void ReleaseAll();
  struct PlayerRangeData {
    bool inOutRange = false, inInRange = false;  // in the quicksand, and in its middle
  };
  std::map<int, PlayerRangeData> mPlayerRangeDic;  // by the heroes' ids, as of the last step of each
  bool bTriggerTrap = false;                       // a hero has come to the middle, and a strike follows
  FP TriggerTrapTime;                              // s: when he came there
};
using MechanismEntityDesert = QuicksandHazard;  // its name in the game

class SharkHazard : public QuicksandHazard {  // a shark: like quicksand, but throws heroes out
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
using MechanismEntityOcean = SharkHazard;  // its name in the game

class BurningTile : public ThemeHazard {  // a burning tile. RoomMgrHelper hurts the heroes on it
 public:
  Weak<ScatteredHazardTurns> RoomMgrHelper;
  void OnPlayerMove(Player& player) override;
  void CallAwake() override;

 protected:
  void OnSwitched() override { heroesOnTile.clear(); }

 private:
  std::set<int> heroesOnTile;  // heroes' ids
};
using MechanismEntityEarthCore = BurningTile;  // its name in the game
class BiohazardTile : public BurningTile {};
using MechanismEntityBio = BiohazardTile;  // its name in the game

class HazardSpikes : public ThemeHazard {  // spikes. They strike once, 2 s after they are switched on
 public:
  void FrameTick() override;

 protected:
  void OnSwitched() override;

 private:
  FP triggerTime;             // s: when they were switched on
  bool bIsAtkFinish = false;  // they have struck, or are off
};
using MechanismEntityHill = HazardSpikes;  // its name in the game

// A lightning plate. When a hero comes near, the plate first warns him. It strikes 1.5 s later, and then has a circle
// of lightning for 2 s.
class LightningPlate : public ThemeHazard {
 public:
  void OnPlayerMove(Player& player) override;
  void FrameTick() override;

 private:
  void SetWarn(bool on);  // false: the warning is over, and the plate strikes
  void SetLightningCircle(bool on);
  FP lastTriggerTime;       // s: when the warning began
  FP lightningCirHurtTime;  // s: when the circle last hurt
  bool isTriggered = false, isWarning = false, isLightningCircle = false;
};
using MechanismEntityMagic = LightningPlate;  // its name in the game
