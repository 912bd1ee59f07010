// The files that the lobby server calls current. None, unless a test names some:
//   server.Keeps<CurrentFiles>().all = {file};
#pragma once

#include "proto/zone.h"

struct CurrentFiles {
  Records<TResFileData> all;
};
