// In a larger team, monsters and all others except the heroes have more attack and HP, as their rows say.
#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/world/battle_context.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"

void CEntityData::AddAttrOnTeamModle() {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(EntityID);
  if (!row) return;
  // The list has a value for each size of the team: "2;50|3;100".
  const auto apply = [&](std::string_view list, const char* key) {
    for (const auto& v : CellEntries(list, 2)) {
      if (v[0] == BattleContext::Get().TeamCount()) {
        attribute->Excute(key, v[1]);
        return;
      }
    }
  };
  apply(row->sAttackTeamAdd, "Attack");
  apply(row->sHpTeamAdd, "HPMax%");
}
