// What players call themselves and write to each other. Main thread.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Hides the words of a list behind stars: in their order, as they are written there, one star for each sign.
class DirtyTextFilter {
 public:
  static std::string FilterText(std::string sIn, bool& hasDirtyText);
  static void Init();  // reads the list anew
  static std::string GetReplaceText(int nSize);

 private:
  static inline std::vector<std::string> dirtyTextList;
  static inline bool isMissed = false;  // the list; said once, not for each sign that is typed
};

struct RandomNickNameMgr {
  static std::string GetRandomName(int length);  // letters; how the next one is written depends on the last
};
