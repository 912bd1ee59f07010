// The main function of all test programs. A test fails if the client reports an exception that the test doesn't take.
#include <gtest/gtest.h>

#include <unistd.h>

#include <filesystem>

#include "battle/world/battle_context.h"
#include "boot/cores/cores.h"
#include "config/cells.h"
#include "core/config/save_local_data.h"
#include "lobby/services/service_log.h"
#include "platform/device.h"
#include "platform/local_random.h"
#include "platform/net/network.h"
#include "support/failures.h"

namespace {

class EachTest : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override {
    TakeFailures();       // of threads that have outlived the test before. This test isn't to blame for them
    ResetLoggedErrors();  // damaged cells are only logged once
    ServiceLog::Take();   // forgets the calls of the test before
    BattleContext::Publish([](BattleContext& run) { run = {}; });
    LocalRandom::Seed(1);  // so that a test always does the same
    // What the player of the test before has not received yet.
    for (const char* const pending : {"run_rewards", "kept_pick_ups"}) {
      if (!SaveLocalData::HasKey(pending)) continue;
      SaveLocalData::DeleteKey(pending);
      SaveLocalData::Save();
    }
  }
  void OnTestEnd(const testing::TestInfo&) override {
    for (const std::string& failure : TakeFailures()) ADD_FAILURE() << "unexpected failure: " << failure;
  }
};

}  // namespace

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  // A new folder for stored data: not that of the user, of an earlier run, or of another test program.
  const auto data = std::filesystem::path(CLIENT_DATA) /
                    (std::filesystem::path(arguments[0]).filename().string() + "." + std::to_string(getpid()));
  std::filesystem::remove_all(data);
  std::filesystem::create_directories(data);
  Folders::persistent = data.string();
  Folders::cache = data / "cache";
  LMDataOcean::raisePriority = false;        // other tests run at the same time
  IsNetworkReachable = [] { return true; };  // tests only use servers on this machine
  RecordFailures();
  testing::UnitTest::GetInstance()->listeners().Append(new EachTest);
  const int result = RUN_ALL_TESTS();
  std::error_code ignored;  // a file may still be in use
  std::filesystem::remove_all(data, ignored);
  return result;
}
