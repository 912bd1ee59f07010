// Everything that goes on over several frames without a player: tweens, animators, clips and videos.
#include <gmock/gmock.h>

#include "platform/call_log.h"
#include "platform/engine/animator.h"
#include "platform/engine/tween.h"
#include "platform/engine/video.h"
#include "platform/failure.h"
#include "support/failures.h"

using testing::ElementsAre;

namespace {

// Checks how tweens, animators, clip players and videos advance, by running frames of chosen
// lengths and comparing the results. The tests of tweens watch the height of a ball. Most others
// read the shared log, to which this component adds the messages that clips send to its node.
// Taking the log also empties it, so each expectation covers just what happened since the last
// one.
struct MessageLogger : Component {
  void OnMessage(std::string_view name, std::string_view text) override {
    callLog += std::string(name) + std::string(text) + ";";
  }
};

Ref<AnimationClip> MakeSlowClip() {
  const auto clip = Make<AnimationClip>();
  clip->length = 2;
  // The second event lies exactly at the end of the clip, so the tests also see that a clip's last
  // moment is not skipped.
  clip->events = {{.time = 1, .message = "half"}, {.time = 2, .message = "end"}};
  return clip;
}
Ref<AnimationClip> MakeFastLoop() {
  const auto clip = Make<AnimationClip>();
  clip->length = 0.25;
  clip->loop = true;
  // The event stands at the end of a round, so the log shows one entry for each finished round.
  clip->events = {{.time = 0.25, .message = "round", .text = "!"}};
  return clip;
}

class AnimationTest : public LoggedEngineTest {
 protected:
  AnimationTest() { RunFrame(0); }  // the time begins with the first frame
};

// A tween that changes the height of a ball.
class TweenTest : public AnimationTest {
 protected:
  Tween& MoveTo(Tween& tween, float end, double seconds) {
    const auto get = [this] { return Height(); };
    const auto set = [this](float height) { ball.local.position.y = height; };
    // Linear, so that the expected heights can be worked out in the head: half the time is half
    // the way.
    return tween.To<float>(get, end, seconds, set, Ease::Linear);
  }
  float Height() const { return ball.local.position.y; }
  float HeightAfter(double seconds) {
    RunFrame(seconds);
    return Height();
  }
  Node& ball = Node::Create("ball");
};

}  // namespace

// --- tweens

TEST_F(TweenTest, TakesAFrameForEachStepAndRepeatsThemAll) {
  Tween& tween = Tween::Start(&ball);
  // Holds the tween beyond its end, so that it can still be asked whether it is running.
  const Ref<Tween> jump(&tween);
  MoveTo(tween, 4, 2);  // up to 4 m in 2 s
  MoveTo(tween, 0, 0);  // down at once
  tween.Call([] { callLog += "landed;"; }).Loops(2);
  // In both loops the heights are the same: 0.5 of 2 s is a quarter of the way to 4 m, so 1 m. The
  // long frame stops at 4, the next one drops to 0, and the call waits for a frame of its own.
  for (int loop = 0; loop < 2; ++loop) {
    EXPECT_EQ(HeightAfter(0.5), 1);
    EXPECT_EQ(HeightAfter(5), 4);  // a long frame ends only this step. So the player sees where each step leads
    EXPECT_EQ(HeightAfter(0), 0);
    EXPECT_EQ(TakeCallLog(), "");
    EXPECT_EQ(RunAndTakeLog(), "landed;");
  }
  EXPECT_FALSE(jump->IsRunning());
  // A finished tween leaves the ball alone.
  EXPECT_EQ(HeightAfter(1), 0);
}

TEST_F(TweenTest, LeavesTheValueAsItIsWhenItIsKilled) {
  const Ref<Tween> rise(&MoveTo(Tween::Start(&ball), 4, 2));
  EXPECT_EQ(HeightAfter(0.5), 1);
  rise->Kill();
  EXPECT_FALSE(rise->IsRunning());
  // 5 s would have been enough to reach 4. The ball neither jumps to the end nor goes back to the
  // start.
  EXPECT_EQ(HeightAfter(5), 1);
}

TEST_F(TweenTest, StandsStillWithTheGameUnlessItIsUnscaled) {
  MoveTo(Tween::Start(&ball), 4, 2);
  Time::scale = 0;
  EXPECT_EQ(HeightAfter(1), 0);
  Time::scale = 1;
  // The second at scale 0 did not count. So this is 1 of 2 s, half of the way to 4.
  EXPECT_EQ(HeightAfter(1), 2);

  // The first tween is only half done. It has to stand still here, so that the height shows the
  // work of the second one alone.
  Time::scale = 0;
  MoveTo(Tween::Start(&ball).Unscaled(), 4, 2);  // from 2 to 4
  // Half of the way from 2 to 4, although the game's time does not move.
  EXPECT_EQ(HeightAfter(1), 3);
}

TEST_F(TweenTest, EndsWithItsOwnerOrWithAFailure) {
  Tween::Start(&ball).Call([] { throw Failure("stumbled"); }).Loops(-1);  // for ever
  RunFrame(1);
  // The tween would loop for ever. This second frame shows that the failure has ended it, as it
  // would otherwise be reported twice.
  RunFrame(1);
  EXPECT_THAT(TakeFailures(), ElementsAre("tween: stumbled"));  // only once
  Tween::Start(&ball).Call([] { callLog += "called;"; }).Loops(-1);
  EXPECT_EQ(RunAndTakeLog(1), "called;");
  // An endless tween stops with the node for which it was started. Its callback must not run any
  // more.
  ball.Destroy();
  EXPECT_EQ(RunAndTakeLog(1), "");
}

// --- animators, which play the states of a controller

TEST_F(AnimationTest, AnAnimatorChangesItsStateByTriggersAndByName) {
  struct StateLogger : StateMachineBehaviour {
    void OnStateEnter(Animator&, const AnimatorStateInfo& state, int) override {
      callLog += "enter " + state.name + ";";
    }
    void OnStateExit(Animator&, const AnimatorStateInfo& state, int) override { callLog += "exit " + state.name + ";"; }
  };
  const auto door = Make<AnimationController>();
  door->states = {{.name = "closed"}, {.name = "open"}};
  // Pairs of a trigger and the state to which it leads.
  door->triggers = {{"push", "open"}, {"pull", "closed"}};
  door->makeBehaviour = [] { return Ref<StateMachineBehaviour>(Make<StateLogger>()); };
  Animator& animator = Node::Create("door").Add<Animator>();
  animator.SetController(door);
  // No state was asked for, so the animator enters the first one of the list.
  EXPECT_EQ(RunAndTakeLog(), "enter closed;");

  animator.SetTrigger("push");
  animator.SetTrigger("pull");
  // Takes back one trigger and must leave the other. If "pull" were still set, the door would have
  // a second change waiting.
  animator.ResetTrigger("pull");
  EXPECT_EQ(RunAndTakeLog(), "exit closed;enter open;");

  // An unknown state is passed over without a failure and without leaving the present state.
  animator.CrossFade("unknown");
  EXPECT_EQ(RunAndTakeLog(), "");
  animator.CrossFade("closed");
  EXPECT_EQ(RunAndTakeLog(), "exit open;enter closed;");
}

TEST_F(AnimationTest, TheTimeOfAStateBeginsInTheFrameInWhichItIsEntered) {
  const auto door = Make<AnimationController>();
  door->states = {{.name = "opening", .length = 2}};
  Animator& animator = Node::Create("door").Add<Animator>();
  animator.SetController(door);
  RunFrame(1);
  // The frame lasted 1 s, but the state was entered in it, so none of that second counts.
  EXPECT_EQ(animator.CurrentState().normalizedTime, 0);
  RunFrame(1);
  EXPECT_EQ(animator.CurrentState().normalizedTime, 0.5);  // 1 of 2 s
}

TEST_F(AnimationTest, AnAnimatorSendsTheEventsOfItsClips) {
  const auto controller = Make<AnimationController>();
  controller->states = {{.name = "vanish", .clip = "Miss"}};
  controller->clips["Miss"] = MakeSlowClip();
  Node& tip = Node::Create("tip");
  tip.Add<MessageLogger>();
  Animator& animator = tip.Add<Animator>();
  animator.unscaledTime = true;
  animator.SetController(controller);
  constexpr double quarter = 0.25;  // of the clip, which is 0.5 s
  // Begins at a quarter of the 2 s, so at 0.5 s. The events before this point are not due.
  animator.Play("vanish", quarter);
  // The state is entered in this empty frame. Its time then begins with the next frame, and the
  // sums below start from exactly 0.5 s.
  RunFrame(0);
  Time::scale = 0;                         // the game stands still, and this animator goes on
  EXPECT_EQ(RunAndTakeLog(0.4), "");       // at 0.9 s
  EXPECT_EQ(RunAndTakeLog(0.2), "half;");  // at 1.1 s
  // The clip does not loop. However far the frame goes beyond its end, the last event comes once.
  EXPECT_EQ(RunAndTakeLog(5), "end;");
}

// A button has a clip of its own, but the controller belongs to all buttons.
TEST_F(AnimationTest, ACopyOfAControllerCanHaveOtherClips) {
  const auto slowClip = MakeSlowClip();
  const auto shared = Make<AnimationController>();
  shared->states = {{.name = "pressed", .clip = "Press"}};
  shared->clips["Press"] = slowClip;
  const auto copy = shared->CreateCopy();
  copy->clips["Press"] = MakeFastLoop();
  // Putting a clip into the copy must not reach the shared controller, or all other buttons would
  // play it too.
  EXPECT_EQ(shared->clips["Press"], slowClip);

  Node& button = Node::Create("button");
  button.Add<MessageLogger>();
  button.Add<Animator>().SetController(copy);
  RunFrame(0);
  EXPECT_EQ(RunAndTakeLog(0.5), "round!;round!;");  // 2 rounds of 0.25 s
}

TEST_F(AnimationTest, AllEventsOfAClipAreSentAlsoIfTheFirstOneReplacesTheClip) {
  struct ReplacesClip : Component {
    void OnMessage(std::string_view, std::string_view) override {
      // Lets go of the clip while its events are being sent. The new clip has no events, so
      // "second" in the log can only come from the old one.
      GetNode().Get<Animator>()->Controller()->clips["Once"] = Make<AnimationClip>();
    }
  };
  const auto controller = Make<AnimationController>();
  controller->states = {{.name = "once", .clip = "Once"}};
  controller->clips["Once"] = Make<AnimationClip>();  // has no other owner
  controller->clips["Once"]->events = {{.time = 0.1, .message = "first"}, {.time = 0.2, .message = "second"}};
  Node& node = Node::Create("node");
  node.Add<Animator>().SetController(controller);
  node.Add<ReplacesClip>();
  node.Add<MessageLogger>();
  RunFrame(0);
  // Both events are due within this one frame, so the second is sent after the first has replaced
  // the clip.
  EXPECT_EQ(RunAndTakeLog(0.5), "first;second;");
}

// --- clip players, which play clips without states

TEST_F(AnimationTest, AClipPlayerPlaysItsDefaultClipOnceWhenItIsShown) {
  Node& walker = Node::Create("walker");
  walker.Add<MessageLogger>();
  // Hidden while it is set up, so that showing it is what starts the default clip.
  walker.SetActive(false);
  ClipPlayer& player = walker.Add<ClipPlayer>();
  player.Add("idle", MakeSlowClip());
  player.defaultClip = "idle";
  walker.SetActive(true);
  // Showing the node is enough, even before a frame has run.
  EXPECT_TRUE(player.IsPlaying("idle"));
  // Unlike the state of an animator, a clip player counts the first frame in full: 1 s reaches the
  // event at 1 s.
  EXPECT_EQ(RunAndTakeLog(1), "half;");
  // At 2.1 s the clip of 2 s is over. It does not loop, so the player stops.
  EXPECT_EQ(RunAndTakeLog(1.1), "end;");
  EXPECT_FALSE(player.IsPlaying());
}

TEST_F(AnimationTest, AClipPlayerRepeatsALoopUntilItGetsAnotherClip) {
  Node& walker = Node::Create("walker");
  walker.Add<MessageLogger>();
  ClipPlayer& player = walker.Add<ClipPlayer>();
  player.Add("idle", MakeSlowClip());
  player.Add("walk", MakeFastLoop());
  EXPECT_TRUE(player.Play("walk"));
  EXPECT_EQ(RunAndTakeLog(0.5), "round!;round!;");  // 2 rounds of 0.25 s
  EXPECT_FALSE(player.Play("swim"));                // there is no such clip
  // The failed call has not disturbed the loop, which goes on with its third round.
  EXPECT_EQ(RunAndTakeLog(0.25), "round!;");
  EXPECT_TRUE(player.Play("idle"));
  // The loop is silent now, and the new clip is at 0.5 s, before its first event at 1 s.
  EXPECT_EQ(RunAndTakeLog(0.5), "");
}

// --- videos

// The frame in which a video starts may be a long one, as after loading a scene. The player would not see the video.
TEST_F(AnimationTest, AVideoBeginsAfterTheFrameOfItsStartAndEndsOnce) {
  struct PlaysVideo : Component {
    // Start runs within the first frame, so the video begins in a frame whose length is already
    // fixed.
    void Start() override { GetNode().Require<VideoPlayer>().Play(); }
  };
  Node& screen = Node::Create("screen");
  VideoPlayer& video = screen.Add<VideoPlayer>();
  video.length = 3;
  video.onEnd = [] { callLog += "end;"; };
  screen.Add<PlaysVideo>();
  // This frame is longer than the whole video of 3 s, but it is the one in which the video starts,
  // so it does not count.
  EXPECT_EQ(RunAndTakeLog(5), "");
  EXPECT_EQ(RunAndTakeLog(2), "");
  // 2 + 1 = 3 s, which is exactly the length. The last frame below shows that the end is not told
  // again.
  EXPECT_EQ(RunAndTakeLog(1), "end;");
  EXPECT_EQ(RunAndTakeLog(5), "");
}
