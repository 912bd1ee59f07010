#include "config/data_table_mgr.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "config/tables/characters.h"
#include "config/tables/texts.h"
#include "core/config/frame_application.h"
#include "core/config/update_config.h"
#include "core/framework/resource_mgr.h"
#include "core/log/diagnostic.h"
#include "core/time/time_util.h"
#include "platform/failure.h"
#include "platform/formats/digest.h"
#include "platform/text.h"

namespace {

std::string GetLang(const TCommonText& cfg) {  // the text with plain commas
  std::string text(cfg.sCN_Notes);
  constexpr std::string_view wideComma = "，";
  for (std::size_t at = text.find(wideComma); at != text.npos; at = text.find(wideComma, at)) {
    text.replace(at, wideComma.size(), ",");
  }
  return text;
}

}  // namespace

DataTableMgr::DataTableMgr()
    : B_FILE_PATH(FrameApplication::DATATABLE_FILE_PATH()),
      Path_DataTable_Local(FrameApplication::DATATABLE_FILE_PATH_LOCAL) {}

DataTableMgr& DataTableMgr::Instance() {
  static DataTableMgr& instance = *new DataTableMgr;
  // Loads the data only once, even if that fails: the next attempt would fail, too, and logging the failure may call
  // this function again.
  if (!instance.started.exchange(true)) {
    TimeUtil::unitText = [](int id) { return Instance().GetCommonTextById(ECommonText(id)); };
    std::error_code missing;
    instance.Init(!UpdateConfig::skipDataTableUpdate && std::filesystem::exists(instance.B_FILE_PATH, missing));
  }
  return instance;
}

void DataTableMgr::Publish(std::string bytes) {
  const std::string checkSum = FormatCRC(Crc32(bytes));
  // Blobs are never freed, since others may keep rows forever. So a blob that was loaded before is used again.
  static auto& loaded = *new std::vector<const ConfigBlob*>;
  const auto sameBlob = std::ranges::find_if(loaded, [&](const ConfigBlob* old) { return old->HasSameBytes(bytes); });
  if (sameBlob != loaded.end()) {
    blob = *sameBlob;
  } else {
    loaded.push_back(new ConfigBlob(std::move(bytes)));
    blob = loaded.back();
  }
  Diagnostic::Trace("tables {0}", checkSum);
}

// outPath: loads the downloaded copy, or the packed one if that is missing or damaged.
void DataTableMgr::Init(bool outPath) {
  std::optional<std::string> bytes;
  const std::string& path = outPath ? B_FILE_PATH : Path_DataTable_Local;
  if (outPath) {
    std::ifstream file(B_FILE_PATH, std::ios::binary);
    std::ostringstream content;
    if (file && content << file.rdbuf()) bytes = std::move(content).str();
    if (bytes && bytes->empty()) bytes.reset();
    outPath = bytes.has_value();  // false from now on if there is no downloaded copy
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
    if (outPath) return Init(false);  // the downloaded copy is damaged: loads the packed one
    Diagnostic::Error("DataTableMgr Init path error : inner path");
    blob = nullptr;
  }
}

std::string DataTableMgr::GetCommonTextById(ECommonText nId) const { return Unescape(RawCommonTextById(int(nId))); }

std::string DataTableMgr::RawCommonTextById(int nId) const {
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
