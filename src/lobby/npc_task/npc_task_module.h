// The people of the town (NPCs): how much each of them likes the player, their tasks for him, the traveller's tours,
// and the merchant's goods. The logic core reads copies of this: BattleContext::npcs, BattleContext::tasks and
// TownContext.
#pragma once

#include <map>

#include "core/framework/module.h"
#include "platform/engine/node.h"
#include "proto/bag.h"
#include "proto/enums.h"
#include "proto/messages.h"
#include "proto/npc.h"
#include "proto/task.h"

struct TChangeItem;
struct TTaskInfo;
struct TMsgChangeNotify;
struct TMsgReqHHZStoreRefresh;
struct TMsgResHHZStore;
struct TMsgResHHZStoreRefresh;
struct TMsgZeroTimeNotify;

class NPCTask_Module : public Module<NPCTask_Module> {
 public:
  struct ModuleData {
    Records<TBaseNpcInfo> NpcFavoInfos;   // the people that the server has listed, sorted by id
    Records<TUserTaskInfo> TaskList;      // in the server's order
    int CurNpcID = 0;                     // the person who talks to the player
    Ref<TUserTaskInfo> CurTaskInfo;       // the task that they talk about; null: none
    std::map<int, bool> wasFinished;      // by task id: the player had finished it in the server's last list
    Ref<TTumeimeiInfo> TumeimeiInfo;      // the traveller's tour and daily award; null: not known yet
    bool isTourRefused = false;           // the last query of the tour was refused, and the player has seen a tip
    Records<TItemInfo> AwardItemList;     // awards that the player has got, but not seen in a window yet
    Records<TChangeItem> ChangeItem;      // new acquaintances, each for a window that the player hasn't seen yet
    Records<TChangeItem> ChangeItemLv;    // the same for people who like him more than before
    bool isDailyAwardBoxCreated = false;  // the traveller's award stands in the town, in a box
  };
  // What happens when the server has accepted the result of a talk.
  struct AfterTalk {
    Weak<Component> scene;  // the launcher of the town or the run in which they talked
    int leaver = 0;         // the person who disappears then; 0: nobody
    bool IsSameScene() const;
    void RemoveLeaver() const;
  };
  static bool IsNPC(int id) { return id >= 2000 && id <= 3999; }  // animals are NPCs, too
  Ref<TUserTaskInfo> GetTaskByID(int task);                       // null: the server doesn't list it
  Records<TUserTaskInfo> AcceptedTasks();                         // without those that are only offered
  // Sets who talks to the player, and about which task (null: none). Call it before WindowID_NpcTaskPanel opens.
  static void SetCurNpcID(int npc, Ref<TUserTaskInfo> task);
  static void SetNPCCreated();  // a new town is being built: it has no award box

  // --- people and their tasks
  void Refresh() { SendReqQueryTaskInfo(); }
  static void SendReqQueryTaskInfo();     // requests all people, and then their tasks
  void SendReqQueryNpcBaseInfo(int npc);  // requests one person
  void SendReqAddNpc(int npc);            // makes a person know the player. For the debug tool
  void SendReqGetTaskInfo();              // requests all tasks
  // Call it when the player has heard all of the talk about CurTaskInfo. Accepts a new task, or reports what the talk
  // has reached and draws the award. `lastLine` is an id in DT_NPCDialog; 0: the person had nothing to say.
  void FinishTalk(int lastLine);
  // Reports progress of a goal. kind: an E_TASK_TARGET_TYPE. desire: the goal's iDesireId. value: depends on the kind,
  // for example the killed monster's id.
  static void SendReqReportTaskProgress(int kind, int desire, int value) { SendProgress(kind, desire, value, {}); }
  static void RefreshCostTask();  // counts the items of deliveries again. Called when the player's items have changed

  // --- the traveller, her daily award, and the animals that come with her (traveller.cpp)
  void SendGetTumeimeiNpcInfo();                      // requests her state
  static void SendDispatchTour(int item, int count);  // gives her an item, and she leaves for a tour
  static void SendNpcDaliyAward(bool doubled);        // takes the award. Doubled: an ad was watched
  void SendDoAnimalEvent(int option);                 // the player's choice in the animal's event

  // --- the merchant (in other names: HHZ, DiQi)
  void SendReqHHZStore();  // requests the merchant's goods
  void SetStore(const TMsgResHHZStore& store);
  static void SendReqHHZStoreRefresh(bool free);  // requests new goods. Free: an ad was watched
  static void RemoveFromStore(int sale);          // the player is buying this offer of DT_SaleItem

 private:
  void OnCreate() override;
  void ClearData() override;
  void ParseChangeNtf(const Ref<TMsgChangeNotify>& notification);
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>&);
  void OnPeople(const TMsgReqQueryAllNpcBaseInfo&, const Ref<TMsgResQueryAllNpcBaseInfo>& reply);
  void OnPerson(const TMsgReqQueryNpcBaseInfo&, const Ref<TMsgResQueryNpcBaseInfo>& reply);
  void OnNpcAdded(const TMsgReqAddNpc&, const Ref<TMsgResAddNpc>& reply);
  void OnTasks(const TMsgReqGetTaskInfo& request, const Ref<TMsgResGetTaskInfo>& reply);
  void OnTaskAccepted(const TMsgReqAcceptTask& request, const Ref<TMsgResAcceptTask>& reply, AfterTalk afterTalk);
  void OnProgress(const TMsgReqReportTaskProgress&, const Ref<TMsgResReportTaskProgress>& reply, AfterTalk afterTalk);
  // The request for an award has the same type as that for the list of tasks, but another message id.
  void OnTaskAward(const TMsgReqGetTaskInfo& request, const Ref<TMsgResDrawTaskAward>& reply, AfterTalk afterTalk);
  static void SendProgress(int kind, int desire, int value, AfterTalk afterTalk);
  void AcceptTask(const TTaskInfo& row);
  int FindLeaver(const TUserTaskInfo& task, const TTaskInfo& row);
  void HandInTask(const TUserTaskInfo& task, const TTaskInfo& row, int lastLine);
  static void DropAward(const Records<TItemInfo>& items);  // in a run: before the hero, or straight to him in a team
  void ShowAward(const Records<TItemInfo>& items);
  void PublishTasks(const std::vector<int>& tasks);
  void SetTaskState(int task, E_TASK_STATE state);
  void OnTour(const TMsgReqGetTumeimeiNpcInfo&, const Ref<TMsgResGetTumeimeiNpcInfo>& reply);
  void OnDispatched(const TMsgReqDispatchTour&, const Ref<TMsgResDispatchTour>& reply);
  void OnDayAward(const TMsgReqGetNpcDayAward& request, const Ref<TMsgResGetNpcDayAward>& reply);
  void OnAnimalEvent(const TMsgReqDoAnimalEvent&, const Ref<TMsgResDoAnimalEvent>& reply);
  void OnNewStore(const TMsgReqHHZStoreRefresh&, const Ref<TMsgResHHZStoreRefresh>& reply);
  void OnPersonUpdated(const Ref<TBaseNpcInfo>& person);
  void SetTour(Ref<TTumeimeiInfo> tour);
  void ChangeTour(void (*change)(TTumeimeiInfo& tour));
  void PublishLists();
  static void QueryTourIn(int64_t seconds);
  void CreateDailyAwardBox();
  static void CreateAnimalNPC(int animal, bool atExit);
};
