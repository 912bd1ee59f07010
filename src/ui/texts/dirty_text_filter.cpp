/*
 * Reads forbidden words from a text asset, one per line, and replaces them in a given text by
 * stars. FilterText() loads the list when it is first needed, and tries again on each call as long
 * as the list is empty.
 */
#include "ui/texts/dirty_text_filter.h"

#include <algorithm>

#include "config/tables.h"
#include "core/log/diagnostic.h"
#include "platform/engine/assets.h"
#include "platform/text.h"

void DirtyTextFilter::Init() {
  constexpr const char* path = "DirtyText/DirtyTextFilter";
  dirtyTextList.clear();
  const auto text = Assets::ReadBytes(path);
  const bool isMissing = !text;
  if (isMissing && !isMissingLogged) Diagnostic::Error("LoadRes error path: {0}", path);
  isMissingLogged = isMissing;
  for (const std::string& line : CDTMgr::SpliteStrToString(text.value_or(""), '\n')) {
    const std::size_t begin = line.find_first_not_of('\r');  // the file may have the line ends of Windows
    // Empty lines must stay out: find() matches an empty word without moving on, and FilterText()
    // would never end.
    if (begin != line.npos) dirtyTextList.push_back(line.substr(begin, line.find_last_not_of('\r') + 1 - begin));
  }
}

std::string DirtyTextFilter::FilterText(std::string sIn, bool& hasDirtyText) {
  if (dirtyTextList.empty()) Init();
  hasDirtyText = false;
  for (const std::string& word : dirtyTextList) {
    std::size_t position = 0;
    while ((position = sIn.find(word, position)) != sIn.npos) {
      // Counted in UTF-16 units rather than bytes, so a word of two Chinese characters becomes two
      // stars, not six.
      const std::string stars = GetReplaceText(int(ToUtf16(word).size()));
      sIn.replace(position, word.size(), stars);
      // Goes on behind the stars, so that a word can't match its own replacement again and again.
      position += stars.size();
      hasDirtyText = true;
    }
  }
  return sIn;
}

std::string DirtyTextFilter::GetReplaceText(int nSize) { return std::string(std::size_t(std::max(nSize, 0)), '*'); }
