// An entity that is immune to an element gets no buffs of that element. Ice includes all buffs that always stun.
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/world/world_hits.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/skills.h"

bool WorldHits::CheckImmuneElem(Entity* target, int buffid) {
  if (buffid == 0 || !target || !target->DataEntity) return false;
  const CAttributeBase& attribute = *target->DataEntity->attribute;
  const bool fire = attribute.ImmuneElemFire.Value() >= 1, poison = attribute.ImmuneElemPoison.Value() >= 1;
  const bool ice = attribute.ImmuneElemIce.Value() >= 1;
  if (!fire && !poison && !ice) return false;
  const auto buff = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(buffid);
  const auto names = [&](std::string_view element) { return buff->sAttribute.find(element) != std::string::npos; };
  return buff && ((fire && names("Att_Fire")) || (poison && names("Att_Poison")) ||
                  (ice && (names("Att_Ice") || buff->iDizzyChance == 100)));
}
