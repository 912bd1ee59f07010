// Writes and reads records of the protocol, and the same with the official protocol-buffers library. One record is a
// player's profile with ten fields, the other is the notification with the inputs of four players, which comes in every
// frame of a team battle.
#include <benchmark/benchmark.h>

#include <memory>

#include "proto/account.h"
#include "proto/frame_sync.h"
#include "proto/role.h"
#include "record.pb.h"

namespace {

// Fills the profile of either library: calls `set` with the values of its fields, and `prop` with those of the record
// in its list. So both libraries write the same values.
template <class Profile, class Prop>
void Fill(Profile&& set, Prop&& prop) {
  set("勇敢的冒险者", 1, "portrait/1002", 123456, 880, 880, 37, 98765, 12);
  // Must be called just once: OurProfile replaces its list in `prop`, while OfficialProfile
  // appends to it, so a second call would make the two records differ.
  prop(12, 3);
}

Ref<TBasic> OurProfile() {
  const auto record = Make<TBasic>();
  Fill(
      [&](const char* name, int gender, const char* url, int64_t coins, int64_t diamonds, int64_t amount, int level,
          int64_t experience, int64_t bean) {
        // The values come by position. Coins, diamonds and amount are neighbours of the same type,
        // so the compiler would not notice if their order differed from the call in Fill.
        record->sName = name, record->Geneder = uint8_t(gender), record->sHeadUrl = url, record->uCoins = coins;
        record->uDiamonds = diamonds, record->uDiamonAmt = amount, record->nLevel = int16_t(level);
        record->nExperince = experience, record->uBean = bean;
      },
      [&](int64_t id, int64_t number) {
        record->vecBasicProp = {Make<TBasicProp>()};
        record->vecBasicProp[0]->iID = id, record->vecBasicProp[0]->iNum = number;
      });
  return record;
}

official::TBasic OfficialProfile() {
  official::TBasic official;
  Fill(
      [&](const char* name, int gender, const char* url, int64_t coins, int64_t diamonds, int64_t amount, int level,
          int64_t experience, int64_t bean) {
        official.set_sname(name), official.set_geneder(gender), official.set_sheadurl(url), official.set_ucoins(coins);
        official.set_udiamonds(diamonds), official.set_udiamonamt(amount), official.set_nlevel(level);
        official.set_nexperince(experience), official.set_ubean(bean);
      },
      [&](int64_t id, int64_t number) {
        // The message owns the new element, and the reference only serves to fill it.
        auto& prop = *official.add_vecbasicprop();
        prop.set_iid(id), prop.set_inum(number);
      });
  return official;
}

// Both builders of the push take their numbers from here, so that the libraries get equal work.
// The ids of the players run from 10'000'001 to 10'000'004.
constexpr int players = 4, frame = 4155;
constexpr int64_t firstPlayer = 10'000'001, pressedAt = 1'700'000'000'000;

Ref<TNotifySync> OurPush() {
  const auto push = Make<TNotifySync>();
  const auto group = Make<TOneGroupFrameData>();
  for (int i = 0; i < players; ++i) {
    // Each player needs records of his own: the list holds references, so a shared one would show
    // the values of the last player four times.
    const auto action = Make<TPlayerInputAction>();
    action->mousePosX = 1200 + i, action->mousePosY = -340, action->inputDirX = 707, action->inputDirY = 707;
    action->touchState = 1, action->isInputFire = true;
    const auto input = Make<TFrameOnePlayerInput>();
    input->IsMiss = false, input->PlayerId = firstPlayer + i, input->FrameID = frame, input->timeStamp = pressedAt;
    input->PlayerInput = Make<TPlayerInputData>();
    input->PlayerInput->playerInputAction = action;
    group->FrameData.push_back(input);
  }
  // With a single group, its frame is also the highest one in the push.
  group->FrameID = push->MaxFrameID = frame;
  push->OneGroupFrameData = {group};
  return push;
}

official::TNotifySync OfficialPush() {
  official::TNotifySync push;
  auto& group = *push.add_onegroupframedata();
  for (int i = 0; i < players; ++i) {
    auto& input = *group.add_framedata();
    input.set_ismiss(false), input.set_playerid(firstPlayer + i), input.set_frameid(frame);
    input.set_timestamp(pressedAt);
    // The mutable accessors create the nested messages on first use, which takes the place of the
    // two Make calls in OurPush.
    auto& action = *input.mutable_playerinput()->mutable_playerinputaction();
    action.set_mouseposx(1200 + i), action.set_mouseposy(-340), action.set_inputdirx(707), action.set_inputdiry(707);
    // A field that tracks presence is written once it has been set, even to zero. So the calls for
    // `skillid` and `islongpress` can matter for the bytes.
    action.set_skillid(0), action.set_touchstate(1), action.set_islongpress(false), action.set_isinputfire(true);
  }
  group.set_frameid(frame), push.set_maxframeid(frame);
  return push;
}

template <class Record>
void WriteRecord(benchmark::State& state, const Ref<Record>& record) {
  // Nobody uses the result, so without DoNotOptimize the compiler could drop work that is to be
  // measured.
  for (auto _ : state) benchmark::DoNotOptimize(record->Encoded());
}
template <class Record>
void WriteOfficial(benchmark::State& state, const Record& record) {
  for (auto _ : state) benchmark::DoNotOptimize(record.SerializeAsString());
}

template <class Record>
void ReadRecord(benchmark::State& state, const Ref<Record>& record) {
  // Encoded once before the loop, so that only reading is timed. Each library reads bytes it has
  // written itself, so these benchmarks don't compare the two encodings.
  const std::string bytes = record->Encoded();
  for (auto _ : state) {
    // A new record for each pass: nothing is left in it from the pass before, and the time
    // includes creating and releasing it.
    const auto back = Make<Record>();
    back->ReadFrom(bytes);
    benchmark::DoNotOptimize(back.Get());
  }
}
template <class Record>
void ReadOfficial(benchmark::State& state, const Record& record) {
  const std::string bytes = record.SerializeAsString();
  for (auto _ : state) {
    const auto back = std::make_unique<Record>();  // on the heap, like ours
    // Bytes that can't be parsed turn the result into an error, so that a failed read isn't
    // reported as a fast one.
    if (!back->ParseFromString(bytes)) state.SkipWithError("not read");
    benchmark::DoNotOptimize(back.get());
  }
}

// The macro puts the argument into the call of the function, so the record is built anew for each
// run, but before the timed loop. `profile` only becomes a part of the benchmark's name.
BENCHMARK_CAPTURE(WriteRecord, profile, OurProfile());
BENCHMARK_CAPTURE(WriteOfficial, profile, OfficialProfile());
BENCHMARK_CAPTURE(ReadRecord, profile, OurProfile());
BENCHMARK_CAPTURE(ReadOfficial, profile, OfficialProfile());
BENCHMARK_CAPTURE(WriteRecord, push, OurPush());
BENCHMARK_CAPTURE(WriteOfficial, push, OfficialPush());
BENCHMARK_CAPTURE(ReadRecord, push, OurPush());
BENCHMARK_CAPTURE(ReadOfficial, push, OfficialPush());

}  // namespace
