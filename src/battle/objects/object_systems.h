#pragma once

#include <vector>

#include "platform/object.h"

class ISystem;

// Creates the world's systems for room objects, pickups, people, fighting traps and hazards, in the order in which they
// tick.
std::vector<Ref<ISystem>> CreateLevelSystems();
