/*
 * Encodes readable text as a protocol-buffers message. A Writer takes the text line by line and
 * keeps the current sheet and its columns in between, since the meaning of a line depends on the
 * lines before it. Each row becomes a message of its own, which is then appended to the blob as a
 * field of its sheet. If the caller passes a ConfigRows, the keys and references of the rows are
 * collected there too. References are compared with the keys only in FindMissingRows(), because a
 * row may be named before the text that has it is read.
 */
#include "config/content_writer.h"

#include <algorithm>
#include <vector>

#include "config/records.h"
#include "platform/failure.h"
#include "platform/formats/protobuf.h"
#include "platform/text.h"

using namespace Protobuf;

namespace {

// A quote counts only at the start of a cell. There are no escapes, so a quoted cell can't contain
// a double quote.
std::vector<std::string> SplitIntoCells(std::string_view line) {  // without their quotes
  std::vector<std::string> cells;
  while (!(line = Trim(line)).empty()) {
    const bool quoted = line[0] == '"';
    const std::size_t end = quoted ? line.find('"', 1) : line.find_first_of(" \t");
    if (quoted && end == line.npos) throw Failure("a quote without an end");
    cells.emplace_back(quoted ? line.substr(1, end - 1) : line.substr(0, end));
    // Removes the closing quote too: for "a b" in quotes, `end` is 4 and five characters go.
    // Without a blank after it, an unquoted cell reaches to the end of the line.
    line.remove_prefix(std::min(end == line.npos ? line.size() : end + quoted, line.size()));
  }
  return cells;
}

int ParseCell(std::string_view column, std::string_view text) {
  const auto number = ParseInt(text);
  if (!number) throw Failure(Format("{0} takes a whole number, not {1}", column, text));
  return *number;
}

// Columns whose cells refer to rows, of the same sheet or of others. A cell has entries such as "2;1101;3|2;1102;1",
// and each entry has fields. The separator of the fields is ; or &.
struct ReferenceColumns {
  std::vector<std::string_view> columns;
  std::vector<std::string_view> sheets;  // the row has to be in one of them
  int field = 0;                         // the index of the field that has the row's key: 1 for "2;1101;3"
  // With the default, 0 and negative numbers mean that there is no row.
  int lastWithoutRow = 0;                // keys up to this one need no row
  // Only entries whose first field is one of these refer to a row. Empty: all entries do.
  std::vector<std::string_view> kinds = {};
};
constexpr int allFields = -1;      // for `field`: each field is the key of a row
constexpr int lastCurrencyId = 5;  // ids up to 5: gold, coins, energy, experience
// AddReferences() takes the first element that lists the column's name, whatever sheet the column
// is in. So a name listed in a second element would have no effect there.
const ReferenceColumns referenceColumns[] = {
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
  Writer(ConfigRows* allRows, const std::string& fileName) : allRows(allRows), fileName(fileName) {}
  void WriteLine(std::string_view line) {
    ++lineNumber;
    // A comment needs its # as the very first character. After a blank, the line is read as column
    // names or as a row.
    if (line.starts_with('#') || Trim(line).empty()) return;
    if (line.starts_with('[')) {
      const std::size_t end = line.find(']');
      if (end == line.npos) throw Failure("a sheet's name without its bracket");
      const std::string_view name = line.substr(1, end - 1);
      sheet = std::ranges::find(configSheets, name, &ConfigSheet::name);
      if (sheet == configSheets.end()) throw Failure("no sheet is called " + std::string(name));
      // Without columns, the next line that is neither blank nor a comment is read as the names.
      // This also holds if the same sheet is opened a second time.
      columns.clear();
      return;
    }
    if (sheet == configSheets.end()) throw Failure("rows before the first sheet");
    const std::vector<std::string> cells = SplitIntoCells(line);
    if (columns.empty()) return ReadColumns(cells);
    if (cells.size() != columns.size()) {
      throw Failure(Format("{0} cells under {1} columns", cells.size(), columns.size()));
    }
    std::string row;
    for (std::size_t i = 0; i < cells.size(); ++i) WriteCell(row, *columns[i], cells[i]);
    // The field number is the sheet's place in `configSheets`, counted from 1. So the order of
    // that table decides how the blob is encoded.
    AppendField(blob, std::size_t(sheet - configSheets.begin()) + 1, row);
    if (!allRows) return;
    AddRow(cells);
    for (std::size_t i = 0; i < cells.size(); ++i) AddReferences(columns[i]->name, cells[i]);
  }
  std::string blob;
  int lineNumber = 0;

 private:
  void AddRow(const std::vector<std::string>& cells) {  // throws if the sheet has a row with the same key
    if (sheet->name == "PktItem") return;               // all rows with the same key are a packet
    const auto key = std::ranges::find_if(
        columns, [&](const ConfigField* column) { return !column->isText && column->offset == sheet->key; });
    // A section may leave out the key's column. Its rows are then written but not recorded, so
    // they can't satisfy a reference.
    if (key == columns.end()) return;
    // WriteCell() has parsed this cell before and would have thrown, so there is a number here.
    // AddRow() has to stay after it.
    const int id = ParseInt(cells[std::size_t(key - columns.begin())]).value();
    // try_emplace() keeps an existing element, so the error can name the file that had the key
    // first.
    const auto [row, isNew] = allRows->fileOfRow.try_emplace({sheet->name, id}, fileName);
    if (!isNew) throw Failure(Format("{0} has a row {1} already, in {2}", sheet->name, id, row->second));
  }
  void AddReferences(std::string_view column, std::string cell) {  // remembers the rows that the cell refers to
    const auto reference = std::ranges::find_if(
        referenceColumns, [&](const ReferenceColumns& one) { return std::ranges::count(one.columns, column) > 0; });
    if (reference == std::end(referenceColumns)) return;
    std::ranges::replace(cell, '&', ';');
    for (const std::string_view entry : Split(cell, '|')) {
      const auto fields = Split(entry, ';');
      // With the kinds "1002" and "1004", the entry "1002;1;3001" refers to row 3001, while
      // "1001;1;3001" is skipped.
      const bool refersToRow = reference->kinds.empty() || std::ranges::count(reference->kinds, fields[0]) > 0;
      if (entry.empty() || !refersToRow) continue;
      // An entry with too few fields adds no reference and no error: "1101" has no field 1.
      for (int i = 0; i < int(fields.size()); ++i) {
        if (reference->field != allFields && reference->field != i) continue;
        const int id = ParseCell(column, fields[std::size_t(i)]);
        // In a reward, "1;3;50" needs no row, since its id 3 is at most 5. "2;1101;3" does need
        // one.
        if (id <= reference->lastWithoutRow) continue;
        // The line number is known only now, so the description is made here. The span of sheets
        // points into the static table and stays valid after the Writer is gone.
        allRows->rowReferences.push_back(
            {fileName, Format("line {0}: {1} names {2}", lineNumber, column, id), id, reference->sheets});
      }
    }
  }
  void ReadColumns(const std::vector<std::string>& names) {
    for (const std::string& name : names) {
      const ConfigField* const column = sheet->Find(name);
      if (!column) throw Failure(Format("{0} has no column {1}", sheet->name, name));
      // Comparing pointers is enough, as they point to the sheet's own fields.
      if (std::ranges::count(columns, column) > 0)
        throw Failure(Format("{0} has the column {1} twice", sheet->name, name));
      columns.push_back(column);
    }
  }
  void WriteCell(std::string& row, const ConfigField& field, const std::string& cell) {
    // Computes the field number from the address, so `field` must be an element of `sheet->fields`
    // and not a copy.
    const std::size_t tag = std::size_t(&field - sheet->fields.data()) + 1;
    if (field.isText) return AppendField(row, tag, cell);
    // The lowest three bits hold the wire type, and the rest the field number: 3 << 3 | 0 is 24
    // for the third field.
    AppendVarint(row, tag << 3 | varint);
    // The sign is extended to 64 bits, as the format requires for negative int32 values: -1 takes
    // ten bytes.
    AppendVarint(row, uint64_t(int64_t(ParseCell(field.name, cell))));
  }

  // The end stands for "no section yet", and WriteLine() refuses rows until a section has begun.
  std::span<const ConfigSheet>::iterator sheet = configSheets.end();
  std::vector<const ConfigField*> columns;
  ConfigRows* allRows;  // null: keys and references aren't checked
  const std::string& fileName;
};

}  // namespace

std::vector<ConfigRows::Fault> ConfigRows::FindMissingRows() const {
  std::vector<Fault> faults;
  for (const RowReference& reference : rowReferences) {
    const auto hasRow = [&](std::string_view sheet) { return fileOfRow.contains({sheet, reference.id}); };
    // One sheet with this key is enough, even if the entry's kind suggests another one.
    if (std::ranges::any_of(reference.sheets, hasRow)) continue;
    std::string sheetNames;  // "Item or BoxItem"
    for (const std::string_view sheet : reference.sheets) (sheetNames += sheetNames.empty() ? "" : " or ") += sheet;
    faults.push_back({reference.file, Format("{0}, which is no row of {1}", reference.description, sheetNames)});
  }
  return faults;
}

std::string WriteConfigBlob(std::string_view text, ConfigRows* allRows, const std::string& fileName) {
  Writer writer(allRows, fileName);
  for (const std::string_view line : Split(text, '\n')) {
    try {
      // The first wrong line ends the writing, and no partial blob is returned. But `allRows`
      // keeps what the lines before it have added.
      writer.WriteLine(line);
    } catch (const Failure& failure) { throw Failure(Format("line {0}: {1}", writer.lineNumber, failure.what())); }
  }
  return writer.blob;
}
