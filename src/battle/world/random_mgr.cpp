#include "battle/world/random_mgr.h"

#include "platform/failure.h"
#include "platform/text.h"

// Per thread, since a test may run a game on each of several threads.
static thread_local RandomMgr* current = nullptr;

RandomMgr::RandomMgr() { current = this; }
RandomMgr::~RandomMgr() {
  if (current == this) current = nullptr;
}

RandomMgr& RandomMgr::Get() {
  if (!current) throw Failure("no game is running to draw numbers for");
  return *current;
}

static void CheckBounds(auto min, auto max) {
  if (max < min) throw Failure(Format("'{0}' cannot be greater than {1}.", min, max));
}

// Returns a number from min to max - 1, or min if max isn't above it.
int RandomMgr::Range(int min, int max) {
  const int64_t span = int64_t(max) - min;
  return span <= 1 ? min : int(min + int64_t(Next()) % span);
}

uint32_t RandomMgr::Range(uint32_t min, uint32_t max) {
  CheckBounds(min, max);
  return min == max ? min : min + Next() % (max - min);
}

FP RandomMgr::Range(FP min, FP max) {
  CheckBounds(min, max);
  const FP share = FP(Next() % 1000) / 1000;
  return (max - min) * share + min;
}

void RandomMgr::RollbackTo(int frame) {
  const auto saved = SnapshotDic.find(frame);
  if (saved == SnapshotDic.end()) throw Failure(Format("no state was saved for frame {0}", frame));
  SetSeed(saved->second);
}
