// The headers that nearly all tests include.
#pragma once

#include <gmock/gmock.h>

#include <precompiled.h>  // that of the client. With quotes, it would be this file
