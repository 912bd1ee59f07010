// What people and the day's board want of a player, as the tables have it, and how far he is.
#pragma once

#include "app/lobby/lobby_server.h"
#include "proto/enums.h"
#include "proto/task.h"

struct RunAlone {     // of one account
  bool isOn = false;  // until the town asks for his weapons: its end may have been lost
};

Ref<TUserTaskInfo> TaskOf(int id);
void Advance(TUserTaskInfo& task, int kind, int desire = 0, int victim = 0);  // 0: whatever it wants of that kind
void CountGoods(const LobbyAccount& account, TUserTaskInfo& task);            // for what is to be delivered
// Takes what was to be delivered, and gives the reward, twice for an ad: in a run alone the hero finds it at his feet,
// and the client asks for what he picks up. 0, or the code of the refusal.
int Claim(LobbyClient& client, TUserTaskInfo& task, Records<TItemInfo>& given, bool hasWatchedAd = false);
