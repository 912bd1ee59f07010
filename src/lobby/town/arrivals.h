// Puts people and heroes into the town.
#pragma once

#include <vector>

#include "platform/object.h"
#include "proto/forward.h"

struct MLEvent_EntityBirth;

// Creates the people whom the server lists. Those who are in the town already stay as they are.
void CreateLobbyNPC(const std::vector<Ref<TBaseNpcInfo>>& people);
void CreateSubmitNPC(const Ref<TUserTaskInfo>& task);  // creates the person to whom the player hands in a finished task
void EntityBirthShow(MLEvent_EntityBirth birth);       // shows a hero at the gate, or hides him
