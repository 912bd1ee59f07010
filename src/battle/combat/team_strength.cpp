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
  // The cell has a value for each size of the team: "2;50|3;100".
  const auto addBonus = [&](const char* key, std::string_view cell) {
    for (const auto& entry : CellEntries(cell, 2)) {
      const int teamSize = entry[0], bonus = entry[1];
      if (teamSize != BattleContext::Get().TeamCount()) continue;
      attribute->Excute(key, bonus);
      return;
    }
  };
  addBonus("Attack", row->sAttackTeamAdd);
  addBonus("HPMax%", row->sHpTeamAdd);
}
