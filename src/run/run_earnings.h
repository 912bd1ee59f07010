// What a run earns its player. The client computes it, and the bag takes it home (lobby/bag).
#pragma once

#include <vector>

#include "shell/events/prop_data.h"

struct LMEvent_OnGameOver;

int BeansOf(const LMEvent_OnGameOver& run, int maps);  // so many has he reached
// What the window's icons show: no stack is larger than in the bag, and nothing has more than 30 of them.
std::vector<PropData> StacksOf(const LMEvent_OnGameOver& run, int tickets);
// What he gets in the end: during an activity it is several times as much, and for an ad he gets the beans twice.
std::vector<PropData> Collected(std::vector<PropData> items, int beans, int beanTimes);
