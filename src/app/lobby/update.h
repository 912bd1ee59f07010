// The newest data files of the game. Clients with other versions download them. There are none by default:
//   server.GetData<CurrentFiles>().all = {file};
#pragma once

#include <string>

#include "proto/zone.h"

class LobbyServer;
class WebServer;

struct CurrentFiles {  // of the server
  Records<TResFileData> all;
};

// Makes these tables the newest ones, and puts them on the web server. data: the bytes of the file with all tables.
void PublishTables(LobbyServer& lobby, WebServer& web, const std::string& data);
