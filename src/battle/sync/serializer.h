// The battle's own records as bytes: the fields one after the other, without tags or names, little-endian everywhere.
// So the reader has to know which types were written.
//
//   text                 32-bit length, UTF-8
//   list                 16-bit count, the elements
//   record               a byte: 1 if it is null, else 0 and its fields
//
// An absent list is written like an empty one. If the count is 0, lists of bytes and of records are read as absent, and
// all others as empty.
#pragma once

#include <bit>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "platform/failure.h"
#include "platform/fixed.h"
#include "platform/object.h"

class Serializer;
class Deserializer;

class ISerializable {
 public:
  virtual void Serialize(Serializer& writer) const = 0;
  virtual void Deserialize(Deserializer& reader) = 0;

 protected:
  ~ISerializable() = default;
};

using ByteArray = std::optional<std::vector<uint8_t>>;

template <class T>
concept Arithmetic = std::is_arithmetic_v<T>;

class Serializer {
 public:
  static constexpr int InitialSize = 64;
  explicit Serializer(int initialSize = InitialSize) : _data(std::size_t(initialSize), 0) {}
  // Takes over the bytes. With `append`, it writes behind them, otherwise over them from the start.
  static Serializer FromBytes(std::string bytes, bool append);

  template <Arithmetic T>
  void Write(T value) {
    char bytes[sizeof(T)];
    const uint64_t bits = Bits(value);
    for (std::size_t i = 0; i < sizeof(T); ++i) bytes[i] = char(bits >> (8 * i));
    Append({bytes, sizeof(T)});
  }
  void Write(FP value) { Write(value.raw); }
  void Write(TSVector2 value) { Write(value.x), Write(value.y); }
  void Write(TSVector value) { Write(value.x), Write(value.y), Write(value.z); }
  void Write(std::string_view value);
  template <class T>
  void Write(const Ref<T>& record) {
    Write(!record);
    if (record) record->Serialize(*this);
  }
  template <class T>
  void Write(const std::vector<T>& list) {
    WriteCount(list.size());
    for (const auto& element : list) Write(element);
  }
  template <class T>
  void Write(const std::optional<std::vector<T>>& list) {
    list ? Write(*list) : WriteCount(0);
  }
  void WriteBytes_255(const ByteArray& bytes);  // with an 8-bit count: at most 255 bytes

  void ResizeIfNeed(int newSize);
  void Reset(int size = 0) { ResizeIfNeed(size), _position = 0; }
  void SetPosition(int pos) { _position = pos; }
  int Length() const { return _position; }
  int Capacity() const { return int(_data.size()); }
  const std::string& Data() const { return _data; }  // the whole buffer; only Length() bytes are written
  std::string CopyData() const { return _data.substr(0, std::size_t(_position)); }

  // --- nothing here calls these
  static Serializer FromString(std::string_view value);

 private:
  template <class T>
  static uint64_t Bits(T value) {
    if constexpr (std::is_same_v<T, float>)
      return std::bit_cast<uint32_t>(value);
    else if constexpr (std::is_same_v<T, double>)
      return std::bit_cast<uint64_t>(value);
    else
      return uint64_t(value);
  }
  void Append(std::string_view bytes);
  void WriteCount(std::size_t count);

  std::string _data;
  int _position = 0;
};

// Reads a buffer that belongs to the caller and has to outlive the reader. Reading past the buffer's end throws a
// Failure. Then the position stays where it was, except after records: it stays behind the fields that were read.
class Deserializer {
 public:
  Deserializer() = default;
  explicit Deserializer(std::string_view source) { SetSource(source); }
  Deserializer(std::string_view source, int offset, int end) { SetSource(source, offset, end); }
  void SetSource(std::string_view source) { SetSource(source, 0, int(source.size())); }
  void SetSource(std::string_view source, int offset, int end);  // both are positions in `source`
  void SetSource(const Serializer& dataWriter) { SetSource(dataWriter.Data(), 0, dataWriter.Length()); }

  template <Arithmetic T>
  T Peek() const {
    return ValueOf<T>(At(0, sizeof(T)));
  }
  template <Arithmetic T>
  T Read() {
    const T value = Peek<T>();
    _position += int(sizeof(T));
    return value;
  }
  template <Arithmetic T>
  bool TryRead(T& value) {  // false, with value 0: too few bytes are left
    const bool enough = AvailableBytes() >= int(sizeof(T));
    value = enough ? Read<T>() : T();
    return enough;
  }
  bool ReadBoolean() { return Read<bool>(); }
  uint8_t ReadByte() { return Read<uint8_t>(); }
  int16_t ReadInt16() { return Read<int16_t>(); }
  uint16_t ReadUInt16() { return Read<uint16_t>(); }
  int32_t ReadInt32() { return Read<int32_t>(); }
  int64_t ReadInt64() { return Read<int64_t>(); }
  float ReadSingle() { return Read<float>(); }
  FP ReadFP() { return FP::FromRaw(ReadInt64()); }
  TSVector2 ReadTSVector2();

  std::string ReadString();
  // Up to maxLength UTF-16 units. "" if the text is longer: then the position is behind the text's length, and not
  // behind the text.
  std::string ReadString(int maxLength);
  std::string PeekString() const;
  std::string PeekString(int maxLength) const;
  bool TryReadString(std::optional<std::string>& value);

  ByteArray ReadBytes() { return ReadBytes(2); }  // with a 16-bit count
  ByteArray ReadBytes_255() { return ReadBytes(1); }
  template <class T>
  std::vector<T> ReadArray() {  // of numbers or texts
    return AllOrNothing([this] {
      std::vector<T> list;
      for (int count = ReadUInt16(); count > 0; --count) {
        if constexpr (std::is_same_v<T, std::string>)
          list.push_back(ReadString());
        else
          list.push_back(Read<T>());
      }
      return list;
    });
  }
  template <class T>
  Ref<T> ReadRef() {
    if (ReadBoolean()) return nullptr;
    const Ref<T> record = Make<T>();
    record->Deserialize(*this);
    return record;
  }
  template <class T>
  std::optional<std::vector<Ref<T>>> ReadList() {
    const int count = ReadUInt16();
    if (count == 0) return {};
    std::vector<Ref<T>> list;
    while (int(list.size()) < count) list.push_back(ReadRef<T>());
    return list;
  }

  std::string GetRemainingBytes();
  void Clear() { *this = {}; }

  bool IsNull() const { return _data.data() == nullptr; }
  bool IsEnd() const { return _position == _dataSize; }
  int AvailableBytes() const { return _dataSize - _position; }
  int Position() const { return _position; }
  void SetPosition(int pos) { _position = pos; }

  // --- nothing here calls these
  bool TryReadStringArray(std::optional<std::vector<std::string>>& value);
  std::string GetBytes(int count);
  bool SkipLen(int64_t len);
  std::string_view RawData() const { return _data; }
  int RawDataSize() const { return _dataSize; }
  int UserDataOffset() const { return _offset; }
  int UserDataSize() const { return _dataSize - _offset; }
  TSVector ReadTSVector3();

 private:
  template <class T>
  static T ValueOf(std::string_view bytes) {
    uint64_t bits = 0;
    for (std::size_t i = 0; i < sizeof(T); ++i) bits |= uint64_t(uint8_t(bytes[i])) << (8 * i);
    if constexpr (std::is_same_v<T, bool>)
      return bits != 0;
    else if constexpr (std::is_same_v<T, float>)
      return std::bit_cast<float>(uint32_t(bits));
    else if constexpr (std::is_same_v<T, double>)
      return std::bit_cast<double>(bits);
    else
      return T(bits);
  }
  // Runs `read`. If it fails halfway, the position is set back to where it was before.
  template <class ReadAll>
  auto AllOrNothing(ReadAll read) {
    const int before = _position;
    try {
      return read();
    } catch (const Failure&) {
      _position = before;
      throw;
    }
  }
  std::string_view At(int ahead, int64_t size) const;  // `size` bytes, from `ahead` bytes behind the position on
  ByteArray ReadBytes(int countSize);                  // the count has 1 or 2 bytes

  std::string_view _data;
  int _position = 0;
  int _dataSize = 0, _offset = 0;  // positions in _data: the end and the start of what the caller wants to be read
};
