// Which hazards a room has, where they stand, and when they are on. No level has any yet. To give some to a room, put a
// CMechanismRoomMgr for it into MechanismSystem::m_MechanismRoomDic.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/objects/theme_hazards.h"
#include "battle/world/life_cycle.h"

using MechanismList = std::vector<Ref<MechanismEntity>>;

// Switches a room's hazards on and off by turns, and ticks them while a hero is near.
class MechanismRoomMgrHelper : public Object {
 public:
  explicit MechanismRoomMgrHelper(Ref<CRoomInstance> room, FP AliveTime = -1, FP Interval = -1);
  static Ref<MechanismRoomMgrHelper> Create(EMechanismType type, const Ref<CRoomInstance>& room);
  virtual void FrameTick(const MechanismList& mechanisms);
  void SetActive(bool active);  // a hero is near, or none. Without one, the turns go on, but all hazards are off

 protected:
  const Ref<CRoomInstance> RoomInst;
  bool IsRunning() const { return bIsMechanismRunning; }
  virtual void ResetMechanismsPos(const MechanismList&) {}  // at the start of each turn
  virtual void SetAllOn(const MechanismList& mechanisms, bool on);

 private:
  const FP AliveTime, Interval;        // s of a turn, and between two; -1: the first turn never ends
  FP LastEnableTime, LastDisableTime;  // s: when the last turn began and ended; 0: none yet
  bool bIsMechanismRunning = false;    // in a turn
  bool bIsActive = true;               // a hero is near
  std::optional<bool> pendingSwitch;   // for the next tick; empty: none
};

// For quicksand, sharks and plates: they are always on, but don't strike after the room's fight.
class MechanismDesertRoomMgrHelper : public MechanismRoomMgrHelper {
 public:
  using MechanismRoomMgrHelper::MechanismRoomMgrHelper;
  void FrameTick(const MechanismList& mechanisms) override;

 private:
  ERoomState roomState = ERoomState::eInited;
};

// For spikes and burning tiles: puts them on other cells at each turn. The tiles only report the heroes on them, and
// this hurts each hero once a second, however many tiles he touches.
class MechanismEarthCoreRoomMgrHelper : public MechanismRoomMgrHelper {
 public:
  MechanismEarthCoreRoomMgrHelper(Ref<CRoomInstance> room, FP AliveTime, FP Interval);
  void AddPlayerHurtData(const Player& player, bool inRange);  // he has stepped on a tile, or off it
  void FrameTick(const MechanismList& mechanisms) override;

 protected:
  void ResetMechanismsPos(const MechanismList& mechanisms) override;
  void SetAllOn(const MechanismList& mechanisms, bool on) override;

 private:
  struct RoomGridArea {  // a block of cells
    int StartIdxX, StartIdxY, SizeX, SizeY;
    std::vector<Vector2Int> selectedGrids;               // cells that have a hazard
    Vector2Int GetSelectGridIdx(const CRoomGrid& grid);  // draws another cell for one
  };
  struct PlayerInRangeTriggerData {
    FP LastTriTime;      // s: when he was last hurt
    int InRangeCnt = 0;  // tiles that he touches
  };
  TSVector GetSingleMechanismEntityPos(int area);
  void TriggerPlayersHurt();

  const CRoomGrid roomGrid;
  std::vector<RoomGridArea> gridAreas;                       // row by row
  std::map<int, PlayerInRangeTriggerData> PlayerTriggerDic;  // by the heroes' ids
  bool isHelperSet = false;
};

// Creates the hazards of a room, and switches them off while no hero is near.
class CMechanismRoomMgr : public Object {
 public:
  static bool IsAllowToCreateMechanism(ERoomType room, int theme);  // an EMechanismType; others: false
  explicit CMechanismRoomMgr(Ref<CRoomInstance> room, EMechanismType type = EMechanismType::EHill);
  void FrameTick();
  void OnDispose();
  const MechanismList& Mechanisms() const { return m_MechanismLst; }

  // --- nothing here calls these
  // Null: rooms of this type have none in this theme. The hazards are spikes in each theme.
  static Ref<CMechanismRoomMgr> CreateMechanismRoomMgr(const Ref<CRoomInstance>& room, int theme);

 private:
  void AddPlayerMove();
  void OnPlayerMove(Player& player);
  void CreateMechanisms();

  const Ref<CRoomInstance> m_RoomInst;
  const EMechanismType type;
  MechanismList m_MechanismLst;
  Ref<MechanismRoomMgrHelper> m_mechanismMgrHeler;  // null: before the first tick
  std::map<int, bool> m_PlayerInRangeFlagDic;       // whether each hero is near, by his id
  bool bIsMechanismActive = false;                  // a hero is near
};

class MechanismSystem : public ISystem {
 public:
  std::map<int, Ref<CMechanismRoomMgr>> m_MechanismRoomDic;  // by any number, such as the room's index
  void OnEnterNewMap();                                      // removes all of them
  bool TryAddEntity(BaseEntity& entity) override { return dynamic_cast<MechanismEntity*>(&entity); }
  void FrameTick() override;
  void CallDestroy() override;
};
