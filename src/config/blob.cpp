#include "config/blob.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "platform/formats/protobuf.h"
#include "platform/text.h"

using namespace Protobuf;

namespace {

constexpr std::size_t block = 64;

// True if the first `count` characters are ASCII; at most 64. It always reads 64 bytes: texts have all lengths, and the
// processor would lose more time by mispredicting the end of a loop than by reading the rest.
bool IsAscii(const char* text, std::size_t count) {
  // 64 bytes with the highest bit set, and then 64 zeros. From 64 - count on, it is a mask for the first `count` bytes.
  static constexpr auto highest = [] {
    std::array<char, 2 * block> bits{};
    std::fill_n(bits.begin(), block, char(0x80));
    return bits;
  }();
  uint64_t found = 0;
  for (std::size_t i = 0; i < block; i += 8) {
    uint64_t eight, counted;
    std::memcpy(&eight, text + i, 8);
    std::memcpy(&counted, highest.data() + block - count + i, 8);
    found |= eight & counted;
  }
  return found == 0;
}

// readable: the end of the memory that may be read, at the end of the text or behind it.
bool IsUtf8(std::string_view text, const char* readable) {
  const char *at = text.data(), *end = at + text.size();
  for (; readable - at >= std::ptrdiff_t(block); at += block) {  // nearly all texts are ASCII
    const std::size_t count = std::min(std::size_t(end - at), block);
    if (!IsAscii(at, count)) break;
    if (count < block) return true;
  }
  while (at < end) {
    const auto first = uint8_t(*at);  // tells the length of the character
    const auto byte = [&](int i) { return end - at > i ? uint8_t(at[i]) : uint8_t(0); };
    const auto continues = [&](int i) { return (byte(i) & 0xC0) == 0x80; };
    // The comparisons of byte 1 exclude characters that are encoded too long, surrogates, and numbers above 0x10FFFF.
    if (first < 0x80) {
      // Skips up to eight ASCII characters at once; near the end of the text only one, by the value here.
      uint64_t eight = 0x8000;
      if (end - at >= 8) std::memcpy(&eight, at, 8);
      at += std::countr_zero(eight & 0x8080808080808080) / 8;
    } else if (first >= 0xE0 && first < 0xF0 && continues(1) && continues(2) && (first != 0xE0 || byte(1) >= 0xA0) &&
               (first != 0xED || byte(1) < 0xA0)) {
      at += 3;
    } else if (first >= 0xC2 && first < 0xE0 && continues(1)) {
      at += 2;
    } else if (first >= 0xF0 && first < 0xF5 && continues(1) && continues(2) && continues(3) &&
               (first != 0xF0 || byte(1) >= 0x90) && (first != 0xF4 || byte(1) < 0x90)) {
      at += 4;
    } else {
      return false;
    }
  }
  return true;
}

}  // namespace

// Calls onRow with the sheet's index and the bytes of each row, in the order of the blob, and onUnknown with each other
// field.
template <class OnRow, class OnUnknown = void (*)(std::string_view)>
static void ForEachRow(
    std::string_view blob, OnRow onRow, OnUnknown onUnknown = [](std::string_view) {}) {
  for (Reader bytes(blob); !bytes.AtEnd();) {
    const char* const start = bytes.Position();
    const uint64_t key = bytes.ReadVarint(), tag = key >> 3;
    if (tag == 0 || tag > configSheets.size()) {
      bytes.Skip(key);
      onUnknown(std::string_view(start, bytes.Position()));
    } else if ((key & 7) == lengthDelimited) {
      onRow(std::size_t(tag) - 1, bytes.ReadBytes(bytes.ReadVarint()));
    } else {
      ThrowDamaged("a sheet that holds no rows");
    }
  }
}

// The text, or a repaired copy if it isn't UTF-8.
static std::string_view ValidText(std::string_view text, const char* readable, std::pmr::memory_resource& memory) {
  if (IsUtf8(text, readable)) return text;
  const std::string repaired = ToUtf8(ToUtf16(text));
  char* const kept = static_cast<char*>(memory.allocate(repaired.size(), 1));
  std::ranges::copy(repaired, kept);
  return {kept, repaired.size()};
}

// Reads the fields of a row into its struct. readable: as for IsUtf8.
static void ReadRow(std::string_view source, const char* readable, const ConfigSheet& sheet, char* row,
                    std::pmr::memory_resource& memory) {
  for (Reader bytes(source); !bytes.AtEnd();) {
    const uint64_t key = bytes.ReadVarint(), tag = key >> 3;
    if (tag == 0 || tag > sheet.fields.size()) {
      bytes.Skip(key);
      continue;
    }
    const ConfigField& field = sheet.fields[tag - 1];
    if (field.isText) {
      if ((key & 7) != lengthDelimited) ThrowDamaged("a text field that holds none");
      TextAt(row, field) = ValidText(bytes.ReadBytes(bytes.ReadVarint()), readable, memory);
    } else {
      switch (key & 7) {
        case varint: IntAt(row, field) = int32_t(bytes.ReadVarint()); break;
        case fixed32: IntAt(row, field) = int32_t(bytes.ReadFixed32()); break;
        case fixed64: IntAt(row, field) = int32_t(bytes.ReadFixed32()), bytes.ReadBytes(4); break;
        default: ThrowDamaged("a number field that holds none");
      }
    }
  }
}

ConfigBlob::ConfigBlob(std::string source) : bytes(std::move(source)), indexes(configSheets.size()) {
  std::vector<std::size_t> counts(configSheets.size());
  std::size_t neededMemory = 0;
  ForEachRow(bytes, [&](std::size_t sheet, std::string_view row) {
    ++counts[sheet], neededMemory += configSheets[sheet].size + sizeof(IndexEntry);
    for (std::size_t i = 0; i < row.size(); i += 64) __builtin_prefetch(row.data() + i + 1024);  // the next rows
  });
  // An empty row has two bytes in the blob and some hundred in memory, so a damaged blob could take all memory. Real
  // data stay far below this limit. The 16 MB are for small samples, which leave most columns out.
  if (neededMemory > 4 * bytes.size() + (16 << 20)) ThrowDamaged("more rows than its size explains");

  std::vector<char*> nextRow(configSheets.size());
  for (std::size_t i = 0; i < counts.size(); ++i) {
    if (counts[i] == 0) continue;
    const std::size_t size = counts[i] * configSheets[i].size;
    nextRow[i] = static_cast<char*>(memory.allocate(size, alignof(std::string_view)));
    std::memset(nextRow[i], 0, size);
    // Each Sheet is a pointer and a count, whatever its rows are. So `config` can be filled like an array.
    const Sheet<char> list(nextRow[i], counts[i]);
    static_assert(sizeof(Sheet<char>) == sizeof(Sheet<TItem>) && sizeof(TAllGameCfg) % sizeof(Sheet<char>) == 0);
    std::memcpy(reinterpret_cast<char*>(&config) + i * sizeof list, &list, sizeof list);
  }
  ForEachRow(bytes, [&](std::size_t sheet, std::string_view row) {
    ReadRow(row, bytes.data() + bytes.size(), configSheets[sheet], nextRow[sheet], memory);
    nextRow[sheet] += configSheets[sheet].size;
  });
  for (std::size_t i = 0; i < counts.size(); ++i) {
    if (counts[i] > 0) MakeIndex(int(i), nextRow[i] - counts[i] * configSheets[i].size, counts[i]);
  }
}

void ConfigBlob::MakeIndex(int sheet, const char* first, std::size_t count) {
  std::vector<IndexEntry>& index = indexes[std::size_t(sheet)];
  const ConfigSheet& info = configSheets[std::size_t(sheet)];
  index.resize(count);
  for (std::size_t i = 0; i < count; ++i) {
    int32_t key;
    std::memcpy(&key, first + i * info.size + info.key, sizeof key);
    index[i] = {key, uint32_t(i)};
  }
  if (!std::ranges::is_sorted(index, {}, &IndexEntry::key)) std::ranges::stable_sort(index, {}, &IndexEntry::key);
}

const void* ConfigBlob::FindRow(int sheet, int key) const {
  const std::vector<IndexEntry>& index = indexes[std::size_t(sheet)];
  const auto found = std::ranges::lower_bound(index, key, {}, &IndexEntry::key);
  if (found == index.end() || found->key != key) return nullptr;
  Sheet<char> list;
  std::memcpy(&list, reinterpret_cast<const char*>(&config) + std::size_t(sheet) * sizeof list, sizeof list);
  return list.begin() + std::size_t(found->row) * configSheets[std::size_t(sheet)].size;
}

std::string ConfigBlob::UnknownFields(const void* row) const {
  std::string unknown;
  std::vector<std::size_t> counts(configSheets.size());
  const auto ofRow = [&](std::size_t sheet, std::string_view source) {
    Sheet<char> list;
    std::memcpy(&list, reinterpret_cast<const char*>(&config) + sheet * sizeof list, sizeof list);
    if (list.begin() + counts[sheet]++ * configSheets[sheet].size != row) return;
    for (Reader fields(source); !fields.AtEnd();) {
      const char* const start = fields.Position();
      const uint64_t key = fields.ReadVarint();
      fields.Skip(key);
      if (key >> 3 > configSheets[sheet].fields.size()) unknown.append(start, fields.Position());
    }
  };
  ForEachRow(bytes, ofRow, [&](std::string_view field) {
    if (!row) unknown += field;
  });
  return unknown;
}
