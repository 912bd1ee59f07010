// The player's daily bounties: tasks with rewards, on a board in the town that has room for five. Also sends the
// player's gifts to the town's people.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "core/framework/module.h"
#include "lobby/reward/common_reward_module.h"
#include "platform/engine/space.h"
#include "proto/messages.h"
#include "proto/task.h"

struct TMsgReqUseItem;
struct TMsgResUseItem;
struct TMsgZeroTimeNotify;

enum class TaskEvtType {  // what the player has to do. The same values as E_TASK_TARGET_TYPE
  Dialogue = 1001,
  KillMonster,
  CompleteCopy_Single,  // "copy": a run
  SaveFriend,
  CommitMaterial,
  CompleteCopy_Team
};
enum class TaskTargetShowType { Text, Model, Image };  // what the window shows for a goal
// The same values as E_TASK_STATE.
enum class TaskStateType { NoGetTask, IsDoingTask, CanGetReward, AlreadyGetReward };

struct NpcRewardTaskTargetInfo {  // a goal of a bounty
  explicit NpcRewardTaskTargetInfo(const TSimpleDesire& desire);

  int TargetId;  // its row in DT_TaskDesire, which has the goals of all tasks
  int CurProgress, TargetProgress;
  std::string TargetName;
  TaskEvtType EvtType;
  TaskTargetShowType showType = TaskTargetShowType::Text;
  std::string ProgTargetShowResPath;         // the path of the model, or the name of the item's icon; empty: none
  Vector3 UIScale{1, 1, 1}, UIPos{0, 0, 0};  // of the model
  int KillMonsterRoleId = -1;                // the monster to kill; -1: none

 private:
  void SetModel();
  void SetItemIcon(int item);
};

struct NpcRewardTaskInfo {  // a bounty
  int TaskId = 0;
  std::string TaskTitle, TaskDesc;
  TaskStateType ProgressType = TaskStateType::IsDoingTask;
  std::string QualityImgResPath;  // the card's background, such as "QualityImage/3"
  std::vector<NpcRewardTaskTargetInfo> TaskTargets;
  Rewards TaskRewards;
};

class NpcRewardTask_Module : public Module<NpcRewardTask_Module> {
 public:
  static constexpr int slotCount = 5;
  struct ModuleData {
    std::map<int, NpcRewardTaskInfo> TaskInfos;  // by their slots on the board, from 1 on
    int CurSelectTaskSlot = 1;
  };
  const NpcRewardTaskInfo* GetTaskInfoBySlot(int slot);  // null: the slot is empty
  const NpcRewardTaskInfo* Find(int task);               // by its id; null: none
  bool CheckOpen();                                      // the player can use the board: its keeper likes him enough
  // Reports a killed monster for each goal that needs it. alreadyReported: goals (TargetId) that have been reported
  // for the tasks of the town's people. A bounty can have the same goal.
  void CheckReportKillTask(const std::vector<int>& alreadyReported, int deadID);

  void Refresh() { ReqGetDayTaskInfo(); }
  void ReqGetDayTaskInfo();
  void ReqDrawDayTaskAward(int task, bool hasWatchedAd = false);  // claims the reward. An ad doubles it
  static bool IsBeingClaimed(int task);                           // the reward is requested, and there is no reply yet
  static constexpr int anySlot = -1;
  void SendReqAddUseItemToNPC(int item, int count, int npc, int slot = anySlot);  // gives a person items of the bag

  // --- for the debug tool
  void SendReqModifyTaskTime(int lastRefresh);  // sets the server's time of the last new bounties, in Unix seconds
  void SendReqSetDayTaskGM(int task);           // puts this task on the board

 private:
  void OnCreate() override;
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>&) { Refresh(); }
  void OnTasks(const TMsgReqGetDayTaskInfo&, const Ref<TMsgResGetDayTaskInfo>& reply);
  void OnAward(const TMsgReqDrawDayTaskAward& request, const Ref<TMsgResDrawDayTaskAward>& reply);
  void OnGiven(const TMsgReqUseItem&, const Ref<TMsgResUseItem>&) {}  // E_MSG_ID_CHANGE_NOTIFY tells the new favour
  void OnTimeSet(const TMsgReqModifyDayTaskTM&, const Ref<TMsgResModifyDayTaskTM>&) {}
  void OnTaskSet(const TMsgReqSetDayTaskGM&, const Ref<TMsgResSetDayTaskGM>& reply);
  void RefreshAllTasks(const Records<TUserTaskInfo>& tasks);
};
