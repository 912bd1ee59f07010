// The windows that no feature of the town owns.
#pragma once

#include "ui/framework/windows.h"

void ListCommonWindows(Windows& windows);
