// Puts people and heroes into the town. NPCTask_Module calls this for the people whom the server lists. A finished task
// can bring one more.
#pragma once

#include <vector>

#include "platform/object.h"
#include "proto/forward.h"

struct MLEvent_EntityBirth;

void CreateLobbyNPC(const std::vector<Ref<TBaseNpcInfo>>& people);  // people who are there already stay as they are
void EntityBirthShow(MLEvent_EntityBirth birth);                    // shows a hero at the gate, or hides him
void CreateSubmitNPC(const Ref<TUserTaskInfo>& task);               // creates the person who takes the finished task
