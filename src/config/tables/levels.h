// The levels of chapters and modes, their maps, and the monsters in them.
#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "config/tables/table.h"
#include "platform/text.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/levels.records"
#include "config/records/end.inc"
// clang-format on

// Nothing here uses these tables.
LOOKUP(CDT_Mode_Reward_Chief, TMode_Reward_Chief, "CDT_Mode_Reward_Chief GetItemByID Error ")
LOOKUP(CDT_Mode_Reward_Dust, TMode_Reward_Dust, "CDT_Mode_Reward_Dust GetItemByID Error ")
LOOKUP(CDT_Mode_Reward_Gold, TMode_Reward_Gold, "CDT_Mode_Reward_Gold GetItemByID Error ")
LOOKUP(CDT_Room_Room, TRoom_room, "CDT_Room_Room GetItemByID Error ")
LOOKUP(CDT_Stage_Multi_Mode, TStage_Multi_Mode, "CDT_Stage_Multi_Mode GetItemByID Error ")

// The names of maps in a cell like "OldRoad|Ruins". Ignores blanks and line breaks.
std::vector<std::string> MapNames(std::string_view cell);

// The levels of chapter 1, the one that is played here.
struct CDT_Stage_Level_Chapte1r : ConfigTable<TStage_Level_chapter1> {
  CDT_Stage_Level_Chapte1r() : ConfigTable("TStage_Level_chapter1 GetItemByID Error ") {}
  int Max_Level = 0;  // levels of a run
  void Reset() override;
};

// The monsters that may stand in a pit, a place in a map. Some pits stay empty if fewer than two, three or four play.
struct CDT_Stage_Monster : ConfigTable<TStage_Monster> {
  CDT_Stage_Monster() : ConfigTable("CDT_Stage_Monster GetItemByID Error ") {}
  int GetMonsterIdByPitId(int PitId, int themeID, int heroes) const;  // a random draw; 0: no monster
};

// --- nothing here uses these

// A level of any chapter. The initial values are the answers for a level that doesn't exist.
struct Stage_LevelDataOne {
  std::vector<std::string> Attriutes, MapAttriutes;
  int64_t StandardDefence = 100;
  std::vector<std::string> RoomIds, RoomIds1;
  int GoldAdd = 10, GoldAddFirst = 10, ExpAdd = 0, ExpAddFirst = 10;
  std::string DropString;
  int CatchTime = 0, MonsLv = 0;
  const std::vector<std::string>& GetRoomIds(int count) const {  // count 0: other rooms, if the level has some
    return count == 0 && !RoomIds1.empty() ? RoomIds1 : RoomIds;
  }
};

struct Stage_LevelData {  // a chapter
  int Stage = 0;
  std::vector<Stage_LevelDataOne> mList;  // level 1 first
  int Count() const { return int(mList.size()); }
  const Stage_LevelDataOne& Level(int level) const;
};

// All chapters. They are numbered by their place in the list: if a sheet is missing, later chapters move down.
struct CDT_Stage_Level_ChapterMgr : CDataTableBase {
  void Reset() override;
  Row<TStage_Level_chapter1> GetItemByID(int nID) const;
  const Stage_LevelData& GetStageLevel(int stage) const;  // throws if there is no such chapter
  int GetStageLevel_MaxLevel(int stage) const { return GetStageLevel(stage).Count(); }
  const auto& GetStageLevel_Attributes(int stage, int level) const {
    return GetStageLevel(stage).Level(level).Attriutes;
  }
  const auto& GetStageLevel_MapAttributes(int stage, int level) const {
    return GetStageLevel(stage).Level(level).MapAttriutes;
  }
  int64_t GetStageLevel_Defence(int stage, int level) const {
    return GetStageLevel(stage).Level(level).StandardDefence;
  }
  int GetStageLevel_GoldAdd(int stage, int level) const { return GetStageLevel(stage).Level(level).GoldAdd; }
  int GetStageLevel_GoldAddFirst(int stage, int level) const { return GetStageLevel(stage).Level(level).GoldAddFirst; }
  int GetStageLevel_ExpAdd(int stage, int level) const { return GetStageLevel(stage).Level(level).ExpAdd; }
  int GetStageLevel_ExpFirst(int stage, int level) const { return GetStageLevel(stage).Level(level).ExpAddFirst; }
  std::string GetStageLevel_DropString(int stage, int level) const {
    return GetStageLevel(stage).Level(level).DropString;
  }
  std::string GetDropString(int stage, int level) const { return GetStageLevel_DropString(stage, level); }
  int GetStageLevel_CatchTime(int stage, int level) const { return GetStageLevel(stage).Level(level).CatchTime; }
  int GetStageLevel_MonsLv(int stage, int level) const { return GetStageLevel(stage).Level(level).MonsLv; }
  std::vector<std::string> GetStageLevel_RoomIds(int stage, int level, int count) const;

 private:
  std::vector<Stage_LevelData> list;  // chapter 1 is at index 1
};

struct CDT_Stage_Level_StageChapter : ConfigTable<TStage_Level_stagechapter> {
  CDT_Stage_Level_StageChapter() : ConfigTable("CDT_Stage_Level_StageChapter GetItemByID Error ") {}
  void Reset() override { maxChapter = 1; }
  int GetStageMaxLevel(int chapter) const;
  bool IsMaxLevel(int chapterId, int roomid) const { return roomid >= GetStageMaxLevel(chapterId); }
  Row<TStage_Level_stagechapter> GetBeanByChapter(int chapter) const { return GetItemByID(chapter + 100); }
  int GetMaxChapter() const { return maxChapter; }  // always 1 after the first load
  int GetMaxChapter_Hero() const { return maxChapter; }
  int GetAllStageMaxLevel(int chapterId);  // of the chapters up to this one. A later load doesn't change it
  int GetTiledID(int chapter) const { return GetBeanByChapter(chapter)->iTiledID; }
  bool IsRoundRoom(int chapter) const { return GetBeanByChapter(chapter)->iGameType == 1; }
  std::string GetChapterFullName(int stageid) const;
  std::vector<std::string> GetStageLevelAttributes(int stage, int layer) const;
  std::vector<std::string> GetStageLevelMapAttributes(int stage, int layer) const;
  int64_t GetStageLevelStandardDefence(int stage, int layer) const;
  // Each entry is for ten rooms; after the last one, the first follows again. seq can't be empty.
  static const std::string& GetStyleStringInternal(const std::vector<std::string>& seq, int roomid) {
    return seq[std::size_t(std::max(roomid - 1, 1) / 10) % seq.size()];
  }

 private:
  int maxChapter = 0;
  std::map<int, int> mMaxLayers;  // the results of GetAllStageMaxLevel
};

// A mode, and the ids of its layers: "M001" to "M003" if stagelevel is "M" and maxLayer 3.
struct ActivityData {
  int activityid = 0, maxLayer = 0;
  std::string stagelevel;
  std::string GetID(int id) const { return Format("{0}{1:D3}", stagelevel, id); }
};

struct CDT_Stage_Multi_Mode_Level : CDataTableBase {
  Row<TStage_Multi_Mode_Level> GetItemByID(std::string_view id) const;
  Sheet<TStage_Multi_Mode_Level> GetAllItems() const { return DataTableMgr::Instance().GetAllStage_Multi_Mode_Level(); }
  int GetMaxLayer(int activityid);  // 0: unknown mode. A later load doesn't change the result

 private:
  std::map<int, ActivityData> mList;
};

struct CDT_Multi_Mode_DropSkill : ConfigTable<TMulti_Mode_DropSkill> {
  CDT_Multi_Mode_DropSkill() : ConfigTable("CDT_Multi_Mode_DropSkill GetItemByID Error ") {}
  void Reset() override;
  std::map<int, int> _hero_RandomPoolMax;  // by hero: the highest iRandomPool
};

struct CDT_RoomRelation : ConfigTable<TRoomRelation> {
  CDT_RoomRelation() : ConfigTable("CDT_Relation GetItemByID Error ") {}
  Row<TRoomRelation> GetItemByRoomName(std::string_view sName) const;
  auto GetMapRooms(int mapID) const {
    return All([&](const auto& row) { return row.iMapID == mapID; });
  }
};
