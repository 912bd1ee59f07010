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

std::string callLog;
std::string TakeCallLog() { return std::exchange(callLog, ""); }

struct MailItem : Component {
  Child<Text> title{this, "title"};
};
struct MailPanel : Component {
  Child<Text> title{this, "head/title", "邮件"};
  Child<Button> close{this, "head/close", "关闭"};
  ChildArray<Image> stars{this, "stars/star", 3};
  ChildList<MailItem> item{this, "list/own:item"};
  void Awake() override { title->text = stars[2].GetNode().name; }
};

// Writes each event of the pointer into `callLog`: "+button" if it enters the button, "-button" if it exits, "down
// button", and so on. `takes` has the first letters of the events that it takes: "dc" for down and click.
struct PointerListener : Component {
  std::string takes;
  void Log(const char* what) { callLog += std::string(what) + GetNode().name + " "; }
  bool LogAndTake(const char* what) {
    Log(what);
    return takes.find(what[0]) != takes.npos;
  }
  void OnPointerEnter(const PointerEvent&) override { Log("+"); }
  void OnPointerExit(const PointerEvent&) override { Log("-"); }
  bool OnPointerDown(const PointerEvent&) override { return LogAndTake("down "); }
  void OnPointerUp(const PointerEvent& event) override { Log(event.isDragging ? "dragged up " : "up "); }
  bool OnPointerClick(const PointerEvent&) override { return LogAndTake("click "); }
  bool OnBeginDrag(const PointerEvent&) override { return LogAndTake("begin "); }
  void OnDrag(const PointerEvent& event) override { callLog += "by " + std::to_string(int(event.delta.x)) + " "; }
  void OnEndDrag(const PointerEvent&) override { Log("end "); }
};
PointerListener& AddListener(const char* name, const char* takes, Node* parent = nullptr) {
  PointerListener& ear = Node::Create(name, parent).Add<PointerListener>();
  ear.takes = takes;
  return ear;
}

}  // namespace

TEST_F(EngineTest, TheLinesOfAListAreBelowEachOther) {
  struct Line : Component {
    Child<Rectangle> own{this, ""};
  };
  struct List : Component {
    ChildList<Line> lines{this, "list/line"};
  };
  List& list = Node::Create("window").Add<List>();
  const auto height = [&](std::size_t line) { return list.lines[line].own->AnchoredPosition().y; };
  list.lines.Add(), list.lines.Add();
  RunFrame(0);
  EXPECT_LT(height(1), height(0));
}

TEST_F(EngineTest, TheChildrenThatAComponentNamesAreCreatedWithIt) {
  Assets::AddTemplate<MailPanel>("Prefab/Mail");
  Node& copy = Assets::FindTemplate("Prefab/Mail")->Clone();
  MailPanel& panel = copy.Require<MailPanel>();
  EXPECT_EQ(copy.Child("head/title").Require<Text>().text, "star");  // Awake could use all of them
  EXPECT_EQ(panel.close->GetNode().Parent()->Parent(), &copy);
  EXPECT_EQ(panel.close->GetNode().Require<Button>().GetNode().Child("Text").Require<Text>().text, "关闭");
  EXPECT_NE(&panel.stars[0], &panel.stars[2]);

  MailItem& first = panel.item.Add();
  panel.item.Add().title->text = "second";
  EXPECT_TRUE(first.GetNode().IsActiveInScene());
  panel.item.Remove(first);
  EXPECT_EQ(panel.item[0].title->text, "second");
  EXPECT_EQ(panel.item.Add().GetNode().SiblingIndex(), 1);  // the list has no other children than its lines
  panel.item[0].GetNode().Destroy();
  panel.item.Clear();
  panel.item.Add(), panel.item.Add(panel.title->GetNode());
  EXPECT_EQ(copy.Child("list").Children().size(), 1);
  EXPECT_EQ(panel.item.Index(panel.title->GetNode().Children()[0]->Require<MailItem>()), 1);

  panel.title->text = "changed";
  EXPECT_EQ(copy.Clone().Require<MailPanel>().item.size(), 0);
  EXPECT_THAT([&] { copy.Child("head/titel"); }, ThrowsMessage<Failure>("head has no child titel, only: title close"));
  EXPECT_FALSE(copy.FindChild("head/titel"));
}

TEST_F(EngineTest, ARecordThatStaysInAListKeepsItsLine) {
  struct Mail {
    int id;
    std::string title;
  };
  Assets::AddTemplate<MailPanel>("Prefab/Mail");
  MailPanel& panel = Assets::FindTemplate("Prefab/Mail")->Clone().Require<MailPanel>();
  const auto fill = [&](const std::vector<Mail>& mails) {
    panel.item.Fill(mails, &Mail::id, [](MailItem& line, const Mail& mail) {
      line.title->text += mail.title;  // the text of a new line is empty
      if (mail.title == "odd") throw Failure("odd");
    });
    std::string read;
    for (const auto& line : panel.GetNode().Child("list").Children()) read += line->Get<MailItem>()->title->text + " ";
    return read;
  };
  EXPECT_EQ(fill({{1, "a"}, {2, "b"}, {2, "c"}}), "a b c ");
  const MailItem* const second = &panel.item[1];
  EXPECT_EQ(fill({{2, "B"}, {3, "odd"}, {1, "A"}, {4, "d"}, {2, "C"}}), "bB odd aA d cC ");
  EXPECT_THAT(TakeFailures(), ElementsAre("list/own:item: odd"));
  EXPECT_EQ(panel.item.Find(2), second);
  EXPECT_EQ(fill({{3, "!"}}), "odd! ");
  EXPECT_EQ(panel.item.Find(2), nullptr);
}

TEST_F(EngineTest, TheComponentThatTakesAPressGetsItsReleaseAndClick) {
  AddListener("panel", "dc");
  PointerListener &button = AddListener("button", "dc", Node::Find("panel")),
                  &label = AddListener("label", "", &button.GetNode());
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
      {"enter", [&] { Input::PointerMove(&label.GetNode(), {}); }, "+label +button +panel "},
      {"release", [] { Input::PointerUp(); }, "up button click label click button -label -button -panel "},
      {"press again", [&] { Input::PointerDown(button.GetNode()); }, "+button +panel down button "},
      {"slide beside it",
       [&] {
         Input::PointerMove(&Node::Create("other"), {5, 0});
       },
       "-button -panel "},
      {"release there", [] { Input::PointerUp(); }, "up button "},
  };
  for (const auto& step : steps) {
    step.input();
    EXPECT_EQ(TakeCallLog(), "") << step.name;
    RunFrame(0);
    EXPECT_EQ(TakeCallLog(), step.expectedLog) << step.name;
  }
}

TEST_F(EngineTest, AComponentThatHidesItselfInAPressOrDragGetsItsEnd) {
  struct HidesItself : PointerListener {
    bool OnPointerDown(const PointerEvent&) override { return Hide("down "); }
    bool OnBeginDrag(const PointerEvent&) override { return Hide("begin "); }
    bool Hide(const char* what) {
      const bool takesIt = LogAndTake(what);
      if (takesIt) GetNode().SetActive(false);
      return takesIt;
    }
  };
  HidesItself& shy = Node::Create("shy").Add<HidesItself>();
  for (const char* const takes : {"d", "b"}) {
    shy.takes = takes;
    Input::PointerDown(shy.GetNode());
    Input::PointerMove(nullptr, {20, 0});
    Input::PointerUp();
    RunFrame(0);
    shy.GetNode().SetActive(true);
  }
  EXPECT_EQ(TakeCallLog(), "+shy down shy -shy up shy +shy down shy -shy begin shy end shy ");
}

TEST_F(EngineTest, AButtonIsReleasedWithoutAClickWhenItsListIsDragged) {
  PointerListener &list = AddListener("list", "b"), &button = AddListener("button", "dc", &list.GetNode());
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

// A finger always trembles a little. On a screen with a high resolution, that is more pixels.
TEST_F(EngineTest, TheShortestDragDependsOnTheResolutionOfTheScreen) {
  PointerListener &list = AddListener("list", "b"), &button = AddListener("button", "dc", &list.GetNode());
  const auto move = [&](ScreenSize size, float way) {
    const ScopedScreenSize screen(size);
    Input::PointerDown(button.GetNode());
    Input::PointerMove(&button.GetNode(), {way, 0});
    Input::PointerUp();
    RunFrame(0);
    return TakeCallLog();
  };
  const std::string clicks = "+button +list down button up button click button -button -list ";
  const std::string drags = "+button +list down button begin button begin list dragged up button by ";
  EXPECT_EQ(move({2560, 1440}, 19), clicks);
  EXPECT_EQ(move({2560, 1440}, 24), drags + "12 end list -button -list ");
  EXPECT_EQ(move({640, 360}, 9), clicks);
  EXPECT_EQ(move({640, 360}, 11), drags + "22 end list -button -list ");
}

TEST_F(EngineTest, WhileOneFingerHoldsANodeOthersHaveNoEffectOnIt) {
  PointerListener &list = AddListener("list", "b"), &stick = AddListener("stick", "dcb", &list.GetNode()),
                  &fire = AddListener("fire", "dc");
  PointerListener& label = AddListener("label", "", &stick.GetNode());
  Input::PointerMove(&stick.GetNode(), {}, 2);  // finger 2 was there first
  Input::PointerDown(label.GetNode(), {}, 1);
  RunFrame(0);
  TakeCallLog();
  const auto press = [&](PointerListener& ear) {
    Input::PointerDown(ear.GetNode(), {}, 2);
    Input::PointerMove(&ear.GetNode(), {20, 0}, 2);
    Input::PointerUp(2);
    RunFrame(0);
    return TakeCallLog();
  };
  EXPECT_EQ(press(fire), "-list +fire down fire begin fire up fire click fire -fire ");
  EXPECT_EQ(press(label), "+label down label begin label click label -label ");
  Input::PointerMove(nullptr, {20, 0}, 1);
  Input::PointerUp(1);
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "-label -stick -list begin label begin stick by 20 dragged up stick end stick ");
  EXPECT_EQ(press(stick), "+stick +list down stick begin stick by 20 dragged up stick end stick -stick -list ");
}

// Otherwise, when the button is shown again, it would still wait for a finger that has left it long ago.
TEST_F(EngineTest, AButtonThatIsHiddenUnderAFingerIsReleasedWithoutAClick) {
  for (const char* end : {"hide", "destroy", "hide its parent", "disable"}) {
    Node& panel = Node::Create("panel");
    AddListener("ground", "c", &panel);
    PointerListener& button = AddListener("button", "dc", &Node::Create("group", &panel.Child("ground")));
    const Ref<PointerListener> kept(&button);
    Input::PointerDown(button.GetNode());
    RunFrame(0);
    TakeCallLog();
    if (end == std::string("hide")) button.GetNode().SetActive(false);
    if (end == std::string("destroy")) button.GetNode().Destroy();
    if (end == std::string("hide its parent")) button.GetNode().Parent()->SetActive(false);
    if (end == std::string("disable")) button.SetEnabled(false);
    EXPECT_EQ(TakeCallLog(), "-button up button ") << end;
    if (button.StillExists()) button.GetNode().SetActive(true), button.GetNode().Parent()->SetActive(true);
    Input::PointerUp();
    RunFrame(0);
    EXPECT_EQ(TakeCallLog(), "-ground ") << end;
    panel.Destroy();
  }
}

TEST_F(EngineTest, AComponentInFrontCatchesThePointerUnlessItsGroupLetsItThrough) {
  struct Mask : Component {
    bool CatchesPointer(Vector2 position) override { return position.x > 50 || !Input::isPressOrRelease; }
  };
  Node& back = AddListener("back", "d").GetNode();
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
  TakeCallLog();
}

TEST_F(EngineTest, FieldsAndTogglesReportAValueOnlyIfItHasChanged) {
  InputField& name = Node::Create("name").Add<InputField>();
  name.characterLimit = 3;
  name.onValueChanged = [&](const std::string& text) {
    callLog += text + ";";
    name.Set("*" + text.substr(1));  // as a filter for bad words does
  };
  name.onEndEdit = [](const std::string& text) { callLog += "end " + text + ";"; };
  name.Set("abcd");
  name.Set("*bc");
  EXPECT_EQ(TakeCallLog(), "abc;*bc;");
  Input::PointerDown(name.GetNode());
  Input::PointerUp();
  RunFrame(0);
  EXPECT_TRUE(name.IsSelected());
  name.GetNode().SetActive(false);
  EXPECT_EQ(TakeCallLog(), "end *bc;");

  ToggleGroup& group = Node::Create("group").Add<ToggleGroup>();
  Toggle &day = Node::Create("day").Add<Toggle>(), &night = Node::Create("night").Add<Toggle>();
  for (Toggle* const toggle : {&day, &night}) {
    group.Add(*toggle);
    toggle->onValueChanged = [toggle](bool on) { callLog += toggle->GetNode().name + (on ? "+" : "-"); };
  }
  day.Set(true);
  day.Set(true);
  night.Set(true);
  for (int i = 0; i < 2; ++i) Input::PointerDown(night.GetNode()), Input::PointerUp();  // can't be switched off
  RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "day+day-night+");
}

TEST_F(EngineTest, ThePositionOfAWidgetIsRelativeToItsAnchors) {
  Node& screen = Node::Create("screen");
  screen.Add<Rectangle>().SetSize({1000, 500});
  const auto make = [](const char* name, Node& parent, Vector2 anchor) -> Rectangle& {
    Rectangle& made = Node::Create(name, &parent).Add<Rectangle>();
    made.anchorMin = made.anchorMax = anchor;
    return made;
  };
  Rectangle& corner = make("corner", screen, {1, 1});
  corner.SetAnchoredPosition({-50, -50});
  corner.pivot = {0, 0};
  Rectangle& tip = make("tip", corner.GetNode(), {0, 1});
  EXPECT_EQ(tip.GetNode().WorldTransform().position, (Vector3{450, 300, 0}));  // its parent's upper left corner
  tip.GetNode().SetWorldTransform({{10, 20, 0}});
  EXPECT_EQ(tip.AnchoredPosition(), (Vector2{-440, -280}));
  EXPECT_EQ(tip.GetNode().WorldTransform().position, (Vector3{10, 20, 0}));
  tip.GetNode().SetParent(&screen, true);
  EXPECT_EQ(tip.GetNode().WorldTransform().position, (Vector3{10, 20, 0}));
  Node& copy = screen.Clone();
  screen.Require<Rectangle>().SetSize({800, 500});  // the copy keeps its size
  EXPECT_EQ(corner.GetNode().WorldTransform().position, (Vector3{350, 200, 0}));
  EXPECT_EQ(copy.Child("corner").WorldTransform().position, (Vector3{450, 200, 0}));
}

TEST_F(EngineTest, AMirroredParentTurnsItsChildrenTheOtherWayRound) {
  const Transform mirror{{5, 0, 0}, {}, {-1, 1, 1}};
  const Transform hand{{1, 0, 0}, Quaternion::Euler(0, 0, 90)};
  const Vector3 tip{2, 3, 4}, seen = mirror * (hand * tip), same = (mirror * hand) * tip;
  EXPECT_NEAR((seen - same).Length(), 0, 1e-5);
  const Transform back = (mirror * hand).RelativeTo(mirror);
  EXPECT_NEAR((back * tip - hand * tip).Length(), 0, 1e-5);
}

TEST_F(EngineTest, ADraggedListMovesWithTheFingerAsFarAsItHasLines) {
  ScrollRect& list = Node::Create("list").Add<ScrollRect>();
  list.GetNode().Add<Rectangle>().SetSize({100, 200});
  Node& content = Node::Create("content", &list.GetNode());
  content.Add<Rectangle>().SetSize({100, 10});
  content.Add<LayoutGroup>();
  content.Add<ContentSizeFitter>();
  const auto add = [&] { return &Node::Create("line", &content).Add<Rectangle>().GetNode(); };
  Node& first = *add();
  const auto top = [&] { return first.WorldTransform().position.y + 50; };
  for (int i = 0; i < 4; ++i) add();
  RunFrame(0);
  EXPECT_EQ(top(), 100);
  Input::PointerDown(first, {0, 0});
  Input::PointerMove(&first, {0, 60});
  RunFrame(0);
  EXPECT_EQ(top(), 160);
  EXPECT_EQ(list.Position(), (Vector2{0, 0.8f}));
  add();
  RunFrame(0);
  EXPECT_EQ(top(), 160);  // a new line at the end moves no other
  Input::PointerMove(&first, {0, 900});
  RunFrame(0);
  EXPECT_EQ(top(), 500);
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
  const auto add = [&] { Node::Create("line", &content).Add<Rectangle>(); };
  for (int i = 0; i < 4; ++i) add();
  RunFrame(0);
  list.Set({0, 0});
  list.onValueChanged = [&](Vector2 position) {
    callLog += std::to_string(int(position.y));
    add();
    throw Failure("broken");
  };
  content.Children().back()->Destroy();
  RunFrame(0), RunFrame(0);
  EXPECT_EQ(TakeCallLog(), "0");
  EXPECT_THAT(TakeFailures(), ElementsAre("result: broken"));
  EXPECT_EQ(content.Require<Rectangle>().Size().y, 400);
  list.onValueChanged = {};
  list.Set({0, 0});
  list.onValueChanged = [&](Vector2) { list.GetNode().Destroy(); };
  content.Children().back()->Destroy();
  RunFrame(0), RunFrame(0);
  EXPECT_THAT(Node::Roots(), testing::IsEmpty());
}

TEST_F(EngineTest, AListAndTheListsAroundItAreLaidOutWhenItsLinesChange) {
  const auto add = [](Node& list) -> Node& {
    Node& line = Node::Create("line", &list);
    line.Add<Rectangle>().SetSize({10, 10});
    return line;
  };
  const auto addList = [&](Node& around) -> Node& {
    Node& list = add(around);
    list.Add<LayoutGroup>();
    list.Add<ContentSizeFitter>();
    return list;
  };
  Node &window = Node::Create("window"), &page = addList(window), &list = addList(page), &other = addList(page);
  Node &first = add(list), &last = add(page);
  const struct {
    const char* what;
    std::function<void()> change;
    float height;  // of `list`
    float top;     // of `last`, counted down from the top of the page
  } steps[] = {
      {"as it was made", [] {}, 10, 10},
      {"a line comes", [&] { add(list); }, 20, 20},
      {"one is hidden", [&] { first.SetActive(false); }, 10, 10},
      {"and shown", [&] { first.SetActive(true); }, 20, 20},
      {"one leaves for another list", [&] { first.SetParent(&other); }, 10, 20},
      {"one goes", [&] { first.Destroy(); }, 10, 10},
      {"the lists change places", [&] { last.SetSiblingIndex(0); }, 10, 0},
      {"and again", [&] { last.SetSiblingIndex(2); }, 10, 10},
      {"one comes while all is hidden", [&] { window.SetActive(false), add(list); }, 10, 10},
      {"and another one", [&] { add(list); }, 10, 10},
      {"shown again", [&] { window.SetActive(true); }, 30, 30},
      {"hidden alone", [&] { list.SetActive(false), add(list); }, 30, 0},
      {"shown alone", [&] { list.SetActive(true); }, 40, 40},
      {"another one like it", [&] { list.Clone(&page).SetSiblingIndex(0); }, 40, 80},
  };
  for (const auto& step : steps) {
    step.change();
    RunFrame(0);
    EXPECT_EQ(list.Require<Rectangle>().Size().y, step.height) << step.what;
    EXPECT_EQ(-last.Require<Rectangle>().OffsetMax().y, step.top) << step.what;
  }
}

TEST_F(EngineTest, TheListsInACopyOfAHiddenNodeAreLaidOutWhenItIsShown) {
  Node &model = Node::Create("model"), &list = Node::Create("list", &model);
  model.SetActive(false);
  list.Add<LayoutGroup>();
  for (int i = 0; i < 2; ++i) Node::Create("line", &list).Add<Rectangle>();
  RunFrame(0);
  Node& copy = model.Clone();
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
  for (int i = 0; i < 2; ++i) Node::Create("cell", &grid).Add<Rectangle>();
  const auto left = [&] {
    grid.RequestLayout();
    RunFrame(0);
    return grid.Children()[0]->Require<Rectangle>().OffsetMin().x;
  };
  EXPECT_EQ(left(), 0);
  group.childAlignment = TextAnchor::UpperCenter;
  EXPECT_EQ(left(), 60);
}

TEST_F(EngineTest, TextsWrapAtSpacesAndAtChineseCharacters) {
  Text& text = Node::Create("text").Add<Text>();
  text.GetNode().Add<Rectangle>().SetSize({50, 10});
  text.fontSize = 10;
  text.wraps = true;
  const auto lines = [&](const char* what) {
    text.text = what;
    return text.Lines();
  };
  EXPECT_THAT(lines("six words in a box, see"), ElementsAre("six words", "in a box,", "see"));
  EXPECT_THAT(lines("一二三四五六七\n<b>八</b>"), ElementsAre("一二三四五", "六七", "八"));
  EXPECT_THAT(lines("unbreakable一"), ElementsAre("unbreakabl", "e一"));
  EXPECT_THAT(lines("a😀😀😀😀😀"), ElementsAre("a😀😀😀😀", "😀"));  // each needs two units of UTF-16
  EXPECT_EQ(text.PreferredHeight(), 20);
  text.GetNode().Require<Rectangle>().SetSize({0, 10});
  EXPECT_THAT(lines("ab😀"), ElementsAre("a", "b", "😀"));
}

TEST_F(EngineTest, AFieldInsertsATextAtItsCaretIfItFits) {
  InputField& field = Node::Create("field").Add<InputField>();
  field.characterLimit = 20;
  field.onValueChanged = [&](const std::string& text) {  // as a filter for bad words does
    if (text.find('x') != text.npos) field.Set(text.substr(0, text.find('x')) + "*" + text.substr(text.find('x') + 1));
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
    const char *written, *read;
  } cases[] = {{"<", "<"},
               {"a<", "a<"},
               {"<<<b>>", "<<<b>>"},
               {"<sprite=1", "<sprite=1"},
               {"<sprite=12>", ""},
               {"<<sprite=12><", "<<"},
               {"<sprite=1>", "<sprite=1>"},
               {"<sprite=123>", "<sprite=123>"},
               {"<size=300>好</size>", "<size=300>好</size>"}};
  for (const auto& [written, read] : cases) {
    label.text = "<b>" + EscapeTags(written) + "</b>";
    EXPECT_THAT(label.Lines(), ElementsAre(read));
  }
  EXPECT_EQ(TextWidth(EscapeTags("<好"), 20), 30);
}

TEST_F(EngineTest, ABoxWithAContentSizeFitterIsAsLargeAsItsTexts) {
  Node& box = Node::Create("box");
  box.Add<Rectangle>().pivot = {0, 1};
  LayoutGroup& group = box.Add<LayoutGroup>();
  group.left = group.right = 5;
  group.spacing = {0, 2};
  box.Add<ContentSizeFitter>();
  for (const char* text : {"<b>三个字</b>", "two\nlines", ""}) {
    Node& line = Node::Create("line", &box);
    line.Add<Rectangle>();
    line.Add<Text>().text = text;
    line.Require<Text>().fontSize = 10;
    line.Add<ContentSizeFitter>();
  }
  box.Children()[2]->SetActive(false);
  RunFrame(0);
  EXPECT_EQ(box.Require<Rectangle>().Size(), (Vector2{40, 32}));
  EXPECT_EQ(box.Children()[1]->Require<Rectangle>().OffsetMin(), (Vector2{5, -32}));
  box.Children()[0]->Require<Text>().text = "四个字了";
  box.RequestLayout();
  EXPECT_EQ(box.Require<Rectangle>().Size().x, 40);
  box.LayOut();
  EXPECT_EQ(box.Require<Rectangle>().Size().x, 50);
}

// A list that is laid out without need would also move widgets that other code has moved. `mark` shows whether it was.
TEST_F(EngineTest, ABoxIsFittedToItsTextOnlyIfTheTextHasChanged) {
  Node &window = Node::Create("window"), &list = Node::Create("list", &window), &box = Node::Create("box", &list);
  for (Node* const node : {&list, &box, &Node::Create("mark", &list)}) node->Add<Rectangle>();
  list.Add<LayoutGroup>();
  Text& text = box.Add<Text>();
  text.fontSize = 10;
  for (Node* const node : {&list, &box, &box}) node->Add<ContentSizeFitter>();  // a second one does no harm
  const auto write = [&text](std::vector<const char*> words) {
    return [&text, words] {
      for (const char* const word : words) text.text = word;
    };
  };
  const struct {
    const char* what;
    std::function<void()> change;
    float width;
    bool isLaidOut;
  } steps[] = {
      {"as it was made", write({"ab"}), 10, true},
      {"nothing", [] {}, 10, false},
      {"a longer one", write({"abcd"}), 20, true},
      {"nothing again", [] {}, 20, false},
      {"another one, and back", write({"a", "abcd"}), 20, false},
      {"several", write({"a", "", "abcdef"}), 30, true},
      {"one while it is hidden", [&] { window.SetActive(false), write({"abcdefgh"})(); }, 30, false},
      {"shown again", [&] { window.SetActive(true); }, 40, true},
      {"hidden, and shown as it was", [&] { window.SetActive(false), window.SetActive(true); }, 40, false},
      {"none", write({""}), 0, true},
      {"nothing at last", [] {}, 0, false},
  };
  float& mark = list.Child("mark").local.position.x;
  for (const auto& step : steps) {
    constexpr float aside = 777;
    mark = aside;
    step.change();
    RunFrame(0);
    EXPECT_EQ(box.Require<Rectangle>().Size().x, step.width) << step.what;
    EXPECT_EQ(mark != aside, step.isLaidOut) << step.what;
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
  Time::scale = 0;
  RunFrame(0.5);
  EXPECT_EQ(image.tint.a, 0.5f);
  image.CrossFadeColor({0, 1, 1, 1}, 0.1);
  RunFrame(0);
  RunFrame(0.1);
  RunFrame(1);
  EXPECT_EQ(image.tint, (Color{0, 1, 1, 1}));
  EXPECT_EQ(image.color, Color());
  image.SetFill(std::nan(""));
  EXPECT_EQ(image.fillAmount, 0);
}
