#include "config/data_table_mgr.h"

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "config/tables/characters.h"
#include "config/tables/texts.h"
#include "core/config/build.h"
#include "core/config/frame_application.h"
#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "core/time/time_util.h"
#include "platform/failure.h"
#include "platform/text.h"

namespace {

// The signs that a text may write with a backslash.
std::string Unescape(std::string_view text) {
  std::u16string result;
  const std::u16string source = ToUtf16(text);
  const auto malformed = [&] { throw Failure("malformed escape in the text: " + std::string(text)); };
  const auto number = [&](std::size_t& at, int base, std::size_t most, std::size_t least) {
    int value = 0;
    std::size_t count = 0;
    for (; count < most && at < source.size(); ++count, ++at) {
      const char16_t c = source[at];
      const int digit = c >= '0' && c <= '9'   ? c - '0'
                        : c >= 'a' && c <= 'f' ? c - 'a' + 10
                        : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                               : 99;
      if (digit >= base) break;
      value = value * base + digit;
    }
    if (count < least) malformed();
    return char16_t(value);
  };
  for (std::size_t i = 0; i < source.size();) {
    if (source[i] != '\\') {
      result += source[i++];
      continue;
    }
    if (++i == source.size()) malformed();
    const char16_t sign = source[i];
    constexpr std::u16string_view letters = u"ntrfvabe", meanings = u"\n\t\r\f\v\a\b\x1B";
    if (const std::size_t letter = letters.find(sign); letter != letters.npos) {
      result += meanings[letter], ++i;
    } else if (sign >= '0' && sign <= '7') {
      result += number(i, 8, 3, 1);
    } else if (sign == 'x') {
      result += number(++i, 16, 2, 2);
    } else if (sign == 'u') {
      result += number(++i, 16, 4, 4);
    } else if (sign == 'c') {
      if (++i == source.size() || source[i] >= 128 || !std::isalpha(source[i])) malformed();
      result += char16_t(source[i++] & 0x1F);
    } else if (sign < 128 && (std::isalnum(sign) || sign == '_')) {
      malformed();
    } else {
      result += source[i++];
    }
  }
  return ToUtf8(result);
}

std::string GetLang(const TCommonText& cfg) {
  std::string text(cfg.sCN_Notes);
  constexpr std::string_view wideComma = "，";
  for (std::size_t at = 0; (at = text.find(wideComma, at)) != text.npos; ++at) text.replace(at, wideComma.size(), ",");
  return text;
}

}  // namespace

DataTableMgr::DataTableMgr()
    : B_FILE_PATH(FrameApplication::DATATABLE_FILE_PATH()),
      Path_DataTable_Local(FrameApplication::DATATABLE_FILE_PATH_LOCAL) {}

DataTableMgr& DataTableMgr::Instance() {
  static DataTableMgr& instance = *new DataTableMgr;
  // Once, even when it fails: a broken copy does not mend itself, and a failure that is logged may ask for a text.
  if (!instance.started.exchange(true)) {
    TimeUtil::unitText = [](int id) { return Instance().GetCommonTextById(id); };
    std::error_code missing;
    instance.Init(!Build::IsEditor && std::filesystem::exists(instance.B_FILE_PATH, missing));
  }
  return instance;
}

void DataTableMgr::Publish(std::string bytes) {
  // Never freed: rows are held for as long as anybody likes. What was loaded before is there already.
  static auto& loaded = *new std::vector<const ConfigBlob*>;
  const auto known = std::ranges::find_if(loaded, [&](const ConfigBlob* old) { return old->IsFrom(bytes); });
  if (known != loaded.end()) {
    blob = *known;
    return;
  }
  loaded.push_back(new ConfigBlob(std::move(bytes)));
  blob = loaded.back();
}

void DataTableMgr::Init(bool outPath) {
  std::optional<std::string> bytes;
  const std::string& path = outPath ? B_FILE_PATH : Path_DataTable_Local;
  if (outPath) {
    std::ifstream file(B_FILE_PATH, std::ios::binary);
    std::ostringstream content;
    if (file && content << file.rdbuf()) bytes = std::move(content).str();
    if (bytes && bytes->empty()) bytes.reset();
    outPath = bytes.has_value();
  }
  if (!bytes) bytes = ResourceMgr::LoadTextBytes(Path_DataTable_Local);
  if (!bytes) {
    Diagnostic::Error("DataTableMgr error Init path: {0},outPath:{1}", path, outPath);
    throw Failure("the game's data are missing");
  }
  try {
    Publish(std::move(*bytes));
  } catch (const std::exception& error) {
    Diagnostic::Error("DataTableMgr Init path error:{0}", error.what());
    if (outPath) return Init(false);
    Diagnostic::Error("DataTableMgr Init path error : inner path");
    blob = nullptr;
  }
}

std::string DataTableMgr::GetCommonTextById(ECommonText nId) const { return Unescape(GetCommonTextById(int(nId))); }

std::string DataTableMgr::GetCommonTextById(int nId) const {
  const auto text = Find<TCommonText>(nId);
  return text ? GetLang(*text) : "";
}

std::string DataTableMgr::getCommonAttrTextBySTID(std::string_view sTID) const {
  const auto texts = GetAllCommonAttrText();
  const auto found = std::ranges::find(texts, sTID, &TCommonAttrText::sTID);
  return found == texts.end() ? "" : std::string(found->sCN_Name);
}

Row<THero_Strengthen> DataTableMgr::GetHeroStrengCfgByLevel(int level) const {
  for (const auto& row : GetAllHero_Strengthen()) {
    if (row.iLvl == level) return &row;
  }
  return nullptr;
}

Row<THero_Break> DataTableMgr::GetHeroBreakCfgByLevel(int heroID, int level) const {
  for (const auto& row : GetAllHero_Break()) {
    if (row.iHeroId == heroID && row.iBreakLvl == level) return &row;
  }
  return nullptr;
}

std::optional<std::vector<int>> DataTableMgr::ConvertStringToIntArray(std::string_view arg, char split) {
  if (arg.empty()) return {};
  std::vector<int> numbers;
  for (const std::string_view piece : Split(arg, split)) {
    if (const auto number = ParseInt(piece)) numbers.push_back(*number);
  }
  return numbers;
}
