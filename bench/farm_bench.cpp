// What the farm adds to a frame of the town: the time without plots, and with all 18 of them sown.
#include <benchmark/benchmark.h>

#include "app/lobby/farm.h"
#include "support/lobby_test.h"

namespace {

// A rendered and a logic frame. Target: the plots add at most 50 us.
void FarmFrame(benchmark::State& state) {
  LobbyServer server;
  RegisterFeatures(server);
  constexpr int seed = 1001;
  server.On(E_MSG_ID::E_MSG_ID_QUERY_FARM_INFO, [&](LobbyClient& client, const TMsgReqQueryFarmInfo&) {
    const auto farm = Make<TMsgRspQueryFarmInfo>();
    for (int id = 1; id <= int(state.range()); ++id) {
      const auto soil = Make<TSoilInfo>();
      soil->iSoilID = id;
      soil->iStatus = EN_SOIL_STATUS_USEING;
      soil->iPlantID = seed;
      soil->uiNextStageTime = 1'000'000;
      farm->vSoilList.push_back(soil);
    }
    client.SendReply(E_MSG_ID::E_MSG_ID_QUERY_FARM_INFO, farm);
  });
  constexpr int64_t uin = 77;  // the player's account
  LobbyPlayer player(server.port, uin, [&] { server.PollUntilIdle(); });
  player.EnterTown();
  player.RunSeconds(5);
  for (auto _ : state) player.RunFrame(0.066);
}
BENCHMARK(FarmFrame)->Arg(0)->Arg(18)->Unit(benchmark::kMicrosecond);

}  // namespace
