// Defines Visit() of all records: it passes each field to a writer, a reader or a printer.
#include "proto/record_headers.inc"
#include "proto/tars_visitors.h"

#define RECORD(name, ...)                                                      \
  void name::Visit([[maybe_unused]] TarsWriter& visitor) const { __VA_ARGS__ } \
  void name::Visit([[maybe_unused]] TarsReader& visitor) { __VA_ARGS__ }       \
  void name::Visit([[maybe_unused]] TarsPrinter& visitor) const { __VA_ARGS__ }
#define F(tag, type, name, ...) visitor.Field(tag, #name, name, FieldRule::Plain);
#define REQUIRED(tag, type, name, ...) visitor.Field(tag, #name, name, FieldRule::Required);
#define SECRET(tag, type, name, ...) visitor.Field(tag, #name, name, FieldRule::Secret);
#define TSaleItem TUnsentSaleItem  // see proto/shop.h
#include "proto/all_records.inc"
#undef TSaleItem
