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
  enum class SyncData { SentInputs, ReceivedFrames };
  // Writes these data of the present team battle into a file. False: there are none, or the file can't be written.
  static bool SaveSyncDataToFile(SyncData which);

  // --- nothing here calls these
  static bool GetHackAttack();

 private:
  bool KeepsDataAtLogout() const override { return true; }
  void GMParseAddItemToWarehouse(const TGMAddItemReq&, const Ref<TGMAddItemRsp>& rsp);
};
