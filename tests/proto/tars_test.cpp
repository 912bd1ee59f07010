#include "proto/tars.h"

#include <gtest/gtest.h>

#include "platform/failure.h"
#include "proto/account.h"
#include "proto/battle_room.h"
#include "proto/enums.h"
#include "proto/envelope.h"
#include "proto/frame_sync.h"
#include "proto/friend.h"
#include "proto/messages.h"
#include "proto/role.h"
#include "proto/zone.h"

namespace {

std::string Bytes(std::string_view hex) {  // Bytes("0C 1C") has two bytes
  std::string bytes;
  for (std::size_t i = 0; i < hex.size(); i += hex[i] == ' ' ? 1 : 2) {
    if (hex[i] != ' ') bytes += char(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  }
  return bytes;
}

// The expected bytes follow the server's format, and weren't made by the client.
//
// Each field begins with a head, such as "10": tag 1, and the wire type 0. The types 0 to 3 are integers of 1, 2, 4 and
// 8 bytes, 6 is a text that begins with its length, 9 a list that begins with its count, A and B are the begin and the
// end of a record, and C is a 0 without any bytes.
TEST(Tars, EncodesARequestAsTheServerExpects) {
  const auto query = Make<TMsgReqQueryZoneList>();
  EXPECT_EQ(query->Encoded(), Bytes("0C")) << "the field iGroupID, which is 0";

  const auto envelope = Make<TCSPackage>();
  envelope->eOpenPlatType = E_OPEN_PLAT_TYPE_TRAVIK;
  envelope->iClientVer = 100000001;
  envelope->iMsgID = int32_t(E_MSG_ID::E_MSG_ID_QUERY_ZONE_LIST);
  const std::string body = query->Encoded();
  envelope->vecMsgBody.assign(body.begin(), body.end());
  EXPECT_EQ(envelope->Encoded(), Bytes("00 29 "           // eOpenPlatType: 41
                                       "1C 26 00 3C 4C "  // uUin, sOpenID, iZoneID and iFlag
                                       "56 00 "           // sSig
                                       "62 05 F5 E1 01 "  // iClientVer
                                       "71 28 3D "        // iMsgID: 10301
                                       "8C "              // eMsgType
                                       "A9 00 01 00 0C "  // vecMsgBody: a list with 1 byte
                                       "BC"));            // eLang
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
    const auto decoded = Make<TMsgReqHello>();
    decoded->ReadFrom(hello->Encoded());
    EXPECT_EQ(decoded->lRtt, c.value);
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
  const auto notification = Make<TNotifySync>();
  notification->OneGroupFrameData = {Make<TOneGroupFrameData>()};
  notification->OneGroupFrameData[0]->FrameData = {input, Make<TFrameOnePlayerInput>()};

  const Ref<TarsStruct> record =
      ProtobufMsgID::BytesToTarsStruct(E_MSG_ID::E_MSG_UDP_ID_NOTIFY_SYNC, notification->Encoded());
  const auto* decoded = dynamic_cast<TNotifySync*>(record.Get());
  ASSERT_TRUE(decoded);
  ASSERT_EQ(decoded->OneGroupFrameData.size(), 1u);
  const auto& inputs = decoded->OneGroupFrameData[0]->FrameData;
  ASSERT_EQ(inputs.size(), 2u);
  EXPECT_FALSE(inputs[0]->IsMiss);
  EXPECT_EQ(inputs[0]->PlayerId, 1LL << 40);
  EXPECT_EQ(inputs[0]->PlayerInput->playerInputAction->inputDirX, -707);
  EXPECT_EQ(inputs[0]->PlayerInput->playerInputAction->touchState, 200);
  EXPECT_FALSE(inputs[0]->PlayerInput->oprateItems);
  EXPECT_TRUE(inputs[1]->IsMiss);
  EXPECT_FALSE(inputs[1]->PlayerInput);
}

// The server tells an empty list from an absent one.
TEST(Tars, WritesAnEmptyListOnlyIfItWasAssigned) {
  const auto request = Make<TMsgReqGetMemberInfoBatch>();
  EXPECT_EQ(request->Encoded(), "") << "an absent list";
  request->vecUinList = {};
  EXPECT_EQ(request->Encoded(), Bytes("09 0C")) << "an empty list";
  const auto other = Make<TMsgReqGetMemberInfoBatch>();
  const List<int64_t> absentList;
  other->vecUinList = absentList;
  EXPECT_EQ(other->Encoded(), Bytes("09 0C")) << "an assigned list is present, whatever it was before";
}

TEST(Tars, ReadsBothFormsOfAByteList) {
  const struct {
    std::string_view body;
    List<uint8_t> bytes;
  } cases[] = {
      {"39 00 02 00 0A 0C", {10, 0}},  // a list of 2 fields
      {"3D 00 00 02 0A 00", {10, 0}},  // a simple list (D) of 2 bytes
      {"3D 0C", {}},                   // an empty simple list
  };
  for (const auto& [body, bytes] : cases) {
    const auto package = Make<TSCPackage>();
    package->ReadFrom(Bytes("00 01 11 28 3D 20 01") + Bytes(body));  // behind the other three fields
    EXPECT_EQ(package->vecMsgBody, bytes) << body;
    EXPECT_TRUE(package->vecMsgBody.IsPresent());
  }
}

// A newer server may send fields that this client doesn't know.
TEST(Tars, SkipsUnknownFields) {
  const std::string_view unknownFields[] = {
      "30 01",                       // a number
      "36 01 41",                    // a text
      "3A 06 01 41 0B",              // a record with a text
      "38 00 01 06 01 41 0C",        // a map from a text to 0
      "39 00 02 0A 0B 0A 10 01 0B",  // a list of two records
      "3D 00 00 02 0A 00",           // a simple list of 2 bytes
      "19 00 01 0A C0 01 0B",        // a known list, whose record ends with an unknown number
  };
  for (const auto unknown : unknownFields) {
    const auto reply = Make<TMsgResGetMsg>();  // has the tags 0 to 2 and 4
    reply->ReadFrom(Bytes(unknown) + Bytes("40 07"));
    EXPECT_EQ(reply->uin, 7) << unknown;
  }
}

// The texts of the failures are only for the log, but show that each case fails for its own reason.
TEST(Tars, RefusesDamagedBytesWithoutTakingMuchMemory) {
  const struct {
    std::string bytes;
    const char* text;
  } cases[] = {
      {Bytes("00 01 10 01"), "require field not exist."},                        // eMsgType is missing
      {Bytes("06 01 41"), "type mismatch."},                                     // iFlag is a text
      {Bytes("0C 1C 2C 39 02 7F FF FF FF"), "size invalid: 2147483647"},         // the count of vecMsgBody
      {Bytes("0C 1C 2C 39 00 FF"), "size invalid: -1"},                          // this count is -1
      {Bytes("0C 1C 2C 30 01"), "type mismatch."},                               // vecMsgBody is a number
      {Bytes("0C 12 00"), "the data ends within a field"},                       // iMsgID has 1 byte of 4
      {Bytes("0C 1C") + std::string(200000, '\x1A'), "fields nested too deep"},  // records within records
  };
  for (const auto& c : cases) {
    const auto package = Make<TSCPackage>();
    try {
      package->ReadFrom(c.bytes);
      ADD_FAILURE() << c.text;
    } catch (const Failure& failure) { EXPECT_STREQ(failure.what(), c.text); }
    EXPECT_LT(package->vecMsgBody.capacity(), 1000u) << c.text;
  }
}

// Two bytes of a message can become a record of some hundred bytes in memory, or a text. So a message can't have more
// than 100,000 of them.
TEST(Tars, RefusesAMessageOfManyEmptyRecordsOrTexts) {
  constexpr int count = 1'000'000;  // 00 0F 42 40
  const std::string emptyRecord = Bytes("0A 0B"), emptyText = Bytes("06 00");
  std::string records = Bytes("09 02 00 0F 42 40");
  for (int i = 0; i < count; ++i) records += emptyRecord;
  const auto notification = Make<TNotifySync>();
  EXPECT_THROW(notification->ReadFrom(records), Failure);
  EXPECT_LE(notification->OneGroupFrameData.size(), 100'001u);  // the last one was refused
  std::string texts = Bytes("19 02 00 0F 42 40");
  for (int i = 0; i < count; ++i) texts += emptyText;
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
