// The settings and reports of the debug tool. Flags that change the battle are in BattleContext, and keep their value
// until a command changes them again.
#pragma once

#include "core/framework/module.h"
#include "proto/forward.h"

class GMTool_Module : public Module<GMTool_Module> {
 public:
  struct ModuleData {
    // Commands set these three, but nothing reads them.
    bool mHeroNoAttack = false, mDiasbleDialog = false;
    float mSpeedUp = 1;
  };
  static bool SendAddItemToWarehouse(int item, int count);  // false: the player hasn't logged in
  // Writes a file about this team battle. client: with the inputs that this client has sent; otherwise with the frames
  // that it has received. False: there are none, or the file can't be written.
  static bool SaveSyncDataToFile(bool client);

  // --- nothing here calls these
  static bool GetHackAttack();

 private:
  bool KeepsDataAtLogout() const override { return true; }
  void GMParseAddItemToWarehouse(const TGMAddItemReq&, const Ref<TGMAddItemRsp>& rsp);
};
