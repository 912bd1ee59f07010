// Hides listed words in what players call themselves and write to each other. Main thread.
#pragma once

#include <string>
#include <vector>

// Behind stars: in the order of the list, as they are written there, one star for each sign.
class DirtyTextFilter {
 public:
  static std::string FilterText(std::string sIn, bool& hasDirtyText);
  static void Init();  // reads the list anew
  static std::string GetReplaceText(int nSize);

 private:
  static inline std::vector<std::string> dirtyTextList;
  static inline bool isMissed = false;  // the list; said once, not for each sign that is typed
};
