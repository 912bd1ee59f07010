// The systems of the room objects and the pickups.
#pragma once

#include <vector>

#include "platform/object.h"

class ISystem;

std::vector<Ref<ISystem>> LevelSystems();  // in the order in which they tick
