#include "lobby/features.h"

#include "lobby/team/team_up_module.h"
#include "ui/windows/windows.h"

void ListWindows() {
  Windows windows;
  ListCommonWindows(windows);
}

void CreateFirstModules() { TeamUp_Module::GetModule(); }
