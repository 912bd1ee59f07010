// Equipment and relics. Of these tables, the client only uses CDT_Equip.
#pragma once

#include <map>
#include <string_view>
#include <vector>

#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/equipment.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_EquipAtlas, TEquipAtlas, "CDT_EquipAtlas GetItemByID Error ")
LOOKUP(CDT_Relique_Draw, TRelique_Draw, "CDT_Relique_Draw GetItemByID Error ")
LOOKUP(CDT_Relique_Relique, TRelique_Relique, "CDT_Relique_Relique GetItemByID Error ")
LOOKUP(CDT_Relique_Suit, TRelique_Suit, "CDT_Relique_Suit GetItemByID Error ")
LOOKUP(CDT_Relique_Tab, TRelique_Tab, "CDT_Relique_Tab GetItemByID Error ")

struct CDT_Equip : ConfigTable<TEquip> {
  CDT_Equip() : ConfigTable("CDT_Equip GetItemByID Error ") {}
  void Reset() override;

  // --- nothing here calls these
  const std::vector<int>* GetQuality(int quality) const;  // ids; null: none

 private:
  std::map<int, std::vector<int>> mQualities;  // ids by quality
  std::vector<int> mEquipExps;                 // ids of rows with iOverlying, which aren't in mQualities
};

struct CDT_EquipPrefix : CDataTableBase {
  Row<TEquipPrefix> GetItemByID(std::string_view id) const;  // id: the name of an attribute
};

struct CDT_EquipAtlasAttribute : ConfigTable<TEquipAtlasAttribute> {
  CDT_EquipAtlasAttribute() : ConfigTable("CDT_EquipAtlasAttribute GetItemByID Error ") {}
  auto GetEquipAtlasAttributeByAtlasID(int atlasID) const {
    return All([&](const auto& row) { return row.iEquipAtlasID == atlasID; });
  }
};
