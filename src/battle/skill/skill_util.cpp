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
  Diagnostic::Error("a cell has no part {0}: {1}", index + 1, cell);
  return {};
}

void CSkillUtil::AddAttrsToList(std::string_view sAttrs, std::vector<GoodData>& list) {
  for (const std::string& attr : CDTMgr::SpliteStrToString(sAttrs, '|'))
    list.push_back(CDT_Goods_Goods::GetGoodData(attr));
}

std::string CSkillUtil::EffectPath(int fxID) { return CDTMgr::Instance().DT_Fx_Fx.GetFxPath(fxID); }

static Ref<EffectEntity> MakeEffect(int fxID, Entity& entity, TSVector scale, bool followTarget) {
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  if (!row) return nullptr;
  return WorldMgr::Get()->CreateEffect<PureEffectEntity>({.pos = entity.Position(),
                                                          .effPath = std::string(row->sPath),
                                                          .caller = &entity,
                                                          .AutoDeletLogic = row->iAutoDeleteLogic,
                                                          .effScale = scale,
                                                          .followTarget = followTarget,
                                                          .fxID = fxID});
}
Ref<EffectEntity> CSkillUtil::CreateEffect(int fxID, Entity& entity, TSVector scale) {
  return MakeEffect(fxID, entity, scale, true);
}
Ref<EffectEntity> CSkillUtil::CreateStationaryEffect(int fxID, Entity& entity) {
  return MakeEffect(fxID, entity, TSVector::one, false);
}
