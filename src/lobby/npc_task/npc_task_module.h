// The people of the town: who knows the player and how well, what they want of him, when the traveller is away, and
// what the merchant sells. The town's world reads copies of it (battle/town/town_run.h, BattleRun::npcs and tasks).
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
struct TMsgChangeNotify;
struct TMsgReqHHZStoreRefresh;
struct TMsgResHHZStore;
struct TMsgResHHZStoreRefresh;
struct TMsgZeroTimeNotify;

class NPCTask_Module : public Module<NPCTask_Module> {
 public:
  struct ModuleData {
    Records<TBaseNpcInfo> NpcFavoInfos;  // by their ids
    Records<TUserTaskInfo> TaskList;     // as the server lists them
    int CurNpcID = 0;                    // who talks to the player, and about what
    Ref<TUserTaskInfo> CurTaskInfo;
    std::map<int, bool> wasFinished;      // as the server last said of each task
    Ref<TTumeimeiInfo> TumeimeiInfo;      // of the traveller; none before the server has told
    bool isTourRefused = false;           // he has been told, and is not told again
    Records<TItemInfo> AwardItemList;     // given, and not shown yet
    Records<TChangeItem> ChangeItem;      // of who has got to know the player, and has not been shown yet
    Records<TChangeItem> ChangeItemLv;    // of who likes him better
    bool isDailyAwardBoxCreated = false;  // it stands in the town
  };
  struct Meeting {  // that the player has asked the server something about
    Weak<Component> scene;
    int leaver = 0;  // goes when the server has agreed, or else a refused task could never be done. 0: nobody
    bool IsSceneThere() const;
    void SendAway() const;
  };
  static bool IsNPC(int id) { return id >= 2000 && id <= 3999; }
  Ref<TUserTaskInfo> GetTaskByID(int task);  // or none
  Records<TUserTaskInfo> AcceptedTasks();    // those that are done, too
  static void SetCurNpcID(int npc, Ref<TUserTaskInfo> task);
  static void SetNPCCreated();  // the town is built anew

  // --- people and their tasks
  void Refresh() { SendReqQueryTaskInfo(); }
  static void SendReqQueryTaskInfo();  // of all whom the player knows, and then their tasks
  void SendReqQueryNpcBaseInfo(int npc);
  void SendReqAddNpc(int npc);    // he knows the player from now on: for the debug tool
  void SendReqGetTaskInfo();      // all of them
  void FinishTalk(int lastLine);  // over the task that CurNpcID spoke of
  static void SendReqReportTaskProgress(int kind, int desire, int value) { SendProgress(kind, desire, value, {}); }
  static void RefreshCostTask();  // he owns other things

  // --- the traveller, her day's award, and the animals that come with her (traveller.cpp)
  void SendGetTumeimeiNpcInfo();
  static void SendDispatchTour(int item, int count);
  static void SendNpcDaliyAward(bool doubled);
  void SendDoAnimalEvent(int option);

  // --- the merchant
  void SendReqHHZStore();
  void SetStore(const TMsgResHHZStore& store);
  static void SendReqHHZStoreRefresh(bool free);  // for an ad
  static void TakeFromShelf(int sale);            // which the player has asked for

 private:
  void OnCreate() override;
  void Forget() override;
  void ParseChangeNtf(const Ref<TMsgChangeNotify>& news);
  void OnZeroTime(const Ref<TMsgZeroTimeNotify>&);
  void OnPeople(const TMsgReqQueryAllNpcBaseInfo&, const Ref<TMsgResQueryAllNpcBaseInfo>& answer);
  void OnPerson(const TMsgReqQueryNpcBaseInfo&, const Ref<TMsgResQueryNpcBaseInfo>& answer);
  void OnAdded(const TMsgReqAddNpc&, const Ref<TMsgResAddNpc>& answer);
  void OnTasks(const TMsgReqGetTaskInfo& request, const Ref<TMsgResGetTaskInfo>& answer);
  void OnAccepted(const TMsgReqAcceptTask& request, const Ref<TMsgResAcceptTask>& answer, Meeting meeting);
  void OnProgress(const TMsgReqReportTaskProgress&, const Ref<TMsgResReportTaskProgress>& answer, Meeting meeting);
  void OnAward(const TMsgReqGetTaskInfo& request, const Ref<TMsgResDrawTaskAward>& answer, Meeting meeting);
  static void SendProgress(int kind, int desire, int value, Meeting meeting);
  static void DropAward(const Records<TItemInfo>& items);  // before the hero
  void ShowAward(const Records<TItemInfo>& items);
  void Tell(const std::vector<int>& tasks);
  void SetState(int id, E_TASK_STATE state);
  void OnTour(const TMsgReqGetTumeimeiNpcInfo&, const Ref<TMsgResGetTumeimeiNpcInfo>& answer);
  void OnDispatched(const TMsgReqDispatchTour&, const Ref<TMsgResDispatchTour>& answer);
  void OnDayAward(const TMsgReqGetNpcDayAward& request, const Ref<TMsgResGetNpcDayAward>& answer);
  void OnAnimalEvent(const TMsgReqDoAnimalEvent&, const Ref<TMsgResDoAnimalEvent>& answer);
  void OnNewStore(const TMsgReqHHZStoreRefresh&, const Ref<TMsgResHHZStoreRefresh>& answer);
  void Learn(const Ref<TBaseNpcInfo>& person);
  void SetTour(Ref<TTumeimeiInfo> now);
  void ChangeTour(void (*change)(TTumeimeiInfo& tour));
  void TellWorld();
  static void AskAgainIn(int64_t seconds);
  void CreateDailyAwardBox();
  static void CreateAnimalNPC(int animal, bool atExit);
};
