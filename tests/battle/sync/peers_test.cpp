// One battle on the devices of two players, one after the other. On each device another hero is the own one, and the
// views of the second one answer only in each third frame. Both must compute the same states.
#include <gmock/gmock.h>

#include <deque>

#include "battle/entity/animator.h"
#include "battle/level/room_instance.h"
#include "battle/objects/cage.h"
#include "battle/objects/theme_hazard_turns.h"
#include "battle/skill/skill_agent.h"
#include "battle/sync/state_hash.h"
#include "battle/weapon/weapon_comp.h"
#include "config/tables/characters.h"
#include "proto/npc.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "support/device.h"
#include "support/great_hall.h"

namespace {

TEST(Peers, ComputeTheSameFirstMap) {
  std::vector<std::pair<Inputs, uint64_t>> frames;
  {
    Device first(0);
    bool fell = false;
    while (first.run.Map().CurMapIndex == 1 && frames.size() < 3000) {
      const Inputs inputs = first.MakeFightInputs(int(frames.size()));
      const uint64_t hash = first.RunHealedFrame(int(frames.size()), inputs);
      frames.push_back({inputs, hash});
      fell |= first.Hero(1).IsDead();
    }
    EXPECT_TRUE(fell && !first.Hero(1).IsDead());
    EXPECT_EQ(first.run.Map().CurMapIndex, 2);
  }
  Device second(1);
  second.run.replyInterval = 3;
  for (std::size_t tick = 0; tick < frames.size(); ++tick) {
    ASSERT_EQ(second.RunHealedFrame(int(tick), frames[tick].first), frames[tick].second) << "frame " << tick;
  }
}

TEST(Peers, AgreeWhenInputsAreRandom) {
  std::vector<uint64_t> hashes;
  {
    Device first(0);
    for (int tick = 0; tick < 1000; ++tick) hashes.push_back(first.RunRandomFrame(tick));
  }
  Device second(1);
  for (int tick = 0; tick < 1000; ++tick)
    ASSERT_EQ(second.RunRandomFrame(tick), hashes[std::size_t(tick)]) << "frame " << tick;
}

// One kind of monster after the other comes and has 13 s to show what it can do.
TEST(Peers, AgreeWithEachKindOfMonster) {
  std::vector<uint64_t> hashes;
  for (const std::size_t own : {0, 1}) {
    Device device(own);
    device.run.replyInterval = own == 0 ? 1 : 3;
    device.run.Map().GetCurRoomInstance()->SetRoomState(ERoomState::eFight);
    std::deque<Ref<MonsterEntity>> monsters;
    int tick = 0;
    for (const TCharacter_Char& row : CDTMgr::Instance().DT_Character_Char.GetAllItems()) {
      if (row.iTypeID != 2) continue;
      const TSVector place = device.Hero(0).Position() + TSVector{1, 0, 1};
      monsters.push_back(device.run.World().CreateEntity<MonsterEntity>(row.iID, place, Rotation::identity));
      for (int i = 0; i < 40; ++i, ++tick) {
        for (const auto& monster : monsters) monster->SetHPValue(monster->HPMaxValue());
        const uint64_t hash = device.RunRandomFrame(tick);
        if (own == 0) hashes.push_back(hash);
        ASSERT_EQ(hash, hashes[std::size_t(tick)]) << "frame " << tick << ", monster " << row.iID;
      }
      if (monsters.size() < 5) continue;
      monsters.front()->DisposeAll();
      monsters.pop_front();
    }
  }
}

// Each boss fights for 1000 frames, in which he loses more and more HP. The heroes are kept in his hall.
TEST(Peers, AgreeWithEachBoss) {
  LoadSampleGame();
  for (const int id : GreatHall::Bosses()) {
    std::vector<uint64_t> hashes;
    for (const std::size_t own : {0, 1}) {
      Device device(own, 2, GreatHall::drawing);
      device.run.replyInterval = own == 0 ? 1 : 3;
      const CRoomInstance& hall = *device.run.Map().GetRoomInsts()[1];
      const TSVector middle = hall.GetRoomCenterWorldPos();
      const auto boss =
          device.run.World().CreateEntity<MonsterEntity>(id, middle + TSVector{0, 0, 4}, Rotation::identity);
      boss->DataEntity->ExcuteAttributes("HPMax%", 1000000);
      for (int tick = 0; tick < 1000; ++tick) {
        for (std::size_t i = 0; i < 2; ++i) {
          if (!hall.IsPosInRoom(device.Hero(i).Position())) device.Hero(i).SetPosition(middle);
        }
        boss->SetHPValue(boss->HPMaxValue() * (1000 - tick) / 1000);
        const uint64_t hash = device.RunRandomFrame(tick);
        if (own == 0) hashes.push_back(hash);
        ASSERT_EQ(hash, hashes[std::size_t(tick)]) << "frame " << tick << ", boss " << id;
      }
      EXPECT_FALSE(IsDeadOrRemoved(boss.Get())) << id;
    }
  }
}

// Two heroes in a hall. One object after the other stands between them for 60 frames, which are 4 s.
struct RoomOfThings {
  static constexpr int things[] = {10400, 13011, 13012, 10303, 10304, 10406, 10700, 10701, 10703,
                                   10704, 10705, 10721, 10722, 10724, 10725, 10726, 10800, 10900};
  static constexpr int frames = 60;  // for each of the things
  Device device;
  Ref<CRoomInstance> hall = device.run.Map().GetRoomInsts()[1];
  Ref<BaseEntity> thing;

  explicit RoomOfThings(std::size_t own) : device(own) {
    WorldMgr& world = device.run.World();
    for (MonsterEntity* const monster : world.GetMonsters()) monster->DisposeAll();
    hall->CurLayer = hall->TotalLayer;
    hall->SetRoomState(ERoomState::ePassed);
    world.GetSystem<MechanismSystem>()->m_MechanismRoomDic[1] =
        Make<CMechanismRoomMgr>(hall, EMechanismType::EEarthCore);
    for (std::size_t i = 0; i < 2; ++i) {
      device.Hero(i).DataEntity->ExcuteAttributes("HPMax%", 1000000);
      for (const int npc : {2001, 2002, 2004, 2005, 2006}) {
        const auto known = Make<TBaseNpcInfo>();
        known->iNpcID = npc, known->iLvl = 1;
        device.Hero(i).BattleData().baseNpcInfos.push_back(known);
      }
      device.Hero(i).BattleData().InitItemFromBackpack(std::vector<PropData>{
          {.Numebr = 1, .Locaposint = 0, .IiD = 30301}, {.Numebr = 1, .Locaposint = 1, .IiD = 30302}});
    }
  }

  void KillAll() {
    for (const auto& monster : hall->GetCurRoomMonsters()) device.run.Kill(*monster);
  }
  void Put(int id) {
    if (thing && !thing->IsDisposed()) thing->DisposeAll();
    KillAll();
    device.run.World().ClearDrops();  // the buttons are for the nearest object
    const TSVector middle = hall->GetRoomCenterWorldPos();
    const Vector2Int cell = hall->GetCenterPos();
    if (id == 10900) {  // a cage
      thing = device.run.Map().CreateGood(id, cell.x, cell.y);
      dynamic_cast<CRoomObjGoodEntity10900&>(*thing).NpcID = 2002;
    } else {
      thing = hall->AddMonsterToRoom(id, cell);
    }
    for (std::size_t i = 0; i < 2; ++i) {
      Player& hero = device.Hero(i);
      hero.SetPosition(middle + TSVector{i == 0 ? -1.6_fp : 1.6_fp, 0, 0});
      hero.SetHPValue(hero.HPMaxValue());
      hero.BattleData().AddGold(100);
    }
  }

  // Both heroes step to and fro, press their buttons and shoot. The own hero of this device opens the cage.
  Inputs MakeInputs(int tick) {
    Inputs inputs;
    for (std::size_t i = 0; i < 2; ++i) {
      inputs[i] = Make<TPlayerInputData>();
      inputs[i]->playerInputAction = Make<TPlayerInputAction>();
      TPlayerInputAction& action = *inputs[i]->playerInputAction;
      if (tick % 20 < 4) action.inputDirX = (tick % 20 < 2) == (i == 0) ? -1000 : 1000;  // away, and back
      action.isInputFire = tick / frames < 3 && tick % 4 == 0;                           // the boxes come first
      action.skillId = (tick + int(i) * 5) % 10 == 5;                                    // 1: the context button
    }
    auto* const cage = dynamic_cast<CRoomObjGoodEntity10900*>(thing.Get());
    if (cage && !device.run.Take<LMEvent_OnPlalyerOprate>().empty()) {
      cage->HandleEvent(*Make<EventOf<MLEvent_ReleaseNPC>>(MLEvent_ReleaseNPC{.ID = cage->ID}));
    }
    inputs[0]->oprateEntites = device.Hero(0).BattleData().PopOprateEntity();
    return inputs;
  }

  uint64_t RunFrame(int tick, const Inputs& inputs) {
    if (tick % frames == 0) Put(things[tick / frames]);
    if (tick % frames == frames / 2) KillAll();
    device.ReceiveInputs(tick, inputs);
    device.run.Step();
    return StateHash(device.run.World());
  }
};

TEST(Peers, AgreeWithEachObjectOfRooms) {
  std::vector<std::pair<Inputs, uint64_t>> frames;
  std::vector<int> gone;
  {
    RoomOfThings first(0);
    for (int tick = 0; tick < RoomOfThings::frames * int(std::size(RoomOfThings::things)); ++tick) {
      const Inputs inputs = first.MakeInputs(tick);
      frames.push_back({inputs, first.RunFrame(tick, inputs)});
      if (tick % RoomOfThings::frames == RoomOfThings::frames - 1 && first.thing->IsDisposed())
        gone.push_back(first.thing->IDType);
    }
  }
  EXPECT_THAT(gone, testing::ElementsAre(13011, 13012, 10304, 10705, 10721, 10724, 10800, 10900));
  RoomOfThings second(1);
  second.device.run.replyInterval = 3;
  for (int tick = 0; tick < int(frames.size()); ++tick) {
    const auto& [inputs, hash] = frames[std::size_t(tick)];
    ASSERT_EQ(second.RunFrame(tick, inputs), hash) << "frame " << tick << ", " << second.thing->IDType;
  }
}

// Everything that will matter later is in the hash at once, and not only when it changes a hit.
TEST(Peers, GetAnotherHashWhenStateOfAHeroOrRoomChanges) {
  LevelRun run;
  run.Step(60);
  Player& hero = run.Hero();
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"attribute", [&] { hero.DataEntity->ExcuteAttributes("CritRate%", 100); }},
      {"shield", [&] { ++hero.DataEntity->CurrentShield; }},
      {"buff without attributes", [&] { run.World().SendBuff(&hero, 5003); }},
      {"state", [&] { hero.AnimComp->ForceState("Run"); }},
      {"weapon", [&] { hero.WeaponComp->OnPickWeapon(80002); }},
      {"skill", [&] { hero.SkillAgent->AddSkillInternal(2106); }},
      {"body", [&] { hero.GoLogic->SetLayer(0); }},
      {"room", [&] { run.Map().GetRoomInsts().back()->SetRoomState(ERoomState::ePassed); }}};
  for (const auto& [what, change] : changes) {
    const uint64_t before = StateHash(run.World());
    EXPECT_EQ(StateHash(run.World()), before);
    change();
    EXPECT_NE(StateHash(run.World()), before) << what;
  }
}

// The notice that a player has left comes after the same frames on all devices. The second device lags 12 frames behind
// when it comes.
TEST(Peers, RemoveALeavingPlayerInTheSameFrame) {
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
      device.ReceiveInputs(tick, walk);
      if (tick == 70) {
        const auto notice = Make<TNotifyPVPKickOff>();
        notice->MemPos = 2;
        GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().QueueKickOff(notice);
      }
      if (tick >= 60 && tick < 60 + behind) continue;  // the device is busy, and lags behind
      device.run.Step();
      const uint64_t hash = StateHash(device.run.World());
      const int played = device.run.World().CurTick;
      EXPECT_EQ(hashes.try_emplace(played, hash).first->second, hash) << "frame " << played;
    }
    EXPECT_GE(device.run.World().CurTick, 119);
    EXPECT_EQ(device.run.World().GetPlayers().size(), 1u);
  }
}

TEST(Peers, GoOnToTheNextMapWhenAPlayerLeavesOnTheWay) {
  Device device(1);
  device.run.Map().GotoNextMap(false);
  device.run.World().OnKickOffPlayer(*[] {
    const auto notice = Make<TNotifyPVPKickOff>();
    notice->MemPos = 1;
    return notice;
  }());
  for (int tick = 0; tick < 30; ++tick) device.RunFrame(tick, {});
  EXPECT_EQ(device.run.Map().CurMapIndex, 2);
}

}  // namespace
