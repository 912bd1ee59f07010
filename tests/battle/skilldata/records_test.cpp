// Files of the skill editor, as hexadecimal bytes: "08 05" is the value 5 for the key 8, and "3A 02 08 03" is a record
// of 2 bytes for the key 0x3A. skill_records.cpp has the keys as decimal numbers.
#include <gmock/gmock.h>

#include "battle/skilldata/map_records.h"
#include "platform/failure.h"

using namespace QVSkillEditor;

namespace {

// "08 FF" as bytes.
std::string FromHex(std::string_view hex) {
  std::string bytes;
  for (std::size_t i = 0; i + 1 < hex.size(); i += 3)
    bytes += char(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  return bytes;
}

std::string ToHex(std::string_view bytes) {
  std::string hex;
  for (const char byte : bytes) {
    char digits[4];
    std::snprintf(digits, sizeof(digits), "%02X ", uint8_t(byte));
    hex += digits;
  }
  if (!hex.empty()) hex.pop_back();
  return hex;
}

template <class R>
Ref<R> Read(std::string_view hex) {
  return R::Deserialize(FromHex(hex));
}
template <class R>
std::string Write(const Ref<R>& record) {
  return ToHex(R::SerializeToBytes(*record));
}
template <class R>
std::string ReadAndWrite(std::string_view hex) {
  return Write(Read<R>(hex));
}

std::string FailureOf(const std::function<void()>& call) {  // "none": it doesn't fail
  try {
    call();
  } catch (const Failure& failure) { return failure.what(); }
  return "none";
}

TEST(SkillRecords, WritesAllNumbersButNoAbsentText) {
  EXPECT_EQ(Write(Make<Skill>()), "08 00 10 00 18 00 20 00 28 00 30 00");
  EXPECT_EQ(Write(Make<ContentValue>()), "08 00 10 00 25 00 00 00 00");
  EXPECT_EQ(Write(Make<SkillAction>()), "08 00 10 00 18 00");
  EXPECT_EQ(Write(Make<SkillShapeNew>()), "08 00 15 00 00 00 00 1D 00 00 00 00 25 00 00 00 00 2D 00 00 00 00");
  EXPECT_EQ(Write(Make<SkillParticle>()), "08 00 10 00 18 00 2D 00 40 00 44 00 48 00");
  EXPECT_EQ(Write(Make<SkillParticleEmitter>()), "08 00 10 00 18 00 20 00 38 00");
  EXPECT_EQ(Write(Make<SkillEvent>()), "08 00 10 00");
  EXPECT_EQ(Write(Make<SkillIDS>()), "");
  EXPECT_EQ(Write(Make<MapEvent>()), "08 00 10 00 30 00 38 00");
  EXPECT_EQ(Write(Make<MapTrigger>()), "08 00 10 00 18 00 35 00 00 00 00 60 00");
  EXPECT_EQ(Write(Make<EffectConfig>()), "18 00 30 00");
  EXPECT_EQ(Write(Make<MapEventData>()), "");
}

TEST(SkillRecords, WritesTheSameBytesThatItHasRead) {
  const char* const floats = "0D 00 00 80 3F 15 00 00 00 40 1D 00 00 40 40";  // 1, 2, 3
  EXPECT_EQ(ReadAndWrite<Vector3f>(floats), floats);
  const char* const integers = "08 FF FF FF FF FF FF FF FF FF 01 10 05";  // -1, 5
  EXPECT_EQ(ReadAndWrite<Vector2i>(integers), integers);
  const char* const fixedNumbers =
      "08 03 15 E8 03 00 00 1D 18 FC FF FF 25 01 00 00 00 2D FF FF FF 7F";  // 1, -1, 0.001, the largest
  EXPECT_EQ(ReadAndWrite<SkillShapeNew>(fixedNumbers), fixedNumbers);
  const char* const texts = "0A 06 0A 01 61 12 01 62 0A 02 12 00";  // a record with "a" and "b", and one with ""
  EXPECT_EQ(ReadAndWrite<SkillIDS>(texts), texts);
  // After the two enums: "x", 2, and a record with 37 and 5.
  const char* const enums = "08 07 10 E8 07 1A 01 78 28 02 32 04 10 25 20 05";  // CALL; an action that has no name
  EXPECT_EQ(ReadAndWrite<MapActionTrigger>(enums), enums);
  const char* const nestedRecords = "08 09 2A 08 08 09 2A 04 08 01 12 00";
  EXPECT_EQ(ReadAndWrite<MapEventCondition>(nestedRecords), nestedRecords);
  const char* const listOfNumbers = "08 01 10 02 1D 00 00 80 3F 28 05 28 FF FF FF FF FF FF FF FF FF 01";  // 5, -1
  EXPECT_EQ(ReadAndWrite<MapTiles>(listOfNumbers), listOfNumbers);
}

// Three of a particle's keys have the type of another kind of value.
TEST(SkillRecords, ReadsTheIrregularKeysOfParticles) {
  const Ref<SkillParticle> particle = Read<SkillParticle>(
      "2A 01 35 "        // Effect
      "2D E8 07 "        // HurtInterval, irregular
      "2F 02 31 32 "     // HitEffect, irregular
      "32 02 08 01 "     // Path
      "40 01 "           // IsBullet
      "44 01 "           // FollowTarget, irregular
      "48 01 63 "        // HitBuffs: one number
      "48 03 0A 14 1E "  // HitBuffs again: three numbers, which replace the first one
      "28 09");          // an unknown field
  EXPECT_EQ(particle->Effect, "5");
  EXPECT_EQ(particle->HurtInterval, 1000);
  EXPECT_EQ(particle->HitEffect, "12");
  EXPECT_EQ(particle->Path->pathType, SkillPath::PathType::LINE);
  EXPECT_TRUE(particle->IsBullet && particle->FollowTarget);
  EXPECT_THAT(*particle->HitBuffs, testing::ElementsAre(10, 20, 30));
  EXPECT_FALSE(Read<SkillParticle>("08 01")->HitBuffs);
  EXPECT_EQ(Read<SkillParticle>("48 FF FF FF FF 0F 08 04")->Id, 4);  // after HitBuffs with a negative count: no numbers
}

TEST(SkillRecords, KeepsFieldsThatTheDataDoesNotSet) {
  // Id 5, skillType 1 and an action; then TargetMask 2 and another action. The enumeration skillType is 0 again.
  const Ref<Skill> skill = Read<Skill>("08 05 10 01 3A 02 08 03");
  Skill::Deserialize(FromHex("18 02 3A 02 08 04"), *skill);
  EXPECT_EQ(Write(skill), "08 05 10 00 18 02 20 00 28 00 30 00 3A 06 08 03 10 00 18 00 3A 06 08 04 10 00 18 00");

  // A single record that comes twice is one record, whose enumerations are 0 again.
  const Ref<ContentValue> value = Read<ContentValue>("2A 05 0D 00 00 80 3F 2A 05 15 00 00 00 40");
  EXPECT_EQ(value->Vector3Value->X, 1);
  EXPECT_EQ(value->Vector3Value->Y, 2);
  const Ref<SkillParticle> particle = Read<SkillParticle>("32 06 08 01 10 01 1A 00 32 02 1A 00");
  EXPECT_EQ(particle->Path->pathType, SkillPath::PathType::NONE);
  EXPECT_EQ(particle->Path->Args.size(), 2u);

  // ExecuteCount (key 30) and Interception (key 38) have defaults, which each read sets again.
  const Ref<MapEvent> event = Read<MapEvent>("08 05 30 03 38 01 40 02");
  MapEvent::Deserialize("", *event);
  EXPECT_EQ(Write(event), "08 05 10 00 30 01 38 00");
  EXPECT_EQ(Read<MapAudioSource>("")->MaxDistance, 15);
}

TEST(SkillRecords, SkipsUnknownFields) {
  const char* const skillTypeAndUnknown[] = {
      // "10 01" is the skillType
      "0A 02 08 07 10 01",                                // a text, though this field number is that of Id
      "88 00 63 10 01",                                   // a key of two bytes
      "5D 01 02 03 04 59 01 02 03 04 05 06 07 08 10 01",  // values of four and of eight bytes
      "10 01 5A 7F 00",                                   // a text that is longer than the file
  };
  for (const char* const hex : skillTypeAndUnknown) {
    EXPECT_EQ(ReadAndWrite<Skill>(hex), "08 00 10 01 18 00 20 00 28 00 30 00") << hex;
  }
  const char* const longerThanItsRecord = "3A 04 59 01 02 03 10 01";
  EXPECT_EQ(FailureOf([&] { Read<Skill>(longerThanItsRecord); }), "Read past max limit");
  // The inner record doesn't know the key 4A. It must not be taken for a field of the outer record.
  EXPECT_EQ(ReadAndWrite<Skill>("3A 03 4A 01 00 08 02"), "08 02 10 00 18 00 20 00 28 00 30 00 3A 06 08 00 10 00 18 00");
}

TEST(SkillRecords, RefusesDamagedData) {
  struct {
    const char *hex, *failure;
  } const cases[] = {
      {"00", "Invalid field id: 0, something went wrong in the stream"},
      {"07", "Invalid field id: 0, something went wrong in the stream"},
      {"80 00", "Invalid field id: 0, something went wrong in the stream"},
      {"0B", "Unknown wire type: 3"},
      {"08", "Stream ended too early"},
      {"08 FF FF FF FF FF FF FF FF FF 02", "Got larger VarInt than 64 bit unsigned"},
      {"3A FF FF FF FF 10", "Got larger VarInt than 32bit unsigned"},
      {"3A 01 08 05", "Read past max limit"},
      {"3A 7F 08 05", "the data ends before its record"},
      {"3A 04 22 02 08 02", "Invalid boolean value"},
      {"3A 07 22 05 1A 09 61 62 63", "Expected 6 got 3"},
      {"3A 05 22 03 25 00 00", "the data ends before its record"},
  };
  for (const auto& [hex, failure] : cases) {
    EXPECT_EQ(FailureOf([&, &hex = hex] { Read<Skill>(hex); }), failure) << hex;
  }
  EXPECT_NE(FailureOf([] { Skill::Deserialize(std::optional<std::string_view>()); }), "none");  // no file at all
  ByteStream stream{"\x08\x01", 0};
  EXPECT_EQ(FailureOf([&] { Skill::DeserializeLength(stream, -1); }), "Read past max limit");
}

TEST(SkillRecords, RefusesDataThatWouldFillTheMemory) {
  // Up to 64 levels of conditions within conditions are read.
  const auto nested = [](int levels) {
    Ref<MapEventCondition> condition = Make<MapEventCondition>();
    for (; levels > 0; --levels) {
      const Ref<MapEventCondition> outer = Make<MapEventCondition>();
      outer->Composites.push_back(condition);
      condition = outer;
    }
    return MapEventCondition::SerializeToBytes(*condition);
  };
  EXPECT_EQ(MapEventCondition::SerializeToBytes(*MapEventCondition::Deserialize(nested(64))), nested(64));
  EXPECT_EQ(FailureOf([&] { MapEventCondition::Deserialize(nested(65)); }), "records nested too deep");

  std::string emptyActions;
  for (int i = 0; i < 100000; ++i) emptyActions += "\x3A", emptyActions += '\0';
  EXPECT_EQ(FailureOf([&] { Skill::Deserialize(emptyActions); }), "more records than the data can mean");
}

TEST(SkillRecords, ReadsThousandsOfShortRecords) {
  const Ref<SkillIDS> ids = Make<SkillIDS>();
  for (int i = 0; i < 3000; ++i) ids->Skills.push_back(Make<SkillID>()), ids->Skills.back()->Id = "a";
  const std::string bytes = SkillIDS::SerializeToBytes(*ids);
  EXPECT_EQ(SkillIDS::SerializeToBytes(*SkillIDS::Deserialize(bytes)), bytes);
}

TEST(SkillRecords, ReadsSeveralRecordsFromOneStream) {
  std::string bytes;
  const Ref<Vector2i> point = Make<Vector2i>();
  point->X = 3;
  Vector2i::SerializeLengthDelimited(bytes, *point);
  point->X = 4;
  Vector2i::Serialize(bytes, *point);
  point->X = 5;
  Vector2i::Serialize(bytes, *point);
  ByteStream stream{bytes};
  EXPECT_EQ(Vector2i::DeserializeLengthDelimited(stream)->X, 3);
  EXPECT_EQ(Vector2i::DeserializeLength(stream, 2)->X, 4);
  EXPECT_EQ(Vector2i::Deserialize(stream)->X, 5);  // up to the end
}

}  // namespace
