// The language that the player reads, from the device's and the region's. A switch reaches every open window. Main
// thread.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "core/framework/pools.h"

class LanguageManager : public Singleton<LanguageManager> {
 public:
  struct Language {
    const char *code, *name;
  };
  LanguageManager();
  static LanguageManager& Instance() { return *GetInstance(); }

  std::string CurrentLanguage;                 // as devices name it
  std::string_view GetLanguageString() const;  // its code: "EN"

  std::string GetSkillName(int skillId) const;  // empty for an unknown one
  std::string GetSkillContent(int skillId) const;

  // --- nothing here calls these
  static std::string_view getLanguagePrefix();     // of its columns in the game's data: "sEN"
  static std::span<const Language> languagedic();  // that the player can choose
  void ChangeLanguage(std::string_view code);      // nothing for an unknown one
  std::string GetSecond(int seconds) const;
};
