#include "platform/engine/widgets.h"

#include <gmock/gmock.h>

#include "platform/call_log.h"
#include "platform/engine/input.h"

using testing::ElementsAre;

namespace {

class WidgetTest : public LoggedEngineTest {
 protected:
  std::string Tap(Component& widget) {
    Input::PointerDown(widget.GetNode());
    Input::PointerUp();
    return RunAndTakeLog();
  }
};

class InputFieldTest : public WidgetTest {
 protected:
  InputFieldTest() {
    field.onEndEdit = [](const std::string& text) { callLog += "typed " + text + ";"; };
  }
  InputField& field = Node::Create("field").Add<InputField>();
};

}  // namespace

// --- fields for text

TEST_F(InputFieldTest, CutsATextThatIsTooLongAndReportsItOnlyIfItHasChanged) {
  field.characterLimit = 3;
  field.onValueChanged = [](const std::string& text) { callLog += text + ";"; };
  field.Set("abcd");
  EXPECT_EQ(TakeCallLog(), "abc;");
  field.Set("abc");
  EXPECT_EQ(TakeCallLog(), "");
}

TEST_F(InputFieldTest, MayChangeItsTextInTheCallbackThatReportsIt) {
  field.onValueChanged = [&](const std::string& text) {
    callLog += text + ";";
    field.Set("*" + text.substr(1));  // as a filter for bad words does
  };
  field.Set("abc");
  EXPECT_EQ(TakeCallLog(), "abc;*bc;");
  EXPECT_EQ(field.text, "*bc");
}

// Windows take over the typed text when onEndEdit is called.
TEST_F(InputFieldTest, EndsTheTypingWhenItIsHidden) {
  Tap(field);
  EXPECT_TRUE(field.IsSelected());
  field.Insert("3");
  field.GetNode().SetActive(false);
  EXPECT_EQ(TakeCallLog(), "typed 3;");
  EXPECT_FALSE(field.IsSelected());
}

// If the typing ended later, the button would still work with the old text.
TEST_F(InputFieldTest, EndsTheTypingBeforeTheButtonBesideItIsPressed) {
  struct LogsPress : Component {
    bool OnPointerDown(const PointerEvent&) override {
      callLog += "pressed;";
      return eventConsumed;
    }
  };
  Component& shownText = Node::Create("text", &field.GetNode()).Add<Text>();
  Component& button = Node::Create("button").Add<LogsPress>();
  Tap(shownText);
  field.Insert("3");
  EXPECT_EQ(Tap(shownText), "");
  EXPECT_TRUE(field.IsSelected());
  EXPECT_EQ(Tap(button), "typed 3;pressed;");
  EXPECT_FALSE(field.IsSelected());
}

TEST_F(InputFieldTest, InsertsATextAtItsCaretIfThereIsRoom) {
  field.characterLimit = 20;
  field.Set("a<sprite=12>b");  // with a picture of the chat, which is one character for the caret
  field.caretPosition = 2;
  field.Insert("好");
  EXPECT_EQ(field.text, "a<sprite=12>好b");
  field.Insert("c");
  EXPECT_EQ(field.text, "a<sprite=12>好cb");
  field.Insert("123456");  // the tag counts as 11 for the limit, so there are 15 already
  EXPECT_EQ(field.text, "a<sprite=12>好cb");
  field.Insert("12345");
  EXPECT_EQ(field.text, "a<sprite=12>好c12345b");
}

TEST_F(InputFieldTest, KeepsItsCaretBehindATypedCharacterThatAFilterReplaces) {
  field.onValueChanged = [&](const std::string& text) {
    if (const std::size_t x = text.find('x'); x != text.npos) field.Set(text.substr(0, x) + "*" + text.substr(x + 1));
  };
  field.Set("ab");
  field.caretPosition = 1;
  field.Insert("x");
  field.Insert("c");
  EXPECT_EQ(field.text, "a*cb");
}

// --- toggles

TEST_F(WidgetTest, OneToggleOfAGroupIsOnAndEachChangeIsReportedOnce) {
  ToggleGroup& group = Node::Create("group").Add<ToggleGroup>();
  Toggle &day = Node::Create("day").Add<Toggle>(), &night = Node::Create("night").Add<Toggle>();
  for (Toggle* const toggle : {&day, &night}) {
    group.Add(*toggle);
    toggle->onValueChanged = [toggle](bool on) { callLog += toggle->GetNode().name + (on ? " on;" : " off;"); };
  }
  day.Set(true);
  day.Set(true);
  EXPECT_EQ(TakeCallLog(), "day on;");
  EXPECT_EQ(Tap(night), "day off;night on;");
  EXPECT_EQ(Tap(night), "");  // the player can't switch it off, or none would be on
}

// --- texts

TEST_F(WidgetTest, TextsWrapAtSpacesAndAtChineseCharacters) {
  // A line has room for 10 Latin or 5 Chinese characters.
  Text& widget = Node::Create("text").Add<Text>();
  widget.GetNode().Add<Rectangle>().SetSize({50, 10});
  widget.fontSize = 10;
  widget.wraps = true;
  const auto linesOf = [&](const char* text) {
    widget.text = text;
    return widget.Lines();
  };
  EXPECT_THAT(linesOf("six words in a box, see"), ElementsAre("six words", "in a box,", "see"));
  EXPECT_THAT(linesOf("一二三四五六七\n<b>八</b>"), ElementsAre("一二三四五", "六七", "八"));
  EXPECT_THAT(linesOf("unbreakable一"), ElementsAre("unbreakabl", "e一"));
  EXPECT_THAT(linesOf("a😀😀😀😀😀"), ElementsAre("a😀😀😀😀", "😀"));  // each smiley needs two units of UTF-16
  EXPECT_EQ(widget.PreferredHeight(), 20);                    // 2 lines

  // Each line gets at least one character, even without room.
  widget.GetNode().Require<Rectangle>().SetSize({0, 10});
  EXPECT_THAT(linesOf("ab😀"), ElementsAre("a", "b", "😀"));
}

// If such tags worked, a player could write messages with letters of any size, for example.
TEST_F(WidgetTest, TagsThatPlayersWriteAreShownAsTheyAreWritten) {
  Text& label = Node::Create("label").Add<Text>();
  for (const char* const written : {"<", "a<", "<<<b>>", "<size=300>好</size>"}) {
    label.text = "<b>" + EscapeTags(written) + "</b>";
    EXPECT_THAT(label.Lines(), ElementsAre(written));
  }
  EXPECT_EQ(TextWidth(EscapeTags("<好"), 20), 30);  // 10 + 20
}

// The chat has pictures with two digits. They stay tags, and Lines() leaves all tags out.
TEST_F(WidgetTest, PicturesThatPlayersWriteStayPictures) {
  EXPECT_EQ(EscapeTags("a<sprite=12>b"), "a<sprite=12>b");
  Text& label = Node::Create("label").Add<Text>();
  const struct {
    const char *written, *textWithoutPictures;
  } cases[] = {{"<<sprite=12><", "<<"},
               {"<sprite=1", "<sprite=1"},
               {"<sprite=1>", "<sprite=1>"},
               {"<sprite=123>", "<sprite=123>"}};
  for (const auto& [written, textWithoutPictures] : cases) {
    label.text = EscapeTags(written);
    EXPECT_THAT(label.Lines(), ElementsAre(textWithoutPictures));
  }
}

// --- pictures

TEST_F(WidgetTest, ANewFadeEndsTheOldOne) {
  Image& image = Node::Create("image").Add<Image>();
  image.CrossFadeColor({1, 1, 1, 0}, 1);
  RunFrame(0);
  Time::scale = 0;  // fades go on while the game stands still
  RunFrame(0.5);
  EXPECT_EQ(image.tint.a, 0.5f);
  image.CrossFadeColor({0, 1, 1, 1}, 0.1);
  RunFrame(0);
  RunFrame(0.1);
  RunFrame(1);  // the old fade would end here
  EXPECT_EQ(image.tint, (Color{0, 1, 1, 1}));
  EXPECT_EQ(image.color, Color());  // a fade only changes the tint, which comes on top of the color
}

// The share is 0 / 0 if the bar shows a value whose maximum is 0.
TEST_F(WidgetTest, AProgressBarCountsNaNAsEmpty) {
  Image& bar = Node::Create("bar").Add<Image>();
  bar.SetFill(0.5);
  EXPECT_EQ(bar.fillAmount, 0.5f);
  bar.SetFill(std::nan(""));
  EXPECT_EQ(bar.fillAmount, 0);
}
