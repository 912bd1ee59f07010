/*
 * Builds a constant description of all sheets and their columns, by which generic code reaches
 * fields through offsets. The record lists are expanded twice with different macros, first into
 * the columns of each record and then into the offset of its key. The sheet list joins both with
 * the row size into one table, which configSheets exposes.
 */
#include "config/records.h"

#include <algorithm>
#include <array>
#include <cstddef>

#include "config/tables/activities.h"
#include "config/tables/bullets.h"
#include "config/tables/characters.h"
#include "config/tables/constants.h"
#include "config/tables/curves.h"
#include "config/tables/effects.h"
#include "config/tables/equipment.h"
#include "config/tables/events.h"
#include "config/tables/goods.h"
#include "config/tables/items.h"
#include "config/tables/levels.h"
#include "config/tables/skills.h"
#include "config/tables/texts.h"
#include "config/tables/town.h"
#include "config/tables/weapons.h"

namespace {

// clang-format off
// The records are standard layout, so that a field can be found by its offset.
#define RECORD(record)                                                       \
  static_assert(std::is_standard_layout_v<T##record>);                       \
  static_assert(std::is_trivially_copyable_v<T##record>);                    \
  struct Fields##record { using Record = T##record; static constexpr auto all = std::to_array<ConfigField>({
#define INT(field) {#field, uint16_t(offsetof(Record, field)), false},
#define TEXT(field) {#field, uint16_t(offsetof(Record, field)), true},
#define END }); };
// A key is also a normal int column in this pass, so it takes its place in the tag numbering.
#define KEY INT
#include "config/records/all.inc"
#include "config/records/end.inc"

// In this second pass only KEY leaves anything after the equals sign. A record therefore needs
// exactly one KEY: with none or two, this doesn't compile.
#define RECORD(record) struct Key##record { using Record = T##record; static constexpr uint16_t offset =
#define INT(field)
#define KEY(field) offsetof(Record, field)
#define TEXT(field)
#define END ; };
#include "config/records/all.inc"
#include "config/records/end.inc"

// The same list orders ConfigSheetIndex and TAllGameCfg, so an index means the same sheet in all
// three.
constexpr auto sheets = std::to_array<ConfigSheet>({
#define SHEET(record) {#record, uint16_t(sizeof(T##record)), Key##record::offset, Fields##record::all},
#include "config/sheet_list.inc"
});
// clang-format on

}  // namespace

const std::span<const ConfigSheet> configSheets = sheets;

const ConfigField* ConfigSheet::Find(std::string_view field) const {
  const auto found = std::ranges::find(fields, field, &ConfigField::name);
  return found == fields.end() ? nullptr : &*found;
}
