#include "config/blob.h"

#include <algorithm>
#include <cstring>

#include "platform/failure.h"
#include "platform/text.h"

namespace {

enum Wire { varint, fixed64, sized, startGroup, endGroup, fixed32 };

[[noreturn]] void Damaged(const char* what) { throw Failure(std::string("the config blob is damaged: ") + what); }

class Bytes {
 public:
  explicit Bytes(std::string_view bytes) : at(bytes.data()), end(at + bytes.size()) {}
  bool AtEnd() const { return at == end; }
  const char* Position() const { return at; }

  uint64_t Number() {
    if (at < end && uint8_t(*at) < 0x80) return uint8_t(*at++);
    uint64_t number = 0;
    for (int shift = 0; shift < 70; shift += 7) {
      if (at == end) Damaged("a number without an end");
      const auto byte = uint8_t(*at++);
      number |= uint64_t(byte & 0x7F) << shift;
      if (byte < 0x80) return number;
    }
    Damaged("a number that is too long");
  }
  std::string_view Take(uint64_t length) {
    if (length > uint64_t(end - at)) Damaged("a length beyond its end");
    const std::string_view taken(at, std::size_t(length));
    at += length;
    return taken;
  }
  uint32_t Word() {
    uint32_t word;
    std::memcpy(&word, Take(4).data(), 4);
    return word;
  }
  void Skip(uint64_t key) {
    int depth = 0;                           // of groups, which may lie in each other as deep as they like
    for (;;) {
      if (key >> 3 == 0) Damaged("a field without a number");
      switch (key & 7) {
        case varint: Number(); break;
        case fixed64: Take(8); break;
        case sized: Take(Number()); break;
        case startGroup: ++depth; break;
        case endGroup:
          if (--depth < 0) Damaged("the end of a group that never began");
          break;
        case fixed32: Take(4); break;
        default: Damaged("a field of no known kind");
      }
      if (depth == 0) return;
      key = Number();
    }
  }

 private:
  const char *at, *end;
};

// Nearly all texts are plain or well-formed: they are only looked through.
bool IsUtf8(std::string_view text) {
  const char *at = text.data(), *end = at + text.size();
  while (at < end) {
    uint64_t eight;
    if (end - at >= 8 && (std::memcpy(&eight, at, 8), (eight & 0x8080808080808080) == 0)) {
      at += 8;
      continue;
    }
    const auto first = uint8_t(*at);
    const auto next = [&](int i) { return end - at > i ? uint8_t(at[i]) : uint8_t(0); };
    const auto follows = [&](int i) { return (next(i) & 0xC0) == 0x80; };
    if (first < 0x80) {
      at += 1;
    } else if (first >= 0xE0 && first < 0xF0 && follows(1) && follows(2) && (first != 0xE0 || next(1) >= 0xA0) &&
               (first != 0xED || next(1) < 0xA0)) {
      at += 3;
    } else if (first >= 0xC2 && first < 0xE0 && follows(1)) {
      at += 2;
    } else if (first >= 0xF0 && first < 0xF5 && follows(1) && follows(2) && follows(3) &&
               (first != 0xF0 || next(1) >= 0x90) && (first != 0xF4 || next(1) < 0x90)) {
      at += 4;
    } else {
      return false;
    }
  }
  return true;
}

}  // namespace

struct ConfigBlob::Reader {
  ConfigBlob& blob;

  void ReadRow(std::string_view source, const ConfigSheet& sheet, char* row) {
    std::memset(row, 0, sheet.size);
    Bytes bytes(source);
    while (!bytes.AtEnd()) {
      const char* const start = bytes.Position();
      const uint64_t key = bytes.Number(), tag = key >> 3;
      if (tag == 0 || tag > sheet.fields.size()) {
        bytes.Skip(key);
        blob.extensions[row].append(start, bytes.Position());
        continue;
      }
      const ConfigField& field = sheet.fields[tag - 1];
      if (field.isText) {
        if ((key & 7) != sized) Damaged("a text field that holds none");
        std::string_view text = bytes.Take(bytes.Number());
        if (!IsUtf8(text)) text = blob.repaired.emplace_back(ToUtf8(ToUtf16(text)));
        TextAt(row, field) = text;
      } else {
        switch (key & 7) {
          case varint: IntAt(row, field) = int32_t(bytes.Number()); break;
          case fixed32: IntAt(row, field) = int32_t(bytes.Word()); break;
          case fixed64: IntAt(row, field) = int32_t(bytes.Word()), bytes.Take(4); break;
          default: Damaged("a number field that holds none");
        }
      }
    }
  }
};

ConfigBlob::ConfigBlob(std::string source) : bytes(std::move(source)), keys(configSheets.size()) {
  std::vector<std::vector<std::string_view>> found(configSheets.size());
  std::size_t needed = 0;
  for (Bytes root(bytes); !root.AtEnd();) {
    const char* const start = root.Position();
    const uint64_t key = root.Number(), tag = key >> 3;
    if (tag == 0 || tag > configSheets.size()) {
      root.Skip(key);
      extensions[nullptr].append(start, root.Position());
      continue;
    }
    if ((key & 7) != sized) Damaged("a sheet that holds no rows");
    found[tag - 1].push_back(root.Take(root.Number()));
    needed += configSheets[tag - 1].size;
    // An empty row takes two bytes here and some hundred there: real sheets are far from that.
    if (needed > 16 * bytes.size() + (1 << 22)) Damaged("more rows than its size explains");
  }
  Reader reader{*this};
  for (std::size_t i = 0; i < found.size(); ++i) {
    if (found[i].empty()) continue;
    const ConfigSheet& sheet = configSheets[i];
    char* row = rows.emplace_back(new char[found[i].size() * sheet.size]).get();
    // Every Sheet is a pointer and a count, whatever its rows are.
    const Sheet<char> list(row, found[i].size());
    static_assert(sizeof(Sheet<char>) == sizeof(Sheet<TItem>) && sizeof(TAllGameCfg) % sizeof(Sheet<char>) == 0);
    std::memcpy(reinterpret_cast<char*>(&config) + i * sizeof list, &list, sizeof list);
    const char* const first = row;
    for (const std::string_view source : found[i]) reader.ReadRow(source, sheet, row), row += sheet.size;
    MakeIndex(int(i), first, found[i].size());
  }
}

void ConfigBlob::MakeIndex(int sheet, const char* first, std::size_t count) {
  std::vector<Key>& index = keys[std::size_t(sheet)];
  const ConfigSheet& info = configSheets[std::size_t(sheet)];
  index.resize(count);
  for (std::size_t i = 0; i < count; ++i) {
    int32_t key;
    std::memcpy(&key, first + i * info.size + info.key, sizeof key);
    index[i] = {key, uint32_t(i)};
  }
  if (!std::ranges::is_sorted(index, {}, &Key::key)) std::ranges::stable_sort(index, {}, &Key::key);
}

const void* ConfigBlob::FindRow(int sheet, int key) const {
  const std::vector<Key>& index = keys[std::size_t(sheet)];
  const auto found = std::ranges::lower_bound(index, key, {}, &Key::key);
  if (found == index.end() || found->key != key) return nullptr;
  Sheet<char> list;
  std::memcpy(&list, reinterpret_cast<const char*>(&config) + std::size_t(sheet) * sizeof list, sizeof list);
  return list.begin() + std::size_t(found->row) * configSheets[std::size_t(sheet)].size;
}

std::string_view ConfigBlob::Extension(const void* row) const {
  const auto extension = extensions.find(row);
  return extension == extensions.end() ? std::string_view() : extension->second;
}
