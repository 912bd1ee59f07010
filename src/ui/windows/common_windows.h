// The windows that belong to no feature, such as questions and the loading window.
#pragma once

#include "ui/framework/windows.h"

void RegisterCommonWindows(Windows& windows);
