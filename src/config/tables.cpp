#include "config/tables.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "battle/world/random_mgr.h"
#include "config/tables/activities.h"
#include "config/tables/characters.h"
#include "config/tables/constants.h"
#include "config/tables/equipment.h"
#include "config/tables/events.h"
#include "config/tables/items.h"
#include "config/tables/levels.h"
#include "config/tables/skills.h"
#include "config/tables/texts.h"
#include "config/tables/town.h"
#include "config/tables/weapons.h"
#include "core/config/build.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "proto/bag.h"

namespace {

const DataTableMgr& Data() { return DataTableMgr::Instance(); }

// The entries of a cell like "2;30|3;40".
std::vector<std::vector<int>> Entries(std::string_view cell) {
  std::vector<std::vector<int>> entries;
  for (const std::string& entry : CDTMgr::SpliteStrToString(cell, '|'))
    entries.push_back(CDTMgr::SpliteStrToInt(entry, ';'));
  return entries;
}

std::string At(const std::vector<std::string>& pieces, int index) {
  return index >= 0 && std::size_t(index) < pieces.size() ? pieces[std::size_t(index)] : "";
}

// A fresh number for each row until the sum of the weights passes it.
template <class T>
Row<T> DrawByRate(const std::vector<Row<T>>& rows) {
  int sum = 0;
  for (const Row<T>& row : rows) {
    const int roll = RandomMgr::Get().Range(0, 100);
    sum += row->iRate;
    if (roll < sum) return row;
  }
  return nullptr;
}

}  // namespace

void LogMissingSheet(const char* error, const TextArg& key) { Diagnostic::Error(error + key.Format("")); }

// --- constants and texts

template <>
int CDT_Config_Config::GetValue<int>(int id) const {
  const auto row = GetItemByID(id);
  if (!row) return 0;
  if (const auto value = ParseInt(row->sValue)) return *value;
  throw Failure(Format("the constant {0} is no whole number: {1}", id, row->sValue));
}
template <>
float CDT_Config_Config::GetValue<float>(int id) const {
  const auto row = GetItemByID(id);
  if (!row) return 0;
  if (const auto value = ParseFloat(row->sValue)) return *value;
  throw Failure(Format("the constant {0} is no number: {1}", id, row->sValue));
}
int CDT_Config_Config::GetDemonMin() { return CDTMgr::Instance().DT_Config_Config.GetValue<int>(60); }
int CDT_Config_Config::GetDemonPerHit() { return CDTMgr::Instance().DT_Config_Config.GetValue<int>(61); }
float CDT_Config_Config::GetEquipDropMaxRate() { return CDTMgr::Instance().DT_Config_Config.GetValue<float>(130); }
int CDT_Config_Config::GetModeLevelKey() { return CDTMgr::Instance().DT_Config_Config.GetValue<int>(1003); }
int CDT_Config_Config::GetTrapHitBase() { return CDTMgr::Instance().DT_Config_Config.GetValue<int>(2001); }

int CDT_Attibute::GetAttrIDByName(std::string_view name) const {
  const auto row = First([&](const auto& row) { return row.sAttributeValue == name; });
  return row ? row->iID : 0;
}
std::string CDT_Attibute::GetAttrNameByID(int id) const {
  const auto row = Data().Find<TAttribute>(id);
  return row ? std::string(row->sAttributeValue) : "";
}

// --- curves and formulas

const CurveGroup& CDT_Curve_Curve::GetCurve(int id) {
  const std::lock_guard guard(lock);
  if (const auto found = _curveDic.find(id); found != _curveDic.end()) return found->second;
  const auto row = GetItemByID(id);
  if (!row) throw Failure(Format("no curve {0}", id));
  CurveGroup group(std::to_string(id));
  for (const std::string& entry : CDTMgr::SpliteStrToString(row->sValues, '|')) {
    const auto parts = Split(entry, ';');
    FP key[3];  // time, value and slope
    for (std::size_t i = 0; i < 3; ++i) {
      const auto number = i < parts.size() ? ParseFloat(parts[i]) : std::nullopt;
      if (!number) throw Failure(Format("the curve {0} has a key without three numbers: {1}", id, entry));
      key[i] = FP::FromFloat(*number);
    }
    group.Curves()[0].AddPoint(key[0], key[1], key[2], true);
  }
  return _curveDic.emplace(id, std::move(group)).first->second;
}

void CDT_Curve_Curve::Reset() {
  const std::lock_guard guard(lock);
  replaced.push_back(std::exchange(_curveDic, {}));
}

std::string CDT_Fx_Fx::GetFxPath(Row<TFx_fx> item) const {
  if (!item) return "";
  if (Build::IsChinaVer && !item->sPath_cn.empty()) return std::string(item->sPath_cn);
  const auto other = replaced.find(item.Get());
  return other == replaced.end() ? std::string(item->sPath) : other->second;
}
void CDT_Fx_Fx::ResetFxPath(Row<TFx_fx> item, std::string fxPath) { replaced[item.Get()] = std::move(fxPath); }

static std::atomic<CDT_Formula*> formulas;  // made on first use; a load before that has nothing to renew

CDT_Formula& CDT_Formula::Instance() {
  static CDT_Formula& instance = *(formulas = new CDT_Formula);
  return instance;
}
void CDT_Formula::Reset() {
  m_formulaDic.clear();
  for (const auto kind : {FormulaFactoryType::WorkShop, FormulaFactoryType::Weapon, FormulaFactoryType::Kitchen}) {
    m_formulaDic[kind];
  }
  for (const TFormula& row : Data().GetAllFormula()) {
    const auto id = uint32_t(row.iID);
    if (id >= 5000 && id < 6000) {
      m_formulaDic[FormulaFactoryType::Kitchen].push_back(&row);
    } else if (id < 40000) {
      m_formulaDic[FormulaFactoryType::WorkShop].push_back(&row);
    } else if (id >= 80000 && id < 100000) {
      m_formulaDic[FormulaFactoryType::Weapon].push_back(&row);
    } else {
      Diagnostic::Error("[CDT_Formula] 配方配置读取错误 无法找到类型 id:{0}", row.iID);
    }
  }
}
Row<TFormula> CDT_Formula::GetItemByID(int id) const {
  if (Data().GetAllFormula().Absent()) Diagnostic::Error("CDT_Formula GetItemByID Error {0}", id);
  return Data().Find<TFormula>(id);
}
const std::vector<Row<TFormula>>* CDT_Formula::GetFormulas(FormulaFactoryType type, int factoryLv) {
  if (const auto found = m_formulaDetailsDic.find({type, factoryLv}); found != m_formulaDetailsDic.end())
    return &found->second;
  const auto formulas = m_formulaDic.find(type);
  if (formulas == m_formulaDic.end()) {
    Diagnostic::Error("[CDT_Formula] 配方配置读取错误 类型对应的List未初始化 type:{0}",
                      type == FormulaFactoryType::Max ? "Max" : "None");
    return nullptr;
  }
  auto& offered = m_formulaDetailsDic[{type, factoryLv}];
  for (const auto& formula : formulas->second) {
    for (const std::string& condition : CDTMgr::SpliteStrToString(formula->sMakeCondition, '|')) {
      const auto fields = Split(condition, ';');
      if (fields.size() >= 2 && ParseInt(fields[0]) == int(type) && ParseInt(fields[1]) == factoryLv)
        offered.push_back(formula);
    }
  }
  return &offered;
}

// --- levels

void CDT_Stage_Level_Chapte1r::Reset() {
  if (!GetAllItems().Absent()) Max_Level = int(GetAllItems().size());
}

const Stage_LevelDataOne& Stage_LevelData::Level(int level) const {
  static const Stage_LevelDataOne none;
  return level >= 1 && level <= Count() ? mList[std::size_t(level) - 1] : none;
}

template <class T>
static void AddChapter(std::vector<Stage_LevelData>& list, int stage, Sheet<T> rows) {
  if (rows.Absent()) return;
  Stage_LevelData chapter;
  chapter.Stage = stage;
  for (const T& row : rows) {
    Stage_LevelDataOne& level = chapter.mList.emplace_back();
    level.RoomIds = CDTMgr::SpliteStrToString(row.sRoomIDs, '|');
    for (std::string& name : level.RoomIds) std::erase_if(name, [](char c) { return c == '\n' || c == ' '; });
    level.Attriutes = CDTMgr::SpliteStrToString(row.sAttributes, '|');
    level.MapAttriutes = CDTMgr::SpliteStrToString(row.sMapAttributes, '|');
    const auto defence = ParseLong(row.sStandardDefence);
    if (!defence) throw Failure(Format("level {0} of chapter {1} has no standard defence", row.iID, stage));
    level.StandardDefence = *defence;
    level.RoomIds1 = CDTMgr::SpliteStrToString(row.sRoomIDs1, '|');
    level.GoldAdd = row.iGoldAdd, level.GoldAddFirst = row.iFirstGoldAdd;
    level.ExpAdd = row.iExpAdd, level.ExpAddFirst = row.iFirstExpAdd;
    level.DropString = row.sOutPut;
    level.CatchTime = row.iCatchTime, level.MonsLv = row.iMonsLv;
  }
  list.push_back(std::move(chapter));  // whole or not at all
}
void CDT_Stage_Level_ChapterMgr::Reset() {
  list.assign(1, {});
  const DataTableMgr& data = Data();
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
  return CDTMgr::Instance().DT_Stage_Level_Chapter1.GetItemByID(nID);
}
const Stage_LevelData& CDT_Stage_Level_ChapterMgr::GetStageLevel(int stage) const {
  if (stage < 0 || std::size_t(stage) >= list.size()) throw Failure(Format("no chapter {0}", stage));
  return list[std::size_t(stage)];
}
std::vector<std::string> CDT_Stage_Level_ChapterMgr::GetStageLevel_RoomIds(int stage, int level, int count) const {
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
  for (int chapter = 1; chapter <= chapterId; ++chapter) levels += GetStageMaxLevel(chapter);
  return mMaxLayers[chapterId] = levels;
}
std::string CDT_Stage_Level_StageChapter::GetChapterFullName(int stageid) const {
  return Format("{0}{1}.{2}", Data().GetCommonTextById(ECommonText(800007)), stageid,
                Data().GetCommonTextById(ECommonText(stageid + 1100100)));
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

int CDT_Stage_Monster::GetMonsterIdByPitId(int PitId, int themeID, int heroes) const {
  // The thousands digit says how many players a pit waits for.
  if (heroes < PitId % 10000 / 1000) return 0;
  const auto row = First([&](const auto& row) { return row.iMonsterSetID == PitId && row.iTheme == themeID; });
  const std::string_view monsters = row ? row->sMonsterlist : "";
  if (monsters.empty()) Diagnostic::Error("找不到对应怪物 PitId:{0},themeID:{1}", PitId, themeID);
  // Drawn for an empty list too: every device must have drawn as often.
  const int roll = RandomMgr::Get().Range(0, 100);
  int sum = 0;
  for (const std::string& text : CDTMgr::SpliteStrToString(monsters, '|')) {
    const auto entry = CDTMgr::SpliteStrToInt(text, ';');
    if (entry.size() != 2) continue;
    sum += entry[1];
    if (sum >= roll) return entry[0];
  }
  return 0;
}

Row<TStage_Multi_Mode_Level> CDT_Stage_Multi_Mode_Level::GetItemByID(std::string_view id) const {
  const auto rows = GetAllItems();
  if (rows.Absent()) LogMissingSheet("CDT_Stage_Multi_Mode_Level GetItemByID Error ", id);
  const auto found = std::ranges::find(rows, id, &TStage_Multi_Mode_Level::sRoomID);
  return found == rows.end() ? nullptr : found;
}
int CDT_Stage_Multi_Mode_Level::GetMaxLayer(int activityid) {
  if (const auto known = mList.find(activityid); known != mList.end()) return known->second.maxLayer;
  const auto row = CDTMgr::Instance().DT_Stage_Multi_Mode.GetItemByID(activityid);
  if (!row) return 0;
  ActivityData mode{activityid, 0, std::string(row->sStageLevel)};
  while (mode.maxLayer < 999 && GetItemByID(mode.GetID(mode.maxLayer + 1))) ++mode.maxLayer;
  return (mList[activityid] = mode).maxLayer;
}

void CDT_Multi_Mode_DropSkill::Reset() {
  _hero_RandomPoolMax.clear();
  for (const auto& row : GetAllItems()) {
    const auto [entry, fresh] = _hero_RandomPoolMax.try_emplace(row.iCharID, row.iRandomPool);
    entry->second = std::max(entry->second, row.iRandomPool);
  }
}

// --- weapons, equipment

// What is left of the flags once the highest ones are taken off, each where the value reaches it.
int CDT_Weapon_Weapon::Rest(const TWeapon_weapon& row, int flags, bool withoutFour) {
  int value = row.iSpecialAttribute, flag = 32;
  for (int i = 0; i < flags; ++i, flag /= 2) {
    if (value >= flag && !(withoutFour && flag == 4)) value -= flag;
  }
  return value;
}

void CDT_Equip::Reset() {
  mEquipExps.clear(), mQualities.clear();
  for (const auto& row : GetAllItems())
    (row.iOverlying != 0 ? mEquipExps : mQualities[row.iQuality]).push_back(row.iID);
}
const std::vector<int>* CDT_Equip::GetQuality(int quality) const {
  const auto found = mQualities.find(quality);
  return found == mQualities.end() ? nullptr : &found->second;
}
Row<TEquipPrefix> CDT_EquipPrefix::GetItemByID(std::string_view id) const {
  const auto rows = Data().GetAllEquipPrefix();
  if (rows.Absent()) LogMissingSheet("CDT_EquipPrefix GetItemByID Error ", id);
  const auto found = std::ranges::find(rows, id, &TEquipPrefix::sAttributeName);
  return found == rows.end() ? nullptr : found;
}

// --- characters

std::map<int, int> CDT_Character_Char::GetAllStrengthen(int roleID) const {
  std::map<int, int> steps;
  const auto row = Data().Find<TCharacter_Char>(roleID);
  if (!row) return steps;
  for (const auto& entry : Entries(row->sStrengthen)) {
    if (entry.size() >= 2 && !steps.emplace(entry[0], entry[1]).second) {
      throw Failure(Format("character {0} has level {1} twice", roleID, entry[0]));
    }
  }
  return steps;
}
int CDT_Character_Char::GetStrengthenID(int nRoleID, int level) const {
  const auto steps = GetAllStrengthen(nRoleID);
  const auto found = steps.find(level);
  if (found != steps.end()) return found->second;
  Diagnostic::Error("GetStrengthenID error :{0},level:{1}", nRoleID, level);
  return 0;
}
Row<TCharacter_Baby> CDT_Character_Baby::GetItemByID(std::string_view id) const {
  const auto rows = Data().GetAllCharacter_Baby();
  if (rows.Absent()) LogMissingSheet("CDT_Character_Baby GetItemByID Error ", id);
  const auto found = std::ranges::find(rows, id, &TCharacter_Baby::sBabyID);
  return found == rows.end() ? nullptr : found;
}
void CDT_Character_Fighting::Reset() {
  DicFightingWeight.clear();
  for (const auto& row : GetAllItems()) {
    if (!DicFightingWeight.emplace(row.sAttribute, ParseFloat(row.sWeight).value_or(0)).second) {
      throw Failure("the attribute " + std::string(row.sAttribute) + " has two weights");
    }
  }
}
void CDT_Character_Level::Reset() {
  if (!GetAllItems().Absent()) maxLevel = int(GetAllItems().size());
}
int CDT_Character_Level::GetExp(int level) const {
  const auto row = GetItemByID(level);
  return row ? row->iExp : 1;
}

// --- skills

bool CDT_Skill_Slotin::is_have_same_skill(const std::vector<int>& list, int skillid) const {
  const auto& skills = CDTMgr::Instance().DT_Skill_Skill;
  return std::ranges::any_of(list, [&](int id) {
    const auto one = skills.GetItemByID(id), other = skills.GetItemByID(skillid);
    return one && other && one->iSkillIcon == other->iSkillIcon;
  });
}
std::vector<int> CDT_Skill_Slotin::GetSkillsByStage(int stage) const {
  std::vector<int> skills;
  for (const auto& row : GetAllItems()) {
    if (row.iUnlockStage == stage && !is_have_same_skill(skills, row.iSkillID)) skills.push_back(row.iSkillID);
  }
  return skills;
}

// --- items, shops, boxes

std::vector<Row<TPktItem>> CDT_PktItem::GetAllItemsByID(int id) const {
  if (GetAllItems().Absent()) LogMissingSheet(error, id);
  return All([&](const auto& row) { return row.iPktId == id; });
}

void CDT_Box_ChapterBox::Reset() {
  if (std::exchange(mMaxID, 0) > 0) InitMaxID();
}
void CDT_Box_ChapterBox::InitMaxID() {
  if (mMaxID > 0) return;
  while (GetItemByID(mMaxID + 1)) ++mMaxID;
}
int CDT_Box_ChapterBox::GetOpenCount(int currentlayer, int openedcount) {
  InitMaxID();
  if (mMaxID == 0 || currentlayer < GetItemByID(1)->iChapter) return 0;
  if (currentlayer >= GetItemByID(mMaxID)->iChapter) return mMaxID - openedcount;
  for (int k = 1; k < mMaxID; ++k) {
    if (GetItemByID(k)->iChapter <= currentlayer && currentlayer < GetItemByID(k + 1)->iChapter) return k - openedcount;
  }
  return 0;
}
std::vector<CDT_Box_ChapterBox::ChapterReward> CDT_Box_ChapterBox::GetRewards(int id) const {
  std::vector<ChapterReward> rewards;
  const auto row = GetItemByID(id);
  if (!row) return rewards;
  for (const std::string& entry : CDTMgr::SpliteStrToString(row->sReward, '|')) {
    const auto fields = CDTMgr::SpliteStrToString(entry, ';');
    const auto field = [&](int index) { return ParseInt(At(fields, index)).value_or(0); };
    if (!fields.empty()) rewards.push_back({field(0), field(1), field(2)});
  }
  return rewards;
}
std::vector<Row<TBox_ChapterBox>> CDT_Box_ChapterBox::GetCurrentList() const {
  std::vector<Row<TBox_ChapterBox>> boxes;
  for (int id = 0; id <= mMaxID; ++id) {
    if (const auto row = GetItemByID(id)) boxes.push_back(row);
  }
  return boxes;
}

GoodData CDT_Goods_Goods::GetGoodData(std::string_view text) {
  const auto parts = Split(text, ' ');
  if (parts.size() != 3) Diagnostic::Error("error get goods:" + std::string(text));
  GoodData data;
  if (parts.size() < 3) return data;
  const auto number = ParseFloat(parts[2]);
  if (!number) {
    if (parts.size() == 3) Diagnostic::Error("error get goods:" + std::string(text));
    return data;
  }
  data.goodType = parts[0];
  data.percent = parts[0].find('%') != parts[0].npos;
  FP value = FP::FromFloat(*number);
  if (data.percent) value *= 100;
  data.value = int64_t(value.Ceil()) * GetSymbol(parts[1]);
  return data;
}
GoodShowData CDT_Goods_Goods::GetGoodShowData(const GoodData& data) {
  GoodShowData show;
  show.iconname = Format("Attr_{0}", data.goodType);
  show.goodType = Data().getCommonAttrTextBySTID(show.iconname);
  show.symbol = data.value <= 0 ? "-" : "+";
  show.value = data.percent ? Format("{0}{1}", float(std::abs(data.value)) / 100.0f, "%") : Format("{0}", data.value);
  return show;
}
Row<TGoods_Water> CDT_Goods_Water::GetItemByID(std::string_view id) const {
  const auto rows = GetAllItems();
  if (rows.Absent()) LogMissingSheet("CDT_Goods_Water GetItemByID Error ", id);
  const auto found = std::ranges::find(rows, id, &TGoods_Water::sCheckID);
  return found == rows.end() ? nullptr : found;
}

// --- home

int CDT_FarmItem::GetIndexByState(const TFarmItem& item, int state) {
  if (state == 0) return 0;
  const auto stages = CDTMgr::SpliteStrToInt(item.sGrowStage, ';');
  const auto last = std::find(stages.rbegin(), stages.rend(), state);
  if (last != stages.rend()) return int(stages.rend() - last);
  Diagnostic::Error("【GetNameByState 】error :{0}", state);
  return -1;
}
std::string CDT_FarmItem::GetNameByState(const TFarmItem& item, int state) {
  return At(CDTMgr::SpliteStrToString(item.sName, ';'), GetIndexByState(item, state));
}
std::string CDT_FarmItem::GetIconByState(const TFarmItem& item, int state) {
  return At(CDTMgr::SpliteStrToString(item.sIcon, ';'), GetIndexByState(item, state));
}
bool CDT_PastureItem::GetIndexByAnimalID(int characterId, int& index) const {
  const auto row = First([&](const auto& row) {
    const auto ids = CDTMgr::SpliteStrToInt(row.sMonsterID, ';');
    return std::ranges::find(ids, characterId) != ids.end();
  });
  index = row ? row->iID : 0;
  return bool(row);
}
Row<TWorkshop> CDT_Workshop::GetItemByID(int type, int level) const {
  if (ConfigTable::GetAllItems().Absent()) LogMissingSheet(error, type);
  return First([&](const auto& row) { return row.IType == type && row.iLevel == level; });
}

// --- achievements

template <class T>
static Sheet<T> AllOrError(Sheet<T> rows, const char* error) {
  if (rows.Absent()) Diagnostic::Error(error);
  return rows;
}
Sheet<TMuseum> CDT_Museum::GetAllMuseum() const { return AllOrError(GetAllItems(), "CDT_Museum GetAllMuseum Error "); }
Sheet<TAchiType> CDT_AchiType::GetAllBy() const {
  return AllOrError(Data().GetAllAchiType(), "CDT_AchiType GetAllBy Error ");
}
Sheet<TCup> CDT_Cup::GetAllItems() const { return AllOrError(ConfigTable::GetAllItems(), error); }
Sheet<THonorValue> CDT_HonorValue::GetAllItems() const { return AllOrError(ConfigTable::GetAllItems(), error); }

// --- activities

static std::vector<Ref<TItemInfo>> Awards(std::string_view cell) {
  std::vector<Ref<TItemInfo>> items;
  for (const auto& entry : Entries(cell)) {
    if (entry.size() != 3) continue;
    const auto& item = items.emplace_back(Make<TItemInfo>());
    item->iItemType = entry[0], item->iItemId = entry[1], item->iItemCount = entry[2];
  }
  return items;
}
template <class T>
static Row<T> RowAt(Sheet<T> rows, int index) {
  return index >= 0 && std::size_t(index) < rows.size() ? &rows[std::size_t(index)] : nullptr;
}

void CDT_GrowFund::Reset() {
  fundAwardsDic.clear(), freeAwardsDic.clear(), Tab_MinLevel.clear();
  for (const auto& row : GetAllItems()) {
    row.iLevel != 0 ? fundAwardsDic.try_emplace(row.iLevel, Awards(row.sAward))
                    : freeAwardsDic.try_emplace(row.iTab, Awards(row.sAward));
    const auto [entry, fresh] = Tab_MinLevel.try_emplace(row.iTab, row.iLevel);
    entry->second = std::max(entry->second, row.iLevel);
  }
}
Row<TActivity_GrowFund> CDT_GrowFund::GetItemByLevel(int level) const {
  for (const auto& row : GetAllItems()) {
    if (row.iLevel == level) return &row;
  }
  return nullptr;
}
std::vector<Row<TActivity_GrowFund>> CDT_GrowFund::GetAllItemsByTab(int tab) const {
  std::vector<Row<TActivity_GrowFund>> rows;
  for (const auto& row : GetAllItems()) {
    if (row.iTab == tab) rows.push_back(&row);
  }
  return rows;
}
Row<TActivity_GrowFund> CDT_GrowFund::GetItemByIndex(int index) const { return RowAt(GetAllItems(), index); }
Row<TActivity_GrowFund> CDT_GrowFund::GetItemByIndex(int tab, int index) const {
  const auto rows = GetAllItemsByTab(tab);
  return index >= 0 && std::size_t(index) < rows.size() ? rows[std::size_t(index)] : nullptr;
}
int CDT_GrowFund::GetTabByLevel(int level) const {
  int tab = 1;
  for (const auto& row : GetAllItems()) {
    if (row.iLevel > 0 && row.iLevel <= level) tab = row.iTab;
  }
  return tab;
}
std::vector<int> CDT_GrowFund::GetAllAawrdList(int level) const {
  std::vector<int> levels;
  for (const auto& row : GetAllItems()) {
    if (row.iLevel <= level) levels.push_back(row.iLevel);
  }
  return levels;
}

void CDT_DailyFund::Reset() {
  fundAwardsDic.clear();
  for (const auto& row : GetAllItems()) fundAwardsDic.try_emplace(row.iDay, Awards(row.sAward));
}
Row<TActivity_DailyFund> CDT_DailyFund::GetItemByDay(int day) const {
  for (const auto& row : GetAllItems()) {
    if (row.iDay == day) return &row;
  }
  return nullptr;
}
Row<TActivity_DailyFund> CDT_DailyFund::GetItemByIndex(int index) const { return RowAt(GetAllItems(), index); }
std::vector<int> CDT_DailyFund::GetAllAawrdList(int day) const {
  std::vector<int> days;
  for (const auto& row : GetAllItems()) {
    if (row.iDay <= day) days.push_back(row.iDay);
  }
  return days;
}

CDT_Activity_SignSevenDay& CDT_Activity_SignSevenDay::Instance() {
  static CDT_Activity_SignSevenDay instance;
  return instance;
}
Row<TActivity_Sign> CDT_Activity_SignSevenDay::GetSignDataByDay(int day) const {
  const auto row = Data().Find<TActivity_Sign>(day);
  if (!row) Diagnostic::Error("[七天签到]配置不存在 day:{0}", day);
  return row;
}

// --- rooms and their events

Row<TRoomRelation> CDT_RoomRelation::GetItemByRoomName(std::string_view sName) const {
  if (GetAllItems().Absent()) LogMissingSheet("CDT_Relation GetItemByRoomName Error ", sName);
  return First([&](const auto& row) { return row.sRoomName == sName; });
}

void CDT_Event_Custom_Angel::Reset() {
  MaxTypeID = 0;
  for (const auto& row : GetAllItems()) MaxTypeID = std::max(MaxTypeID, row.iPoolID);
}
const std::vector<Row<TEvent_Custom_Angel>>& CDT_Event_Custom_Angel::RandOneBeanFromPool(int boothNum, int teamNum) {
  RandomMgr& random = RandomMgr::Get();
  _RandomList.clear();
  const auto taken = [&](int pool) {
    return std::ranges::any_of(_RandomList, [&](const auto& row) { return row->iPoolID == pool; });
  };
  const auto drawFrom = [&](int pool) -> Row<TEvent_Custom_Angel> {
    int sum = 0;
    for (const auto& row : GetAllItems()) {
      if (row.iPoolID != pool) continue;
      for (const auto& entry : Entries(row.sRate)) {
        if (entry.size() < 2 || entry[0] != teamNum) continue;
        sum += entry[1];
        if (random.Range(0, 10000) < sum) return &row;
      }
    }
    return nullptr;
  };
  for (int booth = 0; booth < boothNum; ++booth) {
    int pool = random.Range(1, MaxTypeID + 1);
    while (int(_RandomList.size()) < MaxTypeID && taken(pool)) pool = random.Range(1, MaxTypeID + 1);
    if (const auto row = drawFrom(pool)) _RandomList.push_back(row);
  }
  return _RandomList;
}

void CDT_Event_Custom_Demon::Reset() {
  mPoolDic.clear();
  for (const auto& row : GetAllItems()) mPoolDic[row.iPoolID].push_back({{row.iEventID, row.iRate}, row.iHeroID});
}
Row<TEvent_Custom_Task> CDT_Event_Custom_Task::RandomItem() const {
  const auto row = DrawByRate(All([](const auto&) { return true; }));
  if (!row) Diagnostic::Error("CDT_Event_Custom_Task RandomItem Error");
  return row;
}
Row<TEvent_Custom_Turn> CDT_Event_Custom_Turn::FindItemByMapEntityID(int mapEntityID) const {
  const auto row = DrawByRate(All([&](const auto& row) { return row.iMapEntityID == mapEntityID; }));
  if (!row) Diagnostic::Error("CDT_Event_Custom_Turn FindItemByMapEntityID Error {0}", mapEntityID);
  return row;
}
Row<TEvent_Custom> CDT_Event_Custom::GetItemByID(int npcID, int lv) const {
  if (GetAllItems().Absent()) LogMissingSheet(error, npcID);
  return First([&](const auto& row) { return row.iNpcId == npcID && row.iNpcLev == lv; });
}
Row<TNpc2002Reward> CDT_Npc2002Reward::GetItemByID(int npcLv, int weaponID) const {
  if (GetAllItems().Absent()) LogMissingSheet(error, npcLv);
  return First([&](const auto& row) { return row.iNpcLev == npcLv && row.iWeaponId == weaponID; });
}
Row<TEvent_Body> CDT_Event_Body::GetCfgByLevelAndHeroID(int level, int heroID, int chapID) const {
  int chapter = 0;  // the nearest one that has rows
  for (const auto& row : GetAllItems()) {
    if (row.iChapter <= chapID) chapter = std::max(chapter, row.iChapter);
  }
  Row<TEvent_Body> best;
  for (const auto& row : GetAllItems()) {
    if (chapter < 1 || row.iChapter != chapter || (row.iHeroID != heroID && row.iHeroID != 0)) continue;
    if (row.iLevel == level) return &row;
    if (!best || row.iLevel > best->iLevel) best = &row;
  }
  return best;
}

// --- dialogs, NPCs, tasks

void CDT_BossDialog::Reset() {
  mPoolDic.clear();
  for (const auto& row : GetAllItems()) mPoolDic[row.iRoomID].push_back(&row);
}
const std::vector<Row<TBossDialog>>* CDT_BossDialog::GetDialogListByRoomID(int roomID) const {
  const auto found = mPoolDic.find(roomID);
  return found == mPoolDic.end() ? nullptr : &found->second;
}
void CDT_NPCLevel::Reset() {
  npcMaxLevel.clear();
  for (const auto& row : GetAllItems()) {
    const auto [entry, fresh] = npcMaxLevel.try_emplace(row.iNPCID, row.iLvl);
    entry->second = std::max(entry->second, row.iLvl);
  }
}
Row<TNPCLevel> CDT_NPCLevel::GetItemByNpcIDAndLv(int npcID, int lv) const {
  if (GetAllItems().Absent()) Diagnostic::Error("CDT_NPCLevel GetItemByID Error  npcID  = {0} / lv = {1}", npcID, lv);
  return First([&](const auto& row) { return row.iNPCID == npcID && row.iLvl == lv; });
}
int CDT_NPCLevel::GetMaxLevel(int npcID) const {
  const auto found = npcMaxLevel.find(npcID);
  return found == npcMaxLevel.end() ? 0 : found->second;
}
Row<TAnimalTask> CDT_Animal_Task::GetItemByEventID(int eventId) const {
  if (GetAllItems().Absent()) LogMissingSheet("CDT_Animal_Task GetItemByEventID Error ", eventId);
  return First([&](const auto& row) { return row.iEventID == eventId; });
}

// --- the registry

template <class T>
T& CDTMgr::Table() {
  return *new T;
}
CDTMgr::CDTMgr() = default;

CDTMgr& CDTMgr::Instance() {
  static CDTMgr& instance = *new CDTMgr;
  return instance;
}

void CDTMgr::Reset() {
  struct Entry {
    int order;
    CDataTableBase* table;
    const char* name;
  };
  std::vector<Entry> tables = {
#define TABLE(field, type, order) {order, &static_cast<CDataTableBase&>(field), #type},
#include "config/table_list.inc"
  };
  std::ranges::stable_sort(tables, {}, &Entry::order);
  for (const Entry& entry : tables) {
    try {
      if (entry.order > 0) entry.table->Reset();
    } catch (const std::exception& error) { Diagnostic::Error("{0} Reset: {1}", entry.name, error.what()); }
  }
  if (CDT_Formula* const made = formulas) made->Reset();
}

std::vector<std::string> CDTMgr::SpliteStrToString(std::string_view str, char splitChar) {
  std::vector<std::string> pieces;
  if (str.empty()) return pieces;
  for (const std::string_view piece : Split(str, splitChar)) pieces.emplace_back(piece);
  return pieces;
}
std::vector<int> CDTMgr::SpliteStrToInt(std::string_view str, char splitChar) {
  std::vector<int> numbers;
  if (str.empty()) return numbers;
  for (const std::string_view piece : Split(str, splitChar)) {
    const auto number = ParseInt(piece);
    if (!number) throw Failure(Format("{0} is no whole number in the cell {1}", piece, str));
    numbers.push_back(*number);
  }
  return numbers;
}
std::vector<FP> CDTMgr::SpliteStrToFloat(std::string_view str, char splitChar) {
  std::vector<FP> numbers;
  if (str.empty()) return numbers;
  for (const std::string_view piece : Split(str, splitChar)) {
    const auto number = piece.empty() ? 0.0f : ParseFloat(piece);
    if (!number) throw Failure(Format("{0} is no number in the cell {1}", piece, str));
    numbers.push_back(FP::FromFloat(*number));
  }
  return numbers;
}
