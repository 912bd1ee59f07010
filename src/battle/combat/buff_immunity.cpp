// An entity that is immune to an element gets no buffs of that element. Ice includes all buffs that always stun.
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/world/world_hits.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/skills.h"

// Tells whether the target's immunity to fire, poison or ice keeps out a buff, judged by the
// buff's table row; without a target, its data or such a row, the answer is no.
bool WorldHits::CheckImmuneElem(Entity* target, int buffid) {
  if (buffid == 0 || !target || !target->DataEntity) return false;
  const CAttributeBase& attribute = *target->DataEntity->attribute;
  const bool resistsFire = attribute.ImmuneElemFire.Value() >= 1;
  const bool resistsPoison = attribute.ImmuneElemPoison.Value() >= 1;
  const bool resistsIce = attribute.ImmuneElemIce.Value() >= 1;
  if (!resistsFire && !resistsPoison && !resistsIce) return false;
  const auto buff = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(buffid);
  if (!buff) return false;
  // Finds the element anywhere in the cell, so the cell may hold other text too.
  const auto isOf = [&](std::string_view element) { return buff->sAttribute.find(element) != std::string::npos; };
  // At 100, immunity to ice also keeps out a fire buff; 99 isn't enough.
  const bool alwaysStuns = buff->iDizzyChance == 100;
  return (resistsFire && isOf("Att_Fire")) || (resistsPoison && isOf("Att_Poison")) ||
         (resistsIce && (isOf("Att_Ice") || alwaysStuns));
}
