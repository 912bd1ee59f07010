/*
 * Holds an entity's buffs in two lists, one with a single entry for each id and one for
 * independent buffs that may share an id. AddBuff() looks up the row, and its iOverType decides
 * whether an old buff is kept or StartBuff() makes a new one. OnTick() then runs the buffs each
 * frame and ends those that are over. A buff leaves its list before its Dispose() runs, and the
 * loops that run or end buffs go over lists that such calls can't change, because a buff's code
 * can end other buffs of the same owner.
 */
#include "battle/combat/buff_mgr.h"

#include <algorithm>

#include "battle/combat/buff.h"
#include "battle/combat/buff_records.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "config/tables.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"

CBuffMgr::~CBuffMgr() = default;

bool CBuffMgr::Exists(int buffId) { return bool(CDTMgr::Instance().DT_Buff_Alone.GetItemByID(buffId)); }

void CBuffMgr::OnBegin(std::vector<GameBattleActType>& actIds) {
  SetUseUpdate();
  actIds.insert(actIds.end(),
                {GameBattleActType::EBattle_Action_Remove_Buff, GameBattleActType::EBattle_Action_Add_Buff,
                 GameBattleActType::EBattle_Action_Remove_Buffs_NewType});
}

void CBuffMgr::ExeCmd(GameBattleActType action, const BattleCommand& data) {
  if (action == GameBattleActType::EBattle_Action_Remove_Buffs_NewType) {
    if (const auto* const type = std::get_if<BuffNewType>(&data)) return RemoveBuffsNewType(*type);
    Diagnostic::Error("[CBuffMgr] a removal without its type");
    return;
  }
  const bool adds = action == GameBattleActType::EBattle_Action_Add_Buff;
  const bool removes = action == GameBattleActType::EBattle_Action_Remove_Buff;
  if (!adds && !removes) return;
  const auto* const buff = std::get_if<GameBattleTransle::BuffStruct>(&data);
  if (!buff) {
    Diagnostic::Error("[CBuffMgr] a buff without its record");
    return;
  }
  if (adds) return AddBuff(buff->entity.Get(), buff->buffId, buff->args);
  // Only a known row whose type isn't CannotRemove gets past this check. EndBuff() searches
  // buffsByID alone, so this command leaves independent buffs in place.
  const auto row = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(buff->buffId);
  if (row && row->iBuffNewType != int(BuffNewType::CannotRemove)) EndBuff(row->iBuffID);
}

// --- adding

void CBuffMgr::AddBuff(Entity* source, int buffId, const std::vector<FP>& args) {
  const auto row = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(buffId);
  if (!row) {
    Diagnostic::Error("add buff error for buffID :{0}", buffId);
    return;
  }
  Ref<CBuffEffect> buff(FindByID(buffId));  // null: the entity doesn't have it yet
  switch (row->iOverType) {
    case BuffOverType::RestartsTime:
      if (buff) {
        // The time starts afresh and isn't added up: a buff of 5000 ms given at 0 s and again at 2
        // s ends at 7 s, not at 10 s, if it has no delay and nothing shortens it.
        buff->TimeReset();
        buff->Renew(source);
      } else {
        buff = StartBuff(source, args, row);
        buffsByID.emplace_back(buffId, buff);
      }
      break;
    case BuffOverType::Independent:
      buff = StartBuff(source, args, row);
      independentBuffs.push_back(buff);
      break;
    case BuffOverType::HasLevels: {
      const BuffLevelData levels = BuffLevelData::Read(row->sOverTypeData);
      // While the entity has the buff that follows the highest level, this one can't rise again.
      if (levels.NextBuffID > 0 && FindByID(levels.NextBuffID)) return;
      if (buff) {
        if (row->iBuffType != stunBuffType) buff->TimeReset();  // a new level doesn't prolong a stun
      } else {
        buff = StartBuff(source, args, row);
        // The first gift also goes on to IncreaseLevel() below, by then with its level data set.
        // Later gifts skip this step, and don't call Renew() either.
        buff->ApplyLevelData(levels);
        buffsByID.emplace_back(buffId, buff);
      }
      buff->IncreaseLevel();
      break;
    }
    default: break;
  }
}

// The caller stores the buff only after Initialize() has returned, so a lookup by id during
// Initialize() doesn't find the new buff yet.
Ref<CBuffEffect> CBuffMgr::StartBuff(Entity* source, const std::vector<FP>& args, Row<TBuff_alone> row) {
  auto buff = CBuffFactory::CreateBuff(row->sScriptID);
  if (source && source->DataEntity) {
    const auto& modifier = source->DataEntity->mBuffFormuModifier;
    if (modifier && modifier->mBuffID > 0 && modifier->mBuffID == row->iBuffID) buff->SetFormuModifier(modifier);
  }
  buff->Initialize(*_EntBelong, source, args, row);
  return buff;
}

// --- each frame

void CBuffMgr::OnTick(FP) {
  std::vector<int> finished;
  const auto before = buffsByID;  // a copy, in case the hit of a buff ends others
  for (const auto& [id, old] : before) {
    // Looks up the id again instead of using the copied buff, so if an id was ended and given anew
    // during this loop, the new buff ticks.
    const Ref<CBuffEffect> buff(FindByID(id));  // null: it was ended
    if (!buff) continue;
    buff->OnTick();
    if (buff->IsEnd()) finished.push_back(id);
  }
  for (const int id : finished) EndBuff(id);

  const auto independent = independentBuffs;  // a copy, in case the hit or the end of a buff ends others
  for (std::size_t i = independent.size(); i-- > 0;) {
    const auto& buff = independent[i];
    buff->OnTick();  // does nothing if the buff was ended
    if (!buff->IsEnd()) continue;
    // Searches for the buff itself, since the index i belongs to the copy and the list may have
    // shifted during OnTick().
    std::erase(independentBuffs, buff);
    buff->Dispose();
  }
}

// --- removing

void CBuffMgr::EndBuff(int buffID) {
  const auto found = std::ranges::find(buffsByID, buffID, [](const auto& entry) { return entry.first; });
  if (found == buffsByID.end()) return;
  // This Ref keeps the buff alive past erase(), which also makes `found` invalid. With the entry
  // gone first, a nested EndBuff() for the same id finds nothing and returns.
  const auto buff = found->second;
  buffsByID.erase(found);
  buff->Dispose();
}

void CBuffMgr::RemoveBuffsNewType(BuffNewType type) {
  if (type == BuffNewType::CannotRemove) return;
  const auto buffs = buffsByID;
  for (const auto& [id, buff] : buffs) {
    if (buff->Cfg()->iBuffNewType == int(type)) EndBuff(id);
  }
}

bool CBuffMgr::RemoveBuffByID(int buffID) {
  if (FindByID(buffID)) {
    EndBuff(buffID);
    return true;
  }
  const auto found = std::ranges::find(independentBuffs, buffID, [](const auto& buff) { return buff->BuffID; });
  if (found == independentBuffs.end()) return false;
  const auto buff = *found;
  independentBuffs.erase(found);
  buff->Dispose();
  return true;
}

// Leaves out independentBuffs. OnDel() ends them at the latest.
void CBuffMgr::RemoveAllBuffs() {
  const auto buffs = buffsByID;
  for (const auto& [id, buff] : buffs) EndBuff(id);
}

void CBuffMgr::OnDel() {
  // std::exchange() empties the member before the first Dispose(), so code that runs there finds
  // no buff to end twice, and can't change the list under the loop.
  for (const auto& [id, buff] : std::exchange(buffsByID, {})) buff->Dispose();
  for (const auto& buff : std::exchange(independentBuffs, {})) buff->Dispose();
}

// --- looking up

CBuffEffect* CBuffMgr::FindByID(int buffID) const {
  const auto found = std::ranges::find(buffsByID, buffID, [](const auto& entry) { return entry.first; });
  return found != buffsByID.end() ? found->second.Get() : nullptr;
}

CBuffEffect* CBuffMgr::GetBuffByID(int buffID) const {
  if (CBuffEffect* const buff = FindByID(buffID)) return buff;
  const auto found = std::ranges::find(independentBuffs, buffID, [](const auto& buff) { return buff->BuffID; });
  return found != independentBuffs.end() ? found->Get() : nullptr;
}

std::vector<Ref<CBuffEffect>> CBuffMgr::GetBuffListByID(int buffID) const {
  std::vector<Ref<CBuffEffect>> list;
  if (CBuffEffect* const buff = FindByID(buffID)) list.push_back(Ref<CBuffEffect>(buff));
  for (const auto& buff : independentBuffs) {
    if (buff->BuffID == buffID) list.push_back(buff);
  }
  return list;
}

// Compares the whole sAttribute, not a part of it, and doesn't look at independentBuffs.
bool CBuffMgr::HasBuffContainAttr(std::string_view attrName) const {
  return std::ranges::any_of(buffsByID, [&](const auto& entry) { return entry.second->Cfg()->sAttribute == attrName; });
}

int CBuffMgr::GetBuffMaxLev(std::string_view sMaxLev) { return ParseInt(sMaxLev).value_or(1); }
