/*
 * Keeps the player's language under the name that devices use and derives the rest from it: a
 * table turns the name into a code, and the code selects the prefix of the data columns. The
 * constructor picks the first language; ChangeLanguage() sets a later one and then sends a
 * notification. The remaining methods fetch texts from the data tables.
 */
#include "ui/texts/language_manager.h"

#include <algorithm>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "config/tables.h"
#include "config/tables/skills.h"
#include "core/config/build.h"
#include "ui/framework/ui_frame.h"

// The languages that devices name. If several have the same code, ChangeLanguage() takes the first.
static constexpr LanguageManager::Language m_LanguageIDMap[] = {
    {"CN_s", "Chinese"}, {"CN_s", "ChineseSimplified"}, {"CN_t", "ChineseTraditional"},
    {"EN", "English"},   {"RU", "Belarusian"},          {"FR", "French"},
    {"DE", "German"},    {"ID", "Indonesian"},          {"JP", "Japanese"},
    {"KR", "Korean"},    {"PT_BR", "Portuguese"},       {"RU", "Russian"},
    {"ES_ES", "Spanish"}};

LanguageManager::LanguageManager() : CurrentLanguage(Build::systemLanguage) {
  // The order of the two checks matters: outside China, "Chinese" becomes "ChineseSimplified" here
  // and then "English" below, while "ChineseTraditional" stays. The version for China replaces
  // whatever the device names.
  if (Build::IsChinaVer || CurrentLanguage == "Chinese") CurrentLanguage = "ChineseSimplified";
  if (!Build::IsChinaVer && CurrentLanguage == "ChineseSimplified") CurrentLanguage = "English";
}

// English for all languages that are not in the list.
std::string_view LanguageManager::GetLanguageString() const {
  // The string_view makes the search compare characters; two plain pointers would be compared by
  // address.
  const auto found = std::ranges::find(m_LanguageIDMap, std::string_view(CurrentLanguage), &Language::name);
  return found == std::end(m_LanguageIDMap) ? "EN" : found->code;
}

std::string_view LanguageManager::getLanguagePrefix() {
  const std::string_view code = Instance().GetLanguageString();
  if (code == "CN_s") return "sCN";
  if (code == "ID") return "sID";
  if (code == "PT_BR") return "sPT";
  if (code == "ES_ES") return "sES";
  // Also for codes without a prefix of their own here, such as "CN_t" or "FR".
  return "sEN";
}

std::span<const LanguageManager::Language> LanguageManager::languagedic() {
  // Static, since the returned span only points to the array.
  static constexpr Language inChina[] = {{"CN_s", "简体中文"}};  // simplified Chinese
  static constexpr Language elsewhere[] = {
      {"EN", "English"}, {"ID", "Bahasa Indonesia"}, {"PT_BR", "Português"}, {"ES_ES", "Español"}};
  return Build::IsChinaVer ? std::span<const Language>(inChina) : elsewhere;
}

void LanguageManager::ChangeLanguage(std::string_view code) {
  const auto found = std::ranges::find(m_LanguageIDMap, code, &Language::code);
  if (found == std::end(m_LanguageIDMap)) return;
  // "RU" stores "Belarusian", the first name with that code, from which GetLanguageString() gets
  // "RU" again. The name is set before the notification, so that receivers read the new language.
  CurrentLanguage = found->name;
  CUIFrame::SendNotification(PUB_LANGUAGE_UPDATE);
}

std::string LanguageManager::GetSkillName(int skillId) const {
  const auto skill = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skillId);
  return skill ? std::string(skill->sSkillName) : "";
}

std::string LanguageManager::GetSkillContent(int skillId) const {
  const auto skill = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skillId);
  return skill ? std::string(skill->sSkillDesc) : "";
}

std::string LanguageManager::GetSecond(int seconds) const {
  constexpr std::string_view placeholder = "%s1";
  std::string text = CommonText(ECommonText::eText_1700073);
  // Replaces only the first placeholder: "%s1 s" and 5 give "5 s". A text without one stays as it
  // is.
  if (const auto position = text.find(placeholder); position != text.npos)
    text.replace(position, placeholder.size(), std::to_string(seconds));
  return text;
}
