// Chapters, rooms and who waits in them.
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

LOOKUP(CDT_Mode_Reward_Chief, TMode_Reward_Chief, "CDT_Mode_Reward_Chief GetItemByID Error ")
LOOKUP(CDT_Mode_Reward_Dust, TMode_Reward_Dust, "CDT_Mode_Reward_Dust GetItemByID Error ")
LOOKUP(CDT_Mode_Reward_Gold, TMode_Reward_Gold, "CDT_Mode_Reward_Gold GetItemByID Error ")
LOOKUP(CDT_Room_Room, TRoom_room, "CDT_Room_Room GetItemByID Error ")
LOOKUP(CDT_Stage_Multi_Mode, TStage_Multi_Mode, "CDT_Stage_Multi_Mode GetItemByID Error ")

// The names in a cell of maps, however it is laid out: blanks and new lines are no part of them.
std::vector<std::string> MapNames(std::string_view cell);

struct CDT_Stage_Level_Chapte1r : ConfigTable<TStage_Level_chapter1> {
  CDT_Stage_Level_Chapte1r() : ConfigTable("TStage_Level_chapter1 GetItemByID Error ") {}
  int Max_Level = 0;  // levels of a run
  void Reset() override;
};

struct Stage_LevelDataOne {
  std::vector<std::string> Attriutes, MapAttriutes;
  int64_t StandardDefence = 100;
  std::vector<std::string> RoomIds, RoomIds1;
  int GoldAdd = 10, GoldAddFirst = 10, ExpAdd = 0, ExpAddFirst = 10;  // what a level that does not exist answers
  std::string DropString;
  int CatchTime = 0, MonsLv = 0;
  const std::vector<std::string>& GetRoomIds(int count) const {
    return count == 0 && !RoomIds1.empty() ? RoomIds1 : RoomIds;
  }
};

struct Stage_LevelData {
  int Stage = 0;
  std::vector<Stage_LevelDataOne> mList;  // level 1 first
  int Count() const { return int(mList.size()); }
  const Stage_LevelDataOne& Level(int level) const;
};

struct CDT_Stage_Level_ChapterMgr : CDataTableBase {
  void Reset() override;
  Row<TStage_Level_chapter1> GetItemByID(int nID) const;
  const Stage_LevelData& GetStageLevel(int stage) const;  // a Failure for a chapter that does not exist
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

  // --- nothing here calls these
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
  std::vector<Stage_LevelData> list;  // index 0 is an empty chapter
};

struct CDT_Stage_Level_StageChapter : ConfigTable<TStage_Level_stagechapter> {
  CDT_Stage_Level_StageChapter() : ConfigTable("CDT_Stage_Level_StageChapter GetItemByID Error ") {}
  void Reset() override { maxChapter = 1; }
  int GetStageMaxLevel(int chapter) const;
  bool IsMaxLevel(int chapterId, int roomid) const { return roomid >= GetStageMaxLevel(chapterId); }
  Row<TStage_Level_stagechapter> GetBeanByChapter(int chapter) const { return GetItemByID(chapter + 100); }

  // --- nothing here calls these
  int GetMaxChapter() const { return maxChapter; }
  int GetMaxChapter_Hero() const { return maxChapter; }
  int GetAllStageMaxLevel(int chapterId);  // of the chapters up to this one; the first answer is kept
  int GetTiledID(int chapter) const { return GetBeanByChapter(chapter)->iTiledID; }
  bool IsRoundRoom(int chapter) const { return GetBeanByChapter(chapter)->iGameType == 1; }
  std::string GetChapterFullName(int stageid) const;
  std::vector<std::string> GetStageLevelAttributes(int stage, int layer) const;
  std::vector<std::string> GetStageLevelMapAttributes(int stage, int layer) const;
  int64_t GetStageLevelStandardDefence(int stage, int layer) const;
  // One entry for ten rooms, over and over. There must be one.
  static const std::string& GetStyleStringInternal(const std::vector<std::string>& seq, int roomid) {
    return seq[std::size_t(std::max(roomid - 1, 1) / 10) % seq.size()];
  }

 private:
  int maxChapter = 0;
  std::map<int, int> mMaxLayers;
};

struct CDT_Stage_Monster : ConfigTable<TStage_Monster> {
  CDT_Stage_Monster() : ConfigTable("CDT_Stage_Monster GetItemByID Error ") {}
  int GetMonsterIdByPitId(int PitId, int themeID, int heroes) const;  // draws; 0 for no monster
};

struct ActivityData {
  int activityid = 0, maxLayer = 0;
  std::string stagelevel;
  std::string GetID(int id) const { return Format("{0}{1:D3}", stagelevel, id); }
};

struct CDT_Stage_Multi_Mode_Level : CDataTableBase {
  Row<TStage_Multi_Mode_Level> GetItemByID(std::string_view id) const;
  Sheet<TStage_Multi_Mode_Level> GetAllItems() const { return DataTableMgr::Instance().GetAllStage_Multi_Mode_Level(); }

  // --- nothing here calls these
  int GetMaxLayer(int activityid);  // counted once; 0 for an unknown mode

 private:
  std::map<int, ActivityData> mList;
};

struct CDT_Multi_Mode_DropSkill : ConfigTable<TMulti_Mode_DropSkill> {
  CDT_Multi_Mode_DropSkill() : ConfigTable("CDT_Multi_Mode_DropSkill GetItemByID Error ") {}
  void Reset() override;
  std::map<int, int> _hero_RandomPoolMax;
};

struct CDT_RoomRelation : ConfigTable<TRoomRelation> {
  CDT_RoomRelation() : ConfigTable("CDT_Relation GetItemByID Error ") {}

  // --- nothing here calls these
  Row<TRoomRelation> GetItemByRoomName(std::string_view sName) const;
  auto GetMapRooms(int mapID) const {
    return All([&](const auto& row) { return row.iMapID == mapID; });
  }
};
