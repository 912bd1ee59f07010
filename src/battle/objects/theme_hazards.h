// The hazards of themed rooms: spikes, quicksand, sharks, burning tiles and lightning plates. They have no body, but
// notice where the heroes step. theme_hazard_turns.h creates them, and switches them on and off. No level has such
// hazards.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string_view>

#include "battle/world/base_entity.h"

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
using EMechanismType = HazardTheme;  // old name

class ThemeHazard : public BaseEntity {
 public:
  ThemeHazard() { TypeEntity = ETypeEntity::Mechanism; }
  bool IsTrapEnabled = true;  // for quicksand, sharks and plates. False after the room's fight: they don't strike
  void SetOn(bool on);
  virtual void OnPlayerMove(Player&) {}  // at each step of each hero
  void CallStart() override;
  void OnDispose() override;

 protected:
  void OnBindPhysics(int) override {}
  void OnSetScale(FP scale) override;
  bool IsOn() const { return isOn; }
  virtual void OnSwitched() {}  // IsOn() tells the new state
  bool IsNear(const BaseEntity& entity, FP range) const;
  void HurtHeroes(FP range, int damage, int buff);  // buff 0: none

  // Show and hide a part of the hazard's model, by the name of its node.
  static constexpr FP untilHidden = -1;
  void ShowEffect(std::string_view node, FP duration);  // s, or untilHidden
  void HideEffect(std::string_view node);

 private:
  bool isOn = true;
};
using MechanismEntity = ThemeHazard;  // old name

// Quicksand: pulls heroes to its middle. A second after a hero gets there, the quicksand strikes, and hurts everybody
// in the middle, also monsters.
class QuicksandHazard : public ThemeHazard {
 public:
  void OnPlayerMove(Player& player) override;
  void CallStart() override;
  void FrameTick() override;
  void OnDispose() override;

 protected:
  void OnSwitched() override;
  virtual std::string_view StrikeEffect() const { return "JiGuan_TieKuai"; }
  virtual void Strike(Entity& target);
  virtual TSVector2 VelocityOf(const Player& player) const;  // of a hero in the quicksand, m/s
  bool Holds(const Player& player) const;                    // the hero is in the quicksand

 private:
  void StrikeAllInMiddle();
  void ReleaseAll();
  enum class Zone { Outside, Edge, Middle };  // old name: PlayerRangeData
  std::map<int, Zone> zones;                  // where each hero was at his last step, by his id
  std::optional<FP> triggerTime;              // s: when a hero came to the middle; empty: no strike follows
};
using MechanismEntityDesert = QuicksandHazard;  // old name

class SharkHazard : public QuicksandHazard {  // like quicksand, but throws heroes out
 public:
  void FrameTick() override;

 protected:
  void OnSwitched() override;
  std::string_view StrikeEffect() const override { return "JiGuan_Shayu"; }
  void Strike(Entity& target) override;
  TSVector2 VelocityOf(const Player& player) const override;

 private:
  struct Throw {  // old name: PlayerPopOutData
    TSVector2 direction;
    FP start;  // s
  };
  std::map<int, Throw> thrownHeroes;  // heroes in the air, by their ids
};
using MechanismEntityOcean = SharkHazard;  // old name

class BurningTile : public ThemeHazard {  // ScatteredHazardTurns hurts the heroes on it
 public:
  bool IsTouchedBy(const Player& hero) const;
  void OnPlayerMove(Player& player) override;
  void CallAwake() override;

 protected:
  void OnSwitched() override { heroesOnTile.clear(); }

 private:
  std::set<int> heroesOnTile;  // ids, as of the last step of each hero
};
using MechanismEntityEarthCore = BurningTile;  // old name
using MechanismEntityBio = BurningTile;        // old name

class HazardSpikes : public ThemeHazard {  // strike once, 2 s after they are switched on
 public:
  void FrameTick() override;

 protected:
  void OnSwitched() override;

 private:
  std::optional<FP> switchedOn;  // s; empty: they are off, or have struck
};
using MechanismEntityHill = HazardSpikes;  // old name

// A lightning plate. When a hero comes near, the plate first warns him. It strikes 1.5 s later, and then has a circle
// of lightning for 2 s.
class LightningPlate : public ThemeHazard {
 public:
  void OnPlayerMove(Player& player) override;
  void FrameTick() override;

 private:
  enum class Phase { Waiting, Warning, Struck, Circle } phase = Phase::Waiting;
  FP warningStart;    // s
  FP lastCircleHurt;  // s
};
using MechanismEntityMagic = LightningPlate;  // old name
