// When a buff begins and ends. Resistance shortens negative buffs, and ice lasts half as long on bosses.
#include "battle/combat/attributes.h"
#include "battle/combat/buff.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "config/tables/skills.h"

void CBuffEffect::TimeReset() {
  _TmStart = Now() + _BuffCfg->iDelay_time;  // in seconds, but iTime is in ms
  FP duration = FP(_BuffCfg->iTime) / 1000;
  if (_BuffCfg->sAttribute == "Att_Ice" && _EntSelf->TypeEntity == ETypeEntity::Boss) duration /= 2;
  FP share = 1;
  if (_BuffCfg->iBuffNewType == int(BuffNewType::Negative))
    share -= _EntSelf->DataEntity->attribute->DebuffResistPercent.Value();
  _TmEnd = _TmStart + duration * share;
  for (CBuffEffDat& effect : _Effs) effect.m_HitCnt = 0;  // effects without an interval come once more
}
