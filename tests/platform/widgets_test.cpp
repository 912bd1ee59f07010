#include "platform/engine/widgets.h"

#include <gmock/gmock.h>

#include "platform/engine/children.h"
#include "platform/engine/input.h"
#include "platform/failure.h"
#include "support/engine.h"
#include "support/failures.h"
#include "support/scoped_screen_size.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

std::string callLog;  // what the components and callbacks below have done
std::string TakeCallLog() { return std::exchange(callLog, ""); }

struct MailItem : Component {
  Child<Text> title{this, "title"};
};
struct MailPanel : Component {
  Child<Text> title{this, "head/title", "邮件"};    // "mail"
  Child<Button> close{this, "head/close", "关闭"};  // "close"
  ChildArray<Image> stars{this, "stars/star", 3};
  ChildList<MailItem> item{this, "list/item"};
  void Awake() override { title->text = stars[2].GetNode().name; }
};

enum Events { none = 0, press = 1, click = 2, drag = 4 };  // that a PointerListener takes. May be combined

// Logs each event of the pointer, with the name of its node:
//   +button          the pointer enters the button
//   -button          the pointer exits
//   down button      pressed
//   up button        released. "dragged up": released since a drag has begun
//   click button
//   begin list       a drag begins
//   by 15            the drag goes on, by 15 units to the right
//   end list         the drag ends
struct PointerListener : Component {
  int taken = none;  // Events
  void Log(const char* event) { callLog += std::string(event) + GetNode().name + " "; }
  bool LogAndTake(const char* text, Events event) {
    Log(text);
    return taken & event;
  }
  void OnPointerEnter(const PointerEvent&) override { Log("+"); }
  void OnPointerExit(const PointerEvent&) override { Log("-"); }
  bool OnPointerDown(const PointerEvent&) override { return LogAndTake("down ", press); }
  void OnPointerUp(const PointerEvent& event) override { Log(event.isDragging ? "dragged up " : "up "); }
  bool OnPointerClick(const PointerEvent&) override { return LogAndTake("click ", click); }
  bool OnBeginDrag(const PointerEvent&) override { return LogAndTake("begin ", drag); }
  void OnDrag(const PointerEvent& event) override { callLog += "by " + std::to_string(int(event.delta.x)) + " "; }
  void OnEndDrag(const PointerEvent&) override { Log("end "); }
};
PointerListener& AddListener(const char* name, int taken, Node* parent = nullptr) {
  PointerListener& listener = Node::Create(name, parent).Add<PointerListener>();
  listener.taken = taken;
  return listener;
}

}  // namespace

TEST_F(EngineTest, TheLinesOfAListAreBelowEachOther) {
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

TEST_F(EngineTest, TheChildrenThatAComponentNamesAreCreatedWithIt) {
  Assets::AddTemplate<MailPanel>("Prefab/Mail");
  Node& node = Assets::FindTemplate("Prefab/Mail")->Clone();
  const MailPanel& panel = node.Require<MailPanel>();
  EXPECT_EQ(node.Child("head/title").Require<Text>().text, "star");  // set by Awake(), with the name of another child
  EXPECT_EQ(panel.close->GetNode().Parent()->Parent(), &node);
  EXPECT_EQ(node.Child("head/close/Text").Require<Text>().text, "关闭");  // "close"
  EXPECT_NE(&panel.stars[0], &panel.stars[2]);
  EXPECT_THAT([&] { node.Child("head/titel"); }, ThrowsMessage<Failure>("head has no child titel, only: title close"));
  EXPECT_FALSE(node.FindChild("head/titel"));
}

TEST_F(EngineTest, AListGetsAndLosesLines) {
  Assets::AddTemplate<MailPanel>("Prefab/Mail");
  Node& node = Assets::FindTemplate("Prefab/Mail")->Clone();
  MailPanel& panel = node.Require<MailPanel>();
  MailItem& first = panel.item.Add();
  panel.item.Add().title->text = "second";
  EXPECT_TRUE(first.GetNode().IsActiveInScene());
  panel.item.Remove(first);
  EXPECT_EQ(panel.item[0].title->text, "second");
  EXPECT_EQ(panel.item.Add().GetNode().SiblingIndex(), 1);  // the list has no other children than its lines

  panel.item[0].GetNode().Destroy();  // without the knowledge of the list
  panel.item.Clear();
  panel.item.Add();
  const MailItem& elsewhere = panel.item.Add(panel.title->GetNode());
  EXPECT_EQ(node.Child("list").Children().size(), 1);
  EXPECT_EQ(panel.item.Index(elsewhere), 1);

  EXPECT_EQ(node.Clone().Require<MailPanel>().item.size(), 0);  // a copy begins without lines
}

TEST_F(EngineTest, ARecordThatStaysInAListKeepsItsLine) {
  struct Mail {
    int id;
    std::string title;
  };
  Assets::AddTemplate<MailPanel>("Prefab/Mail");
  MailPanel& panel = Assets::FindTemplate("Prefab/Mail")->Clone().Require<MailPanel>();
  const auto fill = [&](const std::vector<Mail>& mails) {
    // Each call appends the title to the text of the line. So the text shows how often the line was used.
    panel.item.Fill(mails, KeyedBy(&Mail::id), [](MailItem& line, const Mail& mail) {
      line.title->text += mail.title;
      if (mail.title == "broken") throw Failure("broken");
    });
    std::string texts;
    for (const auto& line : panel.GetNode().Child("list").Children()) texts += line->Get<MailItem>()->title->text + " ";
    return texts;
  };
  EXPECT_EQ(fill({{1, "a"}, {2, "b"}, {2, "c"}}), "a b c ");
  const MailItem* const second = &panel.item[1];
  EXPECT_EQ(fill({{2, "B"}, {3, "broken"}, {1, "A"}, {4, "d"}, {2, "C"}}), "bB broken aA d cC ");
  EXPECT_THAT(TakeFailures(), ElementsAre("list/item: broken"));
  EXPECT_EQ(panel.item.Find(2), second);
  EXPECT_EQ(fill({{3, "!"}}), "broken! ");
  EXPECT_EQ(panel.item.Find(2), nullptr);
}

TEST_F(EngineTest, TheComponentThatTakesAPressGetsItsReleaseAndClick) {
  AddListener("panel", press | click);
  PointerListener& button = AddListener("button", press | click, Node::Find("panel"));
  PointerListener& label = AddListener("label", none, &button.GetNode());
  const struct {
    const char* name;
    std::function<void()> input;
    const char* expectedLog;
  } steps[] = {
      {"press", [&] { Input::PointerDown(label.GetNode()); }, "+label +button +panel down label down button "},
      {"leave",
       [&] {
         Input::PointerMove(nullptr, {3, 0});
       },
       "-label -button -panel "},
      {"come back", [&] { Input::PointerMove(&label.GetNode(), {}); }, "+label +button +panel "},
      {"release", [] { Input::PointerUp(); }, "up button click label click button -label -button -panel "},
      {"press again", [&] { Input::PointerDown(button.GetNode()); }, "+button +panel down button "},
      {"move to another node",
       [&] {
         Input::PointerMove(&Node::Create("other"), {5, 0});
       },
       "-button -panel "},
      {"release there", [] { Input::PointerUp(); }, "up button "},
  };
  for (const auto& step : steps) {
    step.input();
    EXPECT_EQ(TakeCallLog(), "") << step.name;  // the events come in the next frame
    RunFrame(0);
    EXPECT_EQ(TakeCallLog(), step.expectedLog) << step.name;
  }
}

TEST_F(EngineTest, AComponentThatHidesItselfInAPressOrDragGetsItsEnd) {
  struct HidesItself : PointerListener {
    bool OnPointerDown(const PointerEvent&) override { return TakeAndHide("down ", press); }
    bool OnBeginDrag(const PointerEvent&) override { return TakeAndHide("begin ", drag); }
    bool TakeAndHide(const char* text, Events event) {
      const bool isTaken = LogAndTake(text, event);
      if (isTaken) GetNode().SetActive(false);
      return isTaken;
    }
  };
  HidesItself& button = Node::Create("button").Add<HidesItself>();
  const auto pressAndDrag = [&] {
    Input::PointerDown(button.GetNode());
    Input::PointerMove(nullptr, {20, 0});
    Input::PointerUp();
    RunFrame(0);
    button.GetNode().SetActive(true);
    return TakeCallLog();
  };
  button.taken = press;
  EXPECT_EQ(pressAndDrag(), "+button down button -button up button ");
  button.taken = drag;
  EXPECT_EQ(pressAndDrag(), "+button down button -button begin button end button ");
}

TEST_F(EngineTest, AButtonIsReleasedWithoutAClickWhenItsListIsDragged) {
  PointerListener& list = AddListener("list", drag);
  PointerListener& button = AddListener("button", press | click, &list.GetNode());
  Input::PointerDown(button.GetNode(), {100, 0});
  Input::PointerMove(&button.GetNode(), {105, 0});  // too short for a drag
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "+button +list down button ");
  Input::PointerMove(&button.GetNode(), {120, 0});
  Input::PointerMove(&button.GetNode(), {150, 0});
  Input::PointerUp();
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "begin button begin list dragged up button by 15 by 30 end list -button -list ");
}

// The list moves the button away below the other finger.
TEST_F(EngineTest, AButtonIsReleasedWithoutAClickWhenAnotherFingerDragsItsList) {
  PointerListener& list = AddListener("list", drag);
  PointerListener& button = AddListener("button", press | click, &list.GetNode());
  PointerListener& line = AddListener("line", press | click, &list.GetNode());
  PointerListener& fireButton = AddListener("fire", press | click);
  constexpr int restingFinger = 1, firingFinger = 2, draggingFinger = 3;
  const auto pressButtonAndFire = [&] {
    Input::PointerDown(button.GetNode(), {}, restingFinger);
    Input::PointerDown(fireButton.GetNode(), {}, firingFinger);
    RunFrame(0);
    TakeCallLog();
  };
  const auto dragList = [&](float to) {
    Input::PointerMove(&line.GetNode(), {to, 0}, draggingFinger);
    RunFrame(0);
    return TakeCallLog();
  };
  const auto liftBoth = [&] {
    Input::PointerUp(restingFinger);
    Input::PointerUp(firingFinger);
    RunFrame(0);
    return TakeCallLog();
  };
  Input::PointerDown(line.GetNode(), {}, draggingFinger);
  pressButtonAndFire();
  EXPECT_EQ(dragList(20), "begin line begin list dragged up line dragged up button by 20 ");
  EXPECT_EQ(liftBoth(), "-button up fire click fire -fire ");

  pressButtonAndFire();  // while the list is being dragged
  EXPECT_EQ(dragList(50), "dragged up button by 30 ");
  EXPECT_EQ(liftBoth(), "-button up fire click fire -fire ");
  Input::PointerUp(draggingFinger);
  RunFrame(0);
  TakeCallLog();
}

// A finger always trembles a little. On a screen with a high resolution, that is more pixels.
TEST_F(EngineTest, TheShortestDragDependsOnTheResolutionOfTheScreen) {
  PointerListener& list = AddListener("list", drag);
  PointerListener& button = AddListener("button", press | click, &list.GetNode());
  const auto pressAndMove = [&](ScreenSize size, float pixels) {
    const ScopedScreenSize screen(size);
    Input::PointerDown(button.GetNode());
    Input::PointerMove(&button.GetNode(), {pixels, 0});
    Input::PointerUp();
    RunFrame(0);
    return TakeCallLog();
  };
  const std::string clickLog = "+button +list down button up button click button -button -list ";
  const auto dragLog = [](const char* units) {
    return std::string("+button +list down button begin button begin list dragged up button by ") + units +
           " end list -button -list ";
  };
  // The windows are 1280 units wide. A drag needs more than 10 units, and more than 10 pixels.
  EXPECT_EQ(pressAndMove({2560, 1440}, 19), clickLog);
  EXPECT_EQ(pressAndMove({2560, 1440}, 24), dragLog("12"));
  EXPECT_EQ(pressAndMove({640, 360}, 9), clickLog);
  EXPECT_EQ(pressAndMove({640, 360}, 11), dragLog("22"));
}

TEST_F(EngineTest, WhileOneFingerHoldsANodeOthersHaveNoEffectOnIt) {
  PointerListener& list = AddListener("list", drag);
  PointerListener& stick = AddListener("stick", press | click | drag, &list.GetNode());
  PointerListener& label = AddListener("label", none, &stick.GetNode());
  PointerListener& fireButton = AddListener("fire", press | click);
  constexpr int holdingFinger = 1, otherFinger = 2;
  Input::PointerMove(&stick.GetNode(), {}, otherFinger);  // is there first, but doesn't press
  Input::PointerDown(label.GetNode(), {}, holdingFinger);
  RunFrame(0);
  TakeCallLog();
  const auto pressAndDragWithOtherFinger = [&](PointerListener& listener) {
    Input::PointerDown(listener.GetNode(), {}, otherFinger);
    Input::PointerMove(&listener.GetNode(), {20, 0}, otherFinger);
    Input::PointerUp(otherFinger);
    RunFrame(0);
    return TakeCallLog();
  };
  EXPECT_EQ(pressAndDragWithOtherFinger(fireButton), "-list +fire down fire begin fire up fire click fire -fire ");
  EXPECT_EQ(pressAndDragWithOtherFinger(label),
            "+label down label begin label click label -label ");  // but not the stick

  Input::PointerMove(nullptr, {20, 0}, holdingFinger);
  Input::PointerUp(holdingFinger);
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "-label -stick -list begin label begin stick by 20 dragged up stick end stick ");
  EXPECT_EQ(pressAndDragWithOtherFinger(stick),
            "+stick +list down stick begin stick by 20 dragged up stick end stick -stick -list ");
}

// If it weren't released, the button would still wait for the finger when it is shown again.
TEST_F(EngineTest, AButtonThatIsHiddenUnderAFingerIsReleasedWithoutAClick) {
  const struct {
    const char* name;
    void (*hide)(PointerListener& button);
  } cases[] = {
      {"hidden", [](PointerListener& button) { button.GetNode().SetActive(false); }},
      {"destroyed", [](PointerListener& button) { button.GetNode().Destroy(); }},
      {"parent hidden", [](PointerListener& button) { button.GetNode().Parent()->SetActive(false); }},
      {"disabled", [](PointerListener& button) { button.SetEnabled(false); }},
  };
  for (const auto& [name, hide] : cases) {
    Node& background = AddListener("background", click).GetNode();
    const Ref<PointerListener> button(&AddListener("button", press | click, &Node::Create("group", &background)));
    Input::PointerDown(button->GetNode());
    RunFrame(0);
    TakeCallLog();
    hide(*button);
    EXPECT_EQ(TakeCallLog(), "-button up button ") << name;

    if (button->StillExists()) button->GetNode().SetActive(true), button->GetNode().Parent()->SetActive(true);
    Input::PointerUp();
    RunFrame(0);
    EXPECT_EQ(TakeCallLog(), "-background ") << name;
    background.Destroy();
  }
}

TEST_F(EngineTest, AComponentInFrontCatchesThePointerUnlessItsGroupLetsItThrough) {
  struct Mask : Component {  // catches presses on the right, and all moves
    bool CatchesPointer(Vector2 position) override { return position.x > 50 || !Input::isPressOrRelease; }
  };
  Node& back = AddListener("back", press).GetNode();
  Node& front = Node::Create("front");
  Node::Create("mask", &front).Add<Mask>();
  Input::PointerDown(back, {60, 0});
  RunFrame(0);
  EXPECT_EQ(Input::PointerTarget()->name, "mask");
  Input::PointerUp();

  Input::PointerDown(back, {40, 0});
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "+back down back ");
  Input::PointerUp();

  front.Add<CanvasGroup>().blocksRaycasts = false;
  Input::PointerDown(back, {60, 0});
  RunFrame(0);
  EXPECT_EQ(Input::PointerTarget(), &back);
  Input::PointerUp();
  RunFrame(0);
  TakeCallLog();  // the next test needs an empty log
}

TEST_F(EngineTest, AFieldReportsATextOnlyIfItHasChanged) {
  InputField& field = Node::Create("name").Add<InputField>();
  field.characterLimit = 3;
  field.onValueChanged = [&](const std::string& text) {
    callLog += text + ";";
    field.Set("*" + text.substr(1));  // as a filter for bad words does
  };
  field.onEndEdit = [](const std::string& text) { callLog += "end " + text + ";"; };
  field.Set("abcd");
  field.Set("*bc");  // is the text already
  EXPECT_EQ(TakeCallLog(), "abc;*bc;");
  Input::PointerDown(field.GetNode());
  Input::PointerUp();
  RunFrame(0);
  EXPECT_TRUE(field.IsSelected());
  field.GetNode().SetActive(false);
  EXPECT_EQ(TakeCallLog(), "end *bc;");
}

// Without this, a button would still work with the old text.
TEST_F(EngineTest, APressBesideAFieldDeselectsItBeforeTheButtonIsPressed) {
  InputField& field = Node::Create("field").Add<InputField>();
  Node& text = Node::Create("text", &field.GetNode());
  Node& button = AddListener("button", press).GetNode();
  field.onEndEdit = [](const std::string& text) { callLog += "end " + text + " "; };
  const auto tap = [&](Node& node) {
    Input::PointerDown(node);
    Input::PointerUp();
    RunFrame(0);
    return TakeCallLog();
  };
  tap(text);
  field.Insert("3");
  EXPECT_EQ(tap(text), "");
  EXPECT_TRUE(field.IsSelected());
  EXPECT_EQ(tap(button), "+button end 3 down button up button click button -button ");
  EXPECT_FALSE(field.IsSelected());
}

TEST_F(EngineTest, OneToggleOfAGroupIsOnAndEachChangeIsReportedOnce) {
  ToggleGroup& group = Node::Create("group").Add<ToggleGroup>();
  Toggle &day = Node::Create("day").Add<Toggle>(), &night = Node::Create("night").Add<Toggle>();
  for (Toggle* const toggle : {&day, &night}) {
    group.Add(*toggle);
    toggle->onValueChanged = [toggle](bool on) { callLog += toggle->GetNode().name + (on ? " on;" : " off;"); };
  }
  day.Set(true);
  day.Set(true);
  night.Set(true);
  for (int i = 0; i < 2; ++i) Input::PointerDown(night.GetNode()), Input::PointerUp();  // can't be switched off
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "day on;day off;night on;");
}

TEST_F(EngineTest, ThePositionOfAWidgetIsRelativeToItsAnchors) {
  const auto addWidget = [](const char* name, Node& parent, Vector2 anchor) -> Rectangle& {
    Rectangle& widget = Node::Create(name, &parent).Add<Rectangle>();
    widget.anchorMin = widget.anchorMax = anchor;
    return widget;
  };
  Node& screen = Node::Create("screen");
  screen.Add<Rectangle>().SetSize({1000, 500});  // its middle is at (0, 0)

  // The lower left corner of the box is 50 units from the upper right corner of the screen, and the box is 100 units
  // wide and high.
  Rectangle& box = addWidget("box", screen, {1, 1});
  box.SetAnchoredPosition({-50, -50});
  box.pivot = {0, 0};

  Rectangle& label = addWidget("label", box.GetNode(), {0, 1});
  EXPECT_EQ(label.GetNode().WorldTransform().position, (Vector3{450, 300, 0}));  // the upper left corner of the box
  label.GetNode().SetWorldTransform({{10, 20, 0}});
  EXPECT_EQ(label.AnchoredPosition(), (Vector2{-440, -280}));
  EXPECT_EQ(label.GetNode().WorldTransform().position, (Vector3{10, 20, 0}));
  constexpr bool keepWorld = true;
  label.GetNode().SetParent(&screen, keepWorld);
  EXPECT_EQ(label.GetNode().WorldTransform().position, (Vector3{10, 20, 0}));

  Node& copy = screen.Clone();
  screen.Require<Rectangle>().SetSize({800, 500});  // the copy keeps its size
  EXPECT_EQ(box.GetNode().WorldTransform().position, (Vector3{350, 200, 0}));
  EXPECT_EQ(copy.Child("box").WorldTransform().position, (Vector3{450, 200, 0}));
}

TEST_F(EngineTest, AMirroredParentTurnsItsChildrenTheOtherWayRound) {
  const Transform mirror{.position = {5, 0, 0}, .scale = {-1, 1, 1}};
  const Transform hand{.position = {1, 0, 0}, .rotation = Quaternion::Euler(0, 0, 90)};
  const Vector3 fingertip{2, 3, 4};
  const Vector3 oneByOne = mirror * (hand * fingertip), combined = (mirror * hand) * fingertip;
  EXPECT_NEAR((oneByOne - combined).Length(), 0, 1e-5);
  const Transform sameHand = (mirror * hand).RelativeTo(mirror);
  EXPECT_NEAR((sameHand * fingertip - hand * fingertip).Length(), 0, 1e-5);
}

TEST_F(EngineTest, ADraggedListMovesWithTheFingerAsFarAsItHasLines) {
  ScrollRect& list = Node::Create("list").Add<ScrollRect>();
  list.GetNode().Add<Rectangle>().SetSize({100, 200});  // from y = -100 to 100
  Node& content = Node::Create("content", &list.GetNode());
  content.Add<Rectangle>().SetSize({100, 10});
  content.Add<LayoutGroup>();
  content.Add<ContentSizeFitter>();
  const auto addLine = [&] { return &Node::Create("line", &content).Add<Rectangle>().GetNode(); };  // 100 units high
  Node& firstLine = *addLine();
  for (int i = 0; i < 4; ++i) addLine();
  const auto top = [&] { return firstLine.WorldTransform().position.y + 50; };
  RunFrame(0);
  EXPECT_EQ(top(), 100);

  Input::PointerDown(firstLine, {0, 0});
  Input::PointerMove(&firstLine, {0, 60});
  RunFrame(0);
  EXPECT_EQ(top(), 160);
  EXPECT_EQ(list.Position(), (Vector2{0, 0.8f}));  // 60 of the 300 units that don't fit are hidden above

  addLine();
  RunFrame(0);
  EXPECT_EQ(top(), 160);  // the new line is at the end, so the others stay where they are
  Input::PointerMove(&firstLine, {0, 900});
  RunFrame(0);
  EXPECT_EQ(top(), 500);  // the end of the list: 400 units are hidden above
  list.Set({0, 1});
  EXPECT_EQ(top(), 100);
}

// The callback may change or destroy the list.
TEST_F(EngineTest, AListThatMovesSinceItGetsShorterReportsItsNewPosition) {
  ScrollRect& list = Node::Create("list").Add<ScrollRect>();
  list.GetNode().Add<Rectangle>();
  Node& content = Node::Create("content", &list.GetNode());
  content.Add<Rectangle>().pivot = {0, 1};
  content.Add<LayoutGroup>();
  const auto addLine = [&] { Node::Create("line", &content).Add<Rectangle>(); };
  for (int i = 0; i < 4; ++i) addLine();
  RunFrame(0);
  constexpr Vector2 lowerEnd{0, 0};
  list.Set(lowerEnd);
  list.onValueChanged = [&](Vector2 position) {
    callLog += std::to_string(int(position.y));
    addLine();
    throw Failure("broken");
  };
  content.Children().back()->Destroy();  // the list moves down, or there would be a gap below it
  RunFrame(0), RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "0");  // a single call, with the position 0
  EXPECT_THAT(TakeFailures(), ElementsAre("result: broken"));
  EXPECT_EQ(content.Require<Rectangle>().Size().y, 400);  // 4 lines again

  list.onValueChanged = {};
  list.Set(lowerEnd);
  list.onValueChanged = [&](Vector2) { list.GetNode().Destroy(); };
  content.Children().back()->Destroy();
  RunFrame(0), RunFrame(0);
  EXPECT_THAT(Node::Roots(), testing::IsEmpty());
}

TEST_F(EngineTest, AListAndTheListsAroundItAreLaidOutWhenItsLinesChange) {
  const auto addLine = [](Node& list) -> Node& {  // 10 units high
    Node& line = Node::Create("line", &list);
    line.Add<Rectangle>().SetSize({10, 10});
    return line;
  };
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
    EXPECT_EQ(list.Require<Rectangle>().Size().y, step.listHeight) << step.name;
    EXPECT_EQ(-lastLine.Require<Rectangle>().OffsetMax().y, step.lastLineTop) << step.name;
  }
}

TEST_F(EngineTest, TheListsInACopyOfAHiddenNodeAreLaidOutWhenItIsShown) {
  Node &hidden = Node::Create("hidden"), &list = Node::Create("list", &hidden);
  hidden.SetActive(false);
  list.Add<LayoutGroup>();
  for (int i = 0; i < 2; ++i) Node::Create("line", &list).Add<Rectangle>();
  RunFrame(0);
  Node& copy = hidden.Clone();
  copy.SetActive(true);
  RunFrame(0);
  const auto& lines = copy.Child("list").Children();
  EXPECT_LT(lines[1]->local.position.y, lines[0]->local.position.y);
}

TEST_F(EngineTest, AGridPutsItsCellsWhereItsAlignmentSays) {
  Node& grid = Node::Create("grid");
  grid.Add<Rectangle>().SetSize({320, 100});
  LayoutGroup& group = grid.Add<LayoutGroup>();
  group.axis = LayoutAxis::Grid;
  for (int i = 0; i < 2; ++i) Node::Create("cell", &grid).Add<Rectangle>();  // 100 units wide
  const auto leftSideOfFirstCell = [&] {
    grid.RequestLayout();
    RunFrame(0);
    return grid.Children()[0]->Require<Rectangle>().OffsetMin().x;
  };
  EXPECT_EQ(leftSideOfFirstCell(), 0);
  group.childAlignment = TextAnchor::UpperCenter;
  EXPECT_EQ(leftSideOfFirstCell(), 60);  // half of 320 - 2 * 100
}

TEST_F(EngineTest, TextsWrapAtSpacesAndAtChineseCharacters) {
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

TEST_F(EngineTest, AFieldInsertsATextAtItsCaretIfItFits) {
  InputField& field = Node::Create("field").Add<InputField>();
  field.characterLimit = 20;
  field.onValueChanged = [&](const std::string& text) {  // replaces x by *, as a filter for bad words does
    const std::size_t x = text.find('x');
    if (x != text.npos) field.Set(text.substr(0, x) + "*" + text.substr(x + 1));
  };
  field.Set("a<sprite=12>b");
  field.caretPosition = 2;  // behind the picture
  field.Insert("x");
  EXPECT_EQ(field.text, "a<sprite=12>*b");
  field.Insert("好");
  EXPECT_EQ(field.text, "a<sprite=12>*好b");
  field.Insert("too long");
  EXPECT_EQ(field.text, "a<sprite=12>*好b");
}

TEST_F(EngineTest, TagsThatPlayersWriteAreShownAsTextExceptForPictures) {
  Text& label = Node::Create("label").Add<Text>();
  const struct {
    const char *written, *shown;
  } cases[] = {{"<", "<"},
               {"a<", "a<"},
               {"<<<b>>", "<<<b>>"},
               {"<sprite=1", "<sprite=1"},
               {"<sprite=12>", ""},
               {"<<sprite=12><", "<<"},
               {"<sprite=1>", "<sprite=1>"},
               {"<sprite=123>", "<sprite=123>"},
               {"<size=300>好</size>", "<size=300>好</size>"}};
  for (const auto& [written, shown] : cases) {
    label.text = "<b>" + EscapeTags(written) + "</b>";
    EXPECT_THAT(label.Lines(), ElementsAre(shown));
  }
  EXPECT_EQ(TextWidth(EscapeTags("<好"), 20), 30);  // 10 + 20
}

TEST_F(EngineTest, ABoxWithAContentSizeFitterIsAsLargeAsItsTexts) {
  Node& box = Node::Create("box");
  box.Add<Rectangle>().pivot = {0, 1};
  LayoutGroup& group = box.Add<LayoutGroup>();
  group.left = group.right = 5;
  group.spacing = {0, 2};
  box.Add<ContentSizeFitter>();
  const char* const texts[] = {"<b>三个字</b>", "two\nlines", ""};  // 3 Chinese characters: 30 units wide
  for (const char* const text : texts) {
    Node& line = Node::Create("line", &box);
    line.Add<Rectangle>();
    line.Add<Text>().text = text;
    line.Require<Text>().fontSize = 10;
    line.Add<ContentSizeFitter>();
  }
  box.Children()[2]->SetActive(false);
  RunFrame(0);
  EXPECT_EQ(box.Require<Rectangle>().Size(), (Vector2{5 + 30 + 5, 10 + 2 + 20}));
  EXPECT_EQ(box.Children()[1]->Require<Rectangle>().OffsetMin(), (Vector2{5, -32}));  // its lower left corner

  box.Children()[0]->Require<Text>().text = "四个字了";  // 4 characters
  box.RequestLayout();
  EXPECT_EQ(box.Require<Rectangle>().Size().x, 40);  // waits for the end of the frame
  box.LayOut();
  EXPECT_EQ(box.Require<Rectangle>().Size().x, 50);
}

// A list that is laid out without need would also move widgets that other code has moved. So this test moves a widget
// in the list before each step. If the list is laid out, the widget moves back.
TEST_F(EngineTest, ABoxIsFittedToItsTextOnlyIfTheTextHasChanged) {
  Node &window = Node::Create("window"), &list = Node::Create("list", &window);
  Node &box = Node::Create("box", &list), &movedWidget = Node::Create("moved", &list);
  for (Node* const node : {&list, &box, &movedWidget}) node->Add<Rectangle>();
  list.Add<LayoutGroup>();
  Text& text = box.Add<Text>();
  text.fontSize = 10;
  for (Node* const node : {&list, &box, &box}) node->Add<ContentSizeFitter>();  // a second one does no harm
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
    EXPECT_EQ(box.Require<Rectangle>().Size().x, step.width) << step.name;
    EXPECT_EQ(x != movedTo, step.isLaidOut) << step.name;
  }
  Node& copy = list.Clone(&window);
  copy.Child("box").Require<Text>().text = "abc";
  RunFrame(0);
  EXPECT_EQ(copy.Child("box").Require<Rectangle>().Size().x, 15);
}

TEST_F(EngineTest, ANewFadeEndsTheOldOne) {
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
  EXPECT_EQ(image.color, Color());
}

TEST_F(EngineTest, AnImageCountsNaNAsEmpty) {
  Image& image = Node::Create("image").Add<Image>();
  image.SetFill(std::nan(""));
  EXPECT_EQ(image.fillAmount, 0);
}
