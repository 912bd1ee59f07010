// The people of the town. They stand, walk about and call out (walks.h), and whoever the hero walks up to stops and
// talks to him. A player's task may also put one of them into a battle, where he only stands.
//
// What the main core does with them comes by their config ids; what is seen of them: lobby/town/people_views.h.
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

enum class NpcMoveState { Stay, OutDoor, Patrol, Yell, OutDoorBack };
enum class NPCHintState { None, NotReceive, NotFinish, FinishNotCommit };  // of his task

class NPCEntity : public AIEntity, public ContextThing, public IGEventListener {
 public:
  NPCEntity();
  ~NPCEntity() override;

  int64_t OwnerPlayerID = -1;  // in a battle: whose task it is, -1 for nobody's
  bool IsFromCage = false;
  std::vector<TSVector> PatrolPosList, OutDoorPosList;  // where he walks about, and the way from there out of the town
  int PatrolPosIndex = 0;                               // where he last was on his patrol
  Ref<TUserTaskInfo> TaskInfo, BattleInTask;            // that he has for the player, here and in a battle
  bool SetNullOnOprate = true;                          // a press gives the button back
  bool IsEnableMove = true;                             // else he waits, wherever he was going

  NpcMoveState GetMoveState() const { return MoveState; }
  void SetMoveState(NpcMoveState state);
  void EnableMove(bool enable);
  bool IsCanOprate() const { return bEnableOprate; }
  void SetHintState(NPCHintState state);
  void SetPaths(const TownPath* patrol, const TownPath* wayOut);
  void Remove();  // in a team's battle for all of its members
  void FlashHide(bool hide);
  bool EndWaitForScene();  // of who has the first task; false: he doesn't wait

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
  virtual void OnStartAI();  // some seconds after he has come
  virtual void OnOutdoorFinish() { SetActive(false); }
  virtual void OnOutdoorBackFinish() { SetMoveState(NpcMoveState::Patrol); }
  void OnBindPhysics(int id) override;
  void OnCustomCollisionEnter(const CustomTSCollision& col) override;
  void OnCustomCollisionExit(const CustomTSCollision& col) override;
  BaseEntity& Thing() override { return *this; }
  SkillBtnState Use() const override;
  bool WantsButton() const override { return !pressed; }
  void OnButton(Player& player, bool gets) override;
  void OnPress(Player& player) override;

  void UpdateState();  // tells the view of his task
  AIBehaviorTree_Npc* Tree() const;
  bool bEnableOprate = true;
  NPCHintState HintState = NPCHintState::None;
  Row<TNPC> NpcCfg;
  FP IdleAnimInterval;  // s
  bool isHere = true;   // in the town, and seen

 private:
  void OnPlayerMove(Player& player);
  void StandInHisWay(const Player* hero);
  void OnTasksChanged();
  void OnTaskHandedOver(const MLEvent_TaskStateToCurNPC& event);
  void OnBattleTask(const MLEvent_M2L_BattleUpdateNPCTaskInfo& event);
  NpcMoveState MoveState = NpcMoveState::Stay;
  int inHisWay = 0;      // the hero who has bumped into him; 0: nobody
  bool pressed = false;  // since the hero's last step. He goes on facing him, without his button
  enum class Scene { None, Awaited, Over } firstTask = Scene::None;  // whoever has it is hidden until then
};

Ref<TUserTaskInfo> FilterTaskInfo(int npc);  // the one that the player should hear of first

NPCEntity* GetNpc(int id);  // by his config id; none when he isn't in this world. Animals, too
NPCEntity* TalkingNpc();    // one speaks at a time
void BeginTalk(NPCEntity& npc);

class EntityClasses;
void ListPeople(EntityClasses& classes);  // those that differ from the others
