// Whom the upgrade window shows.
#pragma once

#include "core/framework/module.h"

class UpgradeMoudle : public Module<UpgradeMoudle> {
 public:
  struct ModuleData {
    int RoleId = 0;
  };
};
