/*
 * Looks up skills in the tables, and turns requests for effects and sounds into messages for
 * X2MBridge. A skill without a row counts as inactive, and sound 0 posts nothing.
 */
#include "core/framework/common_function.h"

#include "config/tables.h"
#include "shell/nodes/bridges.h"

bool CommonFunction::IsActiveSkill(int skillId) {
  const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skillId);
  return row && row->iActive == 1;
}

void CommonFunction::PlayEffectByID(int fxID, TSVector pos, Rotation rot, FP scale) {
  X2MBridge::Post(LMEvent_PlayEffByID{.fxID = fxID, .pos = pos, .rota = rot, .scale = scale});
}

void CSoundMgr::LPlaySound(int soundId, TSVector position) {
  if (soundId != 0) X2MBridge::Post(LMEvent_L2M_PlaySound{.SoundId = soundId, .Position = position});
}

void CSoundMgr::LStopSound(int soundId) {
  if (soundId != 0) X2MBridge::Post(LMEvent_L2M_StopSound{.SoundId = soundId});
}
