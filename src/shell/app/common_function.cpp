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
#include "shell/events/effects.h"
#include "shell/post.h"

using enum ECommonText;

// --- what a player enters

static bool IsDigit(char sign) { return sign >= '0' && sign <= '9'; }

static int Number(std::string_view text, std::size_t start, std::size_t length) {
  return ParseInt(text.substr(start, length)).value_or(0);
}

static bool IsDate(int year, int month, int day) {
  try {
    DateTime::Of(year, month, day);
    return true;
  } catch (const Failure&) { return false; }
}

bool CommonFunction::IsIdNumbValid(std::string_view idNumber) {
  // The first two digits of each region, with an "x" between two regions.
  static constexpr std::string_view regions =
      "11x22x35x44x53x12x23x36x45x54x13x31x37x46x61x14x32x41x50x62x15x33x42x51x63x21x34x43x52x64x65x71x81x82x91";
  static constexpr int weights[] = {7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2};
  const std::string_view id = Trim(idNumber);
  if (id.size() != 18 || !std::ranges::all_of(id.substr(0, 17), IsDigit) || id[0] == '0') return false;
  if (regions.find(id.substr(0, 2)) == regions.npos) return false;
  if (!IsDate(Number(id, 6, 4), Number(id, 10, 2), Number(id, 12, 2))) return false;
  int sum = 0;
  for (std::size_t i = 0; i < 17; ++i) sum += weights[i] * (id[i] - '0');
  return "10x98765432"[sum % 11] == (id[17] == 'X' ? 'x' : id[17]);  // the check digit
}

int CommonFunction::IsIDNumberAdult(std::string_view validIdNumber, DateTime today) {
  const std::string_view id = Trim(validIdNumber);
  const DateTime::Parts now = today.GetParts();
  const int days =
      (now.year - Number(id, 6, 4)) * 365 + (now.month - Number(id, 10, 2)) * 30 + now.day - Number(id, 12, 2);
  return days > 18 * 365 ? 1 : days > 16 * 365 ? 2 : days > 8 * 365 ? 4 : 5;
}

bool CommonFunction::IsInputAccountValid(std::string_view account) {
  static const locale_t allLanguages = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);  // the device may have another one
  const auto isWord = [](char16_t sign) {
    return sign == '_' || (allLanguages ? iswalnum_l(sign, allLanguages) : iswalnum(sign)) != 0;
  };
  const std::u16string signs = ToUtf16(account);
  return signs.size() >= 6 && signs.size() <= 18 && CheckIsEnch(signs[0]) && std::ranges::all_of(signs, isWord);
}

// --- numbers and texts

std::string CommonFunction::GetUnitStr(int64_t number) {
  struct Unit {
    int64_t from, size;
    const char* sign;
    ECommonText text;  // in place of the sign, in China
  };
  static constexpr Unit chinese[] = {{10'000'000'000'000, 1'000'000'000'000, "", eText_1701008},
                                     {1'000'000'000, 100'000'000, "", eText_1701007},
                                     {100'000, 10'000, "", eText_1701006}};
  static constexpr Unit others[] = {{1'000'000'000'000, 1'000'000'000'000, "T", {}},
                                    {1'000'000'000, 1'000'000'000, "B", {}},
                                    {1'000'000, 1'000'000, "M", {}},
                                    {1'000, 1'000, "K", {}}};
  if (Build::IsChinaVer) {
    for (const Unit& unit : chinese) {
      if (number >= unit.from) return std::to_string(number / unit.size) + CommonText(unit.text);
    }
  }
  for (const Unit& unit : others) {
    if (!Build::IsChinaVer && number >= unit.from)
      return Format("{0:F2}{1}", float(number / (unit.size / 100)) / 100, unit.sign);
  }
  return std::to_string(number);
}

int64_t CommonFunction::GetTimestamp() { return TimeUtil::GetLocationTimeStamp(); }

int CommonFunction::GetStringLen(std::string_view text) {
  int halves = 0;
  for (const char16_t sign : ToUtf16(text)) halves += sign > 127 || sign == '?' ? 2 : 1;
  return halves / 2;
}

std::string CommonFunction::SplitStrToLines(std::string_view text, int charsPerLine) {
  const std::u16string signs = ToUtf16(text);
  const std::size_t length = std::size_t(std::max(charsPerLine, 1));
  const auto isSecondHalf = [&](std::size_t i) { return i < signs.size() && (signs[i] & 0xFC00) == 0xDC00; };
  std::u16string lines;
  for (std::size_t start = 0, end = 0; start < signs.size(); start = end) {
    end = std::min(start + length, signs.size());
    if (isSecondHalf(end)) ++end;  // some characters, such as emojis, have two halves. Don't cut them
    if (start > 0) lines += u'\n';
    lines.append(signs, start, end - start);
  }
  return ToUtf8(lines);
}

TDropItem CommonFunction::ParseDropItemOne(std::string_view text) {
  const std::vector<int> parts = CDTMgr::SpliteStrToInt(text, ';');
  if (parts.size() < 2) throw Failure("a drop needs a type and an id: " + std::string(text));
  return {parts[0], parts[1], parts.size() > 2 ? parts[2] : 1};
}

std::vector<TDropItem> CommonFunction::ParseDropItemList(std::string_view text) {
  std::vector<TDropItem> list;
  for (const std::string_view one : Split(text, '|')) list.push_back(ParseDropItemOne(one));
  return list;
}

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

bool CommonFunction::IsBuffCanRemove(const TBuff_alone& buff) { return buff.iBuffNewType != 3; }
bool CommonFunction::IsBuffNegative(const TBuff_alone& buff) { return buff.iBuffNewType == 2; }

int CommonFunction::GetPassBuffID() { return CDTMgr::Instance().DT_Config_Config.GetValue<int>(3004); }

bool CommonFunction::IsActiveSkill(int skillId) {
  const auto row = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skillId);
  return row && row->iActive == 1;
}

int CommonFunction::GetStrengthenWeaponID(int roleId, int level, int defaultWeaponId) {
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
    for (std::size_t i = 0; i + 1 < points.size(); ++i) points[i] = points[i] * (1 - t) + points[i + 1] * t;
  }
  return points[0];
}

void CommonFunction::PlayEffectByID(int fxID, TSVector pos, Rotation rot, FP scale) {
  X2MBridge::Post(LMEvent_PlayEffByID{.fxID = fxID, .pos = pos, .rota = rot, .scale = scale});
}
