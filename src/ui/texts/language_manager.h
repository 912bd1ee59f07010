// The player's language. It is that of his device, but simplified Chinese is only for China, where it is the only one.
// All open windows follow a change. Main thread.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "core/framework/pools.h"

class LanguageManager : public Singleton<LanguageManager> {
 public:
  struct Language {
    const char *code, *name;  // "EN", "English"
  };
  LanguageManager();
  static LanguageManager& Instance() { return *GetInstance(); }

  std::string CurrentLanguage;                 // the name that devices use: "ChineseSimplified"
  std::string_view GetLanguageString() const;  // the code: "EN"; also for languages without a code

  std::string GetSkillName(int skillId) const;  // empty for an unknown one
  std::string GetSkillContent(int skillId) const;

  // --- nothing here calls these
  static std::string_view getLanguagePrefix();     // the first letters of its columns in the game's data: "sEN"
  static std::span<const Language> languagedic();  // the languages that the player can choose
  void ChangeLanguage(std::string_view code);      // an unknown code changes nothing
  std::string GetSecond(int seconds) const;        // "… seconds" in the player's language
};
