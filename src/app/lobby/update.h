// The files that the lobby server calls current. None, unless somebody names some:
//   server.Keeps<CurrentFiles>().all = {file};
#pragma once

#include <string>

#include "proto/zone.h"

class LobbyServer;
class WebServer;

struct CurrentFiles {
  Records<TResFileData> all;
};

// These data of the game are current from now on, and the web server has them.
void Publish(LobbyServer& lobby, WebServer& web, const std::string& data);
