// The people of the town and their tasks.
#pragma once

#include "lobby/requests.h"

struct NPCTask_Module {
  static void SendReqQueryTaskInfo() { Requests::Make("NPCTask_Module.SendReqQueryTaskInfo"); }
  static void SetNPCCreated() { Requests::Make("NPCTask_Module.SetNPCCreated"); }  // the town is built anew
};
