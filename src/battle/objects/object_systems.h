// The systems of the room objects and the pickups.
#pragma once

class WorldMgr;

void RegisterLevelSystems(WorldMgr& world);  // in the order in which they tick
