// Collects what the client reports for the player's achievements:
//   const AchievementReports reports(server);
//   ...
//   EXPECT_THAT(reports.kinds, ElementsAre(EN_ACHI_TYPE_CATCH_ANIMAL));
#pragma once

#include <vector>

#include "app/lobby/lobby_server.h"
#include "proto/museum.h"

struct AchievementReports {
  explicit AchievementReports(LobbyServer& server) {
    server.On(E_MSG_ID::E_MSG_ID_REPORT_ACHI, [this](LobbyClient& client, const TMsgReqReportAchi& report) {
      kinds.push_back(EN_ACHI_TYPE(report.iAchiType));
      client.SendReply(E_MSG_ID::E_MSG_ID_REPORT_ACHI, Make<TMsgRspReportAchi>());
    });
  }
  AchievementReports(const AchievementReports&) = delete;
  std::vector<EN_ACHI_TYPE> kinds;
};
