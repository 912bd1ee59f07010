// What a battle, or the town, has to know from the rest of the client: who plays, with which hero and weapons, and what
// the windows have changed since. (In the other direction the battle posts events.)
//
// The main core publishes a new context for each change. The logic core takes over the newest one between two frames,
// except for the part in BattleStartInfo, which stays as it was at the start. In a team's battle the whole context
// stays: there only frames may change the battle, since the other devices don't have this context.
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

// The steps of the tutorial. The player learns to walk, to attack, and to use a skill.
enum class EBattleGuideStep {
  EGuide_ControlJoyStick,
  EGuide_Aattack,
  EGuide_Skill,
  EGuide_Finish,
  EGuide_PickAxe = 1000  // the tutorial doesn't have this step now
};

// What stays as it is from the start of a battle, or of a visit to the town, to its end.
struct BattleStartInfo {
  ESceneState scene = ESceneState::None;
  int64_t uin = 0;                          // the account of the player at this device
  bool isTeamBattle = false;                // a team's battle, whose frames come from the battle server
  Ref<TMsgResPVPEnterRoom> room;            // null: alone. The team's members, the captain first, and the random seed
  Ref<TMsgResGetMemberInfoBatch> profiles;  // null: alone. What the members bring: their bags and tasks
  // Alone: what the hero carries, the weapon in his hand last. nullopt: unknown, so he gets the one in his row of the
  // character table.
  std::optional<std::vector<Ref<TWeapon>>> weapons;
};

struct BattleContext : BattleStartInfo {
  // --- the hero of a player who is alone
  int iRoleID = 1101;    // config id. Until the player has chosen a hero, it is this one
  int nLvl = 0;          // the hero's level outside of battles
  int16_t maxCupID = 0;  // the player's highest cup, which others see over his hero. 0: none
  std::vector<PropData> bag;
  std::vector<Ref<TBaseNpcInfo>> npcs;    // how much each of the townspeople likes him
  std::vector<Ref<TUserTaskInfo>> tasks;  // in the order of the server's list
  bool isInTeamRoom = false;              // the player is in the town, and waits in a team's room

  // --- the tutorial
  bool isTutorial = false;  // it is running
  EBattleGuideStep guideStep{};

  // --- the debug tool. In a team's battle all of this is off.
  int debugTeamCount = 0;                  // a player who is alone counts as so many heroes. 0: as one
  bool mHeroDamageReduct = false;          // heroes take no damage. The tutorial uses it, too
  bool mMonsterDamageReduct = false;       // monsters take no damage
  bool mHackAttack = false;                // each hit kills, except for heroes and traps
  bool mAtkNotNeedMP = false;              // attacks need no energy
  std::optional<TSVector> testFireOffset;  // where all bullets start, relative to the shooter

  bool InBattle() const { return scene == ESceneState::Battle; }
  bool InTown() const { return scene == ESceneState::Lobby; }
  int TeamCount() const;                                // how many heroes began the battle. Some may have left since
  const TOnePVPRoomMemInfo* Member(int64_t uin) const;  // null: the account is not in the room
  Ref<TMemberInfo> Profile(int64_t uin) const;          // null: the server has sent none for this account
  Ref<TMemberInfo> CaptainProfile() const;

  // --- the main core calls this. It changes a copy of the newest context, and publishes the copy
  static void Publish(const std::function<void(BattleContext& context)>& change);

  // --- the logic core calls these
  static const BattleContext& Get();  // of the running battle. On other threads: the newest context
  static void Begin();                // a battle or a visit to the town starts, with the newest context
  static void ApplyUpdates();         // takes over what has changed
  static void End();
};
