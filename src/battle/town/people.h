// The people of the town. They stand, walk about and call out (walks.h). When the hero comes near, they stop and face
// him, and the player can talk to them by the hero's context button. ("Oprate" in names is a press of this button.) A
// player's task may also put a person into a battle, where the person only stands.
//
// Events of the main core name a person by the config id. But MLEvent_NpcTalkEnd has the run-time ID. How people look:
// lobby/town/people_views.h.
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
  OutDoor,  // walks out of the town
  Patrol,
  Yell,        // stands and calls out
  OutDoorBack  // walks back into the town
};
enum class NPCHintState {  // the sign over a person's head
  None,
  NotReceive,      // has a task to give
  NotFinish,       // the player's task isn't done yet
  FinishNotCommit  // the task is done, and the player can hand it in here
};

class NPCEntity : public AIEntity, public Interactable, public IGEventListener {
 public:
  NPCEntity();
  ~NPCEntity() override;

  // --- walks in the town
  std::vector<TSVector> PatrolPosList;   // the places of the person's patrol
  std::vector<TSVector> OutDoorPosList;  // the way from there out of the town
  int PatrolPosIndex = 0;                // the place of the patrol that the person came to last
  bool IsEnableMove = true;              // false: the person stands still, and walks on later
  void SetPaths(const TownPath* patrol, const TownPath* wayOut);  // null: the person keeps the old one
  NpcMoveState GetMoveState() const { return MoveState; }
  void SetMoveState(NpcMoveState state);
  void EnableMove(bool enable);

  // --- tasks, and the sign that tells of them
  Ref<TUserTaskInfo> TaskInfo;      // the task that the sign is about. Null: none
  Ref<TUserTaskInfo> BattleInTask;  // the same in a battle
  int64_t OwnerPlayerID = -1;       // in a team's battle: the player whose task this is. -1: the player is alone
  void SetHintState(NPCHintState state);
  // The giver of the player's first task is hidden until the scene that shows this person. False: not waiting for it.
  bool StartFirstTaskScene();

  // --- talks, by the hero's context button
  bool SetNullOnOprate = true;  // the hero loses the button with this press. TriggerOprate() sets this
  bool IsCanOprate() const { return bEnableOprate; }
  virtual FP GetOprateDistance() const { return 2; }
  virtual void TriggerOprate(Player& player);

  // --- coming and going
  void Remove();    // in a team's battle: on all devices in the same frame
  void FlashIn();   // appears with a flash
  void FlashOut();  // vanishes with a flash, and is removed

  // --- nothing here reads this
  bool IsFromCage = false;

  void CallAwake() override;
  void CallStart() override;
  void CallDestroy() override;
  void OnDispose() override;
  void FrameTick() override;
  void SetActive(bool bActive) override;
  bool HandleEvent(BaseEvent& inEvent) override;

 protected:
  virtual void OnStartAI();  // iPatrolStartTime seconds after the person has come into the world
  virtual void OnOutdoorFinish() { SetActive(false); }                        // has walked out of the town
  virtual void OnOutdoorBackFinish() { SetMoveState(NpcMoveState::Patrol); }  // has walked back
  void OnBindPhysics(int id) override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;
  BaseEntity& GetEntity() override { return *this; }
  SkillBtnState ButtonState() const override;
  bool ServesEveryHero() const override { return true; }  // only a team's captain can talk, and a friend may come first
  bool WantsButton() const override { return !pressed; }
  void OnButtonChanged(Player& player, bool gets) override;
  void OnButtonPress(Player& player) override;

  void UpdateState();  // shows the sign
  AIBehaviorTree_Npc* Tree() const;
  bool bEnableOprate = true;  // false: nobody can talk to the person now
  NPCHintState HintState = NPCHintState::None;
  Row<TNPC> NpcCfg;
  FP IdleAnimInterval;  // s between two clips that are played in NpcMoveState::Stay. 0: none
  bool isHere = true;   // false: hidden, for example on a tour

 private:
  void OnPlayerMove(Player& player);
  void SetBlockingHero(const Player* hero);
  void OnTasksChanged();
  void OnToldAboutTask(const MLEvent_TaskStateToCurNPC& event);
  void OnBattleTask(const MLEvent_M2L_BattleUpdateNPCTaskInfo& event);
  NpcMoveState MoveState = NpcMoveState::Stay;
  int blockingHeroID = 0;  // run-time id of the hero who has walked into the person. 0: none
  bool pressed = false;    // only in the town: the hero has no button since his press, until his next step
  enum class Scene { None, Awaited, Over } firstTaskScene = Scene::None;  // see StartFirstTaskScene()
};

// The most urgent task that the player has from this person: a finished one, then a new one, then any. Null: none.
Ref<TUserTaskInfo> FilterTaskInfo(int npcID);

NPCEntity* GetNpc(int id);  // a person or animal, by config id. Null: not in this world
NPCEntity* TalkingNpc();    // only one person speaks at a time. Null: nobody speaks
void BeginTalk(NPCEntity& npc);

class EntityClasses;
void RegisterPeople(EntityClasses& classes);  // people with a class of their own
