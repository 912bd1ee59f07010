// Every test program starts here. A failure that reaches the log without a test expecting it fails that test.
#include <gtest/gtest.h>

#include "platform/device.h"
#include "shell/nodes/cores.h"
#include "support/failures.h"

namespace {

class UnexpectedFailures : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { TakeFailures(); }
  void OnTestEnd(const testing::TestInfo&) override {
    for (const std::string& failure : TakeFailures()) ADD_FAILURE() << "unexpected failure: " << failure;
  }
};

}  // namespace

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  Folders::persistent = CLIENT_DATA;  // never the data of whoever starts this
  LMDataOcean::raisePriority = false;
  RecordFailures();
  testing::UnitTest::GetInstance()->listeners().Append(new UnexpectedFailures);
  return RUN_ALL_TESTS();
}
