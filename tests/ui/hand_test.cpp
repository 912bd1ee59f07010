// The hand of a scripted player, with which tests press buttons. It must not do what a player can't do, or the tests
// would miss a button that is hidden or covered.
#include "app/hand.h"

#include <gmock/gmock.h>

#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "support/ui.h"
#include "ui/widgets/ui_helpers.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

constexpr const char *cancel = "取消", *deleteButton = "删除";

struct HandTest : UiTest {
  // A button with a text.
  Button& AddButton(const char* text) {
    Node& node = Node::Create("button", &screen);
    Node::Create("text", &node).Add<Text>().text = text;
    node.Add<RaycastImage>();
    return node.Add<Button>();
  }
  Node& screen = *Node::Find("UIRoot");
};

}  // namespace

TEST_F(HandTest, PressesOnlyWhatThePlayerCanReadAndReach) {
  int clicks = 0;
  AddButton(deleteButton).onClick = [&] { ++clicks; };
  EXPECT_THAT([&] { hand.Press("领取"); }, ThrowsMessage<Failure>("nothing reads 领取, only: 删除"));  // "take"

  panels.ShowCommonPopPanel("", "continue?", {});
  EXPECT_THAT([&] { hand.Press(deleteButton); },
              ThrowsMessage<Failure>(AllOf(HasSubstr("lies behind CommonPopPanel_Panel"), HasSubstr(" continue?"))));
  hand.Press(cancel);
  hand.Press(deleteButton);
  EXPECT_EQ(clicks, 1);
}

// The hint lies over the other button. The hand tells what it has touched, although the press has destroyed the hint.
TEST_F(HandTest, NamesWhatItHasPressedInstead) {
  int clicks = 0;
  AddButton(deleteButton).onClick = [&] { ++clicks; };
  Button& hint = AddButton("touch me");
  hint.onClick = [&] { hint.GetNode().Destroy(); };
  EXPECT_THAT([&] { hand.Press(deleteButton); }, ThrowsMessage<Failure>(HasSubstr("lies behind button: touch me")));
  hand.Press(deleteButton);
  EXPECT_EQ(clicks, 1);
}

TEST_F(HandTest, TypesIntoTheFieldBesideALabel) {
  Node& form = Node::Create("form", &screen);
  constexpr const char *account = "账号", *password = "密码";
  for (const char* const name : {account, password}) {
    Node::Create("label", &form).Add<Text>().text = name;
    Node::Create(name, &form).Add<InputField>();
  }
  hand.Type(password, "secret");
  hand.Type(account, "me");
  EXPECT_EQ(form.Child(account).Require<InputField>().text, "me");
  EXPECT_EQ(form.Child(password).Require<InputField>().text, "secret");
}

TEST_F(HandTest, PressesTheButtonInTheLineWithACertainText) {
  struct Item : Component {
    Child<Text> title{this, "head/title"};
    Child<Button> take{this, "take", "take"};
  };
  struct List : Component {
    ChildList<Item> items{this, "item"};
    Child<Button> takeAll{this, "takeAll", "take"};
  };
  List& list = Node::Create("list", &screen).Add<List>();
  std::string taken;
  for (const char* const name : {"wood", "stone", "water"}) {
    Item& line = list.items.Add();
    line.title->text = name;
    line.take->onClick = [&taken, name] { taken += std::string(name) + ";"; };
  }
  hand.Press("take", "wood");
  hand.Press("take", "water");
  EXPECT_EQ(taken, "wood;water;");
  Item& stone = list.items[1];
  stone.take->GetNode().SetActive(false);
  list.takeAll->GetNode().SetActive(false);
  EXPECT_THROW(hand.Press("take", "stone"), Failure);  // the buttons of other lines don't count
}
