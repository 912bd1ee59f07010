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

Ref<TFrameOnePlayerInput> MakePlayerInput(int64_t player, int x, bool missed = false) {
  const auto input = Make<TFrameOnePlayerInput>();
  input->PlayerId = player;
  input->IsMiss = missed;
  if (missed) return input;  // the server has nothing to put into it
  input->PlayerInput = Make<TPlayerInputData>();
  input->PlayerInput->playerInputAction = Make<TPlayerInputAction>();
  input->PlayerInput->playerInputAction->inputDirX = x;
  input->PlayerInput->playerInputAction->isLongPress = input->PlayerInput->playerInputAction->isInputFire = true;
  return input;
}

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

struct Store : FrameDataMgr {
  Store() : FrameDataMgr(2000) {}
  std::vector<int> FindStored(std::vector<int> ids) const {
    std::erase_if(ids, [&](int id) { return !GetServerFrameByTick(id); });
    return ids;
  }
};

TEST(FrameStore, KeepsTheNewest2000Frames) {
  Store store;
  store.PushServerFrame(nullptr);
  store.PushServerFrame(MakeFrames({}).Get());
  ErrorLog errors;
  store.PushServerFrame(MakeFrames({-1}).Get());
  EXPECT_THAT(errors.Take(), SizeIs(1));
  EXPECT_EQ(store.MaxServerTick, 0);
  store.PushServerFrame(MakeFrames({3, 4, 5}).Get());  // the earlier ones came with earlier messages
  EXPECT_THAT(store.FindStored({3, 4, 5}), ElementsAre(5));
  store.PushRepairFrame(MakeFrames<TMsgResFrame>({-7, 3, 4, 6}).Get());  // 6 is still to come
  EXPECT_THAT(store.FindStored({3, 4, 5, 6}), ElementsAre(3, 4, 5));
  EXPECT_FALSE(store.IsLost(5) || store.IsLost(6));
  store.PushServerFrame(MakeFrames({2005}).Get());
  EXPECT_THAT(store.FindStored({3, 4, 5, 2005}), ElementsAre(3, 4, 2005));
  EXPECT_TRUE(store.IsLost(5));
}

// If the store believed a number that is far too high, the battle would end, or stand still until the number is
// reached.
TEST(FrameStore, RefusesFramesThatWerePlayedOrAreTooFarAhead) {
  Store store;
  store.PushServerFrame(MakeFrames({5}).Get());
  ErrorLog errors;
  store.PushServerFrame(MakeFrames({1'000'000}).Get());
  store.PushServerFrame(MakeFrames({2006}).Get());
  EXPECT_EQ(store.MaxServerTick, 5);
  store.PushServerFrame(MakeFrames({2005}).Get());
  store.PushServerFrame(MakeFrames({5}).Get(), 6);
  store.PushRepairFrame(MakeFrames<TMsgResFrame>({5}).Get(), 6);
  EXPECT_THAT(store.FindStored({5, 2005}), ElementsAre(2005));
  EXPECT_THAT(errors.Take(), SizeIs(4));
}

TEST(FrameStore, RepeatsThePlayersLastInputWhenTheNewOneIsLate) {
  Store store;
  store.PushServerFrame(MakeFrames({6}, {MakePlayerInput(1, 707), MakePlayerInput(2, -300)}).Get());
  store.PushServerFrame(MakeFrames({7}, {MakePlayerInput(2, 0, true), MakePlayerInput(1, 5)}).Get());
  const auto inputs = store.GetServerFrameByTick(7)->FrameData;
  const TPlayerInputAction& late = *inputs[0]->PlayerInput->playerInputAction;
  EXPECT_EQ(late.inputDirX, -300);
  EXPECT_TRUE(late.isLongPress);
  EXPECT_FALSE(late.isInputFire);
  EXPECT_EQ(inputs[1]->PlayerInput->playerInputAction->inputDirX, 5);

  ErrorLog errors;
  store.PushServerFrame(MakeFrames({8}, {MakePlayerInput(3, 0, true)}).Get());
  EXPECT_THAT(errors.Take(), ElementsAre("PushServerFrame last frame is null"));
  EXPECT_EQ(store.FindStored({8}).size(), 1u);
}

// The player may be on the phone.
TEST(FrameStore, LetsTheHeroStandStillAfter3SecondsWithoutInput) {
  Store store;
  store.PushServerFrame(MakeFrames({5}, {MakePlayerInput(1, 707), MakePlayerInput(2, -300)}).Get());
  int held = 0;
  for (int frame = 6; frame < 106; ++frame) {
    store.PushServerFrame(MakeFrames({frame}, {MakePlayerInput(1, 707), MakePlayerInput(2, 0, true)}).Get());
    const auto& input = store.GetServerFrameByTick(frame)->FrameData[1]->PlayerInput;
    held += input && input->playerInputAction->inputDirX != 0;
  }
  EXPECT_EQ(held, 45);  // three seconds
}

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
  EXPECT_EQ(std::pair(action->inputDirX, action->inputDirY), std::pair(707, -1));
  EXPECT_TRUE(action->isInputFire && action->isLongPress);
  EXPECT_EQ(std::pair(int(action->skillId), int(action->touchState)), std::pair(3, 3));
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
  EXPECT_EQ(writer.Length(), 42);
  const std::string bytes = writer.CopyData();
  PlayerInput played;
  InputMgr::Execute({std::vector<uint8_t>(bytes.begin(), bytes.end())}, played);
  EXPECT_EQ(played, sent);
  EXPECT_THROW(InputMgr::Execute({std::vector<uint8_t>(bytes.begin(), bytes.end() - 1)}, played), Failure);
  EXPECT_EQ(played, sent);
}

// --- the clock

struct FrameClock : testing::Test {
  ~FrameClock() override { GameMgr::SetPauseGame(false); }
  int FramesAfterMs(int ms) {  // frames that ran
    const int before = run.World().CurTick;
    run.AdvanceClockMs(ms);
    GameMgr::Get()->CallUpdate();
    return run.World().CurTick - before;
  }
  void ReceiveFrames(std::vector<int> frames) {
    for (const int frame : frames) GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {MakeFrames({frame})});
  }
  LevelRun run;
};

TEST_F(FrameClock, RunsAFrameForEach66Milliseconds) {
  EXPECT_EQ(FramesAfterMs(65), 0);
  EXPECT_EQ(FramesAfterMs(1), 1);
  EXPECT_EQ(FramesAfterMs(660), 10);
  EXPECT_EQ(FramesAfterMs(100), 1);
  EXPECT_EQ(FramesAfterMs(32), 1);
  EXPECT_EQ(GameMgr::Get()->GetMgr<FrameSyncMgr>()->ClientFrameID(), run.World().CurTick);
}

TEST_F(FrameClock, FreesUnusedObjectsAfterEachFrame) {
  struct Leftover : BaseComponent {
    explicit Leftover(int& freed) : freed(freed) {}
    ~Leftover() override { freed = WorldMgr::Get()->CurTick; }
    int& freed;
  };
  int dropped = 0, freed = 0;
  TimerSystem::Get()->AddDelayToTrrgger(
      [&, left = Ref<Object>(Make<Leftover>(freed))](FP) mutable {
        left = nullptr;
        dropped = run.World().CurTick;
      },
      0.2_fp);
  EXPECT_EQ(FramesAfterMs(660), 10);
  EXPECT_EQ(freed, dropped + 1);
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

// Otherwise the hero would stop at each of them, and shoot the arrow that he is still drawing.
TEST_F(FrameClock, KeepsTheControlsHeldDuringASlowRenderedFrame) {
  run.Step(60);
  Player& hero = run.Hero();
  const FP start = hero.Position().x;
  GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.inputDir = {1, 0},
                                                   .isInputFire = true,
                                                   .skillId = SkillBtns::Interaction,
                                                   .isLongPress = true,
                                                   .touchState = int(InputUIEventType::PressDown)});
  EXPECT_EQ(FramesAfterMs(330), 5);
  EXPECT_EQ(hero.Input, (PlayerInput{.inputDir = {1, 0}, .isLongPress = true}));  // pressed once
  EXPECT_GT(hero.Position().x, start + hero.MoveSpd * 4 * LogicFrameDeltaFP);
  run.Step();  // the finger lets go
  EXPECT_EQ(hero.Input, PlayerInput());
}

// The team's battle goes on while the player is away, but his hero must not run on all that time.
TEST_F(FrameClock, ReleasesTheControlsWhenNothingIsRenderedFor3Seconds) {
  run.Step();
  run.SetTeamBattle();
  GameMgr::Get()->GetMgr<InputMgr>()->UpdateInput({.inputDir = {1, 0}, .isLongPress = true});
  FrameSyncMgr::OnRenderedFrame();
  run.Take<LMEvent_SendUdpSyncData>();
  for (int frame = 0; frame < 60; ++frame) FramesAfterMs(66);
  run.Step();
  int held = 0;
  for (const auto& event : run.Take<LMEvent_SendUdpSyncData>())
    held += dynamic_cast<const TFrameOnePlayerInput&>(*event.tarsMsg).PlayerInput->playerInputAction->inputDirX != 0;
  EXPECT_EQ(held, 45);  // three seconds
  FrameSyncMgr::OnRenderingEnded();
}

// The first input with operations is in no frame of the server, but the one after it is.
TEST_F(FrameClock, SendsOperationsAgainWhenTheirInputCameTooLate) {
  run.Step();
  run.SetTeamBattle();
  const int64_t own = BattleContext::Get().uin;
  struct Sent {
    int frame, skill, gold;
  };
  const auto sent = [&] {
    run.Step();
    std::vector<Sent> all;
    for (const auto& event : run.Take<LMEvent_SendUdpSyncData>()) {
      const auto* const input = dynamic_cast<const TFrameOnePlayerInput*>(event.tarsMsg.Get());
      if (!input) continue;
      const auto& skill = input->PlayerInput->oprateSkills;
      const auto& item = input->PlayerInput->oprateItems;
      all.push_back(
          {input->FrameID, skill ? skill->nSkillID : 0, item && item->nItemID == NoItem::Gold ? item->nItemCount : 0});
    }
    return all.at(0);
  };
  sent();
  for (const int skill : {2001, 2002, 2003}) run.Hero().BattleData().AddSKillFrame(skill);
  run.Hero().BattleData().PickGold(7);
  const Sent first = sent();
  EXPECT_EQ(first.skill, 2001);
  EXPECT_EQ(first.gold, 7);
  EXPECT_EQ(sent().skill, 2002);
  const auto answer = [&](int frame) {
    const auto input = MakePlayerInput(own, 0);
    input->FrameID = frame;
    GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {MakeFrames({run.World().CurTick}, {input})});
  };
  answer(first.frame + 1);
  const Sent again = sent();
  EXPECT_EQ(again.skill, 2001);
  EXPECT_EQ(again.gold, 7);
  const Sent next = sent();
  EXPECT_EQ(next.skill, 2003);
  EXPECT_EQ(next.gold, 0);
  answer(first.frame + 2);
  EXPECT_EQ(sent().skill, 0);
}

TEST_F(FrameClock, StandsStillUntilTheLastPauseEnds) {
  GameMgr::SetPauseGame(true);
  run.AdvanceClockMs(10'000);
  GameMgr::SetPauseGame(true);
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
  run.Step();
  const int tick = run.World().CurTick;
  run.SetTeamBattle();
  EXPECT_EQ(FramesAfterMs(66), 0);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_SendUdpSyncData>(), SizeIs(testing::Ge(2u)));  // inputs are sent all the same
  for (int frame = tick; frame < tick + 10; ++frame) ReceiveFrames({frame});
  std::vector<int> steps;
  for (int i = 0; i < 7; ++i) steps.push_back(FramesAfterMs(66));
  EXPECT_THAT(steps, ElementsAre(2, 2, 2, 2, 1, 1, 0));
}

TEST_F(FrameClock, InATeamGoesOnWhenTheMissingFrameArrives) {
  run.Step();
  const int lacked = run.World().CurTick;
  run.SetTeamBattle();
  ReceiveFrames({lacked + 1});
  run.Step(2);
  EXPECT_EQ(run.World().CurTick, lacked);
  const MLEvent_OnRecvUdpSyncData answer{.msg_id = E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME,
                                         .tarsMsg = MakeFrames<TMsgResFrame>({lacked})};
  Make<LBattleLogic>()->HandleEvent(*FakeObjPoolMgr::FetchAutoRecycleObj(answer));
  run.Step(2);
  EXPECT_EQ(run.World().CurTick, lacked + 2);
}

// By then the server has removed the player from the battle.
TEST_F(FrameClock, ReportsATeamsBattleAsLostWhenTheDeviceSleptForOver20Seconds) {
  run.Step();
  run.SetTeamBattle();
  run.Take<NMEvent_UDPOffLine>();
  FramesAfterMs(15'000);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_SendUdpSyncData>(), SizeIs(testing::Ge(227u)));
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), IsEmpty());
  FramesAfterMs(9 * 3600'000);
  run.Step();
  EXPECT_THAT(run.Take<LMEvent_SendUdpSyncData>(), SizeIs(testing::Le(2u)));
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), SizeIs(1));
}

// The connection may be fine all the time. When the battle goes on, that is reported, too.
TEST_F(FrameClock, ReportsEvery20SecondsThatATeamsBattleStandsStill) {
  run.Step();
  run.SetTeamBattle();
  run.Take<NMEvent_UDPOffLine>();
  const auto told = [&](int seconds) {
    for (int pass = 0; pass < seconds * 4; ++pass) FramesAfterMs(250);
    run.Step();
    std::vector<NMEvent_UDPOffLine::State> links;
    for (const auto& news : run.Take<NMEvent_UDPOffLine>()) links.push_back(news.state);
    return links;
  };
  constexpr auto frozen = NMEvent_UDPOffLine::Frozen, back = NMEvent_UDPOffLine::Restored;
  EXPECT_THAT(told(19), IsEmpty());
  ReceiveFrames({run.World().CurTick});
  EXPECT_THAT(told(19), IsEmpty());
  EXPECT_THAT(told(2), ElementsAre(frozen));
  EXPECT_THAT(told(19), IsEmpty());
  EXPECT_THAT(told(2), ElementsAre(frozen));  // again, as the player's question may have been closed
  ReceiveFrames({run.World().CurTick});
  EXPECT_THAT(told(1), ElementsAre(back));
  FramesAfterMs(15'000);
  EXPECT_THAT(told(6), IsEmpty());  // the time in which the device slept doesn't count
}

TEST(FrameClockOfATeam, Waits90SecondsForTheFirstFrame) {
  LevelRun run([] { BattleContext::Publish([](BattleContext& run) { run.isTeamBattle = true; }); });
  const auto told = [&](int seconds) {
    run.Step(seconds * 1000 / LogicFrameDelta);
    return run.Take<NMEvent_UDPOffLine>().size();
  };
  EXPECT_EQ(told(80), 0u);
  GameMgr::Get()->GetMgr<FrameSyncMgr>()->StartGame();  // all are there
  EXPECT_EQ(told(80), 0u);
  EXPECT_EQ(told(11), 1u);
}

TEST_F(FrameClock, GoesOnWithEmptyInputsWithoutAnOwnHero) {
  run.Hero().DisposeAll();
  run.stick = {1, 0};
  run.Step();
  EXPECT_EQ(FramesAfterMs(660), 10);
  const auto frame = GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().GetServerFrameByTick(run.World().CurTick - 10);
  EXPECT_EQ(frame->FrameData[0]->PlayerInput->playerInputAction->inputDirX, 0);
}

TEST_F(FrameClock, ReportsTheBattleAsLostWhenTheNextFrameLeftTheStore) {
  run.Step();
  const int tick = run.World().CurTick;
  run.SetTeamBattle();
  run.Take<NMEvent_UDPOffLine>();
  ReceiveFrames({tick + 1999});
  run.Step();
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), IsEmpty());
  ReceiveFrames({tick + 2000});  // takes the place of the frame that comes next
  run.Step(3);
  EXPECT_EQ(run.World().CurTick, tick);
  EXPECT_THAT(run.Take<NMEvent_UDPOffLine>(), SizeIs(1));
}

}  // namespace
