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
  CompleteCopy_Single,
  SaveFriend,
  CommitMaterial,
  CompleteCopy_Team
};
enum class TaskTargetShowType { Text, Model, Image };
// The same values as E_TASK_STATE.
enum class TaskStateType { NoGetTask, IsDoingTask, CanGetReward, AlreadyGetReward };

struct NpcRewardTaskTargetInfo {  // one of a bounty's goals
  explicit NpcRewardTaskTargetInfo(const TSimpleDesire& desire);

  int TargetId, CurProgress, TargetProgress;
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
    std::map<int, NpcRewardTaskInfo> TaskInfos;  // by their places on the board, from 1 on
    int CurSelectTaskSlot = 1;
  };
  const NpcRewardTaskInfo* GetTaskInfoBySlot(int slot);  // null: the place is empty
  const NpcRewardTaskInfo* Find(int task);               // by its id; null: none
  bool CheckOpen();                                      // the board's keeper likes the player enough
  // Reports a killed monster for each goal that wants it. `alreadyReported` has goals (desire ids) that the tasks of
  // the town's people have in common with the bounties: they have been reported for those already.
  void CheckReportKillTask(const std::vector<int>& alreadyReported, int deadID);

  void Refresh() { ReqGetDayTaskInfo(); }
  void ReqGetDayTaskInfo();
  void ReqDrawDayTaskAward(int task, bool doubled);  // doubled: an ad was watched
  static bool IsBeingClaimed(int task);              // the reward is requested, and there is no reply yet
  // Gives a person an item from this slot of the bag. -1: from any slot.
  void SendReqAddUseItemToNPC(int item, int count, int npc, int slot);

  // --- for the debug tool
  void SendReqModifyTaskTime(int lastRefresh);  // sets the server's time of the last new bounties, in Unix seconds
  void SendReqSetDayTaskGM(int task);           // puts this task on the board

 private:
  void OnCreate() override;
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>&) { Refresh(); }
  void OnTasks(const TMsgReqGetDayTaskInfo&, const Ref<TMsgResGetDayTaskInfo>& answer);
  void OnAward(const TMsgReqDrawDayTaskAward& request, const Ref<TMsgResDrawDayTaskAward>& answer);
  void OnGiven(const TMsgReqUseItem&, const Ref<TMsgResUseItem>&) {}  // E_MSG_ID_CHANGE_NOTIFY tells the new favour
  void OnTimeSet(const TMsgReqModifyDayTaskTM&, const Ref<TMsgResModifyDayTaskTM>&) {}
  void OnTaskSet(const TMsgReqSetDayTaskGM&, const Ref<TMsgResSetDayTaskGM>& answer);
  void RefreshAllTasks(const Records<TUserTaskInfo>& tasks);
};
