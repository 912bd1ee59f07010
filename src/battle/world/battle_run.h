// What a battle is told by the rest of the client: where it is played, by whom, with what, and what else windows have
// decided. What it has to say itself goes out as events.
//
// The main core publishes a new record for each change; nobody changes one that is out. A world takes the newest one
// between two frames. Who takes part, the seed and the weapons stay as they were when it came up, and in a team all of
// it does: there only what comes from a frame may change the battle.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"
#include "proto/forward.h"
#include "shell/app/scene_state.h"
#include "shell/events/prop_data.h"

enum class EBattleGuideStep {
  EGuide_ControlJoyStick,
  EGuide_Aattack,
  EGuide_Skill,
  EGuide_Finish,
  EGuide_PickAxe = 1000
};

struct BattleStart {  // stays
  ESceneState scene = ESceneState::None;
  int64_t uin = 0;                                   // of the account that plays here
  bool team = false;                                 // the frames come from the battle server
  Ref<TMsgResPVPEnterRoom> room;                     // of a team: its members, the captain first, and its seed
  Ref<TMsgResGetMemberInfoBatch> profiles;           // and what its members bring along
  std::optional<std::vector<Ref<TWeapon>>> weapons;  // of who plays alone; the last one is in his hand
};

struct BattleRun : BattleStart {
  // --- the player's hero, when he plays alone
  int iRoleID = 1101, nLvl = 0;
  int16_t maxCupID = 0;  // his highest achievement
  std::vector<PropData> bag;
  std::vector<Ref<TBaseNpcInfo>> npcs;    // who likes him how much
  std::vector<Ref<TUserTaskInfo>> tasks;  // as the server lists them
  bool isInTeam = false;                  // in the town: he waits in a team's room

  // --- the tutorial
  bool isGuided = false;
  EBattleGuideStep guideStep{};

  // --- the debug tool
  int debugTeamCount = 0;          // as how many heroes one alone counts
  bool mHeroDamageReduct = false;  // heroes take no damage
  bool mMonsterDamageReduct = false;
  bool mHackAttack = false;  // each hit on others kills
  bool mAtkNotNeedMP = false;
  std::optional<TSVector> testFireOffset;  // the muzzle of everybody

  bool InBattle() const { return scene == ESceneState::Battle; }
  bool InTown() const { return scene == ESceneState::Lobby; }
  int TeamCount() const;
  const TOnePVPRoomMemInfo* Member(int64_t uin) const;  // none when he is not in the room
  Ref<TMemberInfo> Profile(int64_t uin) const;
  Ref<TMemberInfo> CaptainProfile() const;

  // --- main thread
  static void Publish(const std::function<void(BattleRun& run)>& change);  // what else is in it stays

  // --- the thread of a world
  static const BattleRun& Get();
  static void Begin();  // takes all of the newest
  static void Renew();
  static void End();
};
