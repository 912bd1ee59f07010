// The people of the town. They stand, walk about and call out (walks.h). When the hero comes near, they stop and face
// him, and he can talk to them. A player's task may also put a person into a battle, where he only stands. In names,
// Oprate is a press of the hero's context button.
//
// Events of the main core name a person by his config id, apart from MLEvent_NpcTalkEnd, which has the entity's ID. How
// people look: lobby/town/people_views.h.
#pragma once

#include "battle/entity/ai_entity.h"
#include "battle/entity/context_button.h"
#include "proto/forward.h"
#include "shell/nodes/logic_node.h"

class AIBehaviorTree_Npc;
struct MLEvent_M2L_BattleUpdateNPCTaskInfo;
struct MLEvent_TaskStateToCurNPC;
struct TNPC;
struct TownPath;

enum class NpcMoveState {
  Stay,
  OutDoor,  // he walks out of the town
  Patrol,
  Yell,        // he stands and calls out
  OutDoorBack  // he walks back into the town
};
// The sign over a person: he has a task to give, a task isn't done yet, or it is done and can be handed in to him.
enum class NPCHintState { None, NotReceive, NotFinish, FinishNotCommit };

class NPCEntity : public AIEntity, public Interactable, public IGEventListener {
 public:
  NPCEntity();
  ~NPCEntity() override;

  int64_t OwnerPlayerID = -1;                 // in a team's battle: the player whose task he is part of; -1: none
  std::vector<TSVector> PatrolPosList;        // the places between which he walks about
  std::vector<TSVector> OutDoorPosList;       // the way from there out of the town
  int PatrolPosIndex = 0;                     // the last place of his patrol that he came to
  Ref<TUserTaskInfo> TaskInfo, BattleInTask;  // his task for the player, in the town and in a battle; null: none
  bool SetNullOnOprate = true;                // the hero loses the button with this press. Set by TriggerOprate
  bool IsEnableMove = true;                   // false: he stands still, and goes on later
  bool IsFromCage = false;                    // nothing here reads this

  NpcMoveState GetMoveState() const { return MoveState; }
  void SetMoveState(NpcMoveState state);
  void EnableMove(bool enable);
  bool IsCanOprate() const { return bEnableOprate; }
  void SetHintState(NPCHintState state);
  void SetPaths(const TownPath* patrol, const TownPath* wayOut);
  void Remove();              // in a team's battle, he goes on all devices in the same frame
  void FlashHide(bool hide);  // true: he fades, and is gone for good
  // The player's first task begins with a scene, and its giver is hidden until then. True: he was waiting for it.
  bool EndWaitForScene();

  virtual FP GetOprateDistance() const { return 2; }
  virtual void TriggerOprate(Player& player);

  void CallAwake() override;
  void CallStart() override;
  void CallDestroy() override;
  void OnDispose() override;
  void FrameTick() override;
  void SetActive(bool bActive) override;
  bool HandleEvent(BaseEvent& inEvent) override;

 protected:
  virtual void OnStartAI();                             // iPatrolStartTime seconds after his creation
  virtual void OnOutdoorFinish() { SetActive(false); }  // he has left the town
  virtual void OnOutdoorBackFinish() { SetMoveState(NpcMoveState::Patrol); }  // he is back
  void OnBindPhysics(int id) override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;
  BaseEntity& GetEntity() override { return *this; }
  SkillBtnState ButtonState() const override;
  bool WantsButton() const override { return !pressed; }
  void OnButtonChanged(Player& player, bool gets) override;
  void OnButtonPress(Player& player) override;

  void UpdateState();  // shows the sign for his task
  AIBehaviorTree_Npc* Tree() const;
  bool bEnableOprate = true;
  NPCHintState HintState = NPCHintState::None;
  Row<TNPC> NpcCfg;
  FP IdleAnimInterval;  // s between two clips that he plays while he stands; 0: none
  bool isHere = true;   // false: hidden, such as on a tour

 private:
  void OnPlayerMove(Player& player);
  void SetBlockingHero(const Player* hero);
  void OnTasksChanged();
  void OnTaskHandedOver(const MLEvent_TaskStateToCurNPC& event);
  void OnBattleTask(const MLEvent_M2L_BattleUpdateNPCTaskInfo& event);
  NpcMoveState MoveState = NpcMoveState::Stay;
  int blockingHeroID = 0;  // id of the hero who stands against him, so that he can't walk; 0: none
  bool pressed = false;  // the hero has pressed, and not moved since. He has no button, but the person still faces him
  enum class Scene { None, Awaited, Over } firstTaskScene = Scene::None;  // see EndWaitForScene
};

// The most urgent task that the player has from this person: a finished one, then a new one, then any. Null: none.
Ref<TUserTaskInfo> FilterTaskInfo(int npc);

NPCEntity* GetNpc(int id);  // a person or animal, by config id. Null: not in this world
NPCEntity* TalkingNpc();    // the only person who speaks now; null: none
void BeginTalk(NPCEntity& npc);

class EntityClasses;
void RegisterPeople(EntityClasses& classes);  // people with a class of their own
