// How time and inputs become the frames of a battle.
#include <gmock/gmock.h>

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
using testing::SizeIs;

namespace {

// --- the store

Ref<TFrameOnePlayerInput> MakeInput(int64_t player, int stickX) {  // stickX: in thousandths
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
  EXPECT_EQ(store.MaxServerTick, 0);
}

TEST(FrameStore, KeepsTheNewest2000Frames) {
  Store store;
  store.PushServerFrame(MakeFrames({3, 4, 5}).Get());
  EXPECT_THAT(store.FindStored({3, 4, 5}), ElementsAre(5));  // the earlier ones came with earlier messages
  store.PushRepairFrame(MakeFrames<TMsgResFrame>({-7, 3, 4, 6}).Get());
  EXPECT_THAT(store.FindStored({3, 4, 5, 6}), ElementsAre(3, 4, 5));  // 6 will come by itself
  EXPECT_FALSE(store.IsLost(5) || store.IsLost(6));
  store.PushServerFrame(MakeFrames({5 + storeSize}).Get());
  EXPECT_THAT(store.FindStored({3, 4, 5, 5 + storeSize}), ElementsAre(3, 4, 5 + storeSize));
  EXPECT_TRUE(store.IsLost(5));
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

TEST(FrameStore, StoresAFrameWithALateInputOfAnUnknownPlayer) {
  Store store;
  store.PushServerFrame(MakeFrames({7}, {MakeInput(1, 707)}).Get());
  ErrorLog errors;
  store.PushServerFrame(MakeFrames({8}, {MakeMissedInput(3)}).Get());
  EXPECT_THAT(errors.Take(), ElementsAre("PushServerFrame last frame is null"));
  EXPECT_THAT(store.FindStored({8}), SizeIs(1));
}

// The player may be on the phone.
TEST(FrameStore, LetsTheHeroStandStillAfter3SecondsWithoutInput) {
  Store store;
  store.PushServerFrame(MakeFrames({5}, {MakeInput(1, 707), MakeInput(2, -300)}).Get());
  int walkingFrames = 0;
  for (int frame = 6; frame < 106; ++frame) {
    store.PushServerFrame(MakeFrames({frame}, {MakeInput(1, 707), MakeMissedInput(2)}).Get());
    const auto& input = store.GetServerFrameByTick(frame)->FrameData[1]->PlayerInput;
    walkingFrames += input && input->playerInputAction->inputDirX != 0;
  }
  EXPECT_EQ(walkingFrames, 45);  // 3 s
}

// --- the input of a frame

TEST(FrameInput, KeepsTapsOfAllSamplesAndTheDirectionOfTheLast) {
  InputMgr input;
  input.UpdateInput({.inputDir = {1, 0},
                     .isInputFire = true,
                     .skillId = SkillBtns::ActiveSkill,
                     .touchState = int(InputUIEventType::PressDown)});
  input.UpdateInput({.inputDir = {0.7071_fp, -0.0005_fp},
                     .skillId = SkillBtns::Weapon,
                     .isLongPress = true,
                     .touchState = int(InputUIEventType::LongPress)});
  input.UpdateInput({.inputDir = {0.7071_fp, -0.0005_fp}});
  const auto action = input.GetInput();
  EXPECT_EQ(std::pair(action->inputDirX, action->inputDirY), std::pair(707, -1));  // in thousandths, rounded down
  EXPECT_TRUE(action->isInputFire && action->isLongPress);
  constexpr int weaponButton = 3, pressDown = 3;  // these numbers travel
  EXPECT_EQ(int(action->skillId), weaponButton);  // the last button that was pressed
  EXPECT_EQ(int(action->touchState), pressDown);

  PlayerInput played{.isInputFire = true};
  InputMgr::SetInput(action.Get(), played);
  EXPECT_EQ(played.inputDir, (TSVector2{FP(707) / 1000, FP(-1) / 1000}));
  InputMgr::SetInput(nullptr, played);
  EXPECT_EQ(played, PlayerInput());
}

TEST(FrameInput, IsEmptyWithoutButtonsSticksAndOperations) {
  EXPECT_TRUE(InputMgr::IsEmptyImput(nullptr));
  TPlayerInputData input;
  input.playerInputAction = Make<TPlayerInputAction>();
  EXPECT_TRUE(InputMgr::IsEmptyImput(&input));
  input.playerInputAction->inputDirY = -1;
  EXPECT_FALSE(InputMgr::IsEmptyImput(&input));
  input.playerInputAction->inputDirY = 0;
  input.oprateItems = Make<TOprateItem>();
  EXPECT_FALSE(InputMgr::IsEmptyImput(&input));
}

TEST(FrameInput, IsReadFromACommandUnlessItIsDamaged) {
  const PlayerInput sent{.mousePos = {1, -2}, .inputDir = {0.5_fp, 0}, .skillId = 7, .isLongPress = true};
  Serializer writer;
  sent.Serialize(writer);
  EXPECT_EQ(writer.Length(), 42);  // four fixed-point numbers, two whole numbers and two flags
  const std::string bytes = writer.CopyData();
  const InputCmd whole{std::vector<uint8_t>(bytes.begin(), bytes.end())};
  const InputCmd cutOff{std::vector<uint8_t>(bytes.begin(), bytes.end() - 1)};
  PlayerInput played;
  InputMgr::Execute(whole, played);
  EXPECT_EQ(played, sent);
  EXPECT_THROW(InputMgr::Execute(cutOff, played), Failure);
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
    run.Step();
    run.SetTeamBattle();
  }
  LevelRun run;
};

TEST_F(FrameClock, RunsAFrameForEach66Milliseconds) {
  EXPECT_EQ(FramesAfterMs(65), 0);
  EXPECT_EQ(FramesAfterMs(1), 1);
  EXPECT_EQ(FramesAfterMs(660), 10);
  EXPECT_EQ(FramesAfterMs(100), 1);  // 34 ms are left
  EXPECT_EQ(FramesAfterMs(32), 1);
  EXPECT_EQ(GameMgr::Get()->GetMgr<FrameSyncMgr>()->ClientFrameID(), run.World().CurTick);
}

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
  EXPECT_EQ(FramesAfterMs(660), 10);  // in a single pass
  EXPECT_EQ(freedTick, droppedTick + 1);
}

TEST_F(FrameClock, StopsABattleAloneWhileNothingIsRendered) {
  FrameSyncMgr::OnRenderedFrame();
  EXPECT_EQ(FramesAfterMs(660), 10);  // a gap of less than 1 s in rendering doesn't stop the battle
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

// Otherwise the hero would stop at each slow rendered frame, and shoot the arrow that he is still drawing.
TEST_F(FrameClock, KeepsTheControlsHeldDuringASlowRenderedFrame) {
  run.Step(3.9s);
  Player& hero = run.Hero();
  const FP start = hero.Position().x;
  GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.inputDir = {1, 0},
                                                   .isInputFire = true,
                                                   .skillId = SkillBtns::Interaction,
                                                   .isLongPress = true,
                                                   .touchState = int(InputUIEventType::PressDown)});
  EXPECT_EQ(FramesAfterMs(330), 5);
  EXPECT_EQ(hero.Input, (PlayerInput{.inputDir = {1, 0}, .isLongPress = true}));  // single presses only count once
  EXPECT_GT(hero.Position().x, start + hero.MoveSpd * 4 * LogicFrameDeltaFP);     // he has walked on
  run.Step();                                                                     // the finger lets go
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
  EXPECT_EQ(walkingFrames, 45);  // 3 s
  FrameSyncMgr::OnRenderingEnded();
}

// The first input with operations is in no frame of the server, but the one after it is.
TEST_F(FrameClock, SendsOperationsAgainWhenTheirInputCameTooLate) {
  BeginTeamBattle();
  struct Sent {
    int frame, skill, gold;  // 0: no skill, no gold
  };
  const auto runAndTakeInput = [&] {  // runs a frame, and returns the first input that was sent
    run.Step();
    std::vector<Sent> all;
    for (const auto& event : run.Take<LMEvent_SendUdpSyncData>()) {
      const auto* const input = dynamic_cast<const TFrameOnePlayerInput*>(event.tarsMsg.Get());
      if (!input) continue;
      const auto& skill = input->PlayerInput->oprateSkills;
      const auto& item = input->PlayerInput->oprateItems;
      const bool isGold = item && item->nItemID == NoItem::Gold;
      all.push_back(
          {.frame = input->FrameID, .skill = skill ? skill->nSkillID : 0, .gold = isGold ? item->nItemCount : 0});
    }
    return all.at(0);
  };
  const auto receiveFrameWithInputOf = [&](int frame) {  // the server's next frame has the input sent for this frame
    const auto input = MakeInput(BattleContext::Get().uin, 0);
    input->FrameID = frame;
    GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {MakeFrames({run.World().CurTick}, {input})});
  };

  runAndTakeInput();
  for (const int skill : {2001, 2002, 2003}) run.Hero().BattleData().AddSKillFrame(skill);
  run.Hero().BattleData().PickGold(7);
  const Sent lost = runAndTakeInput();  // an input has room for one operation of each kind
  EXPECT_EQ(lost.skill, 2001);
  EXPECT_EQ(lost.gold, 7);
  EXPECT_EQ(runAndTakeInput().skill, 2002);
  receiveFrameWithInputOf(lost.frame + 1);
  const Sent repeated = runAndTakeInput();
  EXPECT_EQ(repeated.skill, 2001);
  EXPECT_EQ(repeated.gold, 7);
  const Sent next = runAndTakeInput();
  EXPECT_EQ(next.skill, 2003);
  EXPECT_EQ(next.gold, 0);
  receiveFrameWithInputOf(lost.frame + 2);
  EXPECT_EQ(runAndTakeInput().skill, 0);  // nothing is sent twice
}

TEST_F(FrameClock, StandsStillUntilTheLastPauseEnds) {
  GameMgr::SetPauseGame(true);
  run.AdvanceClockMs(10'000);
  GameMgr::SetPauseGame(true);  // a second window opens
  run.AdvanceClockMs(2'000);
  GameMgr::SetPauseGame(false);
  GameMgr::SetPauseGame(false, this);  // a window of the last battle closes late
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
  EXPECT_EQ(FramesAfterMs(66), 0);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_SendUdpSyncData>(), SizeIs(testing::Ge(2u)));  // inputs are sent all the same
  for (int frame = tick; frame < tick + 10; ++frame) ReceiveFrame(frame);
  std::vector<int> steps;  // in each 66 ms
  for (int i = 0; i < 7; ++i) steps.push_back(FramesAfterMs(66));
  EXPECT_THAT(steps, ElementsAre(2, 2, 2, 2, 1, 1, 0));  // no second step when only the newest frame is left
}

TEST_F(FrameClock, InATeamGoesOnWhenTheMissingFrameArrives) {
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

// By then the server has removed the player from the battle.
TEST_F(FrameClock, ReportsATeamsBattleAsLostWhenTheDeviceSleptForOver20Seconds) {
  BeginTeamBattle();
  run.Take<NMEvent_UDPOffLine>();
  FramesAfterMs(15'000);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_SendUdpSyncData>(), SizeIs(testing::Ge(227u)));  // an input for each 66 ms
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), IsEmpty());
  constexpr int nightMs = 9 * 3600'000;
  FramesAfterMs(nightMs);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_SendUdpSyncData>(), SizeIs(testing::Le(2u)));  // nothing for the night
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), SizeIs(1));
}

// The connection may be fine all the time. When the battle goes on, that is reported, too.
TEST_F(FrameClock, ReportsEvery20SecondsThatATeamsBattleStandsStill) {
  BeginTeamBattle();
  run.Take<NMEvent_UDPOffLine>();
  const auto reportsWithin = [&](int seconds) {
    for (int pass = 0; pass < seconds * 4; ++pass) FramesAfterMs(250);
    run.Step();
    std::vector<NMEvent_UDPOffLine::State> states;
    for (const auto& report : run.Take<NMEvent_UDPOffLine>()) states.push_back(report.state);
    return states;
  };
  constexpr auto frozen = NMEvent_UDPOffLine::Frozen, restored = NMEvent_UDPOffLine::Restored;
  EXPECT_THAT(reportsWithin(19), IsEmpty());
  ReceiveFrame(run.World().CurTick);
  EXPECT_THAT(reportsWithin(19), IsEmpty());
  EXPECT_THAT(reportsWithin(2), ElementsAre(frozen));
  EXPECT_THAT(reportsWithin(19), IsEmpty());
  EXPECT_THAT(reportsWithin(2), ElementsAre(frozen));  // again, as the player's question may have been closed
  ReceiveFrame(run.World().CurTick);
  EXPECT_THAT(reportsWithin(1), ElementsAre(restored));
  FramesAfterMs(15'000);  // the device sleeps. This time doesn't count
  EXPECT_THAT(reportsWithin(6), IsEmpty());
}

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

TEST_F(FrameClock, GoesOnWithEmptyInputsWithoutAnOwnHero) {
  run.Hero().DisposeAll();
  run.stick = {1, 0};
  run.Step();
  const int tick = run.World().CurTick;
  EXPECT_EQ(FramesAfterMs(660), 10);
  const auto frame = GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().GetServerFrameByTick(tick);
  EXPECT_EQ(frame->FrameData[0]->PlayerInput->playerInputAction->inputDirX, 0);
}

TEST_F(FrameClock, ReportsTheBattleAsLostWhenTheNextFrameLeftTheStore) {
  BeginTeamBattle();
  const int next = run.World().CurTick;
  run.Take<NMEvent_UDPOffLine>();
  ReceiveFrame(next + storeSize - 1);
  run.Step();
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), IsEmpty());
  ReceiveFrame(next + storeSize);  // takes the slot of the next frame
  run.Step(3);
  EXPECT_EQ(run.World().CurTick, next);
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), SizeIs(1));
}

}  // namespace
