/*
 * Reads ids from template names, checks them against the character table and starts the
 * registration of all view classes.
 */
#include "view/entity_templates.h"

#include <charconv>

#include "config/data_table_mgr.h"
#include "view/hero/player_view.h"

int IdAtEnd(std::string_view name) {
  // If the name is all digits, npos + 1 wraps to 0 and the whole name is read.
  const std::string_view digits = name.substr(name.find_last_not_of("0123456789") + 1);
  int id = 0;
  // Leaves id at 0 if there are no digits or the number doesn't fit an int.
  std::from_chars(digits.data(), digits.data() + digits.size(), id);
  return id;
}

bool HasCharacter(int id) { return bool(DataTableMgr::Instance().Find<TCharacter_Char>(id)); }

void RegisterEntityTemplates() {
  RegisterDefaultView<PlayerView, HasCharacter>("Prefab/PlayerNode_");
  RegisterHudTemplates();
  RegisterEffectTemplates();
  RegisterBulletViews();
  RegisterCreatureViews();
  RegisterObjectViews();
}
