/*
 * Checks components that name their child nodes by path, and lists that make lines from a
 * prototype. A small mail window serves as the template. Most tests make a copy of it, some after
 * changing the template as art would, and then look at the nodes, texts and lines of the copy. The
 * later tests fill a list again and again, to see which line a record gets and when its button
 * reacts.
 */
#include "platform/engine/children.h"

#include <gmock/gmock.h>

#include "platform/engine/assets.h"
#include "platform/engine/input.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "support/engine.h"
#include "support/failures.h"

using testing::ElementsAre;
using testing::ThrowsMessage;

namespace {

struct MailLine : Component {
  Child<Text> title{this, "title"};
  Child<Button> open{this, "open"};
};
struct MailPanel : Component {
  Child<Text> title{this, "head/title", "邮件"};    // "mail"
  Child<Button> close{this, "head/close", "关闭"};  // "close"
  // Three nodes with the same name, which can be told apart only by their index.
  ChildArray<Image> stars{this, "stars/star", 3};
  ChildList<MailLine> lines{this, "list/line"};
  std::string titleInAwake, nameInAwake;  // of `title` and of the third star
  // Remembers what it can reach at this moment. If the children were created later than Awake,
  // reading them here would fail.
  void Awake() override { titleInAwake = title->text, nameInAwake = stars[2].GetNode().name; }
};

struct ChildrenTest : EngineTest {
  // The fixture is built anew for each test, so each one registers the template again before it
  // changes or copies it.
  ChildrenTest() { Assets::AddTemplate<MailPanel>("Prefab/Mail"); }
  static MailPanel& CreatePanel() { return Assets::FindTemplate("Prefab/Mail")->Clone().Require<MailPanel>(); }
  // The nodes of the lines, in the order in which the player sees them.
  static const std::vector<Ref<Node>>& LinesOf(const MailPanel& panel) {
    // The prototype does not show up here: the tests below count just the lines that were added.
    return panel.GetNode().Child("list").Children();
  }
};

}  // namespace

TEST_F(ChildrenTest, TheNodesThatAComponentNamesAreCreatedBeforeItWakes) {
  const MailPanel& panel = CreatePanel();
  EXPECT_EQ(panel.titleInAwake, "邮件");
  EXPECT_EQ(panel.nameInAwake, "star");
  EXPECT_EQ(&panel.close->GetNode(), &panel.GetNode().Child("head/close"));
  EXPECT_EQ(panel.GetNode().Child("head/close/Text").Require<Text>().text, "关闭");  // a button's text is a child
  // Equal names must not lead to the same node.
  EXPECT_NE(&panel.stars[0], &panel.stars[2]);
}

// A host with art may change the template.
TEST_F(ChildrenTest, ACopyTakesTheNodesThatTheArtHasMovedOrRenamed) {
  Node& design = *Assets::FindTemplate("Prefab/Mail");
  Node& frame = Node::Create("frame", &design);
  // Has to come before the button moves, since this path leads through its old place.
  design.Child("head/close/Text").name = "caption";
  design.Child("head/close").SetParent(&frame);
  design.Child("head/title").name = "heading";
  design.Child("stars").SetParent(&frame);
  design.Child("list").name = "mails";
  // Found by its component, because the path of the list is no longer valid. The search includes
  // inactive nodes, as the prototype may be hidden.
  design.GetAllBelow<MailLine>(/*inactiveToo=*/true).front()->title->GetNode().name = "subject";

  MailPanel& panel = CreatePanel();
  const Node& window = panel.GetNode();
  // From here on, the copy's members must point to the nodes at their new places, not to new nodes
  // made at the old paths.
  EXPECT_EQ(&panel.close->GetNode(), &window.Child("frame/close"));
  EXPECT_EQ(&panel.title->GetNode(), &window.Child("head/heading"));
  EXPECT_EQ(&panel.stars[2].GetNode(), window.Child("frame/stars").Children()[2].Get());
  const MailLine& line = panel.lines.Add();
  EXPECT_EQ(line.GetNode().Parent(), &window.Child("mails"));
  EXPECT_EQ(&line.title->GetNode(), &line.GetNode().Child("subject"));
  SetLabel(panel.close->GetNode(), "返回");  // "back"
  EXPECT_EQ(window.Child("frame/close/caption").Require<Text>().text, "返回");
  EXPECT_EQ(panel.close->GetNode().Children().size(), 1) << "no second text";
  EXPECT_EQ(window.Child("head").Children().size(), 1) << "no second button at the old path";
}

TEST_F(ChildrenTest, AListShowsItsLinesWhereverTheArtHasHiddenOrPutTheirPrototype) {
  Node& design = *Assets::FindTemplate("Prefab/Mail");
  Node& prototype = design.GetAllBelow<MailLine>(/*inactiveToo=*/true).front()->GetNode();
  for (const bool isActive : {true, false}) {
    // Puts the prototype directly below the list, where it could be mistaken for a line.
    prototype.SetParent(&design.Child("list"));
    prototype.SetActive(isActive);
    MailPanel& panel = CreatePanel();
    panel.lines.Add();
    panel.lines.Fill({1, 2}, [](MailLine&, int) {});
    // Fill takes over the line from Add, so two records make 2 lines and not 3. The search leaves
    // out inactive nodes, so a prototype that was still showing would be counted as a third.
    EXPECT_EQ(panel.GetNode().GetAllBelow<MailLine>().size(), 2) << isActive;
  }
}

TEST_F(ChildrenTest, AMissingChildIsReportedWithTheNamesOfTheOthers) {
  const Node& panel = CreatePanel().GetNode();
  EXPECT_THAT([&] { panel.Child("head/titel"); }, ThrowsMessage<Failure>("head has no child titel, only: title close"));
  // The same wrong path gives an empty result here, for callers that can do without the child.
  EXPECT_FALSE(panel.FindChild("head/titel"));
}

TEST_F(ChildrenTest, AListGetsAndLosesLines) {
  MailPanel& panel = CreatePanel();
  MailLine& first = panel.lines.Add();
  panel.lines.Add().title->text = "second";
  // A line is visible at once, although it comes from a hidden prototype.
  EXPECT_TRUE(first.GetNode().IsActiveInScene());
  panel.lines.Remove(first);
  // The lines behind a removed one move up, so the second is now at index 0.
  EXPECT_EQ(panel.lines[0].title->text, "second");
  EXPECT_EQ(LinesOf(panel).size(), 1);
  panel.lines.Clear();
  EXPECT_EQ(panel.lines.size(), 0);
  EXPECT_EQ(LinesOf(panel).size(), 0);
}

TEST_F(ChildrenTest, AListCanBeClearedAfterOneOfItsLinesWasDestroyed) {
  MailPanel& panel = CreatePanel();
  panel.lines.Add(), panel.lines.Add();
  panel.lines[0].GetNode().Destroy();  // without the knowledge of the list
  // The list still has an entry for the destroyed line and has to get past it to the living one.
  panel.lines.Clear();
  EXPECT_EQ(panel.lines.size(), 0);
  EXPECT_EQ(LinesOf(panel).size(), 0);
}

// The mini map does so with its rooms, for example.
TEST_F(ChildrenTest, ALineBelowAnotherParentBelongsToTheList) {
  MailPanel& panel = CreatePanel();
  panel.lines.Add();
  const MailLine& elsewhere = panel.lines.Add(panel.title->GetNode());
  EXPECT_EQ(elsewhere.GetNode().Parent(), &panel.title->GetNode());
  EXPECT_EQ(panel.lines.Index(elsewhere), 1);
  // The list counts two lines, but just one of them is below its own node.
  EXPECT_EQ(LinesOf(panel).size(), 1);
}

TEST_F(ChildrenTest, ACopyOfAWindowBeginsWithoutLines) {
  MailPanel& panel = CreatePanel();
  panel.lines.Add();
  // The copied window had a line. Its copy must not show lines that its own list does not know.
  EXPECT_EQ(panel.GetNode().Clone().Require<MailPanel>().lines.size(), 0);
}

TEST_F(ChildrenTest, ARecordThatStaysInAListKeepsItsLine) {
  struct Mail {
    int id;
    std::string title;
  };
  MailPanel& panel = CreatePanel();
  const auto fill = [&](const std::vector<Mail>& mails) {
    // Each call appends the title to the text of the line. So the text shows all records that the line has had.
    panel.lines.Fill(mails, KeyedBy(&Mail::id), [](MailLine& line, const Mail& mail) {
      line.title->text += mail.title;
      if (mail.title == "broken") throw Failure("broken");
    });
    std::string texts;
    for (const auto& line : LinesOf(panel)) texts += line->Require<MailLine>().title->text + " ";
    return texts;
  };
  // Records with the same id get a line each.
  EXPECT_EQ(fill({{1, "a"}, {2, "b"}, {2, "c"}}), "a b c ");  // a server may send an id twice
  const MailLine* const b = &panel.lines[1];
  // Ids find their old lines in order: the first 2 continues "b", the second 2 continues "c", and
  // 1 continues "a", while 3 and 4 get new lines. The order on the screen is that of the records.
  // The failure in one line does not keep those after it from being filled.
  EXPECT_EQ(fill({{2, "B"}, {3, "broken"}, {1, "A"}, {4, "d"}, {2, "C"}}), "bB broken aA d cC ");
  EXPECT_THAT(TakeFailures(), ElementsAre("list/line: broken"));
  EXPECT_EQ(panel.lines.Find(2), b);  // the first of the two
  // The line that failed was kept for its id, so "!" is added to "broken". The lines of the other
  // records are gone.
  EXPECT_EQ(fill({{3, "!"}}), "broken! ");
  EXPECT_EQ(panel.lines.Find(2), nullptr);
}

// The player presses a button twice. After the first press, its line leaves the list, and another one is there.
TEST_F(ChildrenTest, ALineThatHasJustMovedUpCanNotBePressed) {
  MailPanel& panel = CreatePanel();
  std::vector<int> opened;
  const auto fill = [&](const std::vector<int>& mails) {
    // The number is captured by value, since the button is pressed long after this call has
    // returned.
    panel.lines.Fill(mails,
                     [&](MailLine& line, int mail) { line.open->onClick = [&, mail] { opened.push_back(mail); }; });
  };
  const auto pressAll = [&] {  // returns the lines that have reacted
    for (std::size_t i = 0; i < panel.lines.size(); ++i) {
      Input::PointerDown(panel.lines[i].open->GetNode());
      Input::PointerUp();
    }
    RunFrame(0);
    // Hands out the presses and empties the list, so that each round is judged by itself.
    return std::exchange(opened, {});
  };
  fill({1, 2, 3, 4});
  EXPECT_THAT(pressAll(), ElementsAre(1, 2, 3, 4));
  fill({1, 3, 5, 4});
  // 3 has moved from the third place to the second, where 2 was a moment ago, so its button does
  // not react yet. 5 is new and 4 has kept its place, so both react.
  EXPECT_THAT(pressAll(), ElementsAre(1, 5, 4));
  RunFrame(0.3);
  EXPECT_THAT(pressAll(), ElementsAre(1, 5, 4));
  RunFrame(0.2);
  // After 0.3 + 0.2 = 0.5 s the moved line can be pressed again.
  EXPECT_THAT(pressAll(), ElementsAre(1, 3, 5, 4));
}
