// Files of the skill editor, as hexadecimal bytes. Each field is a key and a value. The key is 8 times the number of
// the field, plus the type of its value:
//   0  a number           "08 05" is 5 for field 1
//   1  eight bytes
//   2  a length and bytes, such as a text or a record. "3A 02 08 03" is a record of 2 bytes for field 7
//   5  four bytes
// skill_records.cpp has the keys of all fields as decimal numbers.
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

TEST(SkillRecords, AreWrittenWithAllNumbersButWithoutAbsentFields) {
  EXPECT_EQ(Write(Make<Skill>()), "08 00 10 00 18 00 20 00 28 00 30 00");  // the fields 1 to 6 are 0
  EXPECT_EQ(Write(Make<ContentValue>()), "08 00 10 00 25 00 00 00 00");
  EXPECT_EQ(Write(Make<SkillAction>()), "08 00 10 00 18 00");
  EXPECT_EQ(Write(Make<SkillShapeNew>()), "08 00 15 00 00 00 00 1D 00 00 00 00 25 00 00 00 00 2D 00 00 00 00");
  EXPECT_EQ(Write(Make<SkillParticle>()), "08 00 10 00 18 00 2D 00 40 00 44 00 48 00");  // 48: a list is its count
  EXPECT_EQ(Write(Make<SkillParticleEmitter>()), "08 00 10 00 18 00 20 00 38 00");
  EXPECT_EQ(Write(Make<SkillEvent>()), "08 00 10 00");
  EXPECT_EQ(Write(Make<SkillIDS>()), "");
  EXPECT_EQ(Write(Make<MapEvent>()), "08 00 10 00 30 00 38 00");
  EXPECT_EQ(Write(Make<MapTrigger>()), "08 00 10 00 18 00 35 00 00 00 00 60 00");
  EXPECT_EQ(Write(Make<EffectConfig>()), "18 00 30 00");
  EXPECT_EQ(Write(Make<MapEventData>()), "");
}

TEST(SkillRecords, KeepFractionsInThousandths) {
  const Ref<SkillShapeNew> shape = Read<SkillShapeNew>("15 E8 03 00 00 1D 18 FC FF FF 25 01 00 00 00");
  EXPECT_EQ(shape->Radius, 1);
  EXPECT_EQ(shape->Width, -1);
  EXPECT_EQ(shape->Height, FP(1) / 1000);
}

TEST(SkillRecords, AreWrittenAsTheyWereRead) {
  const char* const floats = "0D 00 00 80 3F 15 00 00 00 40 1D 00 00 40 40";  // 1, 2, 3
  EXPECT_EQ(ReadAndWrite<Vector3f>(floats), floats);
  EXPECT_EQ(Read<Vector3f>(floats)->Z, 3);
  const char* const integers = "08 FF FF FF FF FF FF FF FF FF 01 10 05";  // -1, 5
  EXPECT_EQ(ReadAndWrite<Vector2i>(integers), integers);
  const char* const fixedNumbers =
      "08 03 15 E8 03 00 00 1D 18 FC FF FF 25 01 00 00 00 2D FF FF FF 7F";  // 1, -1, 0.001, the largest
  EXPECT_EQ(ReadAndWrite<SkillShapeNew>(fixedNumbers), fixedNumbers);
  const char* const texts = "0A 06 0A 01 61 12 01 62 0A 02 12 00";  // a record with "a" and "b", and one with ""
  EXPECT_EQ(ReadAndWrite<SkillIDS>(texts), texts);
  // The event CALL, which is 1000, and an action of the type 37. A newer editor may have given that a name.
  const char* const enums = "10 E8 07 32 02 10 25";
  const Ref<MapActionTrigger> trigger = Read<MapActionTrigger>(enums);
  EXPECT_EQ(trigger->EventType, MapActionTrigger::Type::CALL);
  EXPECT_EQ(Write(trigger), "08 00 10 E8 07 28 00 32 04 10 25 20 00");
  const char* const allFields = "08 07 10 E8 07 1A 01 78 28 02 32 04 10 25 20 05";
  EXPECT_EQ(ReadAndWrite<MapActionTrigger>(allFields), allFields);
  const char* const nestedRecords = "08 09 2A 08 08 09 2A 04 08 01 12 00";  // a condition in a condition in a condition
  EXPECT_EQ(ReadAndWrite<MapEventCondition>(nestedRecords), nestedRecords);
  const char* const listOfNumbers = "08 01 10 02 1D 00 00 80 3F 28 05 28 FF FF FF FF FF FF FF FF FF 01";  // 5, -1
  EXPECT_EQ(ReadAndWrite<MapTiles>(listOfNumbers), listOfNumbers);
}

// Three of a particle's keys have a type that doesn't fit their value. The files are so, and have to be written so.
TEST(SkillRecords, HaveIrregularKeysInParticles) {
  const Ref<SkillParticle> particle = Read<SkillParticle>(
      "2A 01 35 "        // Effect
      "2D E8 07 "        // HurtInterval, irregular
      "2F 02 31 32 "     // HitEffect, irregular
      "32 02 08 01 "     // Path
      "40 01 "           // IsBullet
      "44 01 "           // FollowTarget, irregular
      "48 01 63 "        // HitBuffs: a count of 1, and a number
      "48 03 0A 14 1E "  // HitBuffs again: three numbers, which replace the first one
      "28 09");          // an unknown field
  EXPECT_EQ(particle->Effect, "5");
  EXPECT_EQ(particle->HurtInterval, 1000);
  EXPECT_EQ(particle->HitEffect, "12");
  EXPECT_EQ(particle->Path->pathType, SkillPath::PathType::LINE);
  EXPECT_TRUE(particle->IsBullet && particle->FollowTarget);
  EXPECT_THAT(*particle->HitBuffs, testing::ElementsAre(10, 20, 30));
  EXPECT_FALSE(Read<SkillParticle>("08 01")->HitBuffs);
  const char* const negativeCount = "48 FF FF FF FF 0F 08 04";  // no numbers follow, but the Id
  EXPECT_EQ(Read<SkillParticle>(negativeCount)->Id, 4);
}

// --- reading into a record that has values already

TEST(SkillRecords, KeepFieldsThatTheDataDoesNotSet) {
  const Ref<Skill> skill = Read<Skill>("08 05 3A 02 08 03");  // Id 5, and an action
  Skill::Deserialize(FromHex("18 02 3A 02 08 04"), *skill);   // TargetMask 2, and another action
  EXPECT_EQ(skill->Id, 5);
  EXPECT_EQ(skill->TargetMask, 2);
  EXPECT_EQ(skill->Actions.size(), 2u);
}

// A field for a single record may come twice in a file. The record then has the values of both.
TEST(SkillRecords, JoinARecordThatComesTwice) {
  const char* const xThenY = "2A 05 0D 00 00 80 3F 2A 05 15 00 00 00 40";  // a vector with X = 1, and one with Y = 2
  const Ref<ContentValue> value = Read<ContentValue>(xThenY);
  EXPECT_EQ(value->Vector3Value->X, 1);
  EXPECT_EQ(value->Vector3Value->Y, 2);
}

// Enumerations and fields with a default don't keep the value that the record had before.
TEST(SkillRecords, ResetEnumerationsAndDefaultsWithEachRead) {
  const Ref<Skill> skill = Read<Skill>("10 01");
  EXPECT_EQ(skill->skillType, Skill::SkillType::GENERAL);
  Skill::Deserialize("", *skill);
  EXPECT_EQ(skill->skillType, Skill::SkillType::NONE);

  const Ref<MapEvent> event = Read<MapEvent>("08 05 30 03 38 01 40 02");
  EXPECT_EQ(event->ExecuteCount, 3);
  EXPECT_TRUE(event->Interception);
  EXPECT_EQ(event->sendType, MapEvent::SendType::SCENE);
  MapEvent::Deserialize("", *event);
  EXPECT_EQ(event->Id, 5);
  EXPECT_EQ(event->ExecuteCount, 1);
  EXPECT_FALSE(event->Interception);
  EXPECT_EQ(event->sendType, MapEvent::SendType::SELF);
  EXPECT_EQ(Read<MapAudioSource>("")->MaxDistance, 15);

  const char* const pathTwice = "32 06 08 01 10 01 1A 00 32 02 1A 00";
  const Ref<SkillParticle> particle = Read<SkillParticle>(pathTwice);
  EXPECT_EQ(particle->Path->pathType, SkillPath::PathType::NONE);
  EXPECT_EQ(particle->Path->Args.size(), 2u);
}

// --- files of other editors, and damaged files

TEST(SkillRecords, SkipUnknownFields) {
  const std::pair<const char*, const char*> cases[] = {
      // "10 01" is the skillType
      {"a text for field 1, which is a number", "0A 02 08 07 10 01"},
      {"field 1 with a key of two bytes, which no editor writes", "88 00 63 10 01"},
      {"a number of four bytes", "5D 01 02 03 04 10 01"},
      {"a number of eight bytes", "59 01 02 03 04 05 06 07 08 10 01"},
      {"a text that is longer than the file", "10 01 5A 7F 00"},
  };
  for (const auto& [what, hex] : cases) {
    const Ref<Skill> skill = Read<Skill>(hex);
    EXPECT_EQ(skill->skillType, Skill::SkillType::GENERAL) << what;
    EXPECT_EQ(skill->Id, 0) << what;
  }
  const char* const longerThanItsRecord = "3A 04 59 01 02 03 10 01";
  EXPECT_EQ(FailureOf([&] { Read<Skill>(longerThanItsRecord); }), "Read past max limit");
}

// The key 4A means the events of a skill, but nothing for an action.
TEST(SkillRecords, DontTakeAnUnknownFieldForOneOfTheOuterRecord) {
  const Ref<Skill> skill = Read<Skill>("3A 03 4A 01 00 08 02");
  EXPECT_EQ(skill->Actions.size(), 1u);
  EXPECT_EQ(skill->Events.size(), 0u);
  EXPECT_EQ(skill->Id, 2);
}

TEST(SkillRecords, RefuseDamagedData) {
  const char *const noSuchField = "Invalid field id: 0, something went wrong in the stream",
                    *const tooShort = "the data ends before its record";
  struct {
    const char *what, *hex, *failure;
  } const cases[] = {
      {"field 0", "00", noSuchField},
      {"field 0 with an unknown type", "07", noSuchField},
      {"field 0 with a key of two bytes", "80 00", noSuchField},
      {"an unknown type", "0B", "Unknown wire type: 3"},
      {"a key without a value", "08", "Stream ended too early"},
      {"a number of 65 bits", "08 FF FF FF FF FF FF FF FF FF 02", "Got larger VarInt than 64 bit unsigned"},
      {"a length of 33 bits", "3A FF FF FF FF 10", "Got larger VarInt than 32bit unsigned"},
      {"a number that ends behind its record", "3A 01 08 05", "Read past max limit"},
      {"a record that is longer than the file", "3A 7F 08 05", tooShort},
      {"a flag of 2", "3A 04 22 02 08 02", "Invalid boolean value"},
      {"a text of 9 bytes, of which 6 are missing", "3A 07 22 05 1A 09 61 62 63", "Expected 6 got 3"},
      {"a fraction of two bytes", "3A 05 22 03 25 00 00", tooShort},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(FailureOf([&] { Read<Skill>(c.hex); }), c.failure) << c.what;
  }
  const std::optional<std::string_view> missingFile;
  EXPECT_EQ(FailureOf([&] { Skill::Deserialize(missingFile); }), "there are no bytes to read a record from");
}

// A damaged file could have so many levels that the reader's stack overflows.
TEST(SkillRecords, Have64LevelsAtMost) {
  const auto nested = [](int levels) {  // conditions within conditions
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
}

// An empty record takes two bytes in a file, and a hundred in memory. So a damaged file could fill the memory with
// them. A file may have 16384 records, and one more for each 16 bytes.
TEST(SkillRecords, AreNotMoreThanAFileCanMean) {
  const auto read = [](int count) {
    std::string emptyActions;
    for (int i = 0; i < count; ++i) emptyActions += "\x3A", emptyActions += '\0';
    return FailureOf([&] { Skill::Deserialize(emptyActions); });
  };
  EXPECT_EQ(read(18'000), "none");                                 // up to 16384 + 18000 * 2 / 16 = 18634
  EXPECT_EQ(read(19'000), "more records than the data can mean");  // up to 16384 + 19000 * 2 / 16 = 18759
}

// --- several records in one stream

TEST(SkillRecords, CanFollowEachOtherInAStream) {
  std::string bytes;
  const Ref<Vector2i> point = Make<Vector2i>();
  point->X = 3;
  Vector2i::SerializeLengthDelimited(bytes, *point);  // with its length
  point->X = 4;
  Vector2i::Serialize(bytes, *point);
  point->X = 5;
  Vector2i::Serialize(bytes, *point);
  ByteStream stream{bytes};
  constexpr int length = 4;  // of a point: two keys, and two small numbers
  EXPECT_EQ(Vector2i::DeserializeLengthDelimited(stream)->X, 3);
  EXPECT_EQ(Vector2i::DeserializeLength(stream, length)->X, 4);
  EXPECT_EQ(stream.position, 1 + 2 * length);
  EXPECT_EQ(Vector2i::Deserialize(stream)->X, 5);  // up to the end
  EXPECT_EQ(FailureOf([&] { Vector2i::DeserializeLength(stream, -1); }), "Read past max limit");
}

}  // namespace
