// Texts that roll, change their colour or run down in columns.
#include <gmock/gmock.h>

#include "support/engine.h"
#include "ui/texts/jumping_text.h"
#include "ui/texts/text_mesh.h"

using testing::ElementsAre;

namespace {

// The texts at rest, from left to right.
std::string TextsAtRest(const Node& row) {
  std::map<float, std::string> texts;
  for (const Text* const text : row.GetAllBelow<Text>()) {
    const Vector2 place = text->GetNode().Require<Rectangle>().AnchoredPosition();
    if (place.y == 0) texts[place.x] = text->text;
  }
  std::string all;
  for (const auto& [x, text] : texts) all += text;
  return all;
}

class TextsTest : public EngineTest {
 protected:
  template <class T>
  T& MakeText() {
    Node& node = Node::Create("text");
    node.Add<Rectangle>().SetSize({200, 100});
    return node.Add<T>();
  }
  void RunSeconds(double seconds) {
    for (; seconds > 0; seconds -= 0.01) RunFrame(0.01);
  }
};

struct NumberTest : TextsTest {
  NumberTest() {
    number.interval = 0;  // all digits start at once
    number.Init();
  }
  std::string DigitsAtRest() { return TextsAtRest(number.GetNode().Child("parent")); }
  std::string RollTo(int value) {
    number.StartAnimation(value);
    RunSeconds(20);  // the first digit takes 0.8 s for each step
    return DigitsAtRest();
  }
  JumpingNumberTextCtrl& number = MakeText<JumpingNumberTextCtrl>();
};

}  // namespace

TEST_F(NumberTest, RollsUpToItsValue) {
  EXPECT_EQ(DigitsAtRest(), "00000");
  number.StartAnimation(407);
  RunSeconds(0.95);
  EXPECT_LT(DigitsAtRest().size(), 5u);  // the last digits roll past their target first
  RunSeconds(8);
  EXPECT_EQ(DigitsAtRest(), "00407");
}

TEST_F(NumberTest, ShowsOnlyTheLastFiveDigits) { EXPECT_EQ(RollTo(123456), "23456"); }

TEST_F(NumberTest, ShowsZeroForANegativeValue) {
  number.StartAnimation(407);
  RunSeconds(0.5);  // the digits are still rolling
  EXPECT_EQ(RollTo(-5), "00000");
}

TEST_F(NumberTest, StopsAtZeroWhenItsWindowIsClosed) {
  number.StartAnimation(99);
  RunSeconds(0.1);
  number.OnClose();
  number.Init();  // each opening of the window does this
  RunSeconds(5);
  EXPECT_EQ(DigitsAtRest(), "00000");
}

TEST_F(TextsTest, HoursMinutesAndSecondsRollInThreeGroups) {
  auto& time = MakeText<JumpingDateTextCtrl>();
  time.Init();
  const auto shown = [&] {
    const Node& node = time.GetNode();
    return TextsAtRest(node.Child("parent_hour")) + TextsAtRest(node.Child("parent_minute")) +
           TextsAtRest(node.Child("parent_second"));
  };
  time.StartAnimation(DateTime::Of(2026, 5, 1, 5, 7, 9));
  RunSeconds(5);
  EXPECT_EQ(shown(), "005:07:09");
  constexpr int hours = 123, tooManyMinutes = 123, seconds = 45;
  time.StartAnimation(hours, tooManyMinutes, seconds);
  RunSeconds(5);
  EXPECT_EQ(shown(), "123:07:45");  // a group ignores a number with too many digits
}

TEST_F(TextsTest, AGradientHasThreeColors) {
  auto& gradient = MakeText<GradientText3Colors>();
  constexpr Color top{1, 0, 0}, centre{0, 1, 0}, bottom{0, 0, 1};
  gradient.topColor = top, gradient.centerColor = centre, gradient.bottomColor = bottom;
  const UIVertex topLeft{{0, 2}}, topRight{{1, 2}}, bottomRight{{1, 0}}, bottomLeft{{0, 0}};
  const std::vector character{topLeft, topRight, bottomRight, bottomRight, bottomLeft, topLeft};  // two triangles
  std::vector<Color> colors;
  std::vector<float> heights;
  for (const UIVertex& corner : gradient.ModifyMesh(character)) {
    colors.push_back(corner.color);
    heights.push_back(corner.position.y);
  }
  // Four triangles: two for the upper half, and two for the lower half.
  EXPECT_THAT(colors, ElementsAre(top, top, centre, centre, centre, top,  //
                                  centre, centre, bottom, bottom, bottom, centre));
  EXPECT_THAT(heights, ElementsAre(2, 2, 1, 1, 1, 2,  //
                                   1, 1, 0, 0, 0, 1));
  gradient.SetEnabled(false);
  EXPECT_EQ(gradient.ModifyMesh(character).size(), character.size());
}

TEST_F(TextsTest, AVerticalTextRunsDownInColumns) {
  auto& vertical = MakeText<VerticalText>();
  vertical.GetNode().Add<Text>().fontSize = 25;
  std::vector<UIVertex> quads;
  for (int i = 0; i < 5; ++i) {  // "ab\ncd", side by side. The line break counts as a character
    const float x = float(i) * 10;
    for (const Vector3 corner : {Vector3{x, 10}, {x + 10, 10}, {x + 10, 0}, {x, 0}}) quads.push_back({corner});
  }
  constexpr int lines[] = {0, 3};        // the indices of "a" and "c"
  constexpr int tooManyCharacters = 99;  // is limited to those in `quads`
  vertical.TextVertical(quads, lines, tooManyCharacters);
  std::vector<std::pair<float, float>> centres;
  for (std::size_t i = 0; i < quads.size(); i += 4) {
    centres.emplace_back(quads[i].position.x + 5, quads[i].position.y - 5);
  }
  // The first character lies 12 units (half of the font size) inside the upper right corner, which is at (100, 50). The
  // columns and their characters are 25 units apart. The line break stays where it was.
  const std::pair a(88, 38), b(88, 13), lineBreak(25, 5), c(63, 38), d(63, 13);
  EXPECT_THAT(centres, ElementsAre(a, b, lineBreak, c, d));
}
