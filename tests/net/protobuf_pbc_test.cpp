#include "net/protobuf_pbc.h"

#include <gtest/gtest.h>

#include "platform/failure.h"

// Older servers send messages whose fields are only known by their numbers.
TEST(ProtobufPbc, ReadsAnyMessageFieldByFieldAndWritesItAgain) {
  using namespace Protobuf;
  const std::string bytes =
      "\x08\x96\x01"  // field 1: 150
      "\x12\x03"
      "abc"                   // field 2: a text
      "\x1D\x01\x02\x03\x04"  // field 3: 4 bytes
      "\x23\x08\x05\x24"      // field 4: a group with another field, up to its end mark
      "\x29"
      "12345678";  // field 5: 8 bytes
  const PbcMessage message = protobuf_pbc::decode(bytes + "more", int(bytes.size()));
  ASSERT_EQ(message.size(), 5u);
  const PbcField expected[] = {{1, varint, 150, ""},
                               {2, lengthDelimited, 0, "abc"},
                               {3, fixed32, 0, "\1\2\3\4"},
                               {4, startGroup, 0, "\x08\x05\x24"},
                               {5, fixed64, 0, "12345678"}};
  for (std::size_t i = 0; i < message.size(); ++i) {
    EXPECT_EQ(message[i].number, expected[i].number);
    EXPECT_EQ(message[i].kind, expected[i].kind);
    EXPECT_EQ(message[i].value, expected[i].value);
    EXPECT_EQ(message[i].bytes, expected[i].bytes);
  }
  EXPECT_EQ(protobuf_pbc::encode(message), bytes);
  for (const int length : {-1, int(bytes.size()) - 1, int(bytes.size()) + 1}) {
    EXPECT_THROW(protobuf_pbc::decode(bytes, length), Failure) << length;
  }
}
