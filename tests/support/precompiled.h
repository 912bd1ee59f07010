// What nearly every test includes.
#pragma once

#include <gmock/gmock.h>

#include "precompiled.h"
