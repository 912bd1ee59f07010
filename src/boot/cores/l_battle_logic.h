// What the main thread asks of the lock-step world. The handlers run before the world's update in the same pass, never
// in the middle of a logic frame. In a team battle, what changes a hero is queued for the next input frame: it must
// reach all clients alike.
#pragma once

#include "shell/events/battle.h"
#include "shell/events/network.h"
#include "shell/events/views.h"
#include "shell/nodes/bridge_listener.h"

// An entity has got its view. Its events name the kind of view that they are for, and the battle knows these by name
// alone: here it learns of which kind this one is.
void TakeView(BaseEntity& entity, const Ref<BaseEntityView>& view);

class LBattleLogic : public BridgeListener<LBattleLogic, X2LBridge> {
 public:
  static std::span<const Row> Handlers();

 private:
  // --- the life of a world
  void OnGameMgrAwake(const MLEvent_GameMgrAwake& evt);
  void OnExitLobby(const MLEvent_ExitLobby& evt);
  bool OnGameQuit(const MLEvent_Game_Quit& evt);

  // --- input and views
  void OnInputUpdate(const MLEvent_InputUpdate& evt);
  void OnEntityOnBind(const MLEvent_EntityOnBind& evt);
  void OnAnimatorOnBind(const LMEvent_AnimatorOnBind& evt);

  // --- what windows and effects give to the hero
  void OnAddSkill(const MLEvent_AddSkill& evt);
  void OnAddBuff(const MLEvent_AddBuff& evt);
  void OnChangeAttribute(const MLEvent_ChangeAttribute& evt);
  void OnRewardItem(const MLEvent_RewardItem& evt);
  bool OnPropPick(const MLEvent_PropPick& evt);
  bool OnPropDiscard(const MLEvent_PropDiscard& evt);
  bool OnPropCreate(const MLEvent_PropCreate& evt);
  bool OnAddFoodBuff(const MLEvent_AddFoodBuff& evt);
  bool OnAloneRevive(const MLEvent_AloneRevive& evt);
  bool OnChangeRoleInfo(const MLEvent_ChangeRoleInfo& evt);
  bool OnEntityBirth(const MLEvent_EntityBirth& evt);
  bool OnAdPopOptStatus(const LMEvent_OnAdPopOptStatusCallBack& evt);
  bool Callback(const LMEvent_Callback& evt);

  // --- the town (l_battle_town.cpp)
  bool OnCreateEntity(const MLEvent_CreateEntity& evt);
  void OnUserTaskInfoUpdate(const struct MLEvent_UserTaskInfoUpdate& evt);
  bool OnPropShopCreate(const struct MLEvent_PropShopCreate& evt);
  bool OnDispatchTour(const struct LMEvent_TumeimeiDispatchTour& evt);
  bool OnFirstTaskGuide(const struct MLEvent_M2L_FirstTaskGuide& evt);

  // --- creatures of the pastures
  bool OnEcoMonsterFeed(const struct LMEvent_EcoMonster_Feed& evt);
  bool OnEcoMonsterDocile(const struct LMEvent_EcoMonster_Docile& evt);

  bool OnRecvUdpSyncData(const MLEvent_OnRecvUdpSyncData& evt);
};
