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
Ref<R> Decode(std::string_view hex) {
  return R::Deserialize(FromHex(hex));
}
template <class R>
std::string Encode(const Ref<R>& record) {
  return ToHex(R::SerializeToBytes(*record));
}
template <class R>
std::string Reencode(std::string_view hex) {
  return Encode(Decode<R>(hex));
}

std::string FailureOf(const std::function<void()>& call) {
  try {
    call();
  } catch (const Failure& failure) { return failure.what(); }
  return "none";
}

TEST(SkillRecords, WritesAllNumbersButNoAbsentText) {
  EXPECT_EQ(Encode(Make<Skill>()), "08 00 10 00 18 00 20 00 28 00 30 00");
  EXPECT_EQ(Encode(Make<ContentValue>()), "08 00 10 00 25 00 00 00 00");
  EXPECT_EQ(Encode(Make<SkillAction>()), "08 00 10 00 18 00");
  EXPECT_EQ(Encode(Make<SkillShapeNew>()), "08 00 15 00 00 00 00 1D 00 00 00 00 25 00 00 00 00 2D 00 00 00 00");
  EXPECT_EQ(Encode(Make<SkillParticle>()), "08 00 10 00 18 00 2D 00 40 00 44 00 48 00");
  EXPECT_EQ(Encode(Make<SkillParticleEmitter>()), "08 00 10 00 18 00 20 00 38 00");
  EXPECT_EQ(Encode(Make<SkillEvent>()), "08 00 10 00");
  EXPECT_EQ(Encode(Make<SkillIDS>()), "");
  EXPECT_EQ(Encode(Make<MapEvent>()), "08 00 10 00 30 00 38 00");
  EXPECT_EQ(Encode(Make<MapTrigger>()), "08 00 10 00 18 00 35 00 00 00 00 60 00");
  EXPECT_EQ(Encode(Make<EffectConfig>()), "18 00 30 00");
  EXPECT_EQ(Encode(Make<MapEventData>()), "");
}

TEST(SkillRecords, WritesTheSameBytesThatItHasRead) {
  EXPECT_EQ(Reencode<Vector3f>("0D 00 00 80 3F 15 00 00 00 40 1D 00 00 40 40"),
            "0D 00 00 80 3F 15 00 00 00 40 1D 00 00 40 40");
  const char* const negative = "08 FF FF FF FF FF FF FF FF FF 01 10 05";
  EXPECT_EQ(Reencode<Vector2i>(negative), negative);
  const char* const shape =
      "08 03 15 E8 03 00 00 1D 18 FC FF FF 25 01 00 00 00 2D FF FF FF 7F";  // 1, -1, 0.001, the largest
  EXPECT_EQ(Reencode<SkillShapeNew>(shape), shape);
  const char* const ids = "0A 06 0A 01 61 12 01 62 0A 02 12 00";
  EXPECT_EQ(Reencode<SkillIDS>(ids), ids);
  const char* const trigger = "08 07 10 E8 07 1A 01 78 28 02 32 04 10 25 20 05";  // CALL; an action that has no name
  EXPECT_EQ(Reencode<MapActionTrigger>(trigger), trigger);
  const char* const conditions = "08 09 2A 08 08 09 2A 04 08 01 12 00";
  EXPECT_EQ(Reencode<MapEventCondition>(conditions), conditions);
  const char* const tiles = "08 01 10 02 1D 00 00 80 3F 28 05 28 FF FF FF FF FF FF FF FF FF 01";
  EXPECT_EQ(Reencode<MapTiles>(tiles), tiles);
}

// Three of a particle's keys have the type of another kind of value.
TEST(SkillRecords, ReadsTheIrregularKeysOfParticles) {
  const Ref<SkillParticle> particle =
      Decode<SkillParticle>("2A 01 35 2D E8 07 2F 02 31 32 32 02 08 01 40 01 44 01 48 01 63 48 03 0A 14 1E 28 09");
  EXPECT_EQ(particle->Effect, "5");
  EXPECT_EQ(particle->HurtInterval, 1000);
  EXPECT_EQ(particle->HitEffect, "12");
  EXPECT_EQ(particle->Path->pathType, SkillPath::PathType::LINE);
  EXPECT_TRUE(particle->IsBullet && particle->FollowTarget);
  EXPECT_THAT(*particle->HitBuffs, testing::ElementsAre(10, 20, 30));
  EXPECT_FALSE(Decode<SkillParticle>("08 01")->HitBuffs);
  EXPECT_EQ(Decode<SkillParticle>("48 FF FF FF FF 0F 08 04")->Id, 4);  // a negative count holds nothing
}

TEST(SkillRecords, KeepsFieldsThatTheDataDoesNotSet) {
  const Ref<Skill> skill = Decode<Skill>("08 05 10 01 3A 02 08 03");
  Skill::Deserialize(FromHex("18 02 3A 02 08 04"), *skill);
  EXPECT_EQ(Encode(skill), "08 05 10 00 18 02 20 00 28 00 30 00 3A 06 08 03 10 00 18 00 3A 06 08 04 10 00 18 00");

  // A single record that comes twice is one record; its enumerations start again.
  const Ref<ContentValue> value = Decode<ContentValue>("2A 05 0D 00 00 80 3F 2A 05 15 00 00 00 40");
  EXPECT_EQ(value->Vector3Value->X, 1);
  EXPECT_EQ(value->Vector3Value->Y, 2);
  const Ref<SkillParticle> particle = Decode<SkillParticle>("32 06 08 01 10 01 1A 00 32 02 1A 00");
  EXPECT_EQ(particle->Path->pathType, SkillPath::PathType::NONE);
  EXPECT_EQ(particle->Path->Args.size(), 2u);

  const Ref<MapEvent> event = Decode<MapEvent>("08 05 30 03 38 01 40 02");
  MapEvent::Deserialize("", *event);
  EXPECT_EQ(Encode(event), "08 05 10 00 30 01 38 00");
  EXPECT_EQ(Decode<MapAudioSource>("")->MaxDistance, 15);
}

TEST(SkillRecords, SkipsUnknownFields) {
  const char* const cases[] = {
      "0A 02 08 07 10 01",  // field 1 as a text
      "88 00 63 10 01",     // its key in two bytes
      "5D 01 02 03 04 59 01 02 03 04 05 06 07 08 10 01",
      "10 01 5A 7F 00",           // past the end
      "3A 04 59 01 02 03 10 01",  // ends inside a nested record, see below
  };
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(Reencode<Skill>(cases[i]), "08 00 10 01 18 00 20 00 28 00 30 00") << cases[i];
  }
  EXPECT_EQ(FailureOf([&] { Decode<Skill>(cases[4]); }), "Read past max limit");
  // What a nested record does not know must not be taken for a field of the outer one.
  EXPECT_EQ(Reencode<Skill>("3A 03 4A 01 00 08 02"), "08 02 10 00 18 00 20 00 28 00 30 00 3A 06 08 00 10 00 18 00");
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
    EXPECT_EQ(FailureOf([&, &hex = hex] { Decode<Skill>(hex); }), failure) << hex;
  }
  EXPECT_NE(FailureOf([] { Skill::Deserialize(std::optional<std::string_view>()); }), "none");  // no file at all
  ByteStream stream{"\x08\x01", 0};
  EXPECT_EQ(FailureOf([&] { Skill::DeserializeLength(stream, -1); }), "Read past max limit");
}

TEST(SkillRecords, RefusesDataThatWouldFillTheMemory) {
  // Conditions within conditions: those that the reader takes come back, deeper ones are refused.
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

  std::string empty;
  for (int i = 0; i < 100000; ++i) empty += "\x3A", empty += '\0';
  EXPECT_EQ(FailureOf([&] { Skill::Deserialize(empty); }), "more records than the data can mean");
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
