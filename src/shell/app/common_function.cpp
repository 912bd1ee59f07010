/*
 * Checks what a player enters, formats numbers and texts, reads drops, looks up values in the
 * game's tables and posts effects. The functions share no state; only the account check keeps
 * something between calls, a locale that it creates once. The identity functions depend on an
 * order: IsIdNumbValid() tests length, digits and date, and IsIDNumberAdult() then reads the
 * birthday without testing it again. The parsers throw a Failure on a malformed drop, while the
 * table lookups answer a missing row with a default.
 */
#include "shell/app/common_function.h"

#include <locale.h>
#include <wctype.h>

#include <algorithm>
#include <array>

#include "config/common_text.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/constants.h"
#include "config/tables/skills.h"
#include "core/config/build.h"
#include "core/config/frame_config.h"
#include "core/time/time_util.h"
#include "platform/failure.h"
#include "proto/enums.h"
#include "shell/events/effects.h"
#include "shell/post.h"

using enum ECommonText;

// --- what a player enters

static bool IsDigit(char character) { return character >= '0' && character <= '9'; }

struct Birthday {
  int year, month, day;
};

// "110105 19491231 002X" belongs to a person who was born on 31 December 1949.
static Birthday ReadBirthday(std::string_view idNumber) {
  // substr() throws if the text has fewer than 12 characters, so the length must be known before.
  // A part that is no number becomes 0.
  const auto number = [&](std::size_t start, std::size_t length) {
    return ParseInt(idNumber.substr(start, length)).value_or(0);
  };
  return {.year = number(6, 4), .month = number(10, 2), .day = number(12, 2)};
}

static bool IsDate(const Birthday& birthday) {
  // DateTime::Of() reports an impossible date, such as 30 February, by throwing; here that is just
  // a "no".
  try {
    DateTime::Of(birthday.year, birthday.month, birthday.day);
    return true;
  } catch (const Failure&) { return false; }
}

bool CommonFunction::IsIdNumbValid(std::string_view idNumber) {
  // The first two digits of each region, with an "x" between two regions.
  static constexpr std::string_view regions =
      "11x22x35x44x53x12x23x36x45x54x13x31x37x46x61x14x32x41x50x62x15x33x42x51x63x21x34x43x52x64x65x71x81x82x91";
  const std::string_view id = Trim(idNumber);
  // The length comes first because the later lines read fixed positions up to id[17]. The last
  // character isn't tested here, as it may be an X; the comparison with the check digit settles
  // it.
  if (id.size() != 18 || !std::ranges::all_of(id.substr(0, 17), IsDigit) || id[0] == '0') return false;
  // The "x" keeps a match from straddling two entries: if 45 and 54 stood side by side, 55 would
  // pass as a region.
  if (regions.find(id.substr(0, 2)) == regions.npos) return false;
  if (!IsDate(ReadBirthday(id))) return false;

  // The check digit comes from the weighted sum of the other 17 digits.
  static constexpr int weights[] = {7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2};
  int sum = 0;
  for (std::size_t i = 0; i < 17; ++i) sum += weights[i] * (id[i] - '0');
  // For 11010519491231002X the sum is 167, and 167 % 11 is 2, where the text has its "x". Both
  // cases of the letter are accepted, since a capital X is turned into a small one before the
  // comparison.
  const char checkDigit = "10x98765432"[sum % 11];
  return checkDigit == (id[17] == 'X' ? 'x' : id[17]);
}

int CommonFunction::IsIDNumberAdult(std::string_view validIdNumber, DateTime today) {
  const Birthday born = ReadBirthday(Trim(validIdNumber));
  const DateTime::Parts now = today.GetParts();
  // An approximate age: each year counts as 365 days, and each month as 30.
  const int days = (now.year - born.year) * 365 + (now.month - born.month) * 30 + now.day - born.day;
  // The comparison is strict: on the 18th birthday, days is exactly 18 * 365 = 6570, which isn't
  // over 18 yet.
  const auto isOver = [&](int years) { return days > years * 365; };
  // The limits go from high to low, so the first one that is passed decides.
  if (isOver(18)) return EN_AUTH_ADULTS;
  if (isOver(16)) return EN_AUTH_MINORS;
  if (isOver(8)) return EN_AUTH_CHILDREN;
  return EN_AUTH_INFANCY;
}

bool CommonFunction::IsInputAccountValid(std::string_view account) {
  // Created at the first call and kept until the process ends. If it can't be created, isAllowed
  // falls back to the current locale of the process.
  static const locale_t allLanguages = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);  // the device may have another one
  const auto isAllowed = [](char16_t character) {
    return character == '_' || (allLanguages ? iswalnum_l(character, allLanguages) : iswalnum(character)) != 0;
  };
  const std::u16string characters = ToUtf16(account);
  // Counts UTF-16 units, so a character with two halves counts twice. This test must stay in front
  // of characters[0] below, which needs a text that isn't empty.
  const bool hasRightLength = characters.size() >= 6 && characters.size() <= 18;
  return hasRightLength && CheckIsEnch(characters[0]) && std::ranges::all_of(characters, isAllowed);
}

// --- numbers and texts

std::string CommonFunction::GetUnitStr(int64_t number) {
  struct Unit {
    int64_t minimum;  // smaller numbers get a smaller unit
    int64_t size;
    const char* letter;       // outside China
    ECommonText chineseName;  // in China
  };
  // Sorted from large to small, as the first match wins. Each minimum is ten times its size, so at
  // least two digits remain: 99999 is written in full, and 100000 becomes 10 units. Negative
  // numbers reach no minimum and are written in full, too.
  static constexpr Unit chinese[] = {{10'000'000'000'000, 1'000'000'000'000, "", eText_1701008},
                                     {1'000'000'000, 100'000'000, "", eText_1701007},
                                     {100'000, 10'000, "", eText_1701006}};
  static constexpr Unit others[] = {{1'000'000'000'000, 1'000'000'000'000, "T", {}},
                                    {1'000'000'000, 1'000'000'000, "B", {}},
                                    {1'000'000, 1'000'000, "M", {}},
                                    {1'000, 1'000, "K", {}}};
  if (Build::IsChinaVer) {
    for (const Unit& unit : chinese) {
      if (number >= unit.minimum) return std::to_string(number / unit.size) + CommonText(unit.chineseName);
    }
    return std::to_string(number);
  }
  for (const Unit& unit : others) {
    if (number < unit.minimum) continue;
    // Cutting with integers before the float division keeps the format from rounding up into a
    // fourth digit: 999999 gives 99999 hundredths and so 999.99K, not 1000.00K.
    const int64_t hundredths = number / (unit.size / 100);  // rounds down: 1999 is 1.99K
    return Format("{0:F2}{1}", float(hundredths) / 100, unit.letter);
  }
  return std::to_string(number);
}

int64_t CommonFunction::GetTimestamp() { return TimeUtil::GetLocationTimeStamp(); }

// The width of a text, in Chinese characters. Two Latin letters are as wide as one, but a question mark is wide, too.
int CommonFunction::GetStringLen(std::string_view text) {
  int latinWidths = 0;
  for (const char16_t character : ToUtf16(text)) {
    const bool isWide = character > 127 || character == '?';
    latinWidths += isWide ? 2 : 1;
  }
  // An odd half is dropped: "abc" has three Latin widths and counts as 1.
  return latinWidths / 2;
}

std::string CommonFunction::SplitStrToLines(std::string_view text, int charsPerLine) {
  const std::u16string characters = ToUtf16(text);
  // At least 1, since with 0 the end would stay at the start and the loop would never finish.
  const std::size_t length = std::size_t(std::max(charsPerLine, 1));
  // In UTF-16, some characters, such as emojis, have two halves. A line break must not cut them.
  const auto isSecondHalf = [&](std::size_t i) { return i < characters.size() && (characters[i] & 0xFC00) == 0xDC00; };
  std::u16string lines;
  for (std::size_t start = 0, end = 0; start < characters.size(); start = end) {
    end = std::min(start + length, characters.size());
    // The line takes the second half along and becomes one unit longer than asked. So the next
    // start is never a second half.
    if (isSecondHalf(end)) ++end;
    if (start > 0) lines += u'\n';
    lines.append(characters, start, end - start);
  }
  return ToUtf8(lines);
}

TDropItem CommonFunction::ParseDropItemOne(std::string_view text) {
  const std::vector<int> parts = CDTMgr::SpliteStrToInt(text, ';');
  if (parts.size() < 2) throw Failure("a drop needs a type and an id: " + std::string(text));
  // Without a third part the count is 1, and parts after the third are ignored.
  return {.iType = parts[0], .iID = parts[1], .iCount = parts.size() > 2 ? parts[2] : 1};
}

std::vector<TDropItem> CommonFunction::ParseDropItemList(std::string_view text) {
  std::vector<TDropItem> list;
  // One malformed entry throws, so the caller gets the whole list or nothing.
  for (const std::string_view one : Split(text, '|')) list.push_back(ParseDropItemOne(one));
  return list;
}

// With the name "Buy" and the arguments 3 and 7, the result starts with
// "funcName=Buy:args=3,7:time=".
std::string CommonFunction::PackFunc(std::string_view funcName, const std::vector<TextArg>& args) {
  std::string list;
  for (const TextArg& arg : args) list += (list.empty() ? "" : ",") + arg.Format("");
  return Format("funcName={0}:args={1}:time={2}", funcName, list, GetTimestamp());
}

std::string CommonFunction::PackCallback(std::string_view callbackName, std::string_view retStr) {
  return Format("callbackName={0}:retStr={1}:time={2}", callbackName, retStr, GetTimestamp());
}

std::string CommonFunction::PackUIClick(std::string_view panelName, std::string_view widgetName) {
  return Format("panelName={0}:widgetName={1}:time={2}", panelName, widgetName, GetTimestamp());
}

// --- the game's data

// Values of iBuffNewType. The battle has an enum for them, which this folder can't include.
constexpr int negativeBuff = 2, lastingBuff = 3;
bool CommonFunction::IsBuffCanRemove(const TBuff_alone& buff) { return buff.iBuffNewType != lastingBuff; }
bool CommonFunction::IsBuffNegative(const TBuff_alone& buff) { return buff.iBuffNewType == negativeBuff; }

int CommonFunction::GetPassBuffID() {
  constexpr int passBuffRow = 3004;
  return CDTMgr::Instance().DT_Config_Config.GetValue<int>(passBuffRow);
}

bool CommonFunction::IsActiveSkill(int skillId) {
  const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skillId);
  return row && row->iActive == 1;
}

int CommonFunction::GetStrengthenWeaponID(int roleId, int level, int defaultWeaponId) {
  // Goes down from the hero's level and skips levels without an id, a row or a weapon. If level 3
  // gives a weapon and levels 4 and 5 don't, a hero of level 5 gets that of level 3. Level 0 leads
  // straight to the default.
  for (; level > 0; --level) {
    const int id = CDTMgr::Instance().DT_Character_Char.GetStrengthenID(roleId, level);
    if (id <= 0) continue;
    const auto row = CDTMgr::Instance().DT_Character_Strength.GetItemByID(id);
    if (row && row->iStrengthenWeaponID > 0) return row->iStrengthenWeaponID;
  }
  return defaultWeaponId;
}

// --- pictures

std::string CommonFunction::GetSkillIconPath(SkillIconType type) {
  switch (type) {
    case SkillIconType::Role: return "Images/atlas/UICommon/bg_skill_role_128";
    case SkillIconType::Normal: return "Images/atlas/UICommon/bg_skill_blue_128";
    case SkillIconType::Recover: return "Images/atlas/UICommon/bg_skill_green_128";
  }
  // Reached only by a number cast to the enum that is none of its values.
  return "";
}

std::string CommonFunction::GetMapSpritePathById(int themeId, int typeId) {
  return Format(CommonDefines::MapObj_Theme_Path, themeId, typeId);
}

// --- the battle's logic

// A point of a Bézier curve; t = 0 is its beginning, and t = 1 its end. Each round replaces two neighbours by a point
// between them, until one point is left.
TSVector2 CommonFunction::Bezier(FP t, std::vector<TSVector2> points) {
  if (points.empty()) throw Failure("a curve needs a point");
  for (; points.size() > 1; points.pop_back()) {
    // Works in place: going upwards, points[i + 1] still has its value from the round before when
    // points[i] needs it. With t = 0.5, the x values 0, 4, 4 become 2, 4 and then 3. The list is
    // the function's own copy, so the caller's points stay as they are.
    for (std::size_t i = 0; i + 1 < points.size(); ++i) points[i] = points[i] * (1 - t) + points[i + 1] * t;
  }
  return points[0];
}

void CommonFunction::PlayEffectByID(int fxID, TSVector pos, Rotation rot, FP scale) {
  X2MBridge::Post(LMEvent_PlayEffByID{.fxID = fxID, .pos = pos, .rota = rot, .scale = scale});
}
