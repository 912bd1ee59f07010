// One battle on the devices of two players, one after the other. On each device, another hero is the own one. Both
// devices must compute the same states: a hash of the whole state is compared after each frame.
//
// The views report some things to the battle, such as that they exist. A slow device reports them later, and that must
// not change the battle. So the views of the second device only answer in each third frame.
#include <gmock/gmock.h>

#include <deque>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/animator.h"
#include "battle/level/room_instance.h"
#include "battle/objects/cage.h"
#include "battle/objects/theme_hazard_turns.h"
#include "battle/skill/skill_agent.h"
#include "battle/sync/state_hash.h"
#include "battle/weapon/weapon_comp.h"
#include "config/tables/characters.h"
#include "proto/npc.h"
#include "shell/events/effects.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "support/device.h"
#include "support/great_hall.h"
#include "support/sample_game.h"
#include "support/weapon_rows.h"
#include "view/controls/skill_btns.h"

namespace {

constexpr std::size_t firstHero = 0, secondHero = 1;  // indices; each device has one of them as its own

// How many frames pass until the views of a device answer.
int ReplyIntervalOf(std::size_t ownHero) { return ownHero == firstHero ? 1 : 3; }

// What the monsters of a battle have fired. Tests check that it is enough: if no monster did anything, two devices
// would agree on that, too.
struct FiredBullets {
  std::set<int> types;
  void Watch(WorldMgr& world) {
    for (const auto& bullet : world.BulletList) {
      if (bullet->EntityOwn && bullet->EntityOwn->IsMonster()) types.insert(bullet->IDType);
    }
  }
};

TEST(Peers, TwoDevicesComputeTheSameFirstMap) {
  std::vector<std::pair<Inputs, uint64_t>> frames;  // the inputs of each frame, and the hash after it
  {
    Device first(firstHero);
    bool hasDied = false, isRevivedByFriend = false;
    while (first.run.Map().CurMapIndex == 1 && frames.size() < 3000) {
      const Inputs inputs = first.MakeFightInputs(int(frames.size()));
      const uint64_t hash = first.RunHealedFrame(int(frames.size()), inputs);
      frames.push_back({inputs, hash});
      hasDied |= first.Hero(1).IsDead();
      const bool isFirstMap = first.run.Map().CurMapIndex == 1;  // the next one would revive him, too
      isRevivedByFriend |= hasDied && !first.Hero(1).IsDead() && isFirstMap;
    }
    EXPECT_EQ(first.run.Map().CurMapIndex, 2);
    EXPECT_TRUE(isRevivedByFriend);
  }
  Device second(secondHero);
  second.run.replyInterval = ReplyIntervalOf(secondHero);
  for (std::size_t tick = 0; tick < frames.size(); ++tick) {
    const auto& [inputs, hash] = frames[tick];
    ASSERT_EQ(second.RunHealedFrame(int(tick), inputs), hash) << "frame " << tick;
  }
}

TEST(Peers, TwoDevicesAgreeWhenInputsAreRandom) {
  std::vector<uint64_t> hashes;  // by frame
  {
    Device first(firstHero);
    for (int tick = 0; tick < 1000; ++tick) hashes.push_back(first.RunRandomFrame(tick));
  }
  Device second(secondHero);
  second.run.replyInterval = ReplyIntervalOf(secondHero);
  for (int tick = 0; tick < 1000; ++tick)
    ASSERT_EQ(second.RunRandomFrame(tick), hashes[std::size_t(tick)]) << "frame " << tick;
}

// A monster of the next kind comes every 40 frames. The last five stay, so each has 200 frames to show what it can do.
TEST(Peers, TwoDevicesAgreeWithEachKindOfMonster) {
  constexpr int framesUntilNext = 40;
  constexpr std::size_t maxMonsters = 5;
  LoadSampleGame();
  std::vector<int> kinds;
  for (const TCharacter_Char& row : CDTMgr::Instance().DT_Character_Char.GetAllItems()) {
    constexpr int monsterType = 2;
    if (row.iTypeID == monsterType) kinds.push_back(row.iID);
  }
  kinds.insert(kinds.end(), maxMonsters - 1, 0);  // 0: none comes, so that the last ones have as much time
  std::vector<uint64_t> hashes;                   // of the first device, by frame
  for (const std::size_t own : {firstHero, secondHero}) {
    Device device(own);
    device.run.replyInterval = ReplyIntervalOf(own);
    CRoomInstance& room = *device.run.Map().GetCurRoomInstance();
    room.SetRoomState(ERoomState::eFight);  // otherwise they would wait
    FiredBullets fired;
    std::deque<Ref<MonsterEntity>> monsters;
    int tick = 0;
    for (const int kind : kinds) {
      // The doors are open. Monsters hardly shoot at heroes who have walked out.
      for (const std::size_t i : {firstHero, secondHero}) device.Hero(i).SetPosition(room.GetRoomCenterWorldPos());
      const TSVector place = device.Hero(0).Position() + TSVector{1, 0, 1};
      if (kind != 0) {
        monsters.push_back(device.run.World().CreateEntity<MonsterEntity>(kind, place, Rotation::identity));
      }
      for (int i = 0; i < framesUntilNext; ++i, ++tick) {
        for (const auto& monster : monsters) monster->SetHPValue(monster->HPMaxValue());
        const uint64_t hash = device.RunRandomFrame(tick);
        if (own == firstHero) hashes.push_back(hash);
        ASSERT_EQ(hash, hashes[std::size_t(tick)]) << "frame " << tick << ", monster " << kind;
        fired.Watch(device.run.World());
      }
      if (monsters.size() < maxMonsters && kind != 0) continue;
      monsters.front()->DisposeAll();
      monsters.pop_front();
    }
    EXPECT_GT(fired.types.size(), kinds.size() / 2);
  }
}

// Each boss fights for 1000 frames. He loses more and more HP, since most bosses change their attacks with that. The
// heroes are kept in his hall.
TEST(Peers, TwoDevicesAgreeWithEachBoss) {
  constexpr int frames = 1000;
  LoadSampleGame();
  const std::vector<int> bosses = GreatHall::Bosses();
  ASSERT_GT(bosses.size(), 10u);
  for (const int id : bosses) {
    std::vector<uint64_t> hashes;  // of the first device, by frame
    for (const std::size_t own : {firstHero, secondHero}) {
      constexpr std::size_t heroCount = 2;
      Device device(own, heroCount, GreatHall::drawing);
      device.run.replyInterval = ReplyIntervalOf(own);
      const CRoomInstance& hall = *device.run.Map().GetRoomInsts()[1];
      const TSVector middle = hall.GetRoomCenterWorldPos();
      const auto boss =
          device.run.World().CreateEntity<MonsterEntity>(id, middle + TSVector{0, 0, 4}, Rotation::identity);
      boss->DataEntity->ExcuteAttributes("HPMax%", 10000 * percent);  // so that no hit kills him
      FiredBullets fired;
      for (int tick = 0; tick < frames; ++tick) {
        for (std::size_t i = 0; i < heroCount; ++i) {
          if (!hall.IsPosInRoom(device.Hero(i).Position())) device.Hero(i).SetPosition(middle);
        }
        boss->SetHPValue(boss->HPMaxValue() * (frames - tick) / frames);
        const uint64_t hash = device.RunRandomFrame(tick);
        if (own == firstHero) hashes.push_back(hash);
        ASSERT_EQ(hash, hashes[std::size_t(tick)]) << "frame " << tick << ", boss " << id;
        fired.Watch(device.run.World());
      }
      EXPECT_FALSE(IsDeadOrRemoved(boss.Get())) << id;
      EXPECT_FALSE(fired.types.empty()) << id;
    }
  }
}

// Two heroes in a hall. One object after the other stands between them for 60 frames, which are 4 s. Some tiles of
// the floor burn.
struct RoomOfThings {
  static constexpr int spikes = 10400, mud = 10406;  // in the floor
  static constexpr int crate = 13011, otherCrate = 13012, tree = 10303, ore = 10304;
  static constexpr int merchant = 10700, boothGoods = 10701;
  static constexpr int randomEvent = 10703, well = 10704, challenge = 10705;
  static constexpr int giver = 10721, otherGiver = 10724;  // people who give something to the heroes
  static constexpr int trader = 10722, secondTrader = 10725, thirdTrader = 10726;
  static constexpr int reward = 10800, cageID = 10900;
  static constexpr int things[] = {spikes,   crate,      otherCrate,   tree,        ore,       mud,
                                   merchant, boothGoods, randomEvent,  well,        challenge, giver,
                                   trader,   otherGiver, secondTrader, thirdTrader, reward,    cageID};
  static constexpr int frames = 60;  // for each of the things
  Device device;
  Ref<CRoomInstance> hall = device.run.Map().GetRoomInsts()[1];
  Ref<BaseEntity> thing;
  std::set<int> usableThings;  // those for which a hero had a button

  explicit RoomOfThings(std::size_t own) : device(own) {
    WorldMgr& world = device.run.World();
    for (MonsterEntity* const monster : world.GetMonsters()) monster->DisposeAll();
    hall->CurLayer = hall->TotalLayer;  // no further wave of monsters comes
    hall->SetRoomState(ERoomState::ePassed);
    world.GetSystem<HazardSystem>()->m_MechanismRoomDic[1] = Make<RoomHazards>(hall, HazardTheme::EEarthCore);
    for (std::size_t i = 0; i < 2; ++i) PrepareHero(device.Hero(i));
  }

  // Gives the hero much life and tools. The people of the town have met him: only then do they trade with him.
  static void PrepareHero(Player& hero) {
    hero.DataEntity->ExcuteAttributes("HPMax%", 10000 * percent);
    for (const int person : {people::tumeimei, people::pangda, people::musi, people::diqi, people::xiaofei}) {
      const auto info = Make<TBaseNpcInfo>();
      info->iNpcID = person, info->iLvl = 1;
      hero.BattleData().baseNpcInfos.push_back(info);
    }
    hero.BattleData().InitItemFromBackpack(std::vector<PropData>{
        {.Numebr = 1, .Locaposint = 0, .IiD = items::axe}, {.Numebr = 1, .Locaposint = 1, .IiD = items::pickaxe}});
  }

  void KillMonsters() {
    for (const auto& monster : hall->GetCurRoomMonsters()) device.run.Kill(*monster);
  }
  void PutThing(int id) {
    if (thing && !thing->IsDisposed()) thing->DisposeAll();
    KillMonsters();
    device.run.World().ClearDrops();  // the buttons are for the nearest object
    const TSVector middle = hall->GetRoomCenterWorldPos();
    const Vector2Int cell = hall->GetCenterPos();
    if (id == cageID) {
      thing = device.run.Map().CreateGood(id, cell.x, cell.y);
      dynamic_cast<PrisonerCage&>(*thing).NpcID = people::pangda;
    } else {
      thing = hall->AddMonsterToRoom(id, cell);  // adds objects, too
    }
    for (std::size_t i = 0; i < 2; ++i) {
      Player& hero = device.Hero(i);
      hero.SetPosition(middle + TSVector{i == 0 ? -1.6_fp : 1.6_fp, 0, 0});
      hero.SetHPValue(hero.HPMaxValue());
      hero.BattleData().AddGold(100);
    }
  }

  // Both heroes step to and fro, press their buttons and shoot. Only called on the first device: the second one gets
  // the same inputs.
  Inputs MakeInputs(int tick) {
    Inputs inputs;
    for (std::size_t i = 0; i < 2; ++i) {
      inputs[i] = Make<TPlayerInputData>();
      inputs[i]->playerInputAction = Make<TPlayerInputAction>();
      TPlayerInputAction& action = *inputs[i]->playerInputAction;
      const int step = tick % 20;  // two frames away from the thing, and two frames back
      if (step < 4) action.inputDirX = (step < 2) == (i == 0) ? -1000 : 1000;
      const int id = things[tick / frames];
      const bool isBreakable = id == spikes || id == crate || id == otherCrate;
      action.isInputFire = isBreakable && tick % 4 == 0;
      // The heroes take turns. Nobody presses in a thing's first frame: a box would open before RunFrame() sees that
      // a hero had the button for it.
      const bool pressesContextButton = (tick + int(i) * 5) % 10 == 6;
      action.skillId = pressesContextButton ? SkillBtns::Interaction : 0;
    }
    // A press at the cage opens a window of the main core. There, the player frees the prisoner, and his device tells
    // the others by an operation.
    auto* const cage = dynamic_cast<PrisonerCage*>(thing.Get());
    if (cage && !device.run.Take<LMEvent_OnPlalyerOprate>().empty()) {
      cage->HandleEvent(*Make<EventOf<MLEvent_ReleaseNPC>>(MLEvent_ReleaseNPC{.ID = cage->ID}));
    }
    inputs[0]->oprateEntites = device.Hero(0).BattleData().PopOprateEntity();
    return inputs;
  }

  uint64_t RunFrame(int tick, const Inputs& inputs) {  // returns the hash after it
    if (tick % frames == 0) PutThing(things[tick / frames]);
    if (tick % frames == frames / 2) KillMonsters();  // such as those of a challenge
    device.ReceiveInputs(tick, inputs);
    device.run.Step();
    for (std::size_t i = 0; i < 2; ++i) {
      if (thing && device.Hero(i).OptTarget == thing) usableThings.insert(thing->IDType);
    }
    return StateHash(device.run.World());
  }
};

TEST(Peers, TwoDevicesAgreeWithEachObjectOfRooms) {
  std::vector<std::pair<Inputs, uint64_t>> frames;  // the inputs of each frame, and the hash after it
  std::vector<int> removedThings;                   // broken, opened or used up
  {
    RoomOfThings first(firstHero);
    for (int tick = 0; tick < RoomOfThings::frames * int(std::size(RoomOfThings::things)); ++tick) {
      const Inputs inputs = first.MakeInputs(tick);
      frames.push_back({inputs, first.RunFrame(tick, inputs)});
      const bool isLastFrame = tick % RoomOfThings::frames == RoomOfThings::frames - 1;
      if (isLastFrame && first.thing->IsDisposed()) removedThings.push_back(first.thing->IDType);
    }
    constexpr std::size_t withoutButton = 4;  // the spikes, the mud and the crates
    EXPECT_EQ(first.usableThings.size(), std::size(RoomOfThings::things) - withoutButton);
  }
  using Room = RoomOfThings;
  EXPECT_THAT(removedThings, testing::ElementsAre(Room::crate, Room::otherCrate, Room::ore, Room::challenge,
                                                  Room::giver, Room::otherGiver, Room::reward, Room::cageID));
  RoomOfThings second(secondHero);
  second.device.run.replyInterval = ReplyIntervalOf(secondHero);
  for (int tick = 0; tick < int(frames.size()); ++tick) {
    const auto& [inputs, hash] = frames[std::size_t(tick)];
    ASSERT_EQ(second.RunFrame(tick, inputs), hash) << "frame " << tick << ", " << second.thing->IDType;
  }
}

// Everything that will matter later is in the hash at once, and not only when it changes a hit.
TEST(Peers, TheHashChangesWithTheStateOfAHeroOrRoom) {
  constexpr int buffWithoutAttributes = 5003, spell = 2106;
  LevelRun run;
  run.Step(3.9s);  // the hero has appeared
  Player& hero = run.Hero();
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"attribute", [&] { hero.DataEntity->ExcuteAttributes("CritRate%", percent); }},
      {"shield", [&] { ++hero.DataEntity->CurrentShield; }},
      {"buff", [&] { run.World().SendBuff(&hero, buffWithoutAttributes); }},
      {"state", [&] { hero.AnimComp->ForceState("Run"); }},
      {"weapon", [&] { hero.WeaponComp->OnPickWeapon(weapons::rifle); }},
      {"skill", [&] { hero.SkillAgent->AddSkillInternal(spell); }},
      {"body", [&] { hero.Body()->SetLayer(0); }},
      {"room", [&] { run.Map().GetRoomInsts().back()->SetRoomState(ERoomState::ePassed); }}};
  for (const auto& [what, change] : changes) {
    const uint64_t before = StateHash(run.World());
    EXPECT_EQ(StateHash(run.World()), before);  // without a change
    change();
    EXPECT_NE(StateHash(run.World()), before) << what;
  }
}

Ref<TNotifyPVPKickOff> MakeLeaveNotice(int member) {  // from 1
  const auto notice = Make<TNotifyPVPKickOff>();
  notice->MemPos = uint8_t(member);
  return notice;
}

// The notice that a player has left comes after the same frames on all devices, here after frame 70. The second device
// is 10 frames behind when the notice comes.
TEST(Peers, ALeavingPlayerIsRemovedInTheSameFrame) {
  constexpr int noticeFrame = 70, busyFrom = 60;
  std::map<int, uint64_t> hashes;  // by frame
  for (const int busyFrames : {0, 12}) {
    Device device(firstHero);
    Inputs walk;  // both heroes
    for (auto& input : walk) {
      input = Make<TPlayerInputData>();
      input->playerInputAction = Make<TPlayerInputAction>();
      input->playerInputAction->inputDirX = 300;
    }
    for (int tick = 0; tick < 120; ++tick) {
      device.ReceiveInputs(tick, walk);
      if (tick == noticeFrame) { GameMgr::Get()->GetMgr<FrameSyncMgr>()->DataMgr().QueueKickOff(MakeLeaveNotice(2)); }
      if (tick >= busyFrom && tick < busyFrom + busyFrames) continue;  // computes no frames, and lags behind
      device.run.Step();
      const uint64_t hash = StateHash(device.run.World());
      const int next = device.run.World().CurTick;
      EXPECT_EQ(hashes.try_emplace(next, hash).first->second, hash) << "before frame " << next;
      const bool hasLeft = next > noticeFrame + 1;
      EXPECT_EQ(device.run.World().GetPlayers().size(), hasLeft ? 1u : 2u) << "before frame " << next;
    }
    EXPECT_GE(device.run.World().CurTick, 119);  // it has caught up
  }
}

// After the portal was used, the next map begins when all heroes have vanished.
TEST(Peers, TheOthersGoOnToTheNextMapWhenAPlayerLeavesOnTheWay) {
  Device device(secondHero);
  device.run.Map().GotoNextMap();
  device.run.World().OnKickOffPlayer(*MakeLeaveNotice(1));  // the notice is due now
  EXPECT_EQ(device.run.Map().CurMapIndex, 1);
  for (int tick = 0; tick < 30; ++tick) device.RunFrame(tick, {});
  EXPECT_EQ(device.run.Map().CurMapIndex, 2);
}

// In a larger team, monsters have more HP. So they lose a part of them when a player leaves, but a hurt monster doesn't
// recover by that.
TEST(Peers, TheMonstersGetWeakerWhenAPlayerLeaves) {
  Device device(firstHero);
  LevelRun& run = device.run;
  MonsterEntity& boss = *run.Map().GetRoomInsts()[2]->GetBossEntity();
  const auto idol = run.World().CreateEntity<MonsterEntity>(monsters::idol, boss.Position(), Rotation::identity);
  boss.InitBossHP();
  const int64_t lifeAgainstTwo = boss.HPMaxValue();
  boss.ChangeHP(lifeAgainstTwo / 4);
  run.World().OnKickOffPlayer(*MakeLeaveNotice(2));
  const auto newBoss = run.World().CreateEntity<MonsterEntity>(boss.IDType, {}, Rotation::identity);
  const int64_t lifeAgainstOne = newBoss->HPMaxValue();
  EXPECT_LT(lifeAgainstOne, lifeAgainstTwo);
  EXPECT_EQ(boss.HPMaxValue(), lifeAgainstOne);
  EXPECT_EQ(boss.HPValue(), lifeAgainstOne * 3 / 4);
  // The HP bar of the fight ends with the last boss.
  const auto isBarShown = [] { return GameMgr::Get()->GameData().IsCrazy(101); };  // with less than 101 % of its HP
  boss.ChangeHP(boss.HPValue());
  idol->ChangeHP(idol->HPValue() - 1);
  EXPECT_TRUE(isBarShown());
  idol->ChangeHP(1);
  EXPECT_FALSE(isBarShown());
}

// Gold waits for a dead hero until he lives again. The next map revives him, but the old one takes its pickups along.
TEST(Peers, ADeadHeroGetsHisGoldWhenAFriendUsesThePortal) {
  constexpr int amount = 5;
  Device device(secondHero);
  Player& hero = device.Hero(secondHero);
  int tick = 0;
  const auto runFrames = [&](Duration time) {
    for (int frames = FramesOf(time); frames > 0; --frames) {
      Inputs inputs{Make<TPlayerInputData>(), Make<TPlayerInputData>()};
      inputs[secondHero]->oprateItems = hero.BattleData().PopOprateItem();
      device.RunFrame(tick++, inputs);
    }
  };
  device.run.Kill(hero);
  const auto gold = BattleDropObject::CreateDropObjsSure({Format("1;0;{0};0", amount)});  // 1: currency
  constexpr int radius = 2;                                                               // cells
  device.run.World().BattleDrop(hero.Position(), gold, radius);
  runFrames(4s);  // usually, the gold is with him after 2 s
  EXPECT_EQ(hero.BattleData().GetGold(), 0);
  device.run.Map().GotoNextMap();
  runFrames(1s);
  EXPECT_EQ(device.run.Map().CurMapIndex, 2);
  EXPECT_FALSE(hero.IsDead());
  EXPECT_EQ(hero.BattleData().GetGold(), amount);
}

// A player hears his own presses, items and levels, and his gun shakes the camera. On a friend's device, the same
// happens to the hero, but nobody there has pressed, gained or fired anything.
TEST(Peers, AFriendsPressesItemsAndLevelsAreNotHeardAndHisRecoilIsNotFelt) {
  constexpr int pressSound = 10001, itemSound = 20031, levelSound = 20034;
  constexpr int severalLevels = 500, gun = 88001;
  constexpr int pressTick = 60;  // by then, the heroes have appeared
  for (const std::size_t own : {firstHero, secondHero}) {
    Device device(own);
    AddToSampleGame(GunRow(gun) + BulletRow(plainBullet, {{"iFireCameraShakeType", CameraShakeType::Crit}}));
    Player& hero = device.Hero(firstHero);
    hero.WeaponComp->OnPickWeapon(gun, {.createPos = hero.Position()});
    CBattleData& data = hero.BattleData();
    data.PickExp(severalLevels);
    data.AddItem({.Numebr = 1, .IiD = items::bread});
    const std::vector gains{data.PopOprateItem(), data.PopOprateItem()};  // they come with the first two inputs
    for (std::size_t tick = 0; tick < pressTick + 10; ++tick) {
      Inputs inputs{Make<TPlayerInputData>(), Make<TPlayerInputData>()};
      for (const std::size_t i : {firstHero, secondHero}) inputs[i]->playerInputAction = Make<TPlayerInputAction>();
      if (tick < gains.size()) inputs[firstHero]->oprateItems = gains[tick];
      if (tick == pressTick) {
        inputs[firstHero]->playerInputAction->skillId = SkillBtns::Interaction;
        inputs[firstHero]->playerInputAction->isInputFire = true;
      }
      device.ReceiveInputs(int(tick), inputs);
      device.run.Step();
    }
    std::set<int> sounds;
    for (const auto& sound : device.run.Take<LMEvent_L2M_PlaySound>()) sounds.insert(sound.SoundId);
    const bool isOwn = own == firstHero;
    for (const int sound : {pressSound, itemSound, levelSound}) EXPECT_EQ(sounds.contains(sound), isOwn) << sound;
    EXPECT_EQ(device.run.Take<LMEvent_PlayCameraShake>().empty(), !isOwn);
  }
}

// The player hears each press of his buttons. Of a friend's presses, he only hears one that begins a skill.
TEST(Peers, AFriendsWeaponsAndThePressesInHisCooldownAreNotHeard) {
  constexpr int skillSound = 20008, weaponSound = 20023;
  const std::map<int, int> presses{// by tick. The heroes appear in the first 50 ticks
                                   {60, SkillBtns::ActiveSkill},
                                   {90, SkillBtns::ActiveSkill},  // the skill cools down now
                                   {100, SkillBtns::Weapon}};
  for (const std::size_t own : {firstHero, secondHero}) {
    Device device(own);
    for (int tick = 0; tick < 110; ++tick) {
      Inputs inputs{Make<TPlayerInputData>(), Make<TPlayerInputData>()};
      const auto press = presses.find(tick);
      if (press != presses.end()) {
        inputs[firstHero]->playerInputAction = Make<TPlayerInputAction>();
        inputs[firstHero]->playerInputAction->skillId = uint8_t(press->second);
      }
      device.ReceiveInputs(tick, inputs);
      device.run.Step();
    }
    std::map<int, int> heard;  // how often, by sound
    for (const auto& sound : device.run.Take<LMEvent_L2M_PlaySound>()) ++heard[sound.SoundId];
    const bool isOwn = own == firstHero;
    EXPECT_EQ(heard[skillSound], isOwn ? 2 : 1);
    EXPECT_EQ(heard[weaponSound], isOwn ? 1 : 0);
  }
}

}  // namespace
