// Which hazards a room has, where they stand, and when they are out. No level asks for any yet: who wants them puts a
// manager for his room into the system's table.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "battle/level/room_instance.h"
#include "battle/level/way_finding.h"
#include "battle/objects/theme_hazards.h"
#include "battle/world/life_cycle.h"

using MechanismList = std::vector<Ref<MechanismEntity>>;

// Shows a room's mechanisms by turns.
class MechanismRoomMgrHelper : public Object {
 public:
  explicit MechanismRoomMgrHelper(Ref<CRoomInstance> room, FP AliveTime = -1, FP Interval = -1);
  static Ref<MechanismRoomMgrHelper> For(EMechanismType type, const Ref<CRoomInstance>& room);
  virtual void FrameTick(const MechanismList& mechanisms);
  void SetActive(bool active);  // with the next tick; one that is off ticks none

 protected:
  const Ref<CRoomInstance> RoomInst;
  bool IsRunning() const { return bIsMechanismRunning; }
  virtual void ResetMechanismsPos(const MechanismList&) {}
  virtual void Switch(const MechanismList& mechanisms, bool on);

 private:
  const FP AliveTime, Interval;  // s; -1: for ever
  FP LastEnableTime, LastDisableTime;
  bool bIsMechanismRunning = false, bIsActive = true;
  std::optional<bool> pendingSwitch;
};

// Those of quicksand, sharks and plates stay where they are, and strike only while their room fights.
class MechanismDesertRoomMgrHelper : public MechanismRoomMgrHelper {
 public:
  using MechanismRoomMgrHelper::MechanismRoomMgrHelper;
  void FrameTick(const MechanismList& mechanisms) override;

 private:
  ERoomState roomState = ERoomState::eInited;
};

// Puts spikes and tiles on other cells each time. Tiles only tell who stands on them: a hero on several is hurt once.
class MechanismEarthCoreRoomMgrHelper : public MechanismRoomMgrHelper {
 public:
  MechanismEarthCoreRoomMgrHelper(Ref<CRoomInstance> room, FP AliveTime, FP Interval);
  void AddPlayerHurtData(const Player& player, bool inRange);
  void FrameTick(const MechanismList& mechanisms) override;

 protected:
  void ResetMechanismsPos(const MechanismList& mechanisms) override;
  void Switch(const MechanismList& mechanisms, bool on) override;

 private:
  struct RoomGridArea {  // a block of cells
    int StartIdxX, StartIdxY, SizeX, SizeY;
    std::vector<Vector2Int> selectedGrids;  // that have a mechanism
    Vector2Int GetSelectGridIdx(const CRoomGrid& grid);
  };
  struct PlayerInRangeTriggerData {
    FP LastTriTime;
    int InRangeCnt = 0;  // tiles under him
  };
  TSVector GetSingleMechanismEntityPos(int area);
  void TriggerPlayersHurt();

  const CRoomGrid roomGrid;
  std::vector<RoomGridArea> gridAreas;                       // row by row
  std::map<int, PlayerInRangeTriggerData> PlayerTriggerDic;  // by the heroes' ids
  bool isHelperSet = false;
};

class CMechanismRoomMgr : public Object {
 public:
  static bool IsAllowToCreateMechanism(ERoomType room, int theme);
  explicit CMechanismRoomMgr(Ref<CRoomInstance> room, EMechanismType type = EMechanismType::EHill);
  void FrameTick();
  void OnDispose();
  const MechanismList& Mechanisms() const { return m_MechanismLst; }

  // --- nothing here calls these
  static Ref<CMechanismRoomMgr> CreateMechanismRoomMgr(const Ref<CRoomInstance>& room, int theme);  // none: not there

 private:
  void AddPlayerMove();
  void OnPlayerMove(Player& player);
  void CreateMechanisms();

  const Ref<CRoomInstance> m_RoomInst;
  const EMechanismType type;
  MechanismList m_MechanismLst;
  Ref<MechanismRoomMgrHelper> m_mechanismMgrHeler;  // from the first tick on
  std::map<int, bool> m_PlayerInRangeFlagDic;       // by the heroes' ids
  bool bIsMechanismActive = false;
};

class MechanismSystem : public ISystem {
 public:
  std::map<int, Ref<CMechanismRoomMgr>> m_MechanismRoomDic;  // by room
  void OnEnterNewMap();
  bool Take(BaseEntity& entity) override { return dynamic_cast<MechanismEntity*>(&entity); }
  void FrameTick() override;
  void CallDestroy() override;
};
