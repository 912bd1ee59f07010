// All events for the screen, for files that handle many of them. To post a single event, include its own header.
#pragma once

#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/windows.h"
