// What the farm costs the town: the same frame without plots, and with all of them sown.
#include <benchmark/benchmark.h>

#include "app/lobby/farm.h"
#include "support/lobby_test.h"

namespace {

// A picture with a logic frame. The plots may add 100 us to it.
void FarmFrame(benchmark::State& state) {
  LobbyServer server;
  ListAnswers(server);
  server.On(E_MSG_ID::E_MSG_ID_QUERY_FARM_INFO, [&](LobbyClient& client, const TMsgReqQueryFarmInfo&) {
    const auto farm = Make<TMsgRspQueryFarmInfo>();
    for (int id = 1; id <= int(state.range()); ++id) {
      const auto soil = Make<TSoilInfo>();
      soil->iSoilID = id;
      soil->iStatus = EN_SOIL_STATUS_USEING;
      soil->iPlantID = 1001;
      soil->uiNextStageTime = 1'000'000;
      farm->vSoilList.push_back(soil);
    }
    client.Answer(E_MSG_ID::E_MSG_ID_QUERY_FARM_INFO, farm);
  });
  LobbyPlayer player(server.port, 77, [&] { server.Settle(); });
  player.EnterTown();
  player.Pass(5);
  for (auto _ : state) player.Frame(0.066);
}
BENCHMARK(FarmFrame)->Arg(0)->Arg(18)->Unit(benchmark::kMicrosecond);

}  // namespace
