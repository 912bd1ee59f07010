// All that the player reads and presses, for who hands it on. Who posts one event includes its own header.
#pragma once

#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/windows.h"
