#include "lobby/features.h"

#include "lobby/bag/backpack_module.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/bag/player_module.h"
#include "lobby/team/team_up_module.h"
#include "ui/windows/windows.h"
#include "view/entity_templates.h"
#include "view/model_mask.h"

#define FEATURE(name) void List##name(Windows& windows);
#define WINDOWS(name) FEATURE(name)
#define ANSWERS(name)
#include "lobby/features.inc"
#undef FEATURE

void ListWindows() {
  Windows windows;
  ListCommonWindows(windows);
#define FEATURE(name) List##name(windows);
#include "lobby/features.inc"
#undef FEATURE
#undef WINDOWS
#undef ANSWERS
  ListModels();
  ListEntityTemplates();
}

void CreateFirstModules() {
  TeamUp_Module::GetModule();
  Player_Module::GetModule();
  BackPack_Module::GetModule();
  Neutral_Module::GetModule();
}
