// Which hazards a room has, where they stand, and when they are on. No level has any. To give some to a room, put a
// RoomHazards for it into HazardSystem::m_MechanismRoomDic.
//
//   HazardSystem   ticks a RoomHazards for each room
//   RoomHazards    creates the hazards of a room, and notices whether a hero is near
//   HazardTurns    ticks these hazards, and switches them on and off
#pragma once

#include <map>
#include <set>
#include <vector>

#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/objects/theme_hazards.h"
#include "battle/world/life_cycle.h"

using MechanismList = std::vector<Ref<ThemeHazard>>;

class HazardTurns : public Object {
 public:
  HazardTurns(Ref<CRoomInstance> room, MechanismList hazards);  // switches them off
  void SetHeroNear(bool isNear);  // a change switches all hazards on or off, also during a pause
  virtual void FrameTick() = 0;

  const MechanismList hazards;

 protected:
  void SwitchAll(bool on);
  void TickAll();
  const Ref<CRoomInstance> room;
  bool isHeroNear = false;
};
using MechanismRoomMgrHelper = HazardTurns;  // old name

// For quicksand, sharks and lightning plates. They are always on while a hero is near, but don't strike after the
// room's fight.
class SteadyHazardTurns : public HazardTurns {
 public:
  using HazardTurns::HazardTurns;
  void FrameTick() override;

 private:
  ERoomState roomState = ERoomState::eInited;
};
using MechanismDesertRoomMgrHelper = SteadyHazardTurns;  // old name

// For spikes and burning tiles. They are on by turns, and each time on other cells. While no hero is near, the turns go
// on, but the hazards stay off.
class ScatteredHazardTurns : public HazardTurns {
 public:
  ScatteredHazardTurns(Ref<CRoomInstance> room, MechanismList hazards, FP pauseLength);
  void FrameTick() override;

 private:
  struct Block {  // of cells. Old name: RoomGridArea
    int x, y, width, height;
    std::vector<Vector2Int> usedCells;               // have a hazard
    Vector2Int DrawFreeCell(const CRoomGrid& grid);  // uses it. If too many draws have failed, the cell isn't free
  };
  void BeginNextPhase();
  void ScatterHazards();
  void HurtHeroesOnTiles();

  enum class Phase { BeforeFirstTurn, Turn, Pause } phase = Phase::BeforeFirstTurn;
  FP phaseStart;         // s
  const FP pauseLength;  // s
  const CRoomGrid roomGrid;
  std::vector<Block> blocks;    // of the room, row by row
  std::map<int, FP> lastBurns;  // s: when each hero was last hurt by burning tiles, by his id
};
using MechanismEarthCoreRoomMgrHelper = ScatteredHazardTurns;  // old name

class RoomHazards : public Object {
 public:
  // Whether rooms of this type have hazards in a theme. The themes with hazards are the values of HazardTheme.
  static bool IsAllowToCreateMechanism(ERoomType room, int theme);
  RoomHazards(Ref<CRoomInstance> room, HazardTheme theme);
  void FrameTick();
  void OnDispose();
  const MechanismList& Mechanisms() const { return turns->hazards; }  // after the first tick

  // --- nothing here calls these
  // Null: rooms of this type have no hazards in this theme.
  static Ref<RoomHazards> CreateMechanismRoomMgr(const Ref<CRoomInstance>& room, int theme);

 private:
  void OnPlayerMove(Player& player);
  Ref<HazardTurns> CreateHazards() const;

  const Ref<CRoomInstance> room;
  const HazardTheme theme;
  Ref<HazardTurns> turns;      // null: before the first tick
  std::set<int> heroesNearby;  // ids, as of the last step of each hero
};
using CMechanismRoomMgr = RoomHazards;  // old name

class HazardSystem : public ISystem {
 public:
  std::map<int, Ref<RoomHazards>> m_MechanismRoomDic;  // by any number, such as the room's index
  void OnEnterNewMap();                                // removes all hazards
  bool TryAddEntity(BaseEntity& entity) override { return dynamic_cast<ThemeHazard*>(&entity); }
  void FrameTick() override;
  void CallDestroy() override { OnEnterNewMap(); }
};
using MechanismSystem = HazardSystem;  // old name
