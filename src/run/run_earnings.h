// What a player earns in a run. The client computes it, and lobby/bag sends it to the server.
#pragma once

#include <vector>

#include "shell/events/prop_data.h"

struct LMEvent_OnGameOver;

int BeansOf(const LMEvent_OnGameOver& run, int maps);  // maps: how many maps the player has reached
// The items as the window's icons show them: in stacks of the bag's size, and at most 30 stacks of each item.
// tickets: ad tickets that the player got during the run.
std::vector<PropData> StacksOf(const LMEvent_OnGameOver& run, int tickets);
// The items that the player gets in the end, with the beans as one of them. An activity may multiply both.
// beanTimes: 2 after an ad, otherwise 1. The ad adds the beans only once more, also if an activity has doubled them.
std::vector<PropData> CollectedItems(std::vector<PropData> items, int beans, int beanTimes);

// Stores the reward on this device for the case that the client ends before the player collects it.
void StoreReward(const LMEvent_OnGameOver& run);
// Stores what the player would get if the run were lost now. Call this when a fight begins, and when no hero is left
// alive. If the run is cut off, the player gets this reward: the device has ended the game, or the battle server is
// silent.
void StoreRewardOfLostRun();
