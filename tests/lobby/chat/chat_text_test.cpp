// Pictures in texts: the tags of the chat, and the names in brackets of EmojiText2.
#include <gmock/gmock.h>

#include "lobby/chat/chat_text.h"
#include "lobby/chat/emoji_text.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;
using testing::HasSubstr;

// A bubble of the chat has lines of 13 characters. Lengths are in units of UTF-16, in which a face counts as two.
TEST(ChatText, BreaksLinesAfter13CharactersAndKeepsPicturesWhole) {
  const struct {
    const char *received, *displayed;
  } cases[] = {{"1234567890123", "1234567890123"},
               {"12345678901234", "1234567890123\n4"},
               {"123456789012<s07>4", "123456789012<sprite=07>\n4"},
               {"<s7> <s777> <sx>", "<s7> <s777> <\nsx>"},  // these are no tags: a picture has two digits
               {"12345\n1234567890123", "12345\n1234567890123"},
               {"123456789012😀", "123456789012\n😀"}};
  for (const auto& [received, displayed] : cases) EXPECT_EQ(ChatText::ForDisplay(received), displayed);
}

TEST(ChatText, ShortensTheTagsOfPicturesForTheServer) {
  EXPECT_EQ(ChatText::ForServer("a<sprite=12><sprite=1>"), "a<s12><sprite=1>");  // the second one is no tag
}

struct EmojiText : EngineTest {};

// The text has "%% " in place of each name in brackets, to keep room for its picture. If there is no such picture, the
// percent signs stay visible.
TEST_F(EmojiText, PutsPicturesWhereATextNamesThem) {
  ErrorLog errors;
  Assets::AddFile("Emoji/emoji", "id\ttoken\t\tx\ty\tsize\n1\t[a1]\t\t0\t0\t0.25\n2\t[b]\t\t0.5\t0\t0.25\nbad\n");
  EmojiText2& text = Node::Create("text").Add<EmojiText2>();
  text.Set("好[a1][b] [none]");
  EXPECT_EQ(text.emojiText(), "好%% %%  %% ");

  const auto mesh = text.BuildMesh();
  EXPECT_EQ(mesh.size(), 5);    // 好, two pictures, and the two percent signs of the unknown one. Blanks aren't drawn
  std::vector<float> pictureX;  // the left edges of the pictures, from the beginning of the text
  for (const auto& quad : mesh) {
    const bool isPicture = quad[1].picture.x > 0;  // the upper right corner, on the sheet of pictures
    if (isPicture) pictureX.push_back(quad[0].position.x - mesh[0][0].position.x);
  }
  ASSERT_EQ(pictureX.size(), 2);
  // Widths. A picture is smaller than the two percent signs in its place, and begins a little to the right of them.
  const float hao = 24, percentSigns = 24, blank = 12, picture = 0.7f * percentSigns, indent = 0.3f * picture;
  EXPECT_NEAR(pictureX[0], hao + indent, 0.01);
  EXPECT_NEAR(pictureX[1], hao + percentSigns + blank + indent, 0.01);

  // The client reports the table's last row, which is bad, when it reads the table: once in a process, and only in this
  // test. The list keeps this error for repeated runs of the test.
  static std::vector<std::string> tableErrors;
  std::ranges::copy(errors.Take(), std::back_inserter(tableErrors));
  EXPECT_THAT(tableErrors, ElementsAre(HasSubstr("bad")));
  Assets::ClearAddedFiles();
}
