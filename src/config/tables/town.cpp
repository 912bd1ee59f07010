/*
 * Answers questions about the town's sheets, partly by a scan of the current rows and partly from
 * maps that are filled beforehand. CDT_Formula sorts the formulas by building in Reset();
 * GetFormulas() then filters them by level and keeps each result. CDT_NPCLevel collects the
 * highest level of each person in its Reset(). These maps reflect the last load, so Reset() has to
 * run after each one.
 */
#include "config/tables/town.h"

#include <algorithm>
#include <atomic>

#include "config/cells.h"
#include "core/log/diagnostic.h"

static std::atomic<CDT_Formula*> createdInstance;  // null before the first call of Instance()

CDT_Formula& CDT_Formula::Instance() {
  // The static reference lets only the first call create the object, also with several threads.
  // The constructor has run Reset() before createdInstance is set, so ResetIfCreated() can't meet
  // a half-filled object.
  static CDT_Formula& instance = *(createdInstance = new CDT_Formula);
  return instance;
}
void CDT_Formula::ResetIfCreated() {
  // Without an instance there is nothing to refresh: the constructor will read the data that is
  // current then.
  if (CDT_Formula* const instance = createdInstance) instance->Reset();
}
void CDT_Formula::Reset() {
  // Both maps point to rows, and the second is derived from the first, so they are cleared
  // together. Lists that GetFormulas() returned earlier end here.
  m_formulaDic.clear();
  m_formulaDetailsDic.clear();
  for (const auto kind : {FormulaFactoryType::WorkShop, FormulaFactoryType::Weapon, FormulaFactoryType::Kitchen}) {
    m_formulaDic[kind];  // an empty list, so that GetFormulas() knows the building also without formulas
  }
  // For example, id 5200 goes to the kitchen, 12000 to the workshop and 85000 to the weapons,
  // while 45000 is logged and left out.
  for (const TFormula& row : DataTableMgr::Instance().GetAllFormula()) {
    const auto id = uint32_t(row.iID);  // an id below 0 becomes a very high one: an error
    if (id >= 5000 && id < 6000) {      // first, since these are also below 40000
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
  if (DataTableMgr::Instance().GetAllFormula().IsMissing()) Diagnostic::Error("CDT_Formula GetItemByID Error {0}", id);
  return DataTableMgr::Instance().Find<TFormula>(id);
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
  // This creates the entry even if no formula matches, so an empty result is kept too. A std::map
  // doesn't move its elements, so the returned pointer holds until Reset().
  auto& offered = m_formulaDetailsDic[{type, factoryLv}];
  for (const auto& formula : formulas->second) {
    for (const auto& condition : CellEntries(formula->sMakeCondition, 2)) {
      const int building = condition[0], level = condition[1];
      // An entry "1;3" offers the formula at level 3 of Weapon (1). Each matching entry adds it,
      // so a repeated entry would list it twice.
      if (building == int(type) && level == factoryLv) offered.push_back(formula);
    }
  }
  return &offered;
}

// The index of a state in sName and sIcon. They begin with an entry for state 0, which is the seed.
int CDT_FarmItem::GetIndexByState(const TFarmItem& item, int state) {
  if (state == 0) return 0;
  const auto stages = CellNumbers(item.sGrowStage, ';');
  const auto last = std::find(stages.rbegin(), stages.rend(), state);
  // The distance to rend() counts places from 1, which leaves index 0 to the seed: with "1;2;4",
  // state 1 gives 1 and state 4 gives 3. If a state is listed twice, its last place counts.
  if (last != stages.rend()) return int(stages.rend() - last);
  Diagnostic::Error("【GetNameByState 】error :{0}", state);
  return -1;
}
// Turns the -1 of an unknown state into an empty text, and also an index for which the cell has
// too few pieces.
static std::string PieceOrEmpty(const std::vector<std::string>& pieces, int index) {
  return index >= 0 && std::size_t(index) < pieces.size() ? pieces[std::size_t(index)] : "";
}
std::string CDT_FarmItem::GetNameByState(const TFarmItem& item, int state) {
  return PieceOrEmpty(CDTMgr::SpliteStrToString(item.sName, ';'), GetIndexByState(item, state));
}
std::string CDT_FarmItem::GetIconByState(const TFarmItem& item, int state) {
  return PieceOrEmpty(CDTMgr::SpliteStrToString(item.sIcon, ';'), GetIndexByState(item, state));
}
bool CDT_PastureItem::GetIndexByAnimalID(int characterId, int& index) const {
  // A row can list several creatures, so its cell is split for the comparison. If two rows name
  // the same creature, the first counts.
  const auto row = First([&](const auto& row) {
    const auto ids = CellNumbers(row.sMonsterID, ';');
    return std::ranges::find(ids, characterId) != ids.end();
  });
  index = row ? row->iID : 0;
  return bool(row);
}
Row<TWorkshop> CDT_Workshop::GetItemByID(int type, int level) const {
  // Type and level together select the row, but the log shows only the type.
  if (ConfigTable::GetAllItems().IsMissing()) LogLookupError(error, type);
  return First([&](const auto& row) { return row.IType == type && row.iLevel == level; });
}

template <class T>
static Sheet<T> LogIfMissing(Sheet<T> rows, const char* error) {
  if (rows.IsMissing()) Diagnostic::Error(error);
  return rows;
}
Sheet<TMuseum> CDT_Museum::GetAllMuseum() const {
  return LogIfMissing(GetAllItems(), "CDT_Museum GetAllMuseum Error ");
}
Sheet<TAchiType> CDT_AchiType::GetAllBy() const {
  return LogIfMissing(DataTableMgr::Instance().GetAllAchiType(), "CDT_AchiType GetAllBy Error ");
}
// These two getters hide the one of the base, which isn't virtual. The base's GetItemByID still
// calls its own, so a lookup in a missing sheet is logged once, not twice.
Sheet<TCup> CDT_Cup::GetAllItems() const { return LogIfMissing(ConfigTable::GetAllItems(), error); }
Sheet<THonorValue> CDT_HonorValue::GetAllItems() const { return LogIfMissing(ConfigTable::GetAllItems(), error); }

void CDT_NPCLevel::Reset() {
  npcMaxLevel.clear();
  for (const auto& row : GetAllItems()) {
    // The first row of a person sets the start value, and later rows can only raise it: levels 2,
    // 5 and 3 leave 5.
    int& maxLevel = npcMaxLevel.try_emplace(row.iNPCID, row.iLvl).first->second;
    maxLevel = std::max(maxLevel, row.iLvl);
  }
}
Row<TNPCLevel> CDT_NPCLevel::GetItemByNpcIDAndLv(int npcID, int lv) const {
  if (GetAllItems().IsMissing())
    Diagnostic::Error("CDT_NPCLevel GetItemByID Error  npcID  = {0} / lv = {1}", npcID, lv);
  return First([&](const auto& row) { return row.iNPCID == npcID && row.iLvl == lv; });
}
int CDT_NPCLevel::GetMaxLevel(int npcID) const {
  const auto found = npcMaxLevel.find(npcID);
  return found == npcMaxLevel.end() ? 0 : found->second;
}
Row<TAnimalTask> CDT_Animal_Task::GetItemByEventID(int eventId) const {
  if (GetAllItems().IsMissing()) LogLookupError("CDT_Animal_Task GetItemByEventID Error ", eventId);
  // If several rows have this event, the first counts.
  return First([&](const auto& row) { return row.iEventID == eventId; });
}
