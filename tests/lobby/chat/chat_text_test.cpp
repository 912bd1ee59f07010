#include <gmock/gmock.h>

#include "lobby/chat/chat_text.h"
#include "lobby/chat/emoji_text.h"
#include "support/config.h"
#include "support/engine.h"

using testing::ElementsAre;
using testing::HasSubstr;

TEST(ChatText, KeepsPicturesWholeAndLinesShort) {
  const struct {
    const char *received, *read;
  } cases[] = {{"1234567890123", "1234567890123"},
               {"12345678901234", "1234567890123\n4"},
               {"123456789012<s07>4", "123456789012<sprite=07>\n4"},
               {"<s7> <s777> <sx>", "<s7> <s777> <\nsx>"},
               {"12345\n1234567890123", "12345\n1234567890123"},
               {"123456789012😀", "123456789012\n😀"}};
  for (const auto& [received, read] : cases) EXPECT_EQ(ChatText::ForDisplay(received), read);
  EXPECT_EQ(ChatText::ForServer("a<sprite=12><sprite=1>"), "a<s12><sprite=1>");
}

TEST_F(EngineTest, PutsPicturesWhereATextNamesThem) {
  ErrorLog errors;
  Assets::AddFile("Emoji/emoji", "id\ttoken\t\tx\ty\tsize\n1\t[a1]\t\t0\t0\t0.25\n2\t[b]\t\t0.5\t0\t0.25\nbad\n");
  EmojiText2& text = Node::Create("text").Add<EmojiText2>();
  text.Set("好[a1][b] [none]");
  EXPECT_EQ(text.emojiText(), "好%% %%  %% ");
  std::vector<float> pictures;  // their left edges
  const auto mesh = text.BuildMesh();
  for (const auto& quad : mesh) {
    if (quad[1].picture.x > 0) pictures.push_back(quad[0].position.x - mesh[0][0].position.x);
  }
  const float sign = 12, edge = 2 * sign * 0.7f;
  ASSERT_EQ(pictures.size(), 2);
  EXPECT_NEAR(pictures[0], 2 * sign + 0.3f * edge, 0.01);
  EXPECT_NEAR(pictures[1], 5 * sign + 0.3f * edge, 0.01);
  EXPECT_EQ(mesh.size(), 5);
  static std::vector<std::string> told;  // static, since the table is read once a process: for repeated runs
  std::ranges::copy(errors.Take(), std::back_inserter(told));
  EXPECT_THAT(told, ElementsAre(HasSubstr("bad")));
  Assets::ClearAddedFiles();
}
