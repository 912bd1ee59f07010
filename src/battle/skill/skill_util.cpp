/*
 * Reads table cells whose parts are separated by '|', and shows effects at entities. Both
 * functions that create an effect go through CreateEffectAt(), which looks up the row and adds
 * what they have in common. They pass it only what differs: the scale, and whether the effect
 * follows the entity.
 */
#include "battle/skill/skill_util.h"

#include "battle/entity/entity.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "platform/text.h"

std::string_view CSkillUtil::PartOf(std::string_view cell, std::size_t index) {
  const auto parts = Split(cell, '|');
  if (index < parts.size()) return parts[index];
  // Parts are counted from 0 in the code, but from 1 in the log: index 1 of the cell "3" is
  // reported as part 2.
  Diagnostic::Error("a cell has no part {0}: {1}", index + 1, cell);
  return {};
}

void CSkillUtil::AddAttrsToList(std::string_view cell, std::vector<GoodData>& list) {
  for (const std::string& attr : CDTMgr::SpliteStrToString(cell, '|'))
    list.push_back(CDT_Goods_Goods::GetGoodData(attr));
}

std::string CSkillUtil::EffectPath(int fxID) { return CDTMgr::Instance().DT_Fx_Fx.GetFxPath(fxID); }

// Adds what the row of the effect says, and the entity's place.
static Ref<EffectEntity> CreateEffectAt(Entity& entity, int fxID, EffectArgs args) {
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  if (!row) return nullptr;
  // These fields are overwritten whatever the caller has set. Its effScale and followTarget are
  // kept.
  args.pos = entity.Position();
  args.effPath = row->sPath;
  args.caller = &entity;
  args.AutoDeletLogic = row->iAutoDeleteLogic;
  args.fxID = fxID;
  return WorldMgr::Get()->CreateEffect<PureEffectEntity>(args);
}
Ref<EffectEntity> CSkillUtil::CreateEffect(int fxID, Entity& entity, TSVector scale) {
  return CreateEffectAt(entity, fxID, {.effScale = scale, .followTarget = true});
}
Ref<EffectEntity> CSkillUtil::CreateStationaryEffect(int fxID, Entity& entity) {
  return CreateEffectAt(entity, fxID, {});
}
