#include <gtest/gtest.h>

#include <ctime>

#include "platform/call_log.h"
#include "platform/engine/input.h"
#include "platform/engine/widgets.h"
#include "support/scoped_screen_size.h"

namespace {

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
//
// A press, a click and the begin of a drag are offered to the node under the finger first, and then to the nodes above
// it, until one takes the event. The log also has those that pass the event on.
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

class PointerTest : public LoggedEngineTest {
 protected:
  template <class Listener = PointerListener>
  static Listener& Add(const char* name, int taken, const Component* parent = nullptr) {
    Listener& listener = Node::Create(name, parent ? &parent->GetNode() : nullptr).template Add<Listener>();
    listener.taken = taken;
    return listener;
  }

  // What a finger does. Each function returns the events that this causes in the next frame. Positions are in pixels.
  std::string Press(const Component& target, Vector2 position = {}, int finger = 0) {
    Input::PointerDown(target.GetNode(), position, finger);
    return RunAndTakeLog();
  }
  std::string Move(const Component* target, Vector2 position, int finger = 0) {  // null: to where no node is
    Input::PointerMove(target ? &target->GetNode() : nullptr, position, finger);
    return RunAndTakeLog();
  }
  std::string Lift(int finger = 0) {
    Input::PointerUp(finger);
    return RunAndTakeLog();
  }
};

}  // namespace

TEST_F(PointerTest, TheFirstNodeThatTakesAPressGetsItsReleaseAndClick) {
  PointerListener& panel = Add("panel", press | click);
  PointerListener& button = Add("button", press | click, &panel);
  PointerListener& label = Add("label", none, &button);
  EXPECT_EQ(Press(label), "+label +button +panel down label down button ");
  EXPECT_EQ(Lift(), "up button click label click button -label -button -panel ");  // a lifted finger is over nothing
}

TEST_F(PointerTest, AButtonIsClickedOnlyIfTheFingerIsLiftedOnIt) {
  PointerListener& button = Add("button", press | click);
  PointerListener& otherButton = Add("other", press | click);
  Press(button);
  EXPECT_EQ(Move(nullptr, {3, 0}), "-button ");
  EXPECT_EQ(Move(&button, {}), "+button ");
  EXPECT_EQ(Lift(), "up button click button -button ");

  Press(button);
  EXPECT_EQ(Move(&otherButton, {5, 0}), "-button +other ");
  EXPECT_EQ(Lift(), "up button -other ");
}

// The host may report touches between two frames, while the game isn't ready for them.
TEST_F(PointerTest, APressWaitsForTheNextFrameAndIsDroppedIfItsNodeIsDestroyedBefore) {
  PointerListener& panel = Add("panel", press);
  PointerListener& label = Add("label", none, &panel);
  Input::PointerDown(label.GetNode());
  EXPECT_EQ(TakeCallLog(), "");
  EXPECT_EQ(RunAndTakeLog(), "+label +panel down label down panel ");
  Lift();

  Input::PointerDown(label.GetNode());
  label.GetNode().Destroy();
  EXPECT_EQ(RunAndTakeLog(), "");
}

TEST_F(PointerTest, AComponentThatHidesItselfInAPressOrDragGetsItsEnd) {
  struct HidesItself : PointerListener {
    bool OnPointerDown(const PointerEvent&) override { return TakeAndHide("down ", press); }
    bool OnBeginDrag(const PointerEvent&) override { return TakeAndHide("begin ", drag); }
    bool TakeAndHide(const char* text, Events event) {
      const bool isTaken = LogAndTake(text, event);
      if (isTaken) GetNode().SetActive(false);
      return isTaken;
    }
  };
  const auto pressAndDrag = [&](Events taken) {
    HidesItself& button = Add<HidesItself>("button", taken);
    const std::string log = Press(button) + Move(nullptr, {20, 0}) + Lift();
    button.GetNode().Destroy();
    return log;
  };
  EXPECT_EQ(pressAndDrag(press), "+button down button -button up button ");
  EXPECT_EQ(pressAndDrag(drag), "+button down button -button begin button end button ");
}

TEST_F(PointerTest, AButtonIsReleasedWithoutAClickWhenItsListIsDragged) {
  PointerListener& list = Add("list", drag);
  PointerListener& button = Add("button", press | click, &list);
  EXPECT_EQ(Press(button, {100, 0}), "+button +list down button ");
  EXPECT_EQ(Move(&button, {105, 0}), "");  // too short for a drag
  // From 105 to 120: the list doesn't make up for the first 5 units.
  EXPECT_EQ(Move(&button, {120, 0}), "begin button begin list dragged up button by 15 ");
  EXPECT_EQ(Move(&button, {150, 0}), "by 30 ");
  EXPECT_EQ(Lift(), "end list -button -list ");
}

// The list moves the button away below the other finger.
TEST_F(PointerTest, AButtonIsReleasedWithoutAClickWhenAnotherFingerDragsItsList) {
  PointerListener& list = Add("list", drag);
  PointerListener& button = Add("button", press | click, &list);
  PointerListener& line = Add("line", press | click, &list);
  PointerListener& fireButton = Add("fire", press | click);  // isn't in the list
  constexpr int restingFinger = 1, firingFinger = 2, draggingFinger = 3;
  Press(line, {}, draggingFinger);
  Press(button, {}, restingFinger);
  Press(fireButton, {}, firingFinger);
  EXPECT_EQ(Move(&line, {20, 0}, draggingFinger), "begin line begin list dragged up line dragged up button by 20 ");
  EXPECT_EQ(Lift(restingFinger), "-button ");
  EXPECT_EQ(Lift(firingFinger), "up fire click fire -fire ");

  // The same if the button is pressed during the drag.
  EXPECT_EQ(Press(button, {}, restingFinger), "+button down button ");
  EXPECT_EQ(Move(&line, {50, 0}, draggingFinger), "dragged up button by 30 ");
  EXPECT_EQ(Lift(restingFinger), "-button ");
}

// A finger always trembles a little. On a screen with a high resolution, that is more pixels.
TEST_F(PointerTest, TheShortestDragDependsOnTheResolutionOfTheScreen) {
  PointerListener& list = Add("list", drag);
  const auto dragsList = [&](ScreenSize size, float pixels) {
    const ScopedScreenSize screen(size);
    Press(list);
    const bool isDrag = Move(&list, {pixels, 0}).starts_with("begin list ");
    Lift();
    return isDrag;
  };
  // The windows are 1280 units wide. A drag needs more than 10 units, and more than 10 pixels.
  EXPECT_FALSE(dragsList({2560, 1440}, 19));  // 9.5 units
  EXPECT_TRUE(dragsList({2560, 1440}, 21));
  EXPECT_FALSE(dragsList({640, 360}, 9));  // 18 units
  EXPECT_TRUE(dragsList({640, 360}, 11));
}

TEST_F(PointerTest, ADragIsReportedInUnitsOfTheWindows) {
  const ScopedScreenSize screen({2560, 1440});  // 2 pixels for each of the 1280 units of a window
  PointerListener& list = Add("list", drag);
  Press(list);
  EXPECT_EQ(Move(&list, {24, 0}), "begin list by 12 ");
}

// A finger reaches the node under it and the nodes above, up to the first one that another finger presses or drags.
TEST_F(PointerTest, WhileOneFingerHoldsANodeOthersHaveNoEffectOnIt) {
  PointerListener& list = Add("list", drag);
  PointerListener& stick = Add("stick", press | click | drag, &list);
  PointerListener& label = Add("label", none, &stick);
  PointerListener& fireButton = Add("fire", press | click);
  constexpr int holdingFinger = 1, otherFinger = 2;
  const auto pressAndDragWithOtherFinger = [&](const PointerListener& listener) {
    return Press(listener, {}, otherFinger) + Move(&listener, {20, 0}, otherFinger) + Lift(otherFinger);
  };
  Move(&stick, {}, otherFinger);  // is over the stick first, but doesn't press it
  Press(label, {}, holdingFinger);
  EXPECT_EQ(pressAndDragWithOtherFinger(fireButton),
            "-list +fire down fire begin fire up fire click fire -fire ");  // no "-stick"
  EXPECT_EQ(pressAndDragWithOtherFinger(label), "+label down label begin label click label -label ");

  EXPECT_EQ(Move(nullptr, {20, 0}, holdingFinger), "-label -stick -list begin label begin stick by 20 ");
  EXPECT_EQ(Lift(holdingFinger), "dragged up stick end stick ");
  EXPECT_EQ(pressAndDragWithOtherFinger(stick),  // is free again
            "+stick +list down stick begin stick by 20 dragged up stick end stick -stick -list ");
}

// A hidden button that isn't released would still wait for the finger when it is shown again. Its release doesn't wait
// for the next frame, since the game has caused it, and not the finger.
TEST_F(PointerTest, AButtonThatIsHiddenUnderAFingerIsReleasedWithoutAClick) {
  const struct {
    const char* name;
    void (*hide)(PointerListener& button);
    void (*showAgain)(PointerListener& button);  // null: impossible
  } cases[] = {
      {"hidden", [](auto& button) { button.GetNode().SetActive(false); },
       [](auto& button) { button.GetNode().SetActive(true); }},
      {"parent hidden", [](auto& button) { button.GetNode().Parent()->SetActive(false); },
       [](auto& button) { button.GetNode().Parent()->SetActive(true); }},
      {"disabled", [](auto& button) { button.SetEnabled(false); }, [](auto& button) { button.SetEnabled(true); }},
      {"destroyed", [](auto& button) { button.GetNode().Destroy(); }, nullptr},
  };
  for (const auto& [name, hide, showAgain] : cases) {
    PointerListener& background = Add("background", click);
    const Component& group = Node::Create("group", &background.GetNode()).Add<Rectangle>();
    PointerListener& button = Add("button", press | click, &group);
    Press(button);
    hide(button);
    EXPECT_EQ(TakeCallLog(), "-button up button ") << name;
    if (showAgain) showAgain(button);
    EXPECT_EQ(Lift(), "-background ") << name;
    background.GetNode().Destroy();
  }
}

TEST_F(PointerTest, AComponentInFrontCatchesTheEventsThatItWantsUnlessItsGroupLetsThemThrough) {
  struct Mask : Component {  // catches all moves, but presses only on the right
    bool CatchesPointer(Vector2 position) override { return !Input::isPressOrRelease || position.x > 50; }
  };
  PointerListener& back = Add("back", press);
  Node& front = Node::Create("front");
  Node& mask = Node::Create("mask", &front);
  mask.Add<Mask>();
  constexpr Vector2 left{40, 0}, right{60, 0};
  EXPECT_EQ(Move(&back, left), "");
  EXPECT_EQ(Input::PointerTarget(), &mask);
  EXPECT_EQ(Press(back, right), "");
  EXPECT_EQ(Input::PointerTarget(), &mask);
  Lift();
  EXPECT_EQ(Press(back, left), "+back down back ");
  EXPECT_EQ(Input::PointerTarget(), &back.GetNode());
  Lift();

  front.Add<CanvasGroup>().blocksRaycasts = false;
  EXPECT_EQ(Move(&back, left), "+back ");
  EXPECT_EQ(Press(back, right), "down back ");
}

TEST_F(PointerTest, ATouchTakesNoLongerAfterManyOthersThoughEachHasANewNumber) {
  const PointerListener& button = Add("button", press | click);
  int finger = 0;
  const auto measureTouches = [&](int count) {
    const std::clock_t start = std::clock();  // the time of the processor, and not that of the clock on the wall
    for (const int end = finger + count; finger < end; ++finger) Press(button, {}, finger), Lift(finger);
    return std::clock() - start;
  };
  const std::clock_t first = measureTouches(500);
  measureTouches(10'000);
  EXPECT_LT(measureTouches(500), 4 * first);
}
