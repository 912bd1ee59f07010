// One battle on the devices of two players. Each has another hero of his own, one is slow to show what happens, and
// both must compute the same.
#include <gmock/gmock.h>

#include "battle/level/level_run.h"
#include "battle/level/room_objects.h"
#include "battle/world/battle_data.h"
#include "net/battle_module.h"
#include "proto/battle_room.h"
#include "proto/frame_sync.h"
#include "proto/weapon.h"

namespace {

using Inputs = std::array<Ref<TPlayerInputData>, 2>;

// Stands for one player's device: it sets up the room, makes inputs for both heroes and runs
// frames. The room is in static members of Battle_Module, which the destructor resets, so two
// devices must not exist at the same time.
class Device {
 public:
  // The lambda captures the parameter, since the member own is declared after run and has no value
  // yet.
  explicit Device(std::size_t own) : run([own] { Gather(own); }), own(own) {
    run.Step(3);  // the server begins when everybody sees his hero
  }
  ~Device() {
    Battle_Module::bModeTeam = false;
    Battle_Module::msgResPVPEnterRoom.Set(nullptr);
  }

  Player& Hero(std::size_t index) { return *run.World().GetPlayers()[index]; }

  // They fight whom they see, help each other up, and leave together.
  Inputs Play(int tick) {
    // Later choices override earlier ones: a living monster comes before the portal, and a fallen
    // partner before both.
    Inputs inputs;
    for (std::size_t i = 0; i < 2; ++i) {
      Player& hero = Hero(i);
      const BaseEntity* goal = nullptr;
      FP reach = 1;
      for (auto* const portal : run.World().GetEntities<CRoomObjGoodEntity10501>(10501)) goal = portal;
      for (auto* const monster : run.World().GetMonsters()) {
        if (!monster->IsDead()) goal = monster, reach = 2;
      }
      if (Hero(1 - i).IsDead()) goal = &Hero(1 - i);
      // Without a goal, the hero walks towards -z.
      const TSVector way = goal ? goal->Position() - hero.Position() : TSVector{0, 0, -5};
      const auto input = Make<TPlayerInputData>();
      input->playerInputAction = Make<TPlayerInputAction>();
      if (!hero.IsDead()) {
        // Within reach the stick is zero, so the hero stops there.
        const TSVector2 stick = way.Length() > reach ? TSVector2{way.x, way.z}.Normalized() : TSVector2();
        input->playerInputAction->inputDirX = (stick.x * 1000).Floor();
        input->playerInputAction->inputDirY = (stick.y * 1000).Floor();
        input->playerInputAction->isInputFire = tick % 3 == 0;
        input->playerInputAction->touchState = 3;
        // Asks for skill 1 at tick 0, skill 2 at tick 30, skill 1 again at tick 60, and for none
        // (0) in between.
        input->playerInputAction->skillId = tick % 30 == 0 ? 1 + tick / 30 % 2 : 0;
      }
      CBattleData& data = hero.BattleData();  // what he picked up
      input->oprateItems = data.PopOprateItem();
      input->oprateAttrs = data.PopOprateProperty();
      inputs[i] = input;
    }
    return inputs;
  }

  // Sends the inputs of both heroes as one server frame, steps the battle and returns the hash of
  // its state. Whatever it changes in the world must depend only on the tick and on that state, or
  // the devices drift apart.
  uint64_t Frame(int tick, const Inputs& inputs) {
    const auto group = Make<TOneGroupFrameData>();
    group->FrameID = tick;
    for (std::size_t i = 0; i < 2; ++i) {
      const auto input = Make<TFrameOnePlayerInput>();
      input->IsMiss = false;
      input->PlayerId = Account(i, own);
      input->PlayerInput = inputs[i];
      group->FrameData.push_back(input);
    }
    const auto push = Make<TNotifySync>();
    push->OneGroupFrameData = {group};
    GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {push});
    // Full health before each step keeps the heroes alive until the planned death at tick 250. A
    // dead hero gets none, so he stays down until he is helped up.
    for (std::size_t i = 0; i < 2; ++i) {
      if (!Hero(i).IsDead()) Hero(i).SetHPValue(Hero(i).HPMaxValue());
    }
    if (tick == 250) run.Kill(Hero(1));
    run.Step();
    run.Forget();
    return run.World().StateHash();
  }

  LevelRun run;

 private:
  // With own = 1, index 0 has account 8 and index 1 has 7. The index means the same hero on both
  // devices, but the account doesn't.
  static int64_t Account(std::size_t index, std::size_t own) { return index == own ? 7 : 8; }  // 7 plays here

  static void Gather(std::size_t own) {
    std::string map = LevelRun::drawing;
    for (const auto& [dummy, monster] : {std::pair("119999 119999", "101106 101104"), {"150999", "150006"}}) {
      // Each dummy has to occur in the drawing, as replace throws at npos. The new text is as long
      // as the old, which keeps the columns in place.
      map.replace(map.find(dummy), std::string_view(dummy).size(), monster);
    }
    Assets::Provide(LevelRun::mapA, WriteLevelMap(map));
    const auto room = Make<TMsgResPVPEnterRoom>();
    room->Seed = 5;
    for (std::size_t i = 0; i < 2; ++i) {
      const auto member = Make<TOnePVPRoomMemInfo>();
      member->lMemGid = Account(i, own);
      member->cMemPos = uint8_t(i + 1);
      member->stPlayingInfo = Make<TPVPPlayingInfo>();
      member->stPlayingInfo->iPlayerID = i == 0 ? 1001 : 1101;
      member->stPlayingInfo->nLvl = 1;
      member->weapon = {Make<TWeapon>()};
      member->weapon[0]->iWeaponID = i == 0 ? 80001 : 90001;
      room->PVPRoomMemInfo.push_back(member);
    }
    Battle_Module::bModeTeam = true;
    Battle_Module::msgResPVPEnterRoom.Set(room);
  }

  const std::size_t own;
};

// The first device plays and records its inputs and hashes. The second only replays these inputs,
// and has to reach the same hash after each frame.
TEST(Peers, ComputeTheSameBattle) {
  std::vector<std::pair<Inputs, uint64_t>> frames;
  {
    Device first(0);
    bool fell = false;
    // The limit ends a battle that never reaches the second map, and the check of CurMapIndex
    // below then fails.
    while (first.run.Map().CurMapIndex == 1 && frames.size() < 3000) {
      const Inputs inputs = first.Play(int(frames.size()));
      const uint64_t hash = first.Frame(int(frames.size()), inputs);
      frames.push_back({inputs, hash});
      fell |= first.Hero(1).IsDead();
    }
    // Hero 1 must have fallen and be up again, so the recording covers a rescue.
    EXPECT_TRUE(fell && !first.Hero(1).IsDead());
    EXPECT_EQ(first.run.Map().CurMapIndex, 2);
  }
  Device second(1);
  second.run.answersEvery = 3;
  for (std::size_t tick = 0; tick < frames.size(); ++tick) {
    // Stops at the first difference, which names the frame where the battles part.
    ASSERT_EQ(second.Frame(int(tick), frames[tick].first), frames[tick].second) << "frame " << tick;
  }
}

}  // namespace
