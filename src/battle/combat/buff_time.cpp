// When a buff begins and ends. Resistance shortens negative buffs, and ice lasts half as long on bosses.
#include "battle/combat/attributes.h"
#include "battle/combat/buff.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "config/tables/skills.h"

void CBuffEffect::TimeReset() {
  const FP delay = row->iDelay_time;  // s, but iTime is in ms
  FP duration = FP(row->iTime) / 1000;
  if (row->sAttribute == "Att_Ice" && owner->TypeEntity == ETypeEntity::Boss) duration /= 2;
  FP share = 1;  // of the duration
  if (row->iBuffNewType == int(BuffNewType::Negative))
    share -= owner->DataEntity->attribute->DebuffResistPercent.Value();
  startTime = Now() + delay;
  endTime = startTime + duration * share;
  for (HpEffect& effect : repeatedEffects) effect.count = 0;  // effects that come only once come again
}
