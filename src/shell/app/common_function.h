// Small functions that many folders use.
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
  // The number of a Chinese identity card, such as "11010519491231002X": 6 digits for the region, the birthday, 3 more
  // digits, and a check digit, which may be X.
  static bool IsIdNumbValid(std::string_view idNumber);
  // The age of the card's owner, as an EN_AUTH_TYPE. A month counts as 30 days. `today` is the server's date, since the
  // player can change that of the device.
  static int IsIDNumberAdult(std::string_view validIdNumber, DateTime today);
  // A Latin letter, and then 5 to 17 letters of any language, digits or "_".
  static bool IsInputAccountValid(std::string_view account);
  static bool CheckIsEnch(char16_t sign) { return (sign >= 'A' && sign <= 'Z') || (sign >= 'a' && sign <= 'z'); }

  // --- numbers and texts
  static int64_t GetTimestamp();  // Unix seconds
  // The width of a text, in Chinese characters. Two Latin letters are as wide as one, but a question mark is wide, too.
  static int GetStringLen(std::string_view text);
  static std::string SplitStrToLines(std::string_view text, int charsPerLine);
  static TDropItem ParseDropItemOne(std::string_view text);                // "type;id" or "type;id;count"
  static std::vector<TDropItem> ParseDropItemList(std::string_view text);  // "1;2001;5|2;3"

  // --- the game's data
  static bool IsActiveSkill(int skillId);
  // The weapon with which a hero of this level starts: that of his highest level that has one.
  static int GetStrengthenWeaponID(int roleId, int level, int defaultWeaponId);

  // --- pictures
  static std::string GetMapSpritePathById(int themeId, int typeId);

  // --- the battle's logic
  // scale 0: the effect's own size.
  static void PlayEffectByID(int fxID, TSVector pos, Rotation rot = Rotation::identity, FP scale = 0);

  // --- nothing here calls these
  static int GetCurRoomID(int stage, int level) { return 100000 + stage * 1000 + level; }
  static std::string GetUnitStr(int64_t number);  // 1234 becomes "1.23K"; in China, 10000 is a unit
  static std::string PackFunc(std::string_view funcName, const std::vector<TextArg>& args);
  static std::string PackCallback(std::string_view callbackName, std::string_view retStr);
  static std::string PackUIClick(std::string_view panelName, std::string_view widgetName);
  static bool IsBuffCanRemove(const TBuff_alone& buff);
  static bool IsBuffNegative(const TBuff_alone& buff);  // the battle has another rule, in combat/buff_time.cpp
  static int GetPassBuffID();
  static std::string GetSkillIconPath(SkillIconType type);
  static TSVector2 Bezier(FP t, std::vector<TSVector2> points);
};
