#include "lobby/features.h"

#include "lobby/bag/backpack_module.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/bag/player_module.h"
#include "lobby/team/team_up_module.h"
#include "ui/windows/windows.h"
#include "view/entity_templates.h"
#include "view/model_mask.h"

void ListWindows() {
  Windows windows;
  ListCommonWindows(windows);
  ListModels();
  ListEntityTemplates();
}

void CreateFirstModules() {
  TeamUp_Module::GetModule();
  Player_Module::GetModule();
  BackPack_Module::GetModule();
  Neutral_Module::GetModule();
}
