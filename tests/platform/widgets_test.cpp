#include "platform/engine/widgets.h"

#include <gmock/gmock.h>

#include "platform/engine/children.h"
#include "platform/engine/input.h"
#include "platform/failure.h"
#include "support/engine.h"
#include "support/failures.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

std::string heard;
std::string Heard() { return std::exchange(heard, ""); }

struct MailItem : Component {
  Child<Text> title{this, "title"};
};
struct MailPanel : Component {
  Child<Text> title{this, "head/title", "邮件"};
  Child<Button> close{this, "head/close", "关闭"};
  Cells<Image> stars{this, "stars/star", 3};
  Rows<MailItem> item{this, "list/own:item"};
  void Awake() override { title->text = stars[2].GetNode().name; }
};

// Takes what it is told to, and tells everything.
struct Ear : Component {
  std::string takes;
  void Tell(const char* what) { heard += std::string(what) + GetNode().name + " "; }
  bool Takes(const char* what) {
    Tell(what);
    return takes.find(what[0]) != takes.npos;
  }
  void OnPointerEnter(const PointerEvent&) override { Tell("+"); }
  void OnPointerExit(const PointerEvent&) override { Tell("-"); }
  bool OnPointerDown(const PointerEvent&) override { return Takes("down "); }
  void OnPointerUp(const PointerEvent& event) override { Tell(event.dragged ? "dragged up " : "up "); }
  bool OnPointerClick(const PointerEvent&) override { return Takes("click "); }
  bool OnBeginDrag(const PointerEvent&) override { return Takes("begin "); }
  void OnDrag(const PointerEvent& event) override { heard += "by " + std::to_string(int(event.delta.x)) + " "; }
  void OnEndDrag(const PointerEvent&) override { Tell("end "); }
};
Ear& MakeEar(const char* name, const char* takes, Node* parent = nullptr) {
  Ear& ear = Node::Create(name, parent).Add<Ear>();
  ear.takes = takes;
  return ear;
}

}  // namespace

TEST_F(EngineTest, AComponentBringsTheChildrenThatItNames) {
  Assets::AddTemplate<MailPanel>("Prefab/Mail");
  Node& copy = Assets::Template("Prefab/Mail")->Clone();
  MailPanel& panel = copy.Require<MailPanel>();
  EXPECT_EQ(copy.Child("head/title").Require<Text>().text, "star");  // its children stood before it woke
  EXPECT_EQ(panel.close->GetNode().Parent()->Parent(), &copy);
  EXPECT_EQ(panel.close->GetNode().Require<Button>().GetNode().Child("Text").Require<Text>().text, "关闭");
  EXPECT_NE(&panel.stars[0], &panel.stars[2]);

  MailItem& first = panel.item.Add();
  panel.item.Add().title->text = "second";
  EXPECT_TRUE(first.GetNode().ActiveInScene());
  panel.item.Remove(first);
  EXPECT_EQ(panel.item[0].title->text, "second");
  EXPECT_EQ(panel.item.Add().GetNode().Index(), 1);  // the list holds its lines alone
  panel.item[0].GetNode().Destroy();
  panel.item.Clear();
  panel.item.Add(), panel.item.Add(panel.title->GetNode());
  EXPECT_EQ(copy.Child("list").Children().size(), 1);
  EXPECT_EQ(panel.item.Index(panel.title->GetNode().Children()[0]->Require<MailItem>()), 1);

  panel.title->text = "changed";
  EXPECT_EQ(copy.Clone().Require<MailPanel>().item.size(), 0);
  EXPECT_THAT([&] { copy.Child("head/titel"); }, ThrowsMessage<Failure>("head has no child titel, only: title close"));
  EXPECT_FALSE(copy.ChildIf("head/titel"));
}

TEST_F(EngineTest, AListKeepsTheLineOfWhoStays) {
  struct Mail {
    int id;
    std::string title;
  };
  Assets::AddTemplate<MailPanel>("Prefab/Mail");
  MailPanel& panel = Assets::Template("Prefab/Mail")->Clone().Require<MailPanel>();
  const auto fill = [&](const std::vector<Mail>& mails) {
    panel.item.Fill(mails, &Mail::id, [](MailItem& line, const Mail& mail) {
      line.title->text += mail.title;  // a fresh one reads nothing yet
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

TEST_F(EngineTest, TheClosestWhoTakesItGetsThePress) {
  MakeEar("panel", "dc");
  Ear &button = MakeEar("button", "dc", Node::Find("panel")), &label = MakeEar("label", "", &button.GetNode());
  const struct {
    const char* name;
    std::function<void()> input;
    const char* told;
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
    EXPECT_EQ(Heard(), "") << step.name;
    Frame(0);
    EXPECT_EQ(Heard(), step.told) << step.name;
  }
}

TEST_F(EngineTest, WhoHidesItselfWhenItIsTouchedLetsGo) {
  struct Shy : Ear {
    bool OnPointerDown(const PointerEvent&) override { return Hide("down "); }
    bool OnBeginDrag(const PointerEvent&) override { return Hide("begin "); }
    bool Hide(const char* what) {
      const bool takesIt = Takes(what);
      if (takesIt) GetNode().SetActive(false);
      return takesIt;
    }
  };
  Shy& shy = Node::Create("shy").Add<Shy>();
  for (const char* const takes : {"d", "b"}) {
    shy.takes = takes;
    Input::PointerDown(shy.GetNode());
    Input::PointerMove(nullptr, {20, 0});
    Input::PointerUp();
    Frame(0);
    shy.GetNode().SetActive(true);
  }
  EXPECT_EQ(Heard(), "+shy down shy -shy up shy +shy down shy -shy begin shy end shy ");
}

TEST_F(EngineTest, AListThatIsDraggedTakesTheFingerFromItsButtons) {
  Ear &list = MakeEar("list", "b"), &button = MakeEar("button", "dc", &list.GetNode());
  Input::PointerDown(button.GetNode(), {100, 0});
  Input::PointerMove(&button.GetNode(), {105, 0});  // it trembles
  Frame(0);
  EXPECT_EQ(Heard(), "+button +list down button ");
  Input::PointerMove(&button.GetNode(), {120, 0});
  Input::PointerMove(&button.GetNode(), {150, 0});
  Input::PointerUp();
  Frame(0);
  EXPECT_EQ(Heard(), "begin button begin list dragged up button by 15 by 30 end list -button -list ");
}

TEST_F(EngineTest, WhatOneFingerHoldsIgnoresTheOthers) {
  Ear &list = MakeEar("list", "b"), &stick = MakeEar("stick", "dcb", &list.GetNode()), &fire = MakeEar("fire", "dc");
  Ear& label = MakeEar("label", "", &stick.GetNode());
  Input::PointerMove(&stick.GetNode(), {}, 2);  // a thumb is there already
  Input::PointerDown(label.GetNode(), {}, 1);
  Frame(0);
  Heard();
  const auto press = [&](Ear& ear) {
    Input::PointerDown(ear.GetNode(), {}, 2);
    Input::PointerMove(&ear.GetNode(), {20, 0}, 2);
    Input::PointerUp(2);
    Frame(0);
    return Heard();
  };
  EXPECT_EQ(press(fire), "-list +fire down fire begin fire up fire click fire -fire ");
  EXPECT_EQ(press(label), "+label down label begin label click label -label ");
  Input::PointerMove(nullptr, {20, 0}, 1);
  Input::PointerUp(1);
  Frame(0);
  EXPECT_EQ(Heard(), "-label -stick -list begin label begin stick by 20 dragged up stick end stick ");
  EXPECT_EQ(press(stick), "+stick +list down stick begin stick by 20 dragged up stick end stick -stick -list ");
}

// Shown again, it would act on a finger that left it long ago.
TEST_F(EngineTest, WhatIsHiddenUnderAFingerLetsItGoWithoutAClick) {
  for (const char* end : {"hide", "destroy", "hide its parent", "disable"}) {
    Node& panel = Node::Create("panel");
    MakeEar("ground", "c", &panel);
    Ear& button = MakeEar("button", "dc", &Node::Create("group", &panel.Child("ground")));
    const Ref<Ear> kept(&button);
    Input::PointerDown(button.GetNode());
    Frame(0);
    Heard();
    if (end == std::string("hide")) button.GetNode().SetActive(false);
    if (end == std::string("destroy")) button.GetNode().Destroy();
    if (end == std::string("hide its parent")) button.GetNode().Parent()->SetActive(false);
    if (end == std::string("disable")) button.SetEnabled(false);
    EXPECT_EQ(Heard(), "-button up button ") << end;
    if (button.Alive()) button.GetNode().SetActive(true), button.GetNode().Parent()->SetActive(true);
    Input::PointerUp();
    Frame(0);
    EXPECT_EQ(Heard(), "-ground ") << end;
    panel.Destroy();
  }
}

TEST_F(EngineTest, WhatIsInFrontCatchesThePointer) {
  struct Mask : Component {
    bool CatchesPointer(Vector2 position) override { return position.x > 50 || !Input::pointerGoesDown; }
  };
  Node& back = MakeEar("back", "d").GetNode();
  Node& front = Node::Create("front");
  Node::Create("mask", &front).Add<Mask>();
  Input::PointerDown(back, {60, 0});
  Frame(0);
  EXPECT_EQ(Input::UnderPointer()->name, "mask");
  Input::PointerUp();
  Input::PointerDown(back, {40, 0});
  Frame(0);
  EXPECT_EQ(Heard(), "+back down back ");
  Input::PointerUp();
  front.Add<CanvasGroup>().blocksRaycasts = false;
  Input::PointerDown(back, {60, 0});
  Frame(0);
  EXPECT_EQ(Input::UnderPointer(), &back);
  Input::PointerUp();
  Frame(0);
  Heard();
}

TEST_F(EngineTest, FieldsAndTogglesTellOfRealChangesOnly) {
  InputField& name = Node::Create("name").Add<InputField>();
  name.characterLimit = 3;
  name.onValueChanged = [&](const std::string& text) {
    heard += text + ";";
    name.Set("*" + text.substr(1));  // what a filter does
  };
  name.onEndEdit = [](const std::string& text) { heard += "end " + text + ";"; };
  name.Set("abcd");
  name.Set("*bc");
  EXPECT_EQ(Heard(), "abc;*bc;");
  Input::PointerDown(name.GetNode());
  Input::PointerUp();
  Frame(0);
  EXPECT_TRUE(name.IsSelected());
  name.GetNode().SetActive(false);
  EXPECT_EQ(Heard(), "end *bc;");

  ToggleGroup& group = Node::Create("group").Add<ToggleGroup>();
  Toggle &day = Node::Create("day").Add<Toggle>(), &night = Node::Create("night").Add<Toggle>();
  for (Toggle* const toggle : {&day, &night}) {
    group.Add(*toggle);
    toggle->onValueChanged = [toggle](bool on) { heard += toggle->GetNode().name + (on ? "+" : "-"); };
  }
  day.Set(true);
  day.Set(true);
  night.Set(true);
  for (int i = 0; i < 2; ++i) Input::PointerDown(night.GetNode()), Input::PointerUp();  // one stays on
  Frame(0);
  EXPECT_EQ(Heard(), "day+day-night+");
}

TEST_F(EngineTest, BoxesGrowWithTheirTexts) {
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
  ForceRebuildLayout(box);
  EXPECT_EQ(box.Require<Rectangle>().Size(), (Vector2{40, 32}));
  EXPECT_EQ(box.Children()[1]->Require<Rectangle>().OffsetMin(), (Vector2{5, -32}));
}

TEST_F(EngineTest, ANewFadeTakesThePlaceOfTheOldOne) {
  Image& image = Node::Create("image").Add<Image>();
  image.CrossFadeAlpha(0, 1);
  Frame(0);
  Time::scale = 0;
  Frame(0.5);
  EXPECT_EQ(image.tint.a, 0.5f);
  image.CrossFadeColor({0, 1, 1, 1}, 0.1);
  Frame(0);
  Frame(0.1);
  Frame(1);
  EXPECT_EQ(image.tint, (Color{0, 1, 1, 1}));
  EXPECT_EQ(image.color, Color());
  image.SetFill(std::nan(""));
  EXPECT_EQ(image.fillAmount, 0);
}
