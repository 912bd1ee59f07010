// Small services that many subsystems call.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/date_time.h"
#include "platform/fixed.h"
#include "platform/text.h"

struct TBuff_alone;

enum class SkillIconType { Role = 1, Normal, Recover };

struct TDropItem {
  int iType = 0, iID = 0, iCount = 1;
};

class CommonFunction {
 public:
  // --- what a player enters
  static bool IsIdNumbValid(std::string_view idNumber);  // of a resident: region, birthday and check sign
  // The holder's age, with months of 30 days: 1 over 18 years, 2 over 16, 4 from 8, else 5. Today is the server's.
  static int IsIDNumberAdult(std::string_view validIdNumber, DateTime today);
  static bool IsInputAccountValid(std::string_view account);  // a letter, then 5 to 17 letters, digits or "_"
  static bool CheckIsEnch(char16_t sign) { return (sign >= 'A' && sign <= 'Z') || (sign >= 'a' && sign <= 'z'); }

  // --- numbers and texts
  static int64_t GetTimestamp();                   // Unix seconds
  static int GetStringLen(std::string_view text);  // in wide signs; a question mark counts as one
  static std::string SplitStrToLines(std::string_view text, int charsPerLine);
  static TDropItem ParseDropItemOne(std::string_view text);                // type;id or type;id;count
  static std::vector<TDropItem> ParseDropItemList(std::string_view text);  // separated by |

  // --- the game's data
  static bool IsActiveSkill(int skillId);
  static int GetStrengthenWeaponID(int roleId, int level, int defaultWeaponId);  // of the highest level that has one

  // --- pictures
  static std::string GetMapSpritePathById(int themeId, int typeId);

  // --- the battle's logic
  static void PlayEffectByID(int fxID, TSVector pos, Rotation rot = Rotation::identity, FP scale = 0);  // 0: its own

  // --- nothing here calls these
  static int GetCurRoomID(int stage, int level) { return 100000 + stage * 1000 + level; }
  static std::string GetUnitStr(int64_t number);  // with a unit for thousands or more
  static std::string PackFunc(std::string_view funcName, const std::vector<TextArg>& args);
  static std::string PackCallback(std::string_view callbackName, std::string_view retStr);
  static std::string PackUIClick(std::string_view panelName, std::string_view widgetName);
  static bool IsBuffCanRemove(const TBuff_alone& buff);
  static bool IsBuffNegative(const TBuff_alone& buff);  // the battle has a rule of its own: combat/buff_time.cpp
  static int GetPassBuffID();
  static std::string GetSkillIconPath(SkillIconType type);
  static TSVector2 Bezier(FP t, std::vector<TSVector2> points);
};
