/*
 * Keeps the bounties as the server last sent them and passes the player's actions back to it. A
 * reply with a task list goes to RefreshAllTasks(), which rebuilds TaskInfos; each goal looks up
 * its picture in the config tables while it is constructed. Windows read TaskInfos and fill again
 * at the notifications sent from here. A claimed reward changes only the state of its entry,
 * without a new list.
 */
#include "lobby/bounty/npc_reward_task_module.h"

#include <algorithm>
#include <utility>

#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/bag/earnings.h"
#include "lobby/npc_task/npc_task_module.h"
#include "net/proto_controller.h"
#include "platform/text.h"
#include "proto/bag.h"
#include "proto/enums.h"
#include "proto/npc.h"
#include "proto/zone.h"
#include "ui/framework/ui_frame.h"

using enum E_MSG_ID;

// --- goals

NpcRewardTaskTargetInfo::NpcRewardTaskTargetInfo(const TSimpleDesire& desire)
    : TargetId(desire.iDesireId),
      CurProgress(desire.iCurrentNum),
      TargetProgress(desire.iDesireNum),
      TargetName(desire.sDesireName),
      EvtType(TaskEvtType(desire.iCommonId)) {
  // SetModel() reads TargetId and EvtType, so it has to run after the initialisers. Goals of the
  // other types stay texts.
  if (EvtType == TaskEvtType::KillMonster || EvtType == TaskEvtType::SaveFriend) SetModel();
  if (EvtType == TaskEvtType::CommitMaterial) SetItemIcon(desire.iItemId);
}

void NpcRewardTaskTargetInfo::SetItemIcon(int item) {
  // Set before the lookup, so a goal whose item is missing still appears as an icon goal, with its
  // name and progress.
  showType = TaskTargetShowType::Image;
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item);
  if (!row) return Diagnostic::Error("[悬赏任务] 读取道具失败 Id:{0}", item);  // "no such item"
  ProgTargetShowResPath = row->sIcon;
}

// Reads a cell such as "2|2|2".
static Vector3 ReadVector(std::string_view cell, Vector3 defaultValue) {
  // "2|2" has too few parts and gives the default. A part that can't be parsed counts as 0, so
  // "2|x|2" gives {2, 0, 2}.
  const auto parts = Split(cell, '|');
  if (parts.size() < 3) return defaultValue;
  const auto number = [&](std::size_t i) { return ParseFloat(parts[i]).value_or(0); };
  return {number(0), number(1), number(2)};
}

// sConditions is for example "1002&3&101106". Its last number is the monster to kill, or the person to save.
void NpcRewardTaskTargetInfo::SetModel() {
  showType = TaskTargetShowType::Model;
  const auto row = CDTMgr::Instance().DT_TaskDesire.GetDesire(TargetId);
  if (!row) return Diagnostic::Error("[悬赏任务] TaskDesire 读取不到条件 id:{0}", TargetId);  // "no such goal"
  // The example above gives 101106.
  const auto characterID = ParseInt(Split(row->sConditions, '&').back());
  if (!characterID) return;
  // Stored before the character is looked up, so kills are reported even if there is no model to
  // show. A person to save leaves it at -1.
  if (EvtType == TaskEvtType::KillMonster) KillMonsterRoleId = *characterID;
  const auto character = CDTMgr::Instance().DT_Character_Char.GetItemByID(*characterID);
  if (!character) return;
  ProgTargetShowResPath = character->sModelID;
  // The current value is the default, so an incomplete cell keeps the scale {1, 1, 1}.
  UIScale = ReadVector(character->sCommonUIScale, UIScale);
  UIPos = ReadVector(character->sCommonUIPosition, UIPos);
}

// --- the board

const NpcRewardTaskInfo* NpcRewardTask_Module::GetTaskInfoBySlot(int slot) {
  const auto& tasks = GetModuleData().TaskInfos;
  // The operator [] would add an empty bounty for a free slot, and the board would then show a
  // card for it.
  const auto found = tasks.find(slot);
  return found == tasks.end() ? nullptr : &found->second;
}

// The pointer leads into TaskInfos and is invalid after the next RefreshAllTasks(). Code that
// waits for something should keep the id and search again.
const NpcRewardTaskInfo* NpcRewardTask_Module::Find(int task) {
  for (const auto& [slot, info] : GetModuleData().TaskInfos) {
    if (info.TaskId == task) return &info;
  }
  return nullptr;
}

bool NpcRewardTask_Module::CheckOpen() {
  constexpr int boardKeeper = 2003;  // a person of the town
  const auto& people = NPCTask_Module::GetModule().GetModuleData().NpcFavoInfos;
  // False as well while the list of people is empty.
  return std::ranges::any_of(people, [](const auto& person) {
    const bool likesPlayer = person->iLvl > 0;
    return person->iNpcID == boardKeeper && likesPlayer && !person->bVanish;
  });
}

void NpcRewardTask_Module::RefreshAllTasks(const Records<TUserTaskInfo>& tasks) {
  auto& infos = GetModuleData().TaskInfos;
  infos.clear();
  for (const auto& task : tasks) {
    // Counted before infos[slot] adds the entry: with two bounties stored, the next one gets slot
    // 3. A sixth would get 6, which is more than slotCount, so the loop ends and the rest of the
    // list is dropped.
    const int slot = int(infos.size()) + 1;
    if (slot > slotCount) break;
    NpcRewardTaskInfo& info = infos[slot];
    info.TaskId = task->iTaskId;
    info.TaskTitle = task->sTaskName;
    info.TaskDesc = task->sTaskDesc;
    info.ProgressType = TaskStateType(task->bTaskState);
    info.QualityImgResPath = Format("QualityImage/{0}", int(task->Quality));
    info.TaskRewards = RewardsOf(task->vecAwardInfo);
    for (const auto& desire : task->vecDesire) info.TaskTargets.emplace_back(*desire);
  }
  CUIFrame::SendNotification(N::Mode_NpcRewardTask::RefreshTaskPanel);
}

void NpcRewardTask_Module::CheckReportKillTask(const std::vector<int>& alreadyReported, int deadID) {
  for (const auto& [slot, task] : GetModuleData().TaskInfos) {
    if (task.ProgressType != TaskStateType::IsDoingTask) continue;
    for (const NpcRewardTaskTargetInfo& target : task.TaskTargets) {
      const bool isReported = std::ranges::count(alreadyReported, target.TargetId) > 0;
      // If alreadyReported holds goal 7, a bounty's goal 7 is skipped, but its goal 8 for the same
      // monster is still reported. CurProgress doesn't change here; it comes with the next list.
      if (target.KillMonsterRoleId != deadID || isReported) continue;
      NPCTask_Module::SendReqReportTaskProgress(int(TaskEvtType::KillMonster), target.TargetId, deadID);
    }
  }
}

// --- the server

void NpcRewardTask_Module::OnCreate() {
  // Fetches the list again at this notification, even if the board's window is closed.
  ProtoController::addRecvCallback(E_MSG_ID_ZERO_TIME_NOTIFY, this, &NpcRewardTask_Module::OnZeroTime);
}

void NpcRewardTask_Module::ReqGetDayTaskInfo() {
  ProtoController::SendRequest(E_MSG_ID_GET_DAY_TASK_INFO, Make<TMsgReqGetDayTaskInfo>(), this,
                               &NpcRewardTask_Module::OnTasks);
}
void NpcRewardTask_Module::OnTasks(const TMsgReqGetDayTaskInfo&, const Ref<TMsgResGetDayTaskInfo>& reply) {
  // Without a reply the old list stays.
  if (reply) RefreshAllTasks(reply->vecTaskData);
}

bool NpcRewardTask_Module::IsBeingClaimed(int task) {
  TMsgReqDrawDayTaskAward claim;
  claim.iTaskId = task;
  return Earnings_Module::IsBeingClaimed(E_MSG_ID_DRAW_DAY_TASK_AWARD, claim);
}

void NpcRewardTask_Module::ReqDrawDayTaskAward(int task, bool hasWatchedAd) {
  // Ignores further presses while the first claim is waiting for its reply.
  if (IsBeingClaimed(task)) return;
  const auto request = Make<TMsgReqDrawDayTaskAward>();
  request->iTaskId = task;
  request->bAdDouble = hasWatchedAd;
  const auto* const info = Find(task);
  // The expected items come from the stored bounty. If a new list no longer has it, the claim goes
  // out without them, but bAdDouble is still set.
  if (hasWatchedAd && info)
    Earnings_Module::RequestItems(TwiceAsMuch(info->TaskRewards), E_MSG_ID_DRAW_DAY_TASK_AWARD, request, this,
                                  &NpcRewardTask_Module::OnAward);
  else
    ProtoController::SendRequest(E_MSG_ID_DRAW_DAY_TASK_AWARD, request, this, &NpcRewardTask_Module::OnAward);
  CUIFrame::SendNotification(N::Mode_NpcRewardTask::RefreshTaskPanel);  // the buttons turn grey
}

void NpcRewardTask_Module::OnAward(const TMsgReqDrawDayTaskAward& request, const Ref<TMsgResDrawDayTaskAward>& reply) {
  if (!reply) return;
  // The window shows what the server granted, not what TaskInfos promised. The request tells
  // whether an ad was watched, which adds the tickets.
  Rewards rewards = RewardsOf(reply->vecRewards);
  if (request.bAdDouble) rewards.push_back(adTickets);
  CommonReward_Module::ShowWindow(std::move(rewards));
  for (auto& [slot, task] : GetModuleData().TaskInfos) {
    // Searches by id, because the list may have been rebuilt since the claim and the task may have
    // another slot or none.
    if (task.TaskId == reply->iTaskId) task.ProgressType = TaskStateType::AlreadyGetReward;
  }
  // Sent after the state has changed, since the window reads it again when it fills.
  CUIFrame::SendNotification(N::Mode_NpcRewardTask::SuccGetReward);
  Achievement_Module::SendAchiValuereq(EN_ACHI_TYPE_FINISH_XS_TASK, 1);
}

void NpcRewardTask_Module::SendReqAddUseItemToNPC(int item, int count, int npc, int slot) {
  const auto request = Make<TMsgReqUseItem>();
  request->iItemId = item;
  request->iItemCnt = count;
  request->iNpcID = npc;
  // With anySlot this is -1, so the request names no particular slot.
  request->iIndex = slot;
  ProtoController::SendUnlessPending(E_MSG_ID_USE_ITEM, request, this, &NpcRewardTask_Module::OnGiven);
}

void NpcRewardTask_Module::SendReqModifyTaskTime(int lastRefresh) {
  const auto request = Make<TMsgReqModifyDayTaskTM>();
  request->uLastRefreshTM = lastRefresh;
  // The reply isn't used, so TaskInfos stays as it is until a list is requested again.
  ProtoController::SendRequest(E_MSG_ID_MODIFY_DAY_TASK_TM, request, this, &NpcRewardTask_Module::OnTimeSet);
}

void NpcRewardTask_Module::SendReqSetDayTaskGM(int task) {
  const auto request = Make<TMsgReqSetDayTaskGM>();
  request->iTaskId = task;
  ProtoController::SendRequest(E_MSG_ID_SET_DAY_TASK_GM, request, this, &NpcRewardTask_Module::OnTaskSet);
}
void NpcRewardTask_Module::OnTaskSet(const TMsgReqSetDayTaskGM&, const Ref<TMsgResSetDayTaskGM>& reply) {
  // This reply brings a whole list too, so it replaces all bounties and not just the one that was
  // set.
  if (reply) RefreshAllTasks(reply->vecTaskData);
}
