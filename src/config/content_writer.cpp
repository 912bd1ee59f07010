#include "config/content_writer.h"

#include <algorithm>
#include <vector>

#include "config/records.h"
#include "platform/failure.h"
#include "platform/formats/protobuf.h"
#include "platform/text.h"

using namespace Protobuf;

namespace {

std::vector<std::string> Cells(std::string_view line) {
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

class Writer {
 public:
  Writer(ConfigKeys* known, const std::string& name) : known(known), name(name) {}
  void Line(std::string_view line) {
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
    if (columns.empty()) return Columns(cells);
    if (cells.size() != columns.size()) {
      throw Failure(Format("{0} cells under {1} columns", cells.size(), columns.size()));
    }
    std::string row;
    for (std::size_t i = 0; i < cells.size(); ++i) Cell(row, *columns[i], cells[i]);
    PutSized(blob, std::size_t(sheet - configSheets.begin()) + 1, row);
    if (known) Remember(cells);
  }
  std::string blob;

 private:
  void Remember(const std::vector<std::string>& cells) {
    if (sheet->name == "PktItem") return;  // its rows are found together
    const auto key = std::ranges::find_if(
        columns, [&](const ConfigField* column) { return !column->isText && column->offset == sheet->key; });
    if (key == columns.end()) return;
    const int number = ParseInt(cells[std::size_t(key - columns.begin())]).value();
    const auto [row, isNew] = known->try_emplace({sheet->name, number}, name);
    if (!isNew) throw Failure(Format("{0} has a row {1} already, in {2}", sheet->name, number, row->second));
  }
  void Columns(const std::vector<std::string>& names) {
    for (const std::string& name : names) {
      const ConfigField* const column = sheet->Find(name);
      if (!column) throw Failure(Format("{0} has no column {1}", sheet->name, name));
      if (std::ranges::count(columns, column) > 0)
        throw Failure(Format("{0} has the column {1} twice", sheet->name, name));
      columns.push_back(column);
    }
  }
  void Cell(std::string& row, const ConfigField& field, const std::string& cell) {
    const std::size_t tag = std::size_t(&field - sheet->fields.data()) + 1;
    if (field.isText) return PutSized(row, tag, cell);
    const auto number = ParseInt(cell);
    if (!number) throw Failure(std::string(field.name) + " takes a whole number, not " + cell);
    PutNumber(row, tag << 3 | varint);
    PutNumber(row, uint64_t(int64_t(*number)));
  }

  std::span<const ConfigSheet>::iterator sheet = configSheets.end();
  std::vector<const ConfigField*> columns;
  ConfigKeys* known;
  const std::string& name;
};

}  // namespace

std::string WriteConfigBlob(std::string_view text, ConfigKeys* known, const std::string& name) {
  Writer writer(known, name);
  int number = 0;
  for (const std::string_view line : Split(text, '\n')) {
    ++number;
    try {
      writer.Line(line);
    } catch (const Failure& failure) { throw Failure(Format("line {0}: {1}", number, failure.what())); }
  }
  return writer.blob;
}
