// Dialogs and hints. Nothing here uses these tables.
#pragma once

#include <map>
#include <vector>

#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/texts.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_StepText, TStepText, "CDT_StepText GetItemByID Error ")
LOOKUP(CDT_SystemLock, TSystemLock, "CDT_SystemLock GetItemByID Error ")

struct CDT_BossDialog : ConfigTable<TBossDialog> {
  CDT_BossDialog() : ConfigTable("CDT_BossDialog GetItemByID Error ") {}
  void Reset() override;
  int GetItemCount() const { return int(GetAllItems().size()); }
  const std::vector<Row<TBossDialog>>* GetDialogListByRoomID(int roomID) const;  // null: nobody speaks there

 private:
  std::map<int, std::vector<Row<TBossDialog>>> mPoolDic;
};

struct CDT_DialogLihui : ConfigTable<TDialogLihui> {
  CDT_DialogLihui() : ConfigTable("CDT_DialogLihui GetItemByID Error ") {}
  // A portrait of the hero.
  Row<TDialogLihui> GetLihui(int heroID, int index) const {
    return First([&](const auto& row) { return row.iHeroID == heroID && row.iPicIndex == index; });
  }
};
