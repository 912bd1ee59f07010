// Replaces forbidden words by stars, in names and messages of players. Main thread.
#pragma once

#include <string>
#include <vector>

class DirtyTextFilter {
 public:
  // Replaces the words in the order of their list, with a star for each character. Upper case differs from lower case.
  // hasDirtyText: becomes true if there was a forbidden word, and otherwise false.
  static std::string FilterText(std::string sIn, bool& hasDirtyText);
  static void Init();                            // reads the list again
  static std::string GetReplaceText(int nSize);  // so many stars

 private:
  static inline std::vector<std::string> dirtyTextList;
  // True: the list is missing, and this was logged. Otherwise, each typed character would log it again.
  static inline bool isMissingLogged = false;
};
