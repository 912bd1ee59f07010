// Who comes into the town. The server says who lives there (the town's people module calls this), and what became of
// tasks may bring others.
#pragma once

#include <vector>

#include "platform/object.h"
#include "proto/forward.h"

struct MLEvent_EntityBirth;

void CreateLobbyNPC(const std::vector<Ref<TBaseNpcInfo>>& people);  // those who are here already stay as they are
void EntityBirthShow(MLEvent_EntityBirth birth);                    // a hero comes in from the gate, or goes
void CreateSubmitNPC(const Ref<TUserTaskInfo>& task);               // who takes it now that it is done
