// The people of the town and their tasks.
#pragma once

#include "lobby/requests.h"
#include "platform/text.h"
#include "proto/forward.h"

struct NPCTask_Module {
  static void SendReqQueryTaskInfo() { Requests::Make("NPCTask_Module.SendReqQueryTaskInfo"); }
  static void RefreshCostTask() { Requests::Make("NPCTask_Module.RefreshCostTask"); }  // he owns other things
  static void SetCurNpcID(int npc, const Ref<TUserTaskInfo>&) {  // whose task the next window is about
    Requests::Make(Format("NPCTask_Module.SetCurNpcID {0}", npc));
  }
  static void SendDispatchTour(int item, int count) {  // a gift that sends the traveller away
    Requests::Make(Format("NPCTask_Module.SendDispatchTour {0} {1}", item, count));
  }
  static void SendReqHHZStoreRefresh(bool free) {  // other offers of the merchant's
    Requests::Make(Format("NPCTask_Module.SendReqHHZStoreRefresh {0}", free ? 1 : 0));
  }
  static void SendNpcDaliyAward(bool doubled) {
    Requests::Make(Format("NPCTask_Module.SendNpcDaliyAward {0}", doubled ? 1 : 0));
  }
  static void SetNPCCreated() { Requests::Make("NPCTask_Module.SetNPCCreated"); }  // the town is built anew
  static void SendReqReportTaskProgress(int kind, int desire, int victim) {
    Requests::Make(Format("NPCTask_Module.SendReqReportTaskProgress {0} {1} {2}", kind, desire, victim));
  }
  static void CheckReportKillTask(const std::vector<int>& reported, int victim) {  // for what else counts kills
    Requests::Make(Format("NPCTask_Module.CheckReportKillTask {0} {1}", reported.size(), victim));
  }
};
