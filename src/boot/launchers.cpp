#include "boot/launchers.h"

#include "battle/world/config_mgr.h"
#include "battle/world/frame_time.h"
#include "boot/cores/m_logic_core.h"
#include "lobby/bag/earnings.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/farm/farm_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/town/town_scene.h"
#include "platform/engine/engine.h"
#include "shell/events/battle.h"
#include "shell/events/network.h"
#include "shell/post.h"
#include "view/controls/input_mono.h"
#include "view/marl_game_view_mgr.h"

void SceneLauncher::Awake() {
  // LMDataOcean is the state of the cores, for any thread. Normal: the game, and none of the demonstrations.
  LMDataOcean::mCurDemo = eDemoType::Normal;
  LMDataOcean::mCurThreadMode = SelectThreadMode;
  GetNode().Add<MLogicCore>();
  MarlGameViewMgr::Get().CallAwake(Battle_Module::IsTeamMode());
  // L_M_N gives both cores threads of their own, and LM_N only the network core. With LMN, all run on the main thread.
  const bool hasLogicThread = SelectThreadMode == eDemoThreadMode::L_M_N;
  const bool hasNetThread = SelectThreadMode != eDemoThreadMode::LMN;
  InitCore(Make<LLogicCore>(), mLogicThread, hasLogicThread);
  if (hasNetworkCore) InitCore(Make<NLogicCore>(), mNetThread, hasNetThread);
  Node* const gameManager = Node::Find("GameManager");
  if (gameManager) input = &gameManager->Add<InputMono>();
  Neutral_Module::GetModule().GetModuleData() = {};  // there are no objects next to the hero yet
  Battle_Module::GetModule().PublishPlayers();
  X2LBridge::Post(MLEvent_GameMgrAwake{.Input = input, .CfgMgr = Ref(&ConfigMgr::Get())});
  OnLaunched();
}

void SceneLauncher::Start() { Engine::targetFrameRate = TargetRenderFPS; }

// Stops the network core first, so that nothing new comes in while the world ends. The battle server doesn't repeat the
// packets that this core has received, so they are still handled. All other pending events are dropped with the scene.
void SceneLauncher::OnDestroy() {
  if (hasNetworkCore) ShutdownCore(NLogicCore::Instance(), mNetThread);
  ShutdownCore(LLogicCore::Instance(), mLogicThread);
  if (const auto bridge = X2MBridge::Instance()) bridge->HandleOrDropEvents(NMEvent_UDPPacket::Key);
  if (MLogicCore* core = GetNode().Get<MLogicCore>()) core->Destroy();
  if (input) input->Destroy();
  MarlGameViewMgr::Get().CallDestroy();
  worldDeletionList.DeleteAll();
}

// Claims the reward of a run that was cut off: the player was logged out, or has lost the battle server.
void BattleLauncher::OnDestroy() {
  SceneLauncher::OnDestroy();
  Earnings_Module::GetModule().ClaimStoredReward();
}

void SceneLauncher::InitCore(Ref<ThreadedLogicCore> core, DemoGameThread& thread, bool hasOwnThread) {
  if (hasOwnThread)
    thread.Start(core);
  else
    MLogicCore::Instance()->AttachNode(core);
}

void SceneLauncher::ShutdownCore(Ref<ThreadedLogicCore> core, DemoGameThread& thread) {
  if (thread.LogicCore())
    thread.Stop();
  else if (core && MLogicCore::Instance())
    MLogicCore::Instance()->DetachNode(core.Get());
}

void LobbyLauncher::OnLaunched() {
  SendCreateLobbyEntity();
  NPCTask_Module::SetNPCCreated();
  Farm_Module::OnTownBuilt();
}

void SelectRoleLauncher::OnLaunched() {
  // The town is only the background here. Its own heroes and people are hidden, since the player chooses from others.
  if (Node* const heroesAndPeople = Node::Find("SpawnParent")) heroesAndPeople->SetActive(false);
  SendCreateLobbyEntity();
  Farm_Module::OnTownBuilt();
  Farm_Module::SendReqQueryFarmInfo();
}
