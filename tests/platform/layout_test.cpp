// Where widgets are: their anchors, and the lists that place them. A list places its lines at the end of the frame.
#include <gmock/gmock.h>

#include "platform/engine/children.h"
#include "platform/engine/input.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "support/engine.h"
#include "support/failures.h"

using testing::ElementsAre;

namespace {

class LayoutTest : public EngineTest {
 protected:
  static Rectangle& AddWidget(const char* name, Node* parent, Vector2 size = {100, 100}) {
    Rectangle& widget = Node::Create(name, parent).Add<Rectangle>();
    widget.SetSize(size);
    return widget;
  }
  static Vector2 SizeOf(const Node& widget) { return widget.Require<Rectangle>().Size(); }
};

// A list that the player can scroll. 200 of its units are visible, and each line is 100 units high.
class ScrolledListTest : public LayoutTest {
 protected:
  ScrolledListTest() { content.Add<LayoutGroup>(); }
  Node& AddLine() { return AddWidget("line", &content).GetNode(); }
  float TopOfFirstLine() const { return content.Children()[0]->WorldTransform().position.y + 50; }
  Node& window = AddWidget("list", nullptr, {100, 200}).GetNode();  // from y = -100 to 100
  ScrollRect& list = window.Add<ScrollRect>();
  Node& content = AddWidget("content", &window).GetNode();
};

}  // namespace

// --- anchors

TEST_F(LayoutTest, ThePositionOfAWidgetIsRelativeToItsAnchors) {
  Node& screen = AddWidget("screen", nullptr, {1000, 500}).GetNode();  // its middle is at (0, 0)

  // The lower left corner of the box is 50 units from the upper right corner of the screen, and the box is 100 units
  // wide and high.
  Rectangle& box = AddWidget("box", &screen);
  box.anchorMin = box.anchorMax = {1, 1};
  box.pivot = {0, 0};
  box.SetAnchoredPosition({-50, -50});
  EXPECT_EQ(box.GetNode().WorldTransform().position, (Vector3{450, 200, 0}));

  Rectangle& label = AddWidget("label", &box.GetNode());
  label.anchorMin = label.anchorMax = {0, 1};
  EXPECT_EQ(label.GetNode().WorldTransform().position, (Vector3{450, 300, 0}));  // the upper left corner of the box

  screen.Require<Rectangle>().SetSize({800, 500});
  EXPECT_EQ(box.GetNode().WorldTransform().position, (Vector3{350, 200, 0}));
}

TEST_F(LayoutTest, AWidgetGrowsWithItsParentIfItsAnchorsAreApart) {
  Rectangle& window = AddWidget("window", nullptr, {300, 200});
  Rectangle& head = AddWidget("head", &window.GetNode());
  head.anchorMin = {0, 0}, head.anchorMax = {1, 0.5f};  // as wide as the window, and half as high
  head.sizeDelta = {-20, 0};                            // but 20 units narrower
  EXPECT_EQ(head.Size(), (Vector2{280, 100}));
  window.SetSize({400, 300});
  EXPECT_EQ(head.Size(), (Vector2{380, 150}));
}

TEST_F(LayoutTest, AWidgetCanBeMovedToAPlaceOnTheScreenWhateverItsAnchors) {
  Node& screen = AddWidget("screen", nullptr, {1000, 500}).GetNode();
  Rectangle& icon = AddWidget("icon", &screen);
  icon.anchorMin = icon.anchorMax = {1, 1};  // at (500, 250)
  icon.GetNode().SetWorldTransform({{10, 20, 0}});
  EXPECT_EQ(icon.GetNode().WorldTransform().position, (Vector3{10, 20, 0}));
  EXPECT_EQ(icon.AnchoredPosition(), (Vector2{-490, -230}));

  constexpr bool keepWorld = true;
  icon.GetNode().SetParent(&AddWidget("box", &screen, {60, 60}).GetNode(), keepWorld);
  EXPECT_EQ(icon.GetNode().WorldTransform().position, (Vector3{10, 20, 0}));
}

TEST_F(LayoutTest, ACopyOfAWindowHasASizeOfItsOwn) {
  Node& window = AddWidget("window", nullptr, {1000, 500}).GetNode();
  Node& copy = window.Clone();
  window.Require<Rectangle>().SetSize({800, 500});
  EXPECT_EQ(SizeOf(copy), (Vector2{1000, 500}));
}

// --- lists

TEST_F(LayoutTest, TheLinesOfAListAreBelowEachOther) {
  struct Line : Component {
    Child<Rectangle> rectangle{this};  // on the line's own node
  };
  struct List : Component {
    ChildList<Line> lines{this, "list/line"};
  };
  List& list = Node::Create("window").Add<List>();
  const auto height = [&](std::size_t line) { return list.lines[line].rectangle->AnchoredPosition().y; };
  list.lines.Add(), list.lines.Add();
  RunFrame(0);
  EXPECT_LT(height(1), height(0));
}

TEST_F(LayoutTest, AListAndTheListsAroundItAreLaidOutWhenItsLinesChange) {
  const auto addLine = [](Node& list) -> Node& { return AddWidget("line", &list, {10, 10}).GetNode(); };
  const auto addList = [&](Node& parent) -> Node& {  // as high as its lines
    Node& list = addLine(parent);
    list.Add<LayoutGroup>();
    list.Add<ContentSizeFitter>();
    return list;
  };
  // The page is a list with two inner lists and a line below them.
  Node &window = Node::Create("window"), &page = addList(window);
  Node &list = addList(page), &secondList = addList(page), &lastLine = addLine(page);
  Node& firstLine = addLine(list);
  const struct {
    const char* name;
    std::function<void()> change;
    float listHeight;
    float lastLineTop;  // counted down from the top of the page
  } steps[] = {
      {"no change", [] {}, 10, 10},
      {"a line is added", [&] { addLine(list); }, 20, 20},
      {"a line is hidden", [&] { firstLine.SetActive(false); }, 10, 10},
      {"the line is shown again", [&] { firstLine.SetActive(true); }, 20, 20},
      {"the line moves to the second list", [&] { firstLine.SetParent(&secondList); }, 10, 20},
      {"the line is destroyed", [&] { firstLine.Destroy(); }, 10, 10},
      {"the last line moves to the top", [&] { lastLine.SetSiblingIndex(0); }, 10, 0},
      {"the last line moves back", [&] { lastLine.SetSiblingIndex(2); }, 10, 10},
      {"a line is added to a hidden window", [&] { window.SetActive(false), addLine(list); }, 10, 10},
      {"another line is added", [&] { addLine(list); }, 10, 10},
      {"the window is shown", [&] { window.SetActive(true); }, 30, 30},
      {"the list is hidden, and gets a line", [&] { list.SetActive(false), addLine(list); }, 30, 0},
      {"the list is shown", [&] { list.SetActive(true); }, 40, 40},
      {"a copy of the list is added", [&] { list.Clone(&page).SetSiblingIndex(0); }, 40, 80},
  };
  for (const auto& step : steps) {
    step.change();
    RunFrame(0);
    EXPECT_EQ(SizeOf(list).y, step.listHeight) << step.name;
    EXPECT_EQ(-lastLine.Require<Rectangle>().OffsetMax().y, step.lastLineTop) << step.name;
  }
}

TEST_F(LayoutTest, TheListsInACopyOfAHiddenNodeAreLaidOutWhenItIsShown) {
  Node &hidden = Node::Create("hidden"), &list = Node::Create("list", &hidden);
  hidden.SetActive(false);
  list.Add<LayoutGroup>();
  AddWidget("line", &list), AddWidget("line", &list);
  RunFrame(0);
  Node& copy = hidden.Clone();
  copy.SetActive(true);
  RunFrame(0);
  const auto& lines = copy.Child("list").Children();
  EXPECT_LT(lines[1]->local.position.y, lines[0]->local.position.y);
}

TEST_F(LayoutTest, AGridPutsItsCellsWhereItsAlignmentSays) {
  Node& grid = AddWidget("grid", nullptr, {320, 100}).GetNode();
  LayoutGroup& group = grid.Add<LayoutGroup>();
  group.axis = LayoutAxis::Grid;
  group.cellSize = {100, 100};
  const Rectangle& firstCell = AddWidget("cell", &grid);
  AddWidget("cell", &grid);
  RunFrame(0);
  EXPECT_EQ(firstCell.OffsetMin().x, 0);  // its left side
  group.childAlignment = TextAnchor::UpperCenter;
  grid.RequestLayout();  // the list doesn't notice changes of its settings
  RunFrame(0);
  EXPECT_EQ(firstCell.OffsetMin().x, 60);  // half of 320 - 2 * 100
}

// --- scrolling

TEST_F(ScrolledListTest, MovesWithTheFingerAsFarAsItHasLines) {
  for (int i = 0; i < 5; ++i) AddLine();
  RunFrame(0);
  EXPECT_EQ(TopOfFirstLine(), 100);

  Input::PointerDown(content, {0, 0});
  Input::PointerMove(&content, {0, 60});
  RunFrame(0);
  EXPECT_EQ(TopOfFirstLine(), 160);
  EXPECT_EQ(list.Position(), (Vector2{0, 0.8f}));  // 60 of the 300 units that don't fit are hidden above

  Input::PointerMove(&content, {0, 900});
  RunFrame(0);
  EXPECT_EQ(TopOfFirstLine(), 400);  // the end of the list: 300 units are hidden above
  constexpr Vector2 upperEnd{0, 1};
  list.Set(upperEnd);
  EXPECT_EQ(TopOfFirstLine(), 100);
}

TEST_F(ScrolledListTest, MovesInAFrameToo) {
  Rectangle& frame = AddWidget("frame", &window, {100, 200});
  frame.anchorMin = frame.anchorMax = {0.5f, 1};
  frame.SetAnchoredPosition({0, -100});  // covers the window
  content.SetParent(&frame.GetNode());
  for (int i = 0; i < 5; ++i) AddLine();
  RunFrame(0);
  EXPECT_EQ(SizeOf(content).y, 500);
  EXPECT_EQ(TopOfFirstLine(), 100);
  Input::PointerDown(content, {0, 0});
  Input::PointerMove(&content, {0, 60});
  RunFrame(0);
  EXPECT_EQ(TopOfFirstLine(), 160);
  list.Set({0, 0});
  EXPECT_EQ(TopOfFirstLine(), 400);
}

TEST_F(ScrolledListTest, StaysInItsPlaceWhenItGetsALineAtItsEnd) {
  for (int i = 0; i < 5; ++i) AddLine();
  RunFrame(0);
  list.Set({0, 0.8f});
  EXPECT_EQ(TopOfFirstLine(), 160);
  AddLine();
  RunFrame(0);
  EXPECT_EQ(TopOfFirstLine(), 160);
  EXPECT_EQ(list.Position(), (Vector2{0, 0.85f}));  // 60 of 400 units are hidden above
}

// In the first frame, the list gets shorter and moves, or there would be a gap below it. In the second one, it reports
// its new position, and is laid out with the line that the callback has added.
TEST_F(ScrolledListTest, ReportsThatItHasMovedAndMayGetLinesMeanwhile) {
  for (int i = 0; i < 5; ++i) AddLine();
  RunFrame(0);
  constexpr Vector2 lowerEnd{0, 0};
  list.Set(lowerEnd);
  std::vector<Vector2> reported;
  list.onValueChanged = [&](Vector2 position) {
    reported.push_back(position);
    AddLine();
    throw Failure("broken");
  };
  content.Children().back()->Destroy();
  RunFrame(0), RunFrame(0);
  EXPECT_THAT(reported, ElementsAre(lowerEnd));
  EXPECT_THAT(TakeFailures(), ElementsAre("result: broken"));
  EXPECT_EQ(SizeOf(content).y, 500);  // 5 lines again
}

TEST_F(ScrolledListTest, MayBeDestroyedByTheCallbackThatReportsItsPosition) {
  for (int i = 0; i < 5; ++i) AddLine();
  RunFrame(0);
  list.onValueChanged = [&](Vector2) { window.Destroy(); };
  list.Set({0, 0});
  RunFrame(0);
  EXPECT_THAT(Node::Roots(), testing::IsEmpty());
}

// --- sizes that depend on texts. A letter is half as wide as its font is high, and a Chinese character twice as wide

TEST_F(LayoutTest, ABoxWithAContentSizeFitterIsAsLargeAsItsTexts) {
  Node& box = AddWidget("box", nullptr).GetNode();
  LayoutGroup& group = box.Add<LayoutGroup>();
  group.left = group.right = 5;
  group.spacing = {0, 2};
  box.Add<ContentSizeFitter>();
  const auto addText = [&](const char* text) -> Text& {
    Text& line = AddWidget("line", &box).GetNode().Add<Text>();
    line.text = text;
    line.fontSize = 10;
    line.GetNode().Add<ContentSizeFitter>();
    return line;
  };
  Text& first = addText("<b>三个字</b>");  // 3 Chinese characters: 30 units wide
  const Text& second = addText("two\nlines");
  addText("a hidden text has no effect").GetNode().SetActive(false);
  RunFrame(0);
  EXPECT_EQ(SizeOf(box), (Vector2{5 + 30 + 5, 10 + 2 + 20}));
  EXPECT_EQ(second.GetNode().Require<Rectangle>().OffsetMin(), (Vector2{5, -32}));  // its lower left corner

  // A window that needs the new size at once doesn't wait for the end of the frame.
  first.text = "四个字了";  // 4 characters
  box.RequestLayout();
  EXPECT_EQ(SizeOf(box).x, 40);
  box.LayOut();
  EXPECT_EQ(SizeOf(box).x, 50);
}

// A list that is laid out without need would also move widgets that other code has moved. So this test moves a widget
// in the list before each step. If the list is laid out, the widget moves back.
TEST_F(LayoutTest, ABoxIsFittedToItsTextOnlyIfTheTextHasChanged) {
  Node &window = Node::Create("window"), &list = AddWidget("list", &window).GetNode();
  Node &box = AddWidget("box", &list).GetNode(), &movedWidget = AddWidget("moved", &list).GetNode();
  list.Add<LayoutGroup>();
  Text& text = box.Add<Text>();
  text.fontSize = 10;
  list.Add<ContentSizeFitter>();
  box.Add<ContentSizeFitter>();
  box.Add<ContentSizeFitter>();  // a second one, of the window's code and of its art, does no harm
  const auto write = [&text](std::vector<const char*> texts) {
    return [&text, texts] {
      for (const char* const newText : texts) text.text = newText;
    };
  };
  const struct {
    const char* name;
    std::function<void()> change;
    float width;  // of the box: 5 units for each character
    bool isLaidOut;
  } steps[] = {
      {"the first text", write({"ab"}), 10, true},
      {"no change", [] {}, 10, false},
      {"a longer text", write({"abcd"}), 20, true},
      {"no change after the longer text", [] {}, 20, false},
      {"another text, and the old one again", write({"a", "abcd"}), 20, false},
      {"several texts", write({"a", "", "abcdef"}), 30, true},
      {"a text while the window is hidden", [&] { window.SetActive(false), write({"abcdefgh"})(); }, 30, false},
      {"the window is shown", [&] { window.SetActive(true); }, 40, true},
      {"the window is hidden and shown", [&] { window.SetActive(false), window.SetActive(true); }, 40, false},
      {"an empty text", write({""}), 0, true},
      {"no change after the empty text", [] {}, 0, false},
  };
  for (const auto& step : steps) {
    constexpr float movedTo = 777;
    float& x = movedWidget.local.position.x;
    x = movedTo;
    step.change();
    RunFrame(0);
    EXPECT_EQ(SizeOf(box).x, step.width) << step.name;
    EXPECT_EQ(x != movedTo, step.isLaidOut) << step.name;
  }
}

TEST_F(LayoutTest, ACopyOfABoxIsFittedToItsOwnText) {
  Node& box = AddWidget("box", nullptr).GetNode();
  box.Add<Text>().fontSize = 10;
  box.Add<ContentSizeFitter>();
  box.Require<Text>().text = "ab";
  RunFrame(0);
  Node& copy = box.Clone();
  copy.Require<Text>().text = "abc";
  RunFrame(0);
  EXPECT_EQ(SizeOf(copy).x, 15);
  EXPECT_EQ(SizeOf(box).x, 10);
}
