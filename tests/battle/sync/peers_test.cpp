// One battle on the devices of two players. Each has another hero of his own, one is slow to show what happens, and
// both must compute the same.
#include <gmock/gmock.h>

#include <deque>

#include "battle/entity/animator.h"
#include "battle/level/room_instance.h"
#include "battle/sync/state_hash.h"
#include "config/tables/characters.h"
#include "support/device.h"

namespace {

TEST(Peers, ComputeTheSameBattle) {
  std::vector<std::pair<Inputs, uint64_t>> frames;
  {
    Device first(0);
    bool fell = false;
    while (first.run.Map().CurMapIndex == 1 && frames.size() < 3000) {
      const Inputs inputs = first.Play(int(frames.size()));
      const uint64_t hash = first.HelpedFrame(int(frames.size()), inputs);
      frames.push_back({inputs, hash});
      fell |= first.Hero(1).IsDead();
    }
    EXPECT_TRUE(fell && !first.Hero(1).IsDead());
    EXPECT_EQ(first.run.Map().CurMapIndex, 2);
  }
  Device second(1);
  second.run.answersEvery = 3;
  for (std::size_t tick = 0; tick < frames.size(); ++tick) {
    ASSERT_EQ(second.HelpedFrame(int(tick), frames[tick].first), frames[tick].second) << "frame " << tick;
  }
}

TEST(Peers, AgreeWhateverTheyDo) {
  std::vector<uint64_t> hashes;
  {
    Device first(0);
    for (int tick = 0; tick < 1000; ++tick) hashes.push_back(first.WildFrame(tick));
  }
  Device second(1);
  for (int tick = 0; tick < 1000; ++tick)
    ASSERT_EQ(second.WildFrame(tick), hashes[std::size_t(tick)]) << "frame " << tick;
}

// One kind of monster after the other comes and has 13 s to show what it can do.
TEST(Peers, AgreeWhoeverTheyFight) {
  std::vector<uint64_t> hashes;
  for (const std::size_t own : {0, 1}) {
    Device device(own);
    device.run.answersEvery = own == 0 ? 1 : 3;
    device.run.Map().GetCurRoomInstance()->SetRoomState(ERoomState::eFight);
    std::deque<Ref<MonsterEntity>> monsters;
    int tick = 0;
    for (const TCharacter_Char& row : CDTMgr::Instance().DT_Character_Char.GetAllItems()) {
      if (row.iTypeID != 2) continue;
      const TSVector place = device.Hero(0).Position() + TSVector{1, 0, 1};
      monsters.push_back(device.run.World().CreateEntity<MonsterEntity>(row.iID, place, Rotation::identity));
      for (int i = 0; i < 40; ++i, ++tick) {
        for (const auto& monster : monsters) monster->SetHPValue(monster->HPMaxValue());
        const uint64_t hash = device.WildFrame(tick);
        if (own == 0) hashes.push_back(hash);
        ASSERT_EQ(hash, hashes[std::size_t(tick)]) << "frame " << tick << ", monster " << row.iID;
      }
      if (monsters.size() < 5) continue;
      monsters.front()->DisposeAll();
      monsters.pop_front();
    }
  }
}

// What will decide a later hit counts before anybody is hit.
TEST(Peers, DifferByWhatAHeroHasGot) {
  LevelRun run;
  run.Step(60);
  Player& hero = run.Hero();
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"attribute", [&] { hero.DataEntity->ExcuteAttributes("CritRate%", 100); }},
      {"shield", [&] { ++hero.DataEntity->CurrentShield; }},
      {"buff without attributes", [&] { run.World().SendBuff(&hero, 5003); }},
      {"state", [&] { hero.AnimComp->ForceState("Run"); }}};
  for (const auto& [what, change] : changes) {
    const uint64_t before = StateHash(run.World());
    EXPECT_EQ(StateHash(run.World()), before);
    change();
    EXPECT_NE(StateHash(run.World()), before) << what;
  }
}

// The notice comes wherever each device stands by then, but after the same frames.
TEST(Peers, LoseAMateInTheSameFrame) {
  std::map<int, uint64_t> hashes;  // by frame
  for (const int behind : {0, 12}) {
    Device device(0);
    Inputs walk;
    for (auto& input : walk) {
      input = Make<TPlayerInputData>();
      input->playerInputAction = Make<TPlayerInputAction>();
      input->playerInputAction->inputDirX = 300;
    }
    for (int tick = 0; tick < 120; ++tick) {
      device.Receive(tick, walk);
      if (tick == 70) {
        const auto notice = Make<TNotifyPVPKickOff>();
        notice->MemPos = 2;
        GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().PushLeaving(notice);
      }
      if (tick >= 60 && tick < 60 + behind) continue;  // it has something else to do
      device.run.Step();
      const uint64_t hash = StateHash(device.run.World());
      const int played = device.run.World().CurTick;
      EXPECT_EQ(hashes.try_emplace(played, hash).first->second, hash) << "frame " << played;
    }
    EXPECT_GE(device.run.World().CurTick, 119);
    EXPECT_EQ(device.run.World().GetPlayers().size(), 1u);
  }
}

TEST(Peers, GoOnToTheNextMapWithoutWhoLeavesOnTheWay) {
  Device device(1);
  device.run.Map().GotoNextMap(false);
  device.run.World().OnKickOffPlayer(*[] {
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = 1;
    return notice;
  }());
  for (int tick = 0; tick < 30; ++tick) device.Frame(tick, {});
  EXPECT_EQ(device.run.Map().CurMapIndex, 2);
}

}  // namespace
