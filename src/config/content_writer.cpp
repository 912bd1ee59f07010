#include "config/content_writer.h"

#include <algorithm>
#include <vector>

#include "config/records.h"
#include "platform/failure.h"
#include "platform/formats/protobuf.h"
#include "platform/text.h"

using namespace Protobuf;

namespace {

std::vector<std::string> Cells(std::string_view line) {  // without their quotes
  std::vector<std::string> cells;
  while (!(line = Trim(line)).empty()) {
    const bool quoted = line[0] == '"';
    const std::size_t end = quoted ? line.find('"', 1) : line.find_first_of(" \t");
    if (quoted && end == line.npos) throw Failure("a quote without an end");
    cells.emplace_back(quoted ? line.substr(1, end - 1) : line.substr(0, end));
    line.remove_prefix(std::min(end == line.npos ? line.size() : end + quoted, line.size()));
  }
  return cells;
}

int WholeNumber(std::string_view column, std::string_view text) {
  const auto number = ParseInt(text);
  if (!number) throw Failure(Format("{0} takes a whole number, not {1}", column, text));
  return *number;
}

// Columns whose cells name rows of other sheets. A cell has entries such as "2;1101;3|2;1102;1", and each entry has
// fields. The separator of the fields is ; or &.
struct Reference {
  std::vector<std::string_view> columns, sheets;
  int field = 0;           // the field of each entry that has the key
  int lastWithoutRow = 0;  // numbers up to this one may lack a row
  // Only entries whose first field is one of these name a row. Empty: all do.
  std::vector<std::string_view> kinds = {};
};
constexpr int allFields = -1;      // of Reference::field
constexpr int lastCurrencyId = 5;  // ids up to 5: gold, coins, energy, experience
const Reference references[] = {
    {{"iItemId", "iFruitID", "sWeaponParts"}, {"Item"}},
    {.columns = {"sBreakItem"}, .sheets = {"Item"}, .field = allFields},
    {.columns = {"sCondi"}, .sheets = {"Item"}, .field = 1, .kinds = {"1"}},
    {.columns = {"sAward", "sAwards", "sDropItemMid", "sDropList", "sDropList1", "sFeedCost", "sFeedEffect",
                 "sMakeFormula", "sNpcReward", "sReward", "sUnlockCost", "sUpClassGold", "sUpgradeCost",
                 "sWeaponPrices"},
     .sheets = {"Item", "Character_Char", "Skill_skill", "BoxItem"},
     .field = 1,
     .lastWithoutRow = lastCurrencyId},
    {{"iCharID", "iHeroId", "iNPCID", "iNpcCompleteID", "iNpcID", "iNpcId", "iNpcSubmitID", "sDropMonster",
      "sMonsterlist"},
     {"Character_Char"}},
    {.columns = {"sMonsterID"}, .sheets = {"Character_Char"}, .field = allFields},
    // Tasks to defeat or to free somebody.
    {.columns = {"sConditions"}, .sheets = {"Character_Char"}, .field = 2, .kinds = {"1002", "1004"}},
    {{"sDialog", "sDialogID", "sDialogue", "sFinishDialog", "sTaskDialog"}, {"NPCDialog"}},
    {{"iBuffID", "iCritDebuffID", "iDebuffID", "sBuffs", "sDebuffs"}, {"Buff_alone"}},
    {{"iBulletID", "iSubBulletID", "sBulletID"}, {"Weapon_weapon"}},
    {{"iFxID"}, {"Fx_fx"}},
    {.columns = {"sPhaseFxID1", "sPhaseFxID2"}, .sheets = {"Fx_fx"}, .field = 2},
    {{"iNextStrengthWeapon", "iStrengthenWeaponID", "iWeaponId"}, {"Weapon_Near", "Weapon_Remote"}},
    {{"iExtraSkillID"}, {"Skill_skill"}},
    {{"iTaskId"}, {"TaskInfo"}},
    {{"iUseItemID"}, {"PastureItem"}},
};

// Writes one text, line by line.
class Writer {
 public:
  Writer(ConfigRows* known, const std::string& name) : known(known), name(name) {}
  void WriteLine(std::string_view line) {
    ++number;
    if (line.starts_with('#') || Trim(line).empty()) return;
    if (line.starts_with('[')) {
      const std::size_t end = line.find(']');
      if (end == line.npos) throw Failure("a sheet's name without its bracket");
      const std::string_view name = line.substr(1, end - 1);
      sheet = std::ranges::find(configSheets, name, &ConfigSheet::name);
      if (sheet == configSheets.end()) throw Failure("no sheet is called " + std::string(name));
      columns.clear();
      return;
    }
    if (sheet == configSheets.end()) throw Failure("rows before the first sheet");
    const std::vector<std::string> cells = Cells(line);
    if (columns.empty()) return ReadColumns(cells);
    if (cells.size() != columns.size()) {
      throw Failure(Format("{0} cells under {1} columns", cells.size(), columns.size()));
    }
    std::string row;
    for (std::size_t i = 0; i < cells.size(); ++i) WriteCell(row, *columns[i], cells[i]);
    AppendField(blob, std::size_t(sheet - configSheets.begin()) + 1, row);
    if (!known) return;
    AddRow(cells);
    for (std::size_t i = 0; i < cells.size(); ++i) AddReferences(columns[i]->name, cells[i]);
  }
  std::string blob;
  int number = 0;  // of the line

 private:
  void AddRow(const std::vector<std::string>& cells) {  // the row's key
    if (sheet->name == "PktItem") return;               // all rows with one key are a packet
    const auto key = std::ranges::find_if(
        columns, [&](const ConfigField* column) { return !column->isText && column->offset == sheet->key; });
    if (key == columns.end()) return;
    const int id = ParseInt(cells[std::size_t(key - columns.begin())]).value();
    const auto [row, isNew] = known->texts.try_emplace({sheet->name, id}, name);
    if (!isNew) throw Failure(Format("{0} has a row {1} already, in {2}", sheet->name, id, row->second));
  }
  void AddReferences(std::string_view column, std::string cell) {  // remembers the rows that the cell names
    const auto reference = std::ranges::find_if(
        references, [&](const Reference& each) { return std::ranges::count(each.columns, column) > 0; });
    if (reference == std::end(references)) return;
    std::ranges::replace(cell, '&', ';');
    for (const std::string_view entry : Split(cell, '|')) {
      const auto fields = Split(entry, ';');
      if (entry.empty() || (!reference->kinds.empty() && std::ranges::count(reference->kinds, fields[0]) == 0))
        continue;
      for (int i = 0; i < int(fields.size()); ++i) {
        if (reference->field != allFields && reference->field != i) continue;
        const int id = WholeNumber(column, fields[std::size_t(i)]);
        if (id <= reference->lastWithoutRow) continue;
        known->rowReferences.push_back(
            {name, Format("line {0}: {1} names {2}", number, column, id), id, reference->sheets});
      }
    }
  }
  void ReadColumns(const std::vector<std::string>& names) {
    for (const std::string& name : names) {
      const ConfigField* const column = sheet->Find(name);
      if (!column) throw Failure(Format("{0} has no column {1}", sheet->name, name));
      if (std::ranges::count(columns, column) > 0)
        throw Failure(Format("{0} has the column {1} twice", sheet->name, name));
      columns.push_back(column);
    }
  }
  void WriteCell(std::string& row, const ConfigField& field, const std::string& cell) {
    const std::size_t tag = std::size_t(&field - sheet->fields.data()) + 1;
    if (field.isText) return AppendField(row, tag, cell);
    AppendVarint(row, tag << 3 | varint);
    AppendVarint(row, uint64_t(int64_t(WholeNumber(field.name, cell))));
  }

  std::span<const ConfigSheet>::iterator sheet = configSheets.end();
  std::vector<const ConfigField*> columns;
  ConfigRows* known;
  const std::string& name;
};

}  // namespace

std::vector<ConfigRows::Fault> ConfigRows::FindMissingRows() const {
  std::vector<Fault> faults;
  for (const RowReference& name : rowReferences) {
    const auto has = [&](std::string_view sheet) { return texts.contains({sheet, name.id}); };
    if (std::ranges::any_of(name.sheets, has)) continue;
    std::string all;
    for (const std::string_view sheet : name.sheets) (all += all.empty() ? "" : " or ") += sheet;
    faults.push_back({name.text, Format("{0}, which is no row of {1}", name.cell, all)});
  }
  return faults;
}

std::string WriteConfigBlob(std::string_view text, ConfigRows* known, const std::string& name) {
  Writer writer(known, name);
  for (const std::string_view line : Split(text, '\n')) {
    try {
      writer.WriteLine(line);
    } catch (const Failure& failure) { throw Failure(Format("line {0}: {1}", writer.number, failure.what())); }
  }
  return writer.blob;
}
