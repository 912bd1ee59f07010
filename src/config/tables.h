// All tables of the game's data: CDTMgr::Instance().DT_Item.GetItemByID(30101). A table finds rows of its sheet. To use
// one, also include its header from config/tables.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/fixed.h"

#define TABLE(field, type) struct type;
#include "config/table_list.inc"

class CDTMgr {
 public:
  static CDTMgr& Instance();
  // Call it after each load, for the tables that keep something of the data. Logs tables that fail, and goes on.
  void Reset();

#define TABLE(field, type) type& field = Table<type>();
#include "config/table_list.inc"

  // Split cells with several values. "" has no values, and "a;;b" has three.
  static std::vector<std::string> SpliteStrToString(std::string_view str, char splitChar);
  static std::vector<int> SpliteStrToInt(std::string_view str, char splitChar);   // throws if a value isn't a number
  static std::vector<FP> SpliteStrToFloat(std::string_view str, char splitChar);  // the same, but an empty value is 0

  // --- nothing here calls these
  static std::vector<std::string> SpliteSkillDataToString(std::string_view str, char splitChar) {
    return SpliteStrToString(str, splitChar);
  }

 private:
  CDTMgr();
  template <class T>
  static T& Table();
};
