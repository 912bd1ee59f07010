#include "proto/tars.h"

#include <gtest/gtest.h>

#include "platform/failure.h"
#include "proto/account.h"
#include "proto/battle_room.h"
#include "proto/envelope.h"
#include "proto/frame_sync.h"
#include "proto/messages.h"
#include "proto/role.h"
#include "proto/zone.h"

namespace {

std::string Bytes(std::string_view hex) {  // of "0C 1C"
  std::string bytes;
  for (std::size_t i = 0; i < hex.size(); i += hex[i] == ' ' ? 1 : 2) {
    if (hex[i] != ' ') bytes += char(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  }
  return bytes;
}

// Each field begins with a head, such as "10": tag 1, and the wire type 0. The types 0 to 3 are integers of 1, 2, 4 and
// 8 bytes, and C is a 0 without any bytes.
TEST(Tars, EncodesARequestAsTheServerExpects) {
  const auto query = Make<TMsgReqQueryZoneList>();
  EXPECT_EQ(query->Encoded(), Bytes("0C"));

  const auto envelope = Make<TCSPackage>();
  envelope->eOpenPlatType = 41;
  envelope->iClientVer = 100000001;
  envelope->iMsgID = 10301;
  const std::string body = query->Encoded();
  envelope->vecMsgBody.assign(body.begin(), body.end());
  EXPECT_EQ(envelope->Encoded(), Bytes("00 29 1C 26 00 3C 4C 56 00 62 05 F5 E1 01 71 28 3D 8C A9 00 01 00 0C BC"));
}

TEST(Tars, WritesNumbersInTheShortestFormAndReadsThemWithTheirSign) {
  const struct {
    int64_t value;
    std::string_view bytes;
  } cases[] = {{0, "1C"},
               {127, "10 7F"},
               {-128, "10 80"},
               {128, "11 00 80"},
               {-129, "11 FF 7F"},
               {32768, "12 00 00 80 00"},
               {2147483648, "13 00 00 00 00 80 00 00 00"},
               {-1, "10 FF"}};
  for (const auto& c : cases) {
    const auto hello = Make<TMsgReqHello>();
    hello->lRtt = c.value;
    EXPECT_EQ(hello->Encoded(), Bytes("0C") + Bytes(c.bytes) + Bytes("2C")) << c.value;
    const auto back = Make<TMsgReqHello>();
    back->ReadFrom(hello->Encoded());
    EXPECT_EQ(back->lRtt, c.value);
  }
}

TEST(Tars, ReadsBackAllFieldsAndKnowsWhichWereAbsent) {
  const auto input = Make<TFrameOnePlayerInput>();
  input->IsMiss = false;
  input->PlayerId = 1LL << 40;
  input->PlayerInput = Make<TPlayerInputData>();
  input->PlayerInput->playerInputAction = Make<TPlayerInputAction>();
  input->PlayerInput->playerInputAction->inputDirX = -707;
  input->PlayerInput->playerInputAction->touchState = 200;
  const auto push = Make<TNotifySync>();
  push->OneGroupFrameData = {Make<TOneGroupFrameData>()};
  push->OneGroupFrameData[0]->FrameData = {input, Make<TFrameOnePlayerInput>()};

  const Ref<TarsStruct> decoded = ProtobufMsgID::BytesToTarsStruct(E_MSG_ID::E_MSG_UDP_ID_NOTIFY_SYNC, push->Encoded());
  const auto* back = dynamic_cast<TNotifySync*>(decoded.Get());
  ASSERT_TRUE(back);
  ASSERT_EQ(back->OneGroupFrameData.size(), 1u);
  const auto& inputs = back->OneGroupFrameData[0]->FrameData;
  ASSERT_EQ(inputs.size(), 2u);
  EXPECT_FALSE(inputs[0]->IsMiss);
  EXPECT_EQ(inputs[0]->PlayerId, 1LL << 40);
  EXPECT_EQ(inputs[0]->PlayerInput->playerInputAction->inputDirX, -707);
  EXPECT_EQ(inputs[0]->PlayerInput->playerInputAction->touchState, 200);
  EXPECT_FALSE(inputs[0]->PlayerInput->oprateItems);
  EXPECT_TRUE(inputs[1]->IsMiss);
  EXPECT_FALSE(inputs[1]->PlayerInput);
}

TEST(Tars, WritesAnEmptyListOnlyIfItWasAssigned) {
  const auto request = Make<TMsgReqGetMemberInfoBatch>();
  EXPECT_EQ(request->Encoded(), "") << "an absent list";
  request->vecUinList = {};
  EXPECT_EQ(request->Encoded(), Bytes("09 0C")) << "an empty list";
  const auto another = Make<TMsgReqGetMemberInfoBatch>();
  const decltype(another->vecUinList) nobody;
  another->vecUinList = nobody;
  EXPECT_EQ(another->Encoded(), Bytes("09 0C"));
}

TEST(Tars, ReadsBothFormsOfAByteListAndSkipsUnknownFields) {
  const struct {
    std::string_view body;
    List<uint8_t> bytes;
  } cases[] = {{"39 00 02 00 0A 0C", {10, 0}}, {"3D 00 00 02 0A 00", {10, 0}}, {"3D 0C", {}}};
  for (const auto& [body, bytes] : cases) {
    const auto package = Make<TSCPackage>();
    // Behind the known fields are two of a newer server: a record with tag 4, and a map with tag 5.
    package->ReadFrom(Bytes("00 01 11 28 3D 20 01") + Bytes(body) + Bytes("4A 06 01 41 0B 58 00 01 06 01 41 0C"));
    EXPECT_EQ(package->iMsgID, 10301);
    EXPECT_EQ(package->vecMsgBody, bytes) << body;
    EXPECT_TRUE(package->vecMsgBody.IsPresent());
  }
}

TEST(Tars, RefusesDamagedBytesWithoutTakingMuchMemory) {
  const struct {
    std::string bytes;
    const char* text;
  } cases[] = {{Bytes("00 01 10 01"), "require field not exist."},
               {Bytes("06 01 41"), "type mismatch."},
               {Bytes("0C 1C 2C 39 02 7F FF FF FF"), "size invalid: 2147483647"},
               {Bytes("0C 1C 2C 39 00 FF"), "size invalid: -1"},
               {Bytes("0C 1C 2C 30 01 47 FF FF FF FF"), "type mismatch."},
               {Bytes("0C 12 00"), "the data ends within a field"},
               {Bytes("0C 1C") + std::string(200000, '\x1A'), "fields nested too deep"}};
  for (const auto& c : cases) {
    const auto package = Make<TSCPackage>();
    try {
      package->ReadFrom(c.bytes);
      ADD_FAILURE() << c.text;
    } catch (const Failure& failure) { EXPECT_STREQ(failure.what(), c.text); }
  }
}

// Two bytes of a message can become a record of some hundred bytes in memory, or a text.
TEST(Tars, RefusesAMessageOfManyEmptyRecords) {
  std::string bytes = Bytes("09 02 00 0F 42 40");
  for (int i = 0; i < 1'000'000; ++i) bytes += "\x0A\x0B";
  const auto push = Make<TNotifySync>();
  EXPECT_THROW(push->ReadFrom(bytes), Failure);
  EXPECT_LE(push->OneGroupFrameData.size(), 100'001u);
  std::string texts = Bytes("19 02 00 0F 42 40");
  for (int i = 0; i < 1'000'000; ++i) texts += std::string("\x06\0", 2);
  const auto names = Make<TMsgRspGetRecommandName>();
  EXPECT_THROW(names->ReadFrom(texts), Failure);
  EXPECT_LE(names->vNameList.size(), 100'001u);
}

TEST(Tars, PrintsNoSecrets) {
  const auto login = Make<TMsgReqLoginByName>();
  login->sUserID = "hero";
  login->sPasswd = "open sesame";
  EXPECT_EQ(login->GetString(), "\tsUserID: hero\n\tsPasswd: ***\n");
  const auto envelope = Make<TSCPackage>();
  envelope->vecMsgBody = {'s', 'e', 's', 'a', 'm', 'e'};
  EXPECT_EQ(envelope->GetString(), "\tiFlag: 0\n\tiMsgID: 0\n\teMsgType: 0\n\tvecMsgBody: ***\n");
}

}  // namespace
