// Writing and reading a typical record of ten fields, and what the official protocol-buffers library takes for the
// same.
#include <benchmark/benchmark.h>

#include <memory>

#include "proto/account.h"
#include "proto/role.h"
#include "record.pb.h"

namespace {

template <class Profile, class Prop>
void Fill(Profile&& set, Prop&& prop) {
  set("勇敢的冒险者", 1, "portrait/1002", 123456, 880, 880, 37, 98765, 12);
  prop(12, 3);
}

Ref<TBasic> Ours() {
  const auto record = Make<TBasic>();
  Fill(
      [&](const char* name, int gender, const char* url, int64_t coins, int64_t diamonds, int64_t amount, int level,
          int64_t experience, int64_t bean) {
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

official::TBasic Official() {
  official::TBasic official;
  Fill(
      [&](const char* name, int gender, const char* url, int64_t coins, int64_t diamonds, int64_t amount, int level,
          int64_t experience, int64_t bean) {
        official.set_sname(name), official.set_geneder(gender), official.set_sheadurl(url), official.set_ucoins(coins);
        official.set_udiamonds(diamonds), official.set_udiamonamt(amount), official.set_nlevel(level);
        official.set_nexperince(experience), official.set_ubean(bean);
      },
      [&](int64_t id, int64_t number) {
        auto& prop = *official.add_vecbasicprop();
        prop.set_iid(id), prop.set_inum(number);
      });
  return official;
}

void WriteRecord(benchmark::State& state) {
  const auto record = Ours();
  for (auto _ : state) benchmark::DoNotOptimize(record->Encoded());
}
BENCHMARK(WriteRecord);

void WriteRecordWithOfficialLibrary(benchmark::State& state) {
  const auto record = Official();
  for (auto _ : state) benchmark::DoNotOptimize(record.SerializeAsString());
}
BENCHMARK(WriteRecordWithOfficialLibrary);

void ReadRecord(benchmark::State& state) {
  const std::string bytes = Ours()->Encoded();
  for (auto _ : state) {
    const auto back = Make<TBasic>();
    back->ReadFrom(bytes);
    benchmark::DoNotOptimize(back->uBean);
  }
}
BENCHMARK(ReadRecord);

void ReadRecordWithOfficialLibrary(benchmark::State& state) {
  const std::string bytes = Official().SerializeAsString();
  for (auto _ : state) {
    const auto back = std::make_unique<official::TBasic>();  // kept by whoever asked, like ours
    if (!back->ParseFromString(bytes)) state.SkipWithError("not read");
  }
}
BENCHMARK(ReadRecordWithOfficialLibrary);

}  // namespace
