/*
 * Keeps the list of data files that clients are told to download. PublishTables() zips the tables,
 * puts the archive on the web server and makes it the only entry of the list. OnQuery() sends the
 * list as it is at that moment.
 */
#include "app/lobby/update.h"

#include <cstdio>

#include "app/lobby/lobby_server.h"
#include "app/web_server.h"
#include "platform/formats/digest.h"
#include "platform/formats/zip.h"

using enum E_MSG_ID;

static void OnQuery(LobbyClient& client, const TMsgReqResDownload&) {
  const auto reply = Make<TMsgResResDownload>();
  reply->vecResFileData = client.server.GetData<CurrentFiles>().all;
  client.SendReply(E_MSG_ID_RES_DOWNLOAD, reply);
}

void RegisterUpdate(LobbyServer& server) { server.On(E_MSG_ID_RES_DOWNLOAD, OnQuery); }

static std::string CheckSum(const std::string& bytes) {
  char text[9];  // 8 digits, and the end
  // Pads with zeros on the left: 0x1a2b becomes "00001a2b".
  std::snprintf(text, sizeof text, "%08x", Crc32(bytes));
  return text;
}

void PublishTables(LobbyServer& lobby, WebServer& web, const std::string& data) {
  constexpr const char* path = "/all_table_data.zip";
  const std::string archive = MakeZip({{"data.bytes", data, {}}});
  web.Put(path, {{.bytes = archive}});
  const auto file = Make<TResFileData>();
  file->eResType = E_RES_PKG_TYPE_CONF;
  file->sUrl = web.Url(path);
  file->iFileSize = int(archive.size());
  // One checksum covers the archive, the other the unpacked bytes.
  file->sZipCRC = CheckSum(archive);
  file->sCRC = CheckSum(data);
  lobby.GetData<CurrentFiles>().all = {file};
}
