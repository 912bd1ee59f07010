/*
 * Splits a message into a flat list of fields and joins it again, without a schema, keeping order
 * and duplicates.
 */
#include "net/protobuf_pbc.h"

using namespace Protobuf;

PbcMessage protobuf_pbc::decode(std::string_view buffer, int length) {
  PbcMessage message;
  for (Reader fields(Reader(buffer).ReadBytes(uint64_t(length))); !fields.AtEnd();) {
    const uint64_t key = fields.ReadVarint();
    const std::string_view bytes = fields.Skip(key);
    Reader value(bytes);
    // Key 18, for example, is 2 << 3 | 2: field 2, length-delimited.
    PbcField& field = message.emplace_back(PbcField{key >> 3, WireType(key & 7)});
    if (field.kind == varint)
      field.value = value.ReadVarint();
    else
      field.bytes = field.kind == lengthDelimited ? value.ReadBytes(value.ReadVarint()) : bytes;
  }
  return message;
}

std::string protobuf_pbc::encode(const PbcMessage& message) {
  std::string bytes;
  for (const PbcField& field : message) {
    AppendVarint(bytes, field.number << 3 | field.kind);
    if (field.kind == varint) AppendVarint(bytes, field.value);
    if (field.kind == lengthDelimited) AppendVarint(bytes, field.bytes.size());
    // Empty for a varint. Fixed-size values and groups hold all bytes after their key, so they
    // need no length.
    bytes += field.bytes;
  }
  return bytes;
}
