// The format of the messages between the battle and a development server. The server is another program, so the format
// must not change.
#include "battle/sync/serializer.h"

#include <gmock/gmock.h>

#include "battle/sync/compressor.h"

namespace {

struct Point : Object, ISerializable {
  int x = 0;
  void Serialize(Serializer& writer) const override { writer.Write(x); }
  void Deserialize(Deserializer& reader) override { x = reader.ReadInt32(); }
};

// A text that may contain zeros.
std::string operator""_b(const char* bytes, std::size_t size) { return {bytes, size}; }

template <class... T>
std::string SerializeAll(const T&... values) {
  Serializer writer;
  (writer.Write(values), ...);
  return writer.CopyData();
}

TEST(Serializer, WritesEachTypeInItsFixedFormat) {
  EXPECT_EQ(SerializeAll(true, int8_t(-1)), "\1"_b + "\xFF"_b);
  EXPECT_EQ(SerializeAll(uint16_t(0x102), 5), "\2\1"_b + "\5\0\0\0"_b);
  EXPECT_EQ(SerializeAll(int64_t(-2)), "\xFE\xFF\xFF\xFF\xFF\xFF\xFF\xFF"_b);
  EXPECT_EQ(SerializeAll(1.5f, 1.5), "\0\0\xC0\x3F"_b + "\0\0\0\0\0\0\xF8\x3F"_b);
  EXPECT_EQ(SerializeAll(FP(1)), "\0\0\0\0\1\0\0\0"_b);
  EXPECT_EQ(SerializeAll(TSVector{1, 2, 3}), SerializeAll(FP(1), FP(2), FP(3)));
  EXPECT_EQ(SerializeAll("abc", ""), "\3\0\0\0abc"_b + "\0\0\0\0"_b);            // a text has a 32-bit length
  EXPECT_EQ(SerializeAll(std::vector<int16_t>{1, 2}), "\2\0"_b + "\1\0\2\0"_b);  // a list has a 16-bit count
  EXPECT_EQ(SerializeAll(std::vector<std::string>{"a"}), "\1\0"_b + "\1\0\0\0a"_b);
  const Ref<Point> null, zero = Make<Point>();
  EXPECT_EQ(SerializeAll(null, zero), "\1"_b + "\0"_b + "\0\0\0\0"_b);  // a record has a flag: 1 if it is null
}

TEST(Serializer, ReadsBackWhatItWrote) {
  const Ref<Point> point = Make<Point>();
  point->x = 7;
  const std::string bytes = SerializeAll(TSVector2{0.5_fp, -1}, -1.5f, "hé", ByteArray({1, 2}), std::vector<int>{3, 4},
                                         std::vector<Ref<Point>>{nullptr, point}, point);
  Deserializer reader(bytes);
  EXPECT_EQ(reader.ReadTSVector2(), (TSVector2{0.5_fp, -1}));
  EXPECT_EQ(reader.ReadSingle(), -1.5f);
  EXPECT_EQ(reader.ReadString(), "hé");
  EXPECT_EQ(reader.ReadBytes(), ByteArray({1, 2}));
  EXPECT_THAT(reader.ReadArray<int>(), testing::ElementsAre(3, 4));
  const auto points = reader.ReadList<Point>();
  ASSERT_EQ(points->size(), 2u);
  EXPECT_FALSE((*points)[0]);
  EXPECT_EQ((*points)[1]->x, 7);
  EXPECT_EQ(reader.ReadRef<Point>()->x, 7);
  EXPECT_TRUE(reader.IsEnd());
}

// In this format, an empty list can't be told from an absent one. Bytes and records are read as absent, and numbers as
// empty.
TEST(Serializer, ReadsACountOf0AsAbsentOrAsEmptyDependingOnTheType) {
  const std::string zeros(8, '\0');  // enough for all counts
  Deserializer reader(zeros);
  EXPECT_FALSE(reader.ReadBytes());
  EXPECT_FALSE(reader.ReadBytes_255());
  EXPECT_FALSE(reader.ReadList<Point>());
  EXPECT_TRUE(reader.ReadArray<int>().empty());
}

TEST(Serializer, RefusesListsThatAreTooLongForTheirCount) {
  Serializer writer;
  writer.WriteBytes_255(std::vector<uint8_t>(255));
  EXPECT_EQ(writer.Length(), 256);  // with the count
  EXPECT_THROW(writer.WriteBytes_255(std::vector<uint8_t>(256)), Failure);
  EXPECT_THROW(writer.Write(std::vector<uint8_t>(65536)), Failure);
  EXPECT_EQ(writer.Length(), 256);  // nothing was written
}

TEST(Serializer, DoublesItsBufferWhenItIsFull) {
  Serializer writer;  // begins with 64 bytes
  for (int i = 0; i < 64; ++i) writer.Write(uint8_t(i));
  EXPECT_EQ(writer.Capacity(), 64);
  writer.Write(uint8_t(64));
  EXPECT_EQ(writer.Capacity(), 128);
}

TEST(Serializer, WritesOverOrBehindBytesThatItIsGiven) {
  constexpr bool append = true;
  Serializer overwriting = Serializer::FromBytes("abcd", !append);
  overwriting.Write(uint8_t('x'));
  EXPECT_EQ(overwriting.Data(), "xbcd");   // the whole buffer
  EXPECT_EQ(overwriting.CopyData(), "x");  // only what was written
  Serializer appending = Serializer::FromBytes("abcd", append);
  appending.Write(uint8_t('x'));
  EXPECT_EQ(appending.CopyData(), "abcdx");
}

TEST(Deserializer, ThrowsAndKeepsItsPositionWhenTheBufferEnds) {
  const std::string bytes = "\5\0ab"_b;  // as a list, it says that it has five elements
  Deserializer reader(bytes);
  EXPECT_THROW(reader.ReadInt64(), Failure);
  EXPECT_THROW(reader.ReadString(), Failure);
  EXPECT_THROW(reader.ReadBytes(), Failure);
  EXPECT_THROW(reader.ReadArray<uint8_t>(), Failure);
  EXPECT_THROW(reader.ReadTSVector3(), Failure);
  int64_t number = 1;
  EXPECT_FALSE(reader.TryRead(number));
  EXPECT_EQ(number, 0);
  EXPECT_EQ(reader.Position(), 0);
  EXPECT_TRUE(reader.SkipLen(4) && reader.IsEnd());
  EXPECT_THROW(reader.SkipLen(1), Failure);
  EXPECT_EQ(reader.Position(), 4);
}

TEST(Deserializer, LimitsTextsByCharactersAndNotByBytes) {
  const std::string bytes = SerializeAll("中文");  // a length of four bytes, and two characters of three bytes each
  Deserializer strict(bytes), generous(bytes);
  EXPECT_EQ(generous.ReadString(2), "中文");
  EXPECT_EQ(generous.Position(), 10);
  EXPECT_EQ(strict.ReadString(1), "");
  EXPECT_EQ(strict.Position(), 4);  // the caller has to skip a text that is too long
}

TEST(Compressor, UnpacksWhatItPackedAndRefusesDamagedOrHugeData) {
  std::string large;
  for (int i = 0; i < 50000; ++i) large += std::to_string(i);
  for (const std::string& data : {std::string(), std::string("abc"), large}) {
    EXPECT_EQ(Compressor::Decompress(Compressor::Compress(data)), data);
  }
  EXPECT_EQ(Compressor::Decompress("\x4B\x4C\x4A\x06\x00"_b), "abc");  // raw deflate, as other programs pack it
  // Of a Serializer, only the 7 bytes that were written count, and not its whole buffer of 64.
  EXPECT_EQ(Compressor::Compress(Serializer::FromString("abc")), Compressor::Compress("\3\0\0\0abc"_b));

  const std::string packed = Compressor::Compress(large);
  EXPECT_THROW(Compressor::Decompress(packed.substr(0, packed.size() / 2)), Failure);
  EXPECT_THROW(Compressor::Decompress("\xFF\xFF"), Failure);
  EXPECT_THROW(Compressor::Decompress(""), Failure);
  const std::string huge(Compressor::maxInflatedSize + 1, 'a');
  EXPECT_THROW(Compressor::Decompress(Compressor::Compress(huge)), Failure);
}

}  // namespace
