// All tables over the game's data. Who asks one includes its header, too: each subject has its own in config/tables.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/fixed.h"

#define TABLE(field, type, order) struct type;
#include "config/table_list.inc"

class CDTMgr {
 public:
  static CDTMgr& Instance();
  void Reset();  // after each load. A table that fails is logged, the others go on

#define TABLE(field, type, order) type& field = Table<type>();
#include "config/table_list.inc"

  // Cells with several values. An empty text has none; empty pieces count.
  static std::vector<std::string> SpliteStrToString(std::string_view str, char splitChar);
  static std::vector<int> SpliteStrToInt(std::string_view str, char splitChar);   // a Failure for what is no number
  static std::vector<FP> SpliteStrToFloat(std::string_view str, char splitChar);  // an empty piece is 0

  // --- nothing here calls these
  static std::vector<std::string> SpliteSkillDataToString(std::string_view str, char splitChar) {
    return SpliteStrToString(str, splitChar);
  }

 private:
  CDTMgr();
  template <class T>
  static T& Table();
};
