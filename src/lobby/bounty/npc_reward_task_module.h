// The day's bounties, which hang on a board in the town, and gifts to its people.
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

enum class TaskEvtType {
  Dialogue = 1001,
  KillMonster,
  CompleteCopy_Single,
  SaveFriend,
  CommitMaterial,
  CompleteCopy_Team
};
enum class TaskTargetShowType { Text, Model, Image };
enum class TaskStateType { NoGetTask, IsDoingTask, CanGetReward, AlreadyGetReward };

struct NpcRewardTaskTargetInfo {  // what it wants
  explicit NpcRewardTaskTargetInfo(const TSimpleDesire& desire);

  int TargetId, CurProgress, TargetProgress;
  std::string TargetName;
  TaskEvtType EvtType;
  TaskTargetShowType showType = TaskTargetShowType::Text;
  std::string ProgTargetShowResPath;         // the model of a figure, or an item's icon
  Vector3 UIScale{1, 1, 1}, UIPos{0, 0, 0};  // of the model
  int KillMonsterRoleId = -1;                // whose death counts

 private:
  void ShowFigure();
  void ShowItem(int item);
};

struct NpcRewardTaskInfo {
  int TaskId = 0;
  std::string TaskTitle, TaskDesc;
  TaskStateType ProgressType = TaskStateType::IsDoingTask;
  std::string QualityImgResPath;
  std::vector<NpcRewardTaskTargetInfo> TaskTargets;
  Rewards TaskRewards;
};

class NpcRewardTask_Module : public Module<NpcRewardTask_Module> {
 public:
  static constexpr int slots = 5;
  struct ModuleData {
    std::map<int, NpcRewardTaskInfo> TaskInfos;  // by their slots, from 1
    int CurSelectTaskSlot = 1;
  };
  const NpcRewardTaskInfo* GetTaskInfoBySlot(int slot);  // or none
  const NpcRewardTaskInfo* Find(int task);
  bool CheckOpen();                                                               // who pays them knows the player
  void CheckReportKillTask(const std::vector<int>& alreadyReported, int deadID);  // by their desires

  void Refresh() { ReqGetDayTaskInfo(); }
  void ReqGetDayTaskInfo();
  void ReqDrawDayTaskAward(int task, bool doubled);
  static bool IsBeingClaimed(int task);                                 // and the server has not answered
  void SendReqAddUseItemToNPC(int item, int count, int npc, int slot);  // a gift; -1: from no slot of the bag
  void SendReqModifyTaskTime(int lastRefresh);                          // these two for the debug tool
  void SendReqSetDayTaskGM(int task);

 private:
  void OnCreate() override;
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>&) { Refresh(); }
  void OnTasks(const TMsgReqGetDayTaskInfo&, const Ref<TMsgResGetDayTaskInfo>& answer);
  void OnAward(const TMsgReqDrawDayTaskAward& request, const Ref<TMsgResDrawDayTaskAward>& answer);
  void OnGiven(const TMsgReqUseItem&, const Ref<TMsgResUseItem>&) {}  // what became of it comes as news of that person
  void OnTime(const TMsgReqModifyDayTaskTM&, const Ref<TMsgResModifyDayTaskTM>&) {}
  void OnSet(const TMsgReqSetDayTaskGM&, const Ref<TMsgResSetDayTaskGM>& answer);
  void RefreshAllTasks(const Records<TUserTaskInfo>& tasks);
};
