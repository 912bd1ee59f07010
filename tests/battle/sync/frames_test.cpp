// How time and inputs become the frames of a battle.
//
// A battle runs in logic frames of 66 ms, which are numbered (also called ticks). Each needs the inputs of all players.
// In a battle alone, the device makes the frames itself. In a team, it sends its input to the battle server, and gets
// frames with the inputs of all players back. battle/sync/frame_inputs.h explains the store that keeps them.
#include <gmock/gmock.h>

#include <deque>
#include <map>

#include "battle/level/drop_chances.h"
#include "battle/sync/battle_messages.h"
#include "battle/sync/frame_inputs.h"
#include "battle/sync/input_mgr.h"
#include "battle/world/battle_data.h"
#include "battle/world/timer_system.h"
#include "proto/frame_sync.h"
#include "proto/messages.h"
#include "shell/events/network.h"
#include "support/level_run.h"
#include "view/controls/skill_btns.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;

namespace {

// --- the store

// The player walks and fires. stickX: in thousandths
Ref<TFrameOnePlayerInput> MakeInput(int64_t player, int stickX) {
  const auto input = Make<TFrameOnePlayerInput>();
  input->PlayerId = player;
  input->IsMiss = false;
  input->PlayerInput = Make<TPlayerInputData>();
  const auto action = Make<TPlayerInputAction>();
  action->inputDirX = stickX;
  action->isLongPress = action->isInputFire = true;
  input->PlayerInput->playerInputAction = action;
  return input;
}
Ref<TFrameOnePlayerInput> MakeMissedInput(int64_t player) {  // came too late: the server has nothing to put into it
  const auto input = Make<TFrameOnePlayerInput>();
  input->PlayerId = player;
  input->IsMiss = true;
  return input;
}

// A message with frames of these numbers, which all have the same inputs.
template <class Message = TNotifySync>
Ref<Message> MakeFrames(std::vector<int> ids, Records<TFrameOnePlayerInput> inputs = {}) {
  const auto message = Make<Message>();
  for (const int id : ids) {
    const auto group = Make<TOneGroupFrameData>();
    group->FrameID = id;
    group->FrameData = inputs;
    message->OneGroupFrameData.push_back(group);
  }
  return message;
}

constexpr int storeSize = 2000;  // frames

struct Store : FrameDataMgr {
  Store() : FrameDataMgr(storeSize) {}
  std::vector<int> FindStored(std::vector<int> ids) const {  // those of the ids that are stored
    std::erase_if(ids, [&](int id) { return !GetServerFrameByTick(id); });
    return ids;
  }
};

TEST(FrameStore, IgnoresMessagesWithoutAValidFrame) {
  Store store;
  ErrorLog errors;
  store.PushServerFrame(nullptr);
  store.PushServerFrame(MakeFrames({}).Get());
  EXPECT_THAT(errors.Take(), IsEmpty());
  store.PushServerFrame(MakeFrames({-1}).Get());
  EXPECT_THAT(errors.Take(), SizeIs(1));
  EXPECT_THAT(store.FindStored({-1}), IsEmpty());
  EXPECT_EQ(store.MaxServerTick, 0);
}

// The others have come with earlier messages: the connection delivers each message once, and in order.
TEST(FrameStore, TakesOnlyTheNewestFrameOfAMessage) {
  Store store;
  store.PushServerFrame(MakeFrames({3, 4, 5}).Get());
  EXPECT_THAT(store.FindStored({3, 4, 5}), ElementsAre(5));
}

// A server may send frames again. This client never requests that, since its connection loses none.
TEST(FrameStore, TakesRepeatedFramesUpToTheNewestOne) {
  Store store;
  store.PushServerFrame(MakeFrames({5}).Get());
  store.PushRepairFrame(MakeFrames<TMsgResFrame>({-7, 3, 4, 6}).Get());
  EXPECT_THAT(store.FindStored({-7, 3, 4, 5, 6}), ElementsAre(3, 4, 5));  // the server will send 6 by itself
}

TEST(FrameStore, KeepsTheNewest2000Frames) {
  Store store;
  store.PushServerFrame(MakeFrames({4}).Get());
  store.PushServerFrame(MakeFrames({5}).Get());
  EXPECT_FALSE(store.IsLost(5));
  store.PushServerFrame(MakeFrames({5 + storeSize}).Get());  // takes the place of frame 5
  EXPECT_THAT(store.FindStored({4, 5, 5 + storeSize}), ElementsAre(4, 5 + storeSize));
  EXPECT_TRUE(store.IsLost(5));
  EXPECT_FALSE(store.IsLost(6));  // it may still come
}

// If the store believed a number that is far too high, the battle would end, or stand still until the number is
// reached.
TEST(FrameStore, RefusesFramesThatWerePlayedOrAreTooFarAhead) {
  Store store;
  store.PushServerFrame(MakeFrames({5}).Get());
  ErrorLog errors;
  store.PushServerFrame(MakeFrames({1'000'000}).Get());
  store.PushServerFrame(MakeFrames({5 + storeSize + 1}).Get());
  EXPECT_EQ(store.MaxServerTick, 5);
  EXPECT_THAT(errors.Take(), SizeIs(2));
  store.PushServerFrame(MakeFrames({5 + storeSize}).Get());  // takes the slot of frame 5

  constexpr int nextToPlay = 6;
  store.PushServerFrame(MakeFrames({5}).Get(), nextToPlay);
  store.PushRepairFrame(MakeFrames<TMsgResFrame>({5}).Get(), nextToPlay);
  EXPECT_THAT(store.FindStored({5, 5 + storeSize}), ElementsAre(5 + storeSize));
  EXPECT_THAT(errors.Take(), SizeIs(2));
}

TEST(FrameStore, RepeatsThePlayersLastInputWhenTheNewOneIsLate) {
  Store store;
  store.PushServerFrame(MakeFrames({6}, {MakeInput(1, 707), MakeInput(2, -300)}).Get());
  store.PushServerFrame(MakeFrames({7}, {MakeMissedInput(2), MakeInput(1, 5)}).Get());
  const auto inputs = store.GetServerFrameByTick(7)->FrameData;
  const TPlayerInputAction& repeated = *inputs[0]->PlayerInput->playerInputAction;
  EXPECT_EQ(repeated.inputDirX, -300);
  EXPECT_TRUE(repeated.isLongPress);
  EXPECT_FALSE(repeated.isInputFire);  // a single press isn't repeated
  EXPECT_EQ(inputs[1]->PlayerInput->playerInputAction->inputDirX, 5);
}

TEST(FrameStore, RepeatsNothingForAPlayerWhoWasntInTheLastFrame) {
  Store store;
  store.PushServerFrame(MakeFrames({7}, {MakeInput(1, 707)}).Get());
  ErrorLog errors;
  store.PushServerFrame(MakeFrames({8}, {MakeMissedInput(3)}).Get());
  EXPECT_THAT(errors.Take(), ElementsAre("PushServerFrame last frame is null"));  // an old text: his input is missing
  ASSERT_THAT(store.FindStored({8}), SizeIs(1));
  EXPECT_FALSE(store.GetServerFrameByTick(8)->FrameData[0]->PlayerInput);
}

TEST(FrameStore, RepeatsNothingIfTheLastFrameIsMissing) {
  Store store;
  for (const int frame : {5, 6}) store.PushServerFrame(MakeFrames({frame}, {MakeInput(2, -300)}).Get());
  // The slot of the frame before this one still has frame 5. That input mustn't be repeated.
  constexpr int next = 6 + storeSize;
  store.PushServerFrame(MakeFrames({next}, {MakeMissedInput(2)}).Get());
  ASSERT_THAT(store.FindStored({next}), SizeIs(1));
  EXPECT_FALSE(store.GetServerFrameByTick(next)->FrameData[0]->PlayerInput);
}

// The player may be on the phone, while his hero still walks in the last known direction.
TEST(FrameStore, LetsTheHeroStandStillAfter3SecondsWithoutInput) {
  Store store;
  store.PushServerFrame(MakeFrames({5}, {MakeInput(1, 707), MakeInput(2, -300)}).Get());
  int walkingFrames = 0;
  for (int frame = 6; frame < 106; ++frame) {
    store.PushServerFrame(MakeFrames({frame}, {MakeInput(1, 707), MakeMissedInput(2)}).Get());
    const auto& input = store.GetServerFrameByTick(frame)->FrameData[1]->PlayerInput;
    walkingFrames += input && input->playerInputAction->inputDirX != 0;  // null: he stands
  }
  EXPECT_EQ(walkingFrames, 3000 / LogicFrameDelta);
}

// --- the input of a frame

// The controls are sampled with each rendered frame, so there may be several samples for a logic frame.
TEST(FrameInput, KeepsTapsOfAllSamplesAndTheDirectionOfTheLast) {
  InputMgr input;
  input.UpdateInput({.inputDir = {1, 0},
                     .isInputFire = true,
                     .skillId = SkillBtns::Weapon,
                     .touchState = int(InputUIEventType::PressDown)});
  input.UpdateInput({.inputDir = {0.7071_fp, -0.0005_fp},
                     .skillId = SkillBtns::ActiveSkill,
                     .isLongPress = true,
                     .touchState = int(InputUIEventType::LongPress)});
  input.UpdateInput({.inputDir = {0.7071_fp, -0.0005_fp}});
  const auto action = input.GetInput();
  EXPECT_EQ(std::pair(action->inputDirX, action->inputDirY), std::pair(707, -1));  // in thousandths, rounded down
  EXPECT_TRUE(action->isInputFire && action->isLongPress);
  constexpr int activeSkill = 2, pressDown = 3;   // these numbers travel
  EXPECT_EQ(int(action->skillId), activeSkill);   // the last button that was pressed
  EXPECT_EQ(int(action->touchState), pressDown);  // only a press down counts
}

TEST(FrameInput, ReachesTheHeroAsItWasSent) {
  const PlayerInput sent{.mousePos = {3, 4},
                         .inputDir = {0.5_fp, -0.25_fp},
                         .isInputFire = true,
                         .skillId = SkillBtns::ActiveSkill,
                         .isLongPress = true,
                         .touchState = int(InputUIEventType::PressDown)};
  InputMgr sender;
  sender.UpdateInput(sent);
  PlayerInput played;
  InputMgr::SetInput(sender.GetInput().Get(), played);
  EXPECT_EQ(played, sent);
  InputMgr::SetInput(nullptr, played);  // his input is missing: he stands still
  EXPECT_EQ(played, PlayerInput());
}

TEST(FrameInput, IsEmptyWithoutButtonsSticksAndOperations) {
  EXPECT_TRUE(InputMgr::IsEmptyImput(nullptr));
  const std::function<void(TPlayerInputData&)> changes[] = {
      [](TPlayerInputData& input) { input.playerInputAction->inputDirY = -1; },
      [](TPlayerInputData& input) { input.playerInputAction->mousePosX = 1; },
      [](TPlayerInputData& input) { input.playerInputAction->isInputFire = true; },
      [](TPlayerInputData& input) { input.playerInputAction->skillId = 1; },
      [](TPlayerInputData& input) { input.oprateItems = Make<TOprateItem>(); },
      [](TPlayerInputData& input) { input.oprateSkills = Make<TOprateSkill>(); }};
  for (const auto& change : changes) {
    TPlayerInputData input;
    input.playerInputAction = Make<TPlayerInputAction>();
    EXPECT_TRUE(InputMgr::IsEmptyImput(&input));
    change(input);
    EXPECT_FALSE(InputMgr::IsEmptyImput(&input)) << &change - changes;
  }
}

// The development server of network_mgr.h has its own messages, in which an input is a command of 42 bytes.
TEST(FrameInput, IsReadFromACommandUnlessItIsDamaged) {
  const PlayerInput sent{.mousePos = {1, -2}, .inputDir = {0.5_fp, 0}, .skillId = 7, .isLongPress = true};
  Serializer writer;
  sent.Serialize(writer);
  EXPECT_EQ(writer.Length(), 42);  // four fixed-point numbers, two whole numbers and two flags
  const std::string bytes = writer.CopyData();
  const InputCmd whole{std::vector<uint8_t>(bytes.begin(), bytes.end())};
  const InputCmd cutOff{std::vector<uint8_t>(bytes.begin(), bytes.end() - 1)};
  PlayerInput played;
  EXPECT_THROW(InputMgr::Execute(cutOff, played), Failure);
  EXPECT_EQ(played, PlayerInput());  // nothing of it is taken over
  InputMgr::Execute(whole, played);
  EXPECT_EQ(played, sent);
}

// --- the clock

struct FrameClock : testing::Test {
  ~FrameClock() override { GameMgr::SetPauseGame(false); }
  int FramesAfterMs(int ms) {  // lets this time pass at once, and returns how many frames run then
    const int before = run.World().CurTick;
    run.AdvanceClockMs(ms);
    GameMgr::Get()->CallUpdate();
    return run.World().CurTick - before;
  }
  static void ReceiveFrame(int frame) { GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {MakeFrames({frame})}); }
  // From here on, the frames of the battle come from the server.
  void BeginTeamBattle() {
    run.Step();  // creates the hero
    run.SetTeamBattle();
    run.Take<NMEvent_UDPOffLine>();  // forgets earlier reports
  }
  // What the player was told about his connection since the last call.
  std::vector<NMEvent_UDPOffLine::State> TakeReports() {
    run.Step();
    std::vector<NMEvent_UDPOffLine::State> states;
    for (const auto& report : run.Take<NMEvent_UDPOffLine>()) states.push_back(report.state);
    return states;
  }
  LevelRun run;
};

TEST_F(FrameClock, RunsAFrameForEach66Milliseconds) {
  EXPECT_EQ(FramesAfterMs(65), 0);
  EXPECT_EQ(FramesAfterMs(1), 1);
  EXPECT_EQ(FramesAfterMs(660), 10);
  EXPECT_EQ(FramesAfterMs(100), 1);  // 34 ms are left for the next frame
  EXPECT_EQ(FramesAfterMs(66 - 34), 1);
  EXPECT_EQ(GameMgr::Get()->GetMgr<FrameSyncMgr>()->ClientFrameID(), run.World().CurTick);
}

// If several frames run at once, objects must not live longer than on a faster device.
TEST_F(FrameClock, FreesUnusedObjectsAfterEachFrame) {
  struct Leftover : BaseComponent {
    explicit Leftover(int& freedTick) : freedTick(freedTick) {}
    ~Leftover() override { freedTick = WorldMgr::Get()->CurTick; }
    int& freedTick;
  };
  int droppedTick = 0, freedTick = 0;
  TimerSystem::Get()->AddDelayToTrrgger(
      [&, leftover = Ref<Object>(Make<Leftover>(freedTick))](FP) mutable {
        leftover = nullptr;
        droppedTick = run.World().CurTick;
      },
      0.2_fp);
  EXPECT_EQ(FramesAfterMs(660), 10);      // in a single pass
  EXPECT_EQ(freedTick, droppedTick + 1);  // at the end of a frame, CurTick is already the next one
}

// The player may be on the phone. The other tests render nothing at all: for the clock, they have no screen.
TEST_F(FrameClock, StopsABattleAloneWhenNothingWasRenderedForASecond) {
  FrameSyncMgr::OnRenderedFrame();
  EXPECT_EQ(FramesAfterMs(990), 15);
  EXPECT_EQ(FramesAfterMs(66), 0);
  EXPECT_EQ(FramesAfterMs(60'000), 0);
  FrameSyncMgr::OnRenderedFrame();
  EXPECT_EQ(FramesAfterMs(66), 0);  // the clock starts anew here
  EXPECT_EQ(FramesAfterMs(66), 1);
  run.AdvanceClockMs(60'000);
  FrameSyncMgr::OnRenderedFrame();  // before the logic has noticed anything
  EXPECT_EQ(FramesAfterMs(66), 0);
  EXPECT_EQ(FramesAfterMs(66), 1);
  FrameSyncMgr::OnRenderingEnded();
}

// Several logic frames run during a slow rendered frame. If they released the controls, the hero would stop, and shoot
// the arrow that he is still drawing.
TEST_F(FrameClock, KeepsTheControlsHeldDuringASlowRenderedFrame) {
  run.Step(4s);  // the hero has appeared, and can move
  Player& hero = run.Hero();
  GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.inputDir = {1, 0},
                                                   .isInputFire = true,
                                                   .skillId = SkillBtns::Interaction,
                                                   .isLongPress = true,
                                                   .touchState = int(InputUIEventType::PressDown)});
  EXPECT_EQ(FramesAfterMs(66), 1);
  EXPECT_TRUE(hero.Input.isInputFire);
  EXPECT_EQ(hero.Input.skillId, SkillBtns::Interaction);
  const FP start = hero.Position().x;
  EXPECT_EQ(FramesAfterMs(4 * 66), 4);
  EXPECT_EQ(hero.Input, (PlayerInput{.inputDir = {1, 0}, .isLongPress = true}));  // single presses only count once
  EXPECT_NEAR((hero.Position().x - start).ToFloat(), (hero.MoveSpd * 4 * LogicFrameDeltaFP).ToFloat(), 0.001);
  run.Step();  // the finger lets go
  EXPECT_EQ(hero.Input, PlayerInput());
}

// The team's battle goes on while the player is away, but his hero must not run on all that time.
TEST_F(FrameClock, ReleasesTheControlsWhenNothingIsRenderedFor3Seconds) {
  BeginTeamBattle();
  GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.inputDir = {1, 0}, .isLongPress = true});
  FrameSyncMgr::OnRenderedFrame();
  run.Take<LMEvent_SendUdpSyncData>();
  for (int frame = 0; frame < 60; ++frame) FramesAfterMs(66);
  run.Step();
  int walkingFrames = 0;
  for (const auto& event : run.Take<LMEvent_SendUdpSyncData>()) {
    const auto& input = dynamic_cast<const TFrameOnePlayerInput&>(*event.tarsMsg);
    walkingFrames += input.PlayerInput->playerInputAction->inputDirX != 0;
  }
  EXPECT_EQ(walkingFrames, 3000 / LogicFrameDelta);
  FrameSyncMgr::OnRenderingEnded();
}

// An operation is something that the player's device has decided for all devices, such as a skill that he has chosen.
// It travels with an input, which has room for one of each kind. Here the first of these inputs reaches the server too
// late.
TEST_F(FrameClock, SendsOperationsAgainWhenTheirInputCameTooLate) {
  BeginTeamBattle();
  struct Sent {
    int frame;
    std::map<std::string, int> operations;  // each kind with its id or amount
  };
  const auto runAndTakeInput = [&] {
    run.Step();
    std::vector<Sent> all;
    for (const auto& event : run.Take<LMEvent_SendUdpSyncData>()) {
      const auto* const input = dynamic_cast<const TFrameOnePlayerInput*>(event.tarsMsg.Get());
      if (!input) continue;
      auto& [frame, operations] = all.emplace_back();
      frame = input->FrameID;
      const TPlayerInputData& data = *input->PlayerInput;
      const bool isGold = data.oprateItems && data.oprateItems->nItemID == NoItem::Gold;
      if (isGold) operations["gold"] = data.oprateItems->nItemCount;
      if (data.oprateSkills) operations["skill"] = data.oprateSkills->nSkillID;
      if (data.oprateBuffs) operations["buff"] = data.oprateBuffs->nBuffId;
      if (data.oprateAttrs) operations["attack"] = data.oprateAttrs->iPropValue / 1000;
      if (data.oprateEntites) operations["person"] = data.oprateEntites->iTypeID;
    }
    EXPECT_THAT(all, SizeIs(1));
    return all.at(0);
  };
  const auto receive = [&](const Sent& sent) {  // the server's next frame has this input
    const auto input = MakeInput(BattleContext::Get().uin, 0);
    input->FrameID = sent.frame;
    GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {MakeFrames({run.World().CurTick}, {input})});
  };

  run.Step();
  run.Take<LMEvent_SendUdpSyncData>();         // forgets earlier inputs
  constexpr int buff = 5003, person = 200001;  // any ids
  CBattleData& decisions = run.Hero().BattleData();
  for (const int skill : {2001, 2002, 2003}) decisions.AddSKillFrame(skill);
  decisions.PickGold(7);
  decisions.AddBuffFrame(buff);
  decisions.AddAttrFrame("Attack + 30");                    // by food
  decisions.AddEntityFrame(person, run.Hero().Position());  // freed from a cage
  const Sent lost = runAndTakeInput(), arrived = runAndTakeInput();
  EXPECT_THAT(lost.operations, ElementsAre(Pair("attack", 30), Pair("buff", buff), Pair("gold", 7),
                                           Pair("person", person), Pair("skill", 2001)));
  EXPECT_THAT(arrived.operations, ElementsAre(Pair("skill", 2002)));
  receive(arrived);
  const Sent repeated = runAndTakeInput(), next = runAndTakeInput();
  EXPECT_EQ(repeated.operations, lost.operations);
  EXPECT_THAT(next.operations, ElementsAre(Pair("skill", 2003)));
  receive(repeated);
  receive(next);
  EXPECT_THAT(runAndTakeInput().operations, IsEmpty());  // nothing is sent twice
}

// A team's battle whose server returns the player's inputs after 4 frames, as it gets them. Servers differ in the rest.
struct ReturnedInputs : FrameClock {
  int inputsPerFrame = 1;          // up to 4. The frames in between have none of this player
  bool writesFrameNumber = false;  // into each input, in place of the client's number

  ReturnedInputs() { BeginTeamBattle(); }
  // In each frame, the client sends an input, and plays the last frame of the server.
  void Step(int frames) {
    for (; frames > 0; --frames) {
      run.Step();
      for (const auto& event : run.Take<LMEvent_SendUdpSyncData>()) {
        const auto input = Make<TFrameOnePlayerInput>();
        input->ReadFrom(event.tarsMsg->Encoded());
        const bool isTooLate = ++sentCount % 10 == 0, followsOne = sentCount > 10 && sentCount % 10 == 1;
        if (followsOne) input->PlayerInput->playerInputAction->isInputFire = true;  // with the press of the dropped one
        if (!isTooLate) onTheirWay.push_back(input);
      }
      Records<TFrameOnePlayerInput> returned;
      for (int count = onTheirWay.size() < 4 ? 0 : inputsPerFrame; count > 0; --count) {
        returned.push_back(onTheirWay.front());
        if (writesFrameNumber) returned.back()->FrameID = run.World().CurTick;
        onTheirWay.pop_front();
      }
      if (returned.empty()) returned.push_back(MakeMissedInput(LevelRun::uin));
      GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {MakeFrames({run.World().CurTick}, returned)});
    }
  }
  // The hero picks up gold for 5 s. Returns how much more he has at the end than he should have.
  int SurplusAfterPickingGold() {
    const auto gold = [&] { return run.Hero().BattleData().GetGold().Floor(); };
    int expected = gold();
    for (int amount = 1; amount <= 40; ++amount) {
      run.Hero().BattleData().PickGold(amount);
      expected += amount;
      run.stick = {amount % 4 < 2 ? 1 : -1, 0};
      Step(2);
    }
    run.stick = {};
    Step(30);  // until the last gold is back
    return gold() - expected;
  }

 private:
  std::deque<Ref<TFrameOnePlayerInput>> onTheirWay;
  int sentCount = 0;
};

TEST_F(ReturnedInputs, GiveEachGainOnceIfSeveralComeInAFrame) {
  for (inputsPerFrame = 1; inputsPerFrame <= 4; ++inputsPerFrame) EXPECT_EQ(SurplusAfterPickingGold(), 0);
}

// At first, the server's numbers are higher than the client's. After a silence of the server, they are lower.
TEST_F(ReturnedInputs, GiveEachGainOnceIfTheServerWritesItsFrameNumberIntoThem) {
  writesFrameNumber = true;
  for (const bool isAfterSilence : {false, true}) {
    if (isAfterSilence) run.Step(20);
    run.Take<LMEvent_SendUdpSyncData>();  // these inputs are lost
    EXPECT_EQ(SurplusAfterPickingGold(), 0);
    run.stick = {1, 0};
    Step(3);
    EXPECT_FALSE(run.Hero().IsSelfViewFollowEnt());  // the view of a hero who walks is ahead of the battle
    run.stick = {};
    Step(3);
    EXPECT_FALSE(run.Hero().IsSelfViewFollowEnt());  // the battle doesn't know yet that he has walked
    Step(6);
    EXPECT_TRUE(run.Hero().IsSelfViewFollowEnt());
  }
}

TEST_F(FrameClock, StandsStillUntilTheLastPauseEnds) {
  GameMgr::SetPauseGame(true);
  run.AdvanceClockMs(10'000);
  GameMgr::SetPauseGame(true);  // a second window opens
  run.AdvanceClockMs(2'000);
  GameMgr::SetPauseGame(false);
  const int windowOfLastBattle = 0;
  GameMgr::SetPauseGame(false, &windowOfLastBattle);  // closes late
  EXPECT_TRUE(GameMgr::PauseGame());
  run.AdvanceClockMs(1'000);
  GameMgr::SetPauseGame(false);
  GameMgr::SetPauseGame(false);  // one more than there were pauses
  EXPECT_EQ(GameMgr::PauseTime(), 13'000);
  EXPECT_EQ(FramesAfterMs(65), 0);
  EXPECT_EQ(FramesAfterMs(1), 1);
}

TEST_F(FrameClock, InATeamWaitsForTheServerAndThenCatchesUp) {
  BeginTeamBattle();
  const int tick = run.World().CurTick;
  run.Step();
  run.Take<LMEvent_SendUdpSyncData>();
  EXPECT_EQ(FramesAfterMs(66), 0);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_SendUdpSyncData>(), SizeIs(2));  // inputs are sent all the same
  for (int frame = tick; frame < tick + 10; ++frame) ReceiveFrame(frame);
  std::vector<int> steps;  // in each 66 ms
  for (int i = 0; i < 7; ++i) steps.push_back(FramesAfterMs(66));
  // The last frames are played one by one. If the next message comes a little late, the battle doesn't stop.
  EXPECT_THAT(steps, ElementsAre(2, 2, 2, 2, 1, 1, 0));
}

TEST_F(FrameClock, InATeamGoesOnWhenTheServerSendsAMissingFrameAgain) {
  BeginTeamBattle();
  const int missing = run.World().CurTick;
  ReceiveFrame(missing + 1);
  run.Step(2);
  EXPECT_EQ(run.World().CurTick, missing);
  const MLEvent_OnRecvUdpSyncData reply{.msg_id = E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME,
                                        .tarsMsg = MakeFrames<TMsgResFrame>({missing})};
  Make<LBattleLogic>()->HandleEvent(*FakeObjPoolMgr::FetchAutoRecycleObj(reply));
  run.Step(2);
  EXPECT_EQ(run.World().CurTick, missing + 2);
}

// After a longer sleep, the server has removed the player from the battle.
TEST_F(FrameClock, ReportsATeamsBattleAsLostWhenTheDeviceSleptForOver20Seconds) {
  BeginTeamBattle();
  run.Step();
  run.Take<LMEvent_SendUdpSyncData>();
  FramesAfterMs(19'800);
  EXPECT_THAT(TakeReports(), IsEmpty());
  EXPECT_THAT(run.Take<LMEvent_SendUdpSyncData>(), SizeIs(300 + 1));  // one for each 66 ms, and that of TakeReports()
  FramesAfterMs(20'100);
  EXPECT_THAT(TakeReports(), ElementsAre(NMEvent_UDPOffLine::Lost));
  EXPECT_THAT(run.Take<LMEvent_SendUdpSyncData>(), SizeIs(1));  // none for that time
}

// The player is asked whether he wants to wait. The connection may be fine all the time, so the clock also reports when
// the battle goes on: this closes the question.
TEST_F(FrameClock, ReportsEvery20SecondsThatATeamsBattleStandsStill) {
  BeginTeamBattle();
  const auto reportsWithin = [&](int seconds) {
    for (int pass = 0; pass < seconds * 4; ++pass) FramesAfterMs(250);
    return TakeReports();
  };
  constexpr auto frozen = NMEvent_UDPOffLine::Frozen, restored = NMEvent_UDPOffLine::Restored;
  EXPECT_THAT(reportsWithin(19), IsEmpty());
  ReceiveFrame(run.World().CurTick);
  EXPECT_THAT(reportsWithin(19), IsEmpty());
  EXPECT_THAT(reportsWithin(2), ElementsAre(frozen));
  EXPECT_THAT(reportsWithin(19), IsEmpty());
  EXPECT_THAT(reportsWithin(2), ElementsAre(frozen));  // again, since the question may have been closed meanwhile
  ReceiveFrame(run.World().CurTick);
  EXPECT_THAT(reportsWithin(1), ElementsAre(restored));
  FramesAfterMs(15'000);  // the device sleeps. This time doesn't count
  EXPECT_THAT(reportsWithin(6), IsEmpty());
}

// The slowest friend may load for a minute.
TEST(FrameClockOfATeam, Waits90SecondsForTheFirstFrame) {
  LevelRun run([] { BattleContext::Publish([](BattleContext& run) { run.isTeamBattle = true; }); });
  const auto reportCountWithin = [&](int seconds) {
    run.Step(seconds * 1000 / LogicFrameDelta);
    return run.Take<NMEvent_UDPOffLine>().size();
  };
  EXPECT_EQ(reportCountWithin(80), 0u);
  GameMgr::Get()->GetMgr<FrameSyncMgr>()->StartGame();  // all players have loaded: the time begins anew
  EXPECT_EQ(reportCountWithin(80), 0u);
  EXPECT_EQ(reportCountWithin(11), 1u);
}

// A hero who has died for good is removed, and the battle goes on until its result is shown.
TEST_F(FrameClock, GoesOnWithEmptyInputsWithoutAnOwnHero) {
  run.Step();
  run.Hero().DisposeAll();
  run.stick = {1, 0};
  run.Step();
  const int tick = run.World().CurTick;
  EXPECT_EQ(FramesAfterMs(660), 10);
  const auto frame = GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().GetServerFrameByTick(tick);
  EXPECT_EQ(frame->FrameData[0]->PlayerInput->playerInputAction->inputDirX, 0);
}

// The store keeps 2000 frames. A device that is further behind can't catch up.
TEST_F(FrameClock, ReportsTheBattleAsLostWhenItIs2000FramesBehind) {
  BeginTeamBattle();
  const int next = run.World().CurTick;
  ReceiveFrame(next + storeSize - 1);
  EXPECT_THAT(TakeReports(), IsEmpty());
  ReceiveFrame(next + storeSize);
  EXPECT_THAT(TakeReports(), ElementsAre(NMEvent_UDPOffLine::Lost));
  EXPECT_EQ(run.World().CurTick, next);
}

}  // namespace
