// The device of one player in a team's battle. All devices get the same inputs, and have to compute the same hash.
#pragma once

#include "battle/combat/entity_data.h"
#include "battle/level/drop_chances.h"
#include "battle/objects/portal.h"
#include "battle/sync/state_hash.h"
#include "battle/world/battle_data.h"
#include "proto/battle_room.h"
#include "proto/frame_sync.h"
#include "proto/weapon.h"
#include "support/level_run.h"
#include "support/sample_game.h"

using Inputs = std::array<Ref<TPlayerInputData>, 4>;  // by hero; null: the input came too late

class Device {
 public:
  // own: the index of this player's hero in the team.
  explicit Device(std::size_t own, std::size_t heroCount = 2, const std::string& map = DefaultMap(), int seed = 5)
      : run([&] { CreateTeam(own, heroCount, map, seed); }), own(own), heroCount(heroCount) {
    run.Step(3);  // creates the heroes; the server sends no frames before
  }

  Player& Hero(std::size_t index) { return *run.World().GetPlayers()[index]; }

  // The inputs of two heroes who fight the monsters, revive each other, and then go to the portal.
  Inputs MakeFightInputs(int tick) {
    Inputs inputs;
    for (std::size_t i = 0; i < 2; ++i) {
      Player &hero = Hero(i), &teammate = Hero(1 - i);
      constexpr int portalType = 10501;
      const BaseEntity *portal = nullptr, *livingMonster = nullptr;  // of several, the last one in the list
      for (auto* const one : run.World().GetEntities<NextMapPortal>(portalType)) portal = one;
      for (auto* const monster : run.World().GetMonsters()) {
        if (!monster->IsDead()) livingMonster = monster;
      }
      // Where the hero goes: to his dead teammate, else to a monster, else to the portal, else down to the next room.
      const BaseEntity* const goal = teammate.IsDead() ? &teammate : livingMonster ? livingMonster : portal;
      const TSVector toGoal = goal ? goal->Position() - hero.Position() : TSVector{0, 0, -5};
      const FP stopDistance = livingMonster ? 2 : 1;  // near enough to help a teammate up, too

      const auto input = Make<TPlayerInputData>();
      input->playerInputAction = Make<TPlayerInputAction>();
      if (!hero.IsDead()) {
        const TSVector2 stick =
            toGoal.Length() > stopDistance ? TSVector2{toGoal.x, toGoal.z}.Normalized() : TSVector2();
        constexpr int fullTilt = 1000;  // of the stick, in a message
        input->playerInputAction->inputDirX = (stick.x * fullTilt).Floor();
        input->playerInputAction->inputDirY = (stick.y * fullTilt).Floor();
        input->playerInputAction->isInputFire = tick % 3 == 0;
        input->playerInputAction->touchState = uint8_t(InputUIEventType::PressDown);
        input->playerInputAction->skillId = tick % 30 == 0 ? 1 + tick / 30 % 2 : 0;  // the buttons 1 and 2 in turn
      }
      CBattleData& data = hero.BattleData();  // the items and attributes that he has got since the last input
      input->oprateItems = data.PopOprateItem();
      input->oprateAttrs = data.PopOprateProperty();
      inputs[i] = input;
    }
    return inputs;
  }

  // Heals both heroes, and then runs a frame. Hero 1 dies once, in frame 250, so that the other one helps him up.
  uint64_t RunHealedFrame(int tick, const Inputs& inputs) {
    constexpr int deathTick = 250;
    for (std::size_t i = 0; i < 2; ++i) {
      if (!Hero(i).IsDead()) Hero(i).SetHPValue(Hero(i).HPMaxValue());
    }
    if (tick == deathTick) run.Kill(Hero(1));
    return RunFrame(tick, inputs);
  }

  // Runs a frame in which both heroes walk about, learn spells, press random buttons, and get bread and apples. All
  // devices draw the same random numbers, as these only depend on the tick.
  uint64_t RunRandomFrame(int tick) {
    constexpr int firstSpell = 2101;
    // A simple random generator, whose numbers are the same on each machine.
    auto randomBelow = [state = uint32_t(tick) * 2654435761u](uint32_t limit) mutable {
      state = state * 1664525 + 1013904223;
      return int((state >> 16) % limit);
    };
    Inputs inputs;
    for (std::size_t i = 0; i < 2; ++i) {
      if (tick == 0) {  // much life, of which half is missing, so that food heals
        Hero(i).DataEntity->ExcuteAttributes("HPMax%", 10000 * percent);
        Hero(i).SetHPValue(Hero(i).HPMaxValue() / 2);
      }
      if (tick % 40 == 20) Hero(i).AddPassiveSkill(firstSpell + tick / 40);  // another spell each time
      if (tick % 20 == 0) walkDirections[i] = {randomBelow(2001) - 1000, randomBelow(2001) - 1000};
      if (tick % 10 == 0) {
        const auto drop = BattleDropObject::CreateDropObj(
            PropType::eItem, randomBelow(2) == 0 ? items::bread : items::apple, {.from = EDropItemFrom::eMonsterDead});
        constexpr int radius = 1;  // m: how far it may fly
        run.World().BattleDrop(Hero(i).Position(), {drop}, radius);
      }
      inputs[i] = Make<TPlayerInputData>();
      inputs[i]->playerInputAction = Make<TPlayerInputAction>();
      inputs[i]->playerInputAction->inputDirX = walkDirections[i].first;
      inputs[i]->playerInputAction->inputDirY = walkDirections[i].second;
      inputs[i]->playerInputAction->isInputFire = randomBelow(3) == 0;
      inputs[i]->playerInputAction->skillId = uint8_t(randomBelow(3) == 0 ? 1 : randomBelow(6));
    }
    return RunFrame(tick, inputs);
  }

  // Returns the hash of the battle after the frame.
  uint64_t RunFrame(int tick, const Inputs& inputs) {
    ReceiveInputs(tick, inputs);
    run.Step();
    run.ClearEvents();
    return StateHash(run.World());
  }

  void ReceiveInputs(int tick, const Inputs& inputs) {  // as if the server had sent them
    const auto group = Make<TOneGroupFrameData>();
    group->FrameID = tick;
    for (std::size_t i = 0; i < heroCount; ++i) {
      const auto input = Make<TFrameOnePlayerInput>();
      input->IsMiss = !inputs[i];
      input->PlayerId = UinOf(i);
      input->PlayerInput = inputs[i];
      group->FrameData.push_back(input);
    }
    const auto push = Make<TNotifySync>();
    push->OneGroupFrameData = {group};
    GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {push});
  }

  LevelRun run;

 private:
  static int64_t UinOf(std::size_t index) { return 10 + int64_t(index); }  // the account of a hero

  static std::string DefaultMap() {  // the map of LevelRun, with monsters that fight
    std::string map = LevelRun::drawing;
    const std::pair<const char*, const char*> replacements[] = {{"119999 119999", "101106 101104"},  // dummies
                                                                {"150999", "150006"}};               // the idol
    for (const auto& [harmless, monsters] : replacements) {
      map.replace(map.find(harmless), std::string_view(harmless).size(), monsters);
    }
    return map;
  }
  static void CreateTeam(std::size_t own, std::size_t heroCount, const std::string& map, int seed) {
    Assets::AddFile(LevelRun::mapA, WriteLevelMap(map));
    const auto room = Make<TMsgResPVPEnterRoom>();
    room->Seed = seed;
    for (std::size_t i = 0; i < heroCount; ++i) {
      const auto member = Make<TOnePVPRoomMemInfo>();
      member->lMemGid = UinOf(i);
      member->cMemPos = uint8_t(i + 1);
      member->stPlayingInfo = Make<TPVPPlayingInfo>();
      member->stPlayingInfo->iPlayerID = i == 1 ? heroes::warden : heroes::ranger;
      member->stPlayingInfo->nLvl = 1;
      member->weapon = {Make<TWeapon>()};
      member->weapon[0]->iWeaponID = i == 1 ? weapons::blade : weapons::pistol;
      room->PVPRoomMemInfo.push_back(member);
    }
    BattleContext::Publish([&](BattleContext& context) {
      context.uin = UinOf(own);
      context.isTeamBattle = true;
      context.room = room;
    });
  }

  const std::size_t own, heroCount;
  std::array<std::pair<int, int>, 2> walkDirections;  // the direction of each hero in RunRandomFrame
};
