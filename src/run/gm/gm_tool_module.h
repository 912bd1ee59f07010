// What testers change in the running game. The flags that a battle goes by are published in BattleRun, where they stay
// until their commands change them again.
#pragma once

#include "core/framework/module.h"
#include "proto/forward.h"

class GMTool_Module : public Module<GMTool_Module> {
 public:
  struct ModuleData {
    bool mHeroNoAttack = false, mDiasbleDialog = false;  // nobody reads these three
    float mSpeedUp = 1;
  };
  static bool SendAddItemToWarehouse(int item, int count);  // false: nobody has logged in
  // Writes the inputs that were sent in this team battle, or the frames that came, to a new file. False when there are
  // none, or when it can't be written.
  static bool SaveSyncDataToFile(bool client);

  // --- nothing here calls these
  static bool GetHackAttack();

 private:
  bool StaysAtLogOut() const override { return true; }
  void GMParseAddItemToWarehouse(const TGMAddItemReq&, const Ref<TGMAddItemRsp>& rsp);
};
