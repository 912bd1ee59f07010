// In a larger team, monsters and all others except the heroes have more attack and HP, as their rows say.
#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/world/battle_context.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"

// The heroes whom a monster has to face now. Players who have left the battle don't count, but dead heroes do.
static int TeamSize() {
  const BattleContext& run = BattleContext::Get();
  const int heroes = run.room ? int(WorldMgr::Get()->GetPlayers().size()) : 0;
  return heroes > 0 ? heroes : run.TeamCount();  // the first map of a team is built before its heroes
}

// The cell has a value for each size of the team: "2;50|3;100".
static int BonusFor(int heroes, std::string_view cell) {
  for (const auto& entry : CellEntries(cell, 2)) {
    const int teamSize = entry[0], bonus = entry[1];
    if (teamSize == heroes) return bonus;
  }
  return 0;
}

void CEntityData::AddAttrOnTeamModle() {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(EntityID);
  if (!row) return;
  const int heroes = TeamSize(), before = std::exchange(heroesOfBonus, heroes);
  const auto changeBonus = [&](const char* key, std::string_view cell) {
    const int change = BonusFor(heroes, cell) - BonusFor(before, cell);
    if (change != 0) attribute->Excute(key, change);
  };
  changeBonus("Attack", row->sAttackTeamAdd);
  changeBonus("HPMax%", row->sHpTeamAdd);
}
