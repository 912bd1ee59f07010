// Tells the upgrade window (upgrade_panel.h) which hero it is about.
#pragma once

#include "core/framework/module.h"

class UpgradeMoudle : public Module<UpgradeMoudle> {
 public:
  struct ModuleData {
    int RoleId = 0;  // 0: none has been chosen yet
  };
};
