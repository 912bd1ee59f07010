// Which hazards a room has, where they stand, and when they are on ("Mechanism", in names). No level has any yet. To
// give some to a room, put a RoomHazards for it into HazardSystem::m_MechanismRoomDic.
//
//   HazardSystem          ticks a RoomHazards for each room
//   RoomHazards        creates the hazards of a room, and notices whether a hero is near
//   HazardTurns   switches these hazards on and off by turns
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/objects/theme_hazards.h"
#include "battle/world/life_cycle.h"

using MechanismList = std::vector<Ref<ThemeHazard>>;

// Switches a room's hazards on and off by turns, and ticks them while a hero is near.
class HazardTurns : public Object {
 public:
  explicit HazardTurns(Ref<CRoomInstance> room, FP AliveTime = -1, FP Interval = -1);
  static Ref<HazardTurns> Create(HazardTheme type, const Ref<CRoomInstance>& room);
  virtual void FrameTick(const MechanismList& mechanisms);
  void SetActive(bool active);  // false: no hero is near. The turns go on, but all hazards are off

 protected:
  const Ref<CRoomInstance> RoomInst;
  bool IsRunning() const { return bIsMechanismRunning; }
  virtual void ResetMechanismsPos(const MechanismList&) {}  // at the start of each turn, for hazards that move
  virtual void SetAllOn(const MechanismList& mechanisms, bool on);

 private:
  const FP AliveTime, Interval;        // s of a turn, and between two turns; -1: the first turn never ends
  FP LastEnableTime, LastDisableTime;  // s: when the last turn began, and when it ended; 0: not yet
  bool bIsMechanismRunning = false;    // a turn is on
  bool bIsActive = true;               // a hero is near
  std::optional<bool> pendingSwitch;   // the next tick switches all hazards on or off; empty: it doesn't
};
using MechanismRoomMgrHelper = HazardTurns;  // its name in the game

// For quicksand, sharks and lightning plates. They are always on, but don't strike after the room's fight.
class SteadyHazardTurns : public HazardTurns {
 public:
  using HazardTurns::HazardTurns;
  void FrameTick(const MechanismList& mechanisms) override;

 private:
  ERoomState roomState = ERoomState::eInited;
};
using MechanismDesertRoomMgrHelper = SteadyHazardTurns;  // its name in the game

// For spikes and burning tiles. Puts them on other cells at each turn. The tiles only report the heroes on them, and
// this class hurts each hero once a second, however many tiles he touches.
class ScatteredHazardTurns : public HazardTurns {
 public:
  ScatteredHazardTurns(Ref<CRoomInstance> room, FP AliveTime, FP Interval);
  void AddPlayerHurtData(const Player& player, bool inRange);  // he has stepped on a tile, or off it
  void FrameTick(const MechanismList& mechanisms) override;

 protected:
  void ResetMechanismsPos(const MechanismList& mechanisms) override;
  void SetAllOn(const MechanismList& mechanisms, bool on) override;

 private:
  struct RoomGridArea {  // a block of cells
    int StartIdxX, StartIdxY, SizeX, SizeY;
    std::vector<Vector2Int> selectedGrids;               // its cells that have a hazard
    Vector2Int GetSelectGridIdx(const CRoomGrid& grid);  // draws a cell for the next hazard
  };
  struct PlayerInRangeTriggerData {
    FP LastTriTime;      // s: when he was last hurt
    int InRangeCnt = 0;  // tiles that he touches
  };
  TSVector GetSingleMechanismEntityPos(int area);  // draws a place in this block
  void TriggerPlayersHurt();

  const CRoomGrid roomGrid;
  std::vector<RoomGridArea> gridAreas;                       // row by row
  std::map<int, PlayerInRangeTriggerData> PlayerTriggerDic;  // by the heroes' ids
  bool isHelperSet = false;                                  // the tiles know this object
};
using MechanismEarthCoreRoomMgrHelper = ScatteredHazardTurns;  // its name in the game

class RoomHazards : public Object {
 public:
  // Whether rooms of this type have hazards in a theme. The themes with hazards are the values of HazardTheme.
  static bool IsAllowToCreateMechanism(ERoomType room, int theme);
  explicit RoomHazards(Ref<CRoomInstance> room, HazardTheme type = HazardTheme::EHill);
  void FrameTick();
  void OnDispose();
  const MechanismList& Mechanisms() const { return m_MechanismLst; }

  // --- nothing here calls these
  // Null: rooms of this type have no hazards in this theme. All themes get spikes.
  static Ref<RoomHazards> CreateMechanismRoomMgr(const Ref<CRoomInstance>& room, int theme);

 private:
  void AddPlayerMove();
  void OnPlayerMove(Player& player);
  void CreateMechanisms();

  const Ref<CRoomInstance> m_RoomInst;
  const HazardTheme type;
  MechanismList m_MechanismLst;
  Ref<HazardTurns> m_mechanismMgrHeler;        // "Heler" for helper; null: before the first tick
  std::map<int, bool> m_PlayerInRangeFlagDic;  // by the ids of the heroes: true if the hero is near
  bool bIsMechanismActive = false;             // a hero is near
};
using CMechanismRoomMgr = RoomHazards;  // its name in the game

class HazardSystem : public ISystem {
 public:
  std::map<int, Ref<RoomHazards>> m_MechanismRoomDic;  // by any number, such as the room's index
  void OnEnterNewMap();                                // removes all hazards
  bool TryAddEntity(BaseEntity& entity) override { return dynamic_cast<ThemeHazard*>(&entity); }
  void FrameTick() override;
  void CallDestroy() override;
};
using MechanismSystem = HazardSystem;  // its name in the game
