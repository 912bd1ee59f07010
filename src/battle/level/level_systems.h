#pragma once

class WorldMgr;

void RegisterLevelSystems(
    WorldMgr& world);  // those of the room objects and the pickups, in the order in which they tick
