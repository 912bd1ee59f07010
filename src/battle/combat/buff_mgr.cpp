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
  if (action != GameBattleActType::EBattle_Action_Add_Buff && action != GameBattleActType::EBattle_Action_Remove_Buff)
    return;
  const auto* const record = std::get_if<GameBattleTransle::BuffStruct>(&data);
  if (!record) {
    Diagnostic::Error("[CBuffMgr] a buff without its record");
    return;
  }
  if (action == GameBattleActType::EBattle_Action_Add_Buff)
    return AddBuff(record->entity.Get(), record->buffId, record->args);
  const auto row = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(record->buffId);
  if (row && row->iBuffNewType != int(BuffNewType::CannotRemove)) DelBuff(row->iBuffID);
}

CBuffEffect* CBuffMgr::FindInDic(int buffID) const {
  const auto found = std::ranges::find(_BuffDic, buffID, [](const auto& entry) { return entry.first; });
  return found != _BuffDic.end() ? found->second.Get() : nullptr;
}

void CBuffMgr::AddBuff(Entity* source, int buffId, const std::vector<FP>& args) {
  const auto row = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(buffId);
  if (!row) {
    Diagnostic::Error("add buff error for buffID :{0}", buffId);
    return;
  }
  Ref<CBuffEffect> buff(FindInDic(buffId));  // null: the entity doesn't have it yet
  switch (row->iOverType) {
    case BuffOverType::RestartsTime:
      if (buff) {
        buff->TimeReset();
        buff->Renew(source);
      } else {
        buff = FetchBuff(source, args, row);
        _BuffDic.emplace_back(buffId, buff);
      }
      break;
    case BuffOverType::Independent:
      buff = FetchBuff(source, args, row);
      _OverList.push_back(buff);
      break;
    case BuffOverType::HasLevels: {
      const BuffLevelData levels = BuffLevelData::Read(row->sOverTypeData);
      // While the entity has the buff that follows the highest level, this one can't rise again.
      if (levels.NextBuffID > 0 && FindInDic(levels.NextBuffID)) return;
      if (buff) {
        if (row->iBuffType != stunBuffType) buff->TimeReset();  // a new level doesn't prolong a stun
      } else {
        buff = FetchBuff(source, args, row);
        buff->ApplyLevelData(levels);
        _BuffDic.emplace_back(buffId, buff);
      }
      buff->IncreaseLevel();
      break;
    }
    default: break;
  }
}

Ref<CBuffEffect> CBuffMgr::FetchBuff(Entity* source, const std::vector<FP>& args, Row<TBuff_alone> row) {
  auto effect = CBuffFactory::CreateBuff(row->sScriptID);
  if (source && source->DataEntity) {
    const auto& modifier = source->DataEntity->mBuffFormuModifier;
    if (modifier && modifier->mBuffID > 0 && modifier->mBuffID == row->iBuffID) effect->SetFormuModifier(modifier);
  }
  effect->Initialize(*_EntBelong, source, args, row);
  return effect;
}

void CBuffMgr::DelBuff(int buffID) {
  const auto found = std::ranges::find(_BuffDic, buffID, [](const auto& entry) { return entry.first; });
  if (found == _BuffDic.end()) return;
  const auto effect = found->second;
  _BuffDic.erase(found);
  effect->Dispose();
}

void CBuffMgr::RemoveBuffsNewType(BuffNewType type) {
  if (type == BuffNewType::CannotRemove) return;
  const auto buffs = _BuffDic;
  for (const auto& [id, effect] : buffs) {
    if (effect->Cfg()->iBuffNewType == int(type)) DelBuff(id);
  }
}

void CBuffMgr::OnTick(FP) {
  std::vector<int> ids, finished;
  for (const auto& entry : _BuffDic) ids.push_back(entry.first);
  for (const int id : ids) {
    const Ref<CBuffEffect> effect(FindInDic(id));  // null: the hit of another buff has ended it
    if (!effect) continue;
    effect->OnTick();
    if (effect->IsEnd()) finished.push_back(id);
  }
  for (const int id : finished) DelBuff(id);
  for (std::size_t i = _OverList.size(); i-- > 0;) {
    const auto effect = _OverList[i];
    effect->OnTick();                   // may remove buffs, perhaps all of them
    if (i >= _OverList.size()) return;  // the others wait for the next frame
    if (!effect->IsEnd() || _OverList[i] != effect) continue;
    _OverList.erase(_OverList.begin() + std::ptrdiff_t(i));
    effect->Dispose();
  }
}

void CBuffMgr::OnDel() {
  for (const auto& [id, effect] : std::exchange(_BuffDic, {})) effect->Dispose();
  for (const auto& effect : std::exchange(_OverList, {})) effect->Dispose();
}

CBuffEffect* CBuffMgr::GetBuffByID(int buffID) const {
  if (CBuffEffect* const effect = FindInDic(buffID)) return effect;
  const auto found = std::ranges::find(_OverList, buffID, [](const auto& effect) { return effect->BuffID; });
  return found != _OverList.end() ? found->Get() : nullptr;
}

std::vector<Ref<CBuffEffect>> CBuffMgr::GetBuffListByID(int buffID) const {
  std::vector<Ref<CBuffEffect>> list;
  if (CBuffEffect* const effect = FindInDic(buffID)) list.push_back(Ref<CBuffEffect>(effect));
  for (const auto& effect : _OverList) {
    if (effect->BuffID == buffID) list.push_back(effect);
  }
  return list;
}

bool CBuffMgr::HasBuffContainAttr(std::string_view attrName) const {
  return std::ranges::any_of(_BuffDic, [&](const auto& entry) { return entry.second->Cfg()->sAttribute == attrName; });
}

bool CBuffMgr::RemoveBuffByID(int buffID) {
  if (FindInDic(buffID)) {
    DelBuff(buffID);
    return true;
  }
  const auto found = std::ranges::find(_OverList, buffID, [](const auto& effect) { return effect->BuffID; });
  if (found == _OverList.end()) return false;
  const auto effect = *found;
  _OverList.erase(found);
  effect->Dispose();
  return true;
}

void CBuffMgr::RemoveAllBuffs() {
  const auto buffs = _BuffDic;
  for (const auto& [id, effect] : buffs) RemoveBuffByID(id);
}

int CBuffMgr::GetBuffMaxLev(std::string_view sMaxLev) { return ParseInt(sMaxLev).value_or(1); }
