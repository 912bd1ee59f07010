/*
 * Gathers the level tables of the chapters into one list of a common type, and answers questions
 * about chapters, levels and layers from it. CDT_Stage_Level_ChapterMgr::Reset() builds the list,
 * and the functions of CDT_Stage_Level_StageChapter pass their questions on to that manager
 * through CDTMgr. The tables of the multiplayer modes are separate: their layers are counted on
 * demand by looking up ids that are made from the layer's number. Totals that take many lookups
 * are kept after the first call.
 */
#include "config/tables/levels.h"

#include <algorithm>
#include <utility>

#include "config/common_text.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"

// Reads a cell such as "OldRoad|Ruins".
std::vector<std::string> MapNames(std::string_view cell) {
  auto names = CDTMgr::SpliteStrToString(cell, '|');
  // Also removes spaces and line breaks inside a name, not just around it, so "Old Road" becomes
  // "OldRoad".
  for (std::string& name : names) std::erase_if(name, [](char c) { return c == '\n' || c == ' '; });
  return names;
}

void CDT_Stage_Level_Chapte1r::Reset() {
  // If the table is missing, Max_Level keeps its earlier value.
  if (!GetAllItems().IsMissing()) Max_Level = int(GetAllItems().size());
}

const Stage_LevelDataOne& Stage_LevelData::Level(int level) const {
  // Levels count from 1. Any other number gives this shared empty level, so callers get a valid
  // reference and needn't test for null.
  static const Stage_LevelDataOne none;
  return level >= 1 && level <= Count() ? mList[std::size_t(level) - 1] : none;
}

// A template because the tables of the chapters have different row types, though the columns read
// here have the same names. A column that is missing in one of them stops the build.
template <class T>
static void AddChapter(std::vector<Stage_LevelData>& list, int stage, Sheet<T> rows) {
  if (rows.IsMissing()) return;
  Stage_LevelData chapter;
  chapter.Stage = stage;
  for (const T& row : rows) {
    Stage_LevelDataOne& level = chapter.mList.emplace_back();
    level.RoomIds = MapNames(row.sRoomIDs);
    level.Attriutes = CDTMgr::SpliteStrToString(row.sAttributes, '|');
    level.MapAttriutes = CDTMgr::SpliteStrToString(row.sMapAttributes, '|');
    // The defence is a text in the table, so it has to be parsed; the other numbers come as
    // integers. A cell that doesn't parse ends the whole Reset() with an exception, and the list
    // then holds only the chapters before this one.
    const auto defence = ParseLong(row.sStandardDefence);
    if (!defence) throw Failure(Format("level {0} of chapter {1} has no standard defence", row.iID, stage));
    level.StandardDefence = *defence;
    level.RoomIds1 = CDTMgr::SpliteStrToString(row.sRoomIDs1, '|');
    level.GoldAdd = row.iGoldAdd, level.GoldAddFirst = row.iFirstGoldAdd;
    level.ExpAdd = row.iExpAdd, level.ExpAddFirst = row.iFirstExpAdd;
    level.DropString = row.sOutPut;
    level.CatchTime = row.iCatchTime, level.MonsLv = row.iMonsLv;
  }
  list.push_back(std::move(chapter));  // last, so that a damaged row leaves no half chapter
}
void CDT_Stage_Level_ChapterMgr::Reset() {
  list.assign(1, {});  // an empty entry, so that chapter 1 has index 1
  const DataTableMgr& data = DataTableMgr::Instance();
  // The order of these calls matters, since GetStageLevel() finds a chapter by its position in the
  // list and not by its Stage. A further chapter belongs at the end.
  AddChapter(list, 1, data.GetAllStage_Level_chapter1());
  AddChapter(list, 2, data.GetAllStage_Level_chapter2());
  AddChapter(list, 3, data.GetAllStage_Level_chapter3());
  AddChapter(list, 4, data.GetAllStage_Level_chapter4());
  AddChapter(list, 5, data.GetAllStage_Level_chapter5());
  AddChapter(list, 6, data.GetAllStage_Level_chapter6());
  AddChapter(list, 7, data.GetAllStage_Level_chapter7());
  AddChapter(list, 8, data.GetAllStage_Level_chapter8());
  AddChapter(list, 9, data.GetAllStage_Level_chapter9());
  AddChapter(list, 10, data.GetAllStage_Level_chapter10());
  AddChapter(list, 11, data.GetAllStage_Level_chapter11());
  AddChapter(list, 12, data.GetAllStage_Level_chapter12());
  AddChapter(list, 13, data.GetAllStage_Level_chapter13());
}
Row<TStage_Level_chapter1> CDT_Stage_Level_ChapterMgr::GetItemByID(int nID) const {
  // Reads the table of chapter 1 only, whatever chapter the caller has in mind.
  return CDTMgr::Instance().DT_Stage_Level_Chapter1.GetItemByID(nID);
}
const Stage_LevelData& CDT_Stage_Level_ChapterMgr::GetStageLevel(int stage) const {
  // Stage 0 passes and gives the empty first entry, which has no levels. The reference that is
  // returned points into the list, so it must not be kept across a Reset().
  if (stage < 0 || std::size_t(stage) >= list.size()) throw Failure(Format("no chapter {0}", stage));
  return list[std::size_t(stage)];
}
std::vector<std::string> CDT_Stage_Level_ChapterMgr::GetStageLevel_RoomIds(int stage, int level, int count) const {
  // Level() would quietly give an empty level here, so the range is tested first. An unknown
  // chapter already throws in GetStageLevel().
  if (level < 1 || level > GetStageLevel(stage).Count())
    throw Failure(Format("no level {0} in chapter {1}", level, stage));
  return GetStageLevel(stage).Level(level).GetRoomIds(count);
}

int CDT_Stage_Level_StageChapter::GetStageMaxLevel(int chapter) const {
  return CDTMgr::Instance().DT_Stage_Level_ChapterMgr.GetStageLevel_MaxLevel(chapter);
}
int CDT_Stage_Level_StageChapter::GetAllStageMaxLevel(int chapterId) {
  if (const auto known = mMaxLayers.find(chapterId); known != mMaxLayers.end()) return known->second;
  int levels = 0;
  // Adds up the levels of chapter 1 to chapterId: with 20 and 30 levels in the first two, chapter
  // 2 gives 50. An id below 1 gives 0.
  for (int chapter = 1; chapter <= chapterId; ++chapter) levels += GetStageMaxLevel(chapter);
  return mMaxLayers[chapterId] = levels;
}
std::string CDT_Stage_Level_StageChapter::GetChapterFullName(int stageid) const {
  constexpr auto chapter = ECommonText::eText_EquipHero;  // despite its name, the word for "chapter"
  constexpr int chapterNames = 1100100;                   // the name of chapter k is common text 1100100 + k
  // For chapter 3 this is the word for "chapter", then "3.", then common text 1100103.
  return Format("{0}{1}.{2}", CommonText(chapter), stageid, CommonText(ECommonText(chapterNames + stageid)));
}
std::vector<std::string> CDT_Stage_Level_StageChapter::GetStageLevelAttributes(int stage, int layer) const {
  return CDTMgr::Instance().DT_Stage_Level_ChapterMgr.GetStageLevel_Attributes(stage, layer);
}
std::vector<std::string> CDT_Stage_Level_StageChapter::GetStageLevelMapAttributes(int stage, int layer) const {
  return CDTMgr::Instance().DT_Stage_Level_ChapterMgr.GetStageLevel_MapAttributes(stage, layer);
}
int64_t CDT_Stage_Level_StageChapter::GetStageLevelStandardDefence(int stage, int layer) const {
  return CDTMgr::Instance().DT_Stage_Level_ChapterMgr.GetStageLevel_Defence(stage, layer);
}

Row<TStage_Multi_Mode_Level> CDT_Stage_Multi_Mode_Level::GetItemByID(std::string_view id) const {
  const auto rows = GetAllItems();
  if (rows.IsMissing()) LogLookupError("CDT_Stage_Multi_Mode_Level GetItemByID Error ", id);
  // The key is a text, sRoomID, so this compares row after row. GetMaxLayer() calls it once per
  // layer, which is why that function keeps its result.
  const auto found = std::ranges::find(rows, id, &TStage_Multi_Mode_Level::sRoomID);
  return found == rows.end() ? nullptr : found;
}
int CDT_Stage_Multi_Mode_Level::GetMaxLayer(int activityid) {
  if (const auto known = mList.find(activityid); known != mList.end()) return known->second.maxLayer;
  const auto row = CDTMgr::Instance().DT_Stage_Multi_Mode.GetItemByID(activityid);
  // Not stored, so a later call looks for the row again.
  if (!row) return 0;
  // maxLayer starts at 0 and grows while the id of the next layer has a row. The first gap ends
  // the count: with layers 1, 2 and 4 the result is 2.
  ActivityData mode{activityid, 0, std::string(row->sStageLevel)};
  constexpr int highestLayer = 999;  // ids have three digits
  while (mode.maxLayer < highestLayer && GetItemByID(mode.GetID(mode.maxLayer + 1))) ++mode.maxLayer;
  return (mList[activityid] = mode).maxLayer;
}

void CDT_Multi_Mode_DropSkill::Reset() {
  _hero_RandomPoolMax.clear();
  for (const auto& row : GetAllItems()) {
    // The first row of a character enters its own iRandomPool as the starting value, rather than
    // 0, so the maximum is right even for negative numbers. Pools 2, 5 and 3 give 5.
    int& maxPool = _hero_RandomPoolMax.try_emplace(row.iCharID, row.iRandomPool).first->second;
    maxPool = std::max(maxPool, row.iRandomPool);
  }
}

Row<TRoomRelation> CDT_RoomRelation::GetItemByRoomName(std::string_view sName) const {
  if (GetAllItems().IsMissing()) LogLookupError("CDT_Relation GetItemByRoomName Error ", sName);
  // Gives the first row whose sRoomName is exactly this name, or null if there is none.
  return First([&](const auto& row) { return row.sRoomName == sName; });
}
