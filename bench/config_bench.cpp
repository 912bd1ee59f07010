// Reading a config blob of the real size, and looking up its rows.
#include <benchmark/benchmark.h>

#include <random>

#include "config.pb.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "core/config/frame_application.h"
#include "platform/engine/assets.h"

namespace {

// Rows of random values in all sheets, 1,000 of them in the sheet of items.
std::string MakeBlob(std::size_t rows) {
  using namespace google::protobuf;
  std::mt19937 random(1);
  official::TAllGameCfg config;
  const Descriptor& sheets = *config.GetDescriptor();
  for (std::size_t i = 0; i < rows; ++i) {
    const int sheet = i < 1000 ? 0 : int(1 + random() % uint32_t(sheets.field_count() - 1));
    Message& row = *config.GetReflection()->AddMessage(&config, sheets.field(sheet));
    for (int k = 0; k < row.GetDescriptor()->field_count(); ++k) {
      const FieldDescriptor* const field = row.GetDescriptor()->field(k);
      if (field->type() == FieldDescriptor::TYPE_STRING) {
        std::string text(random() % 77, 'x');
        if (random() % 4 == 0) text += "品质";
        row.GetReflection()->SetString(&row, field, text);
      } else {
        row.GetReflection()->SetInt32(&row, field, k == 0 ? int(i * 7 + 1) : int(random() % 100000));
      }
    }
  }
  return config.SerializeAsString();
}

const std::string& Bytes() {
  static const std::string bytes = MakeBlob(100'000);
  return bytes;
}

// As when the game starts, both libraries read bytes that were just loaded, into memory that hasn't been used before.
void DecodeConfig(benchmark::State& state) {
  const std::string& bytes = Bytes();
  for (auto _ : state) {
    state.PauseTiming();
    std::string loaded = bytes;  // the blob keeps it
    state.ResumeTiming();
    ConfigBlob blob(std::move(loaded));
  }
}
BENCHMARK(DecodeConfig)->Unit(benchmark::kMillisecond);

void DecodeConfigWithOfficialLibrary(benchmark::State& state) {
  const std::string& bytes = Bytes();
  for (auto _ : state) {
    state.PauseTiming();
    const std::string loaded = bytes;
    state.ResumeTiming();
    official::TAllGameCfg config;
    if (!config.ParseFromString(loaded)) state.SkipWithError("not read");
  }
}
BENCHMARK(DecodeConfigWithOfficialLibrary)->Unit(benchmark::kMillisecond);

void LookUpRow(benchmark::State& state) {
  Assets::AddFile(FrameApplication::DATATABLE_FILE_PATH_LOCAL, Bytes());
  constexpr bool isDownloaded = false;
  DataTableMgr::Instance().Init(isDownloaded);
  const CDT_Item& items = CDTMgr::Instance().DT_Item;
  int id = 0;
  for (auto _ : state) benchmark::DoNotOptimize(items.GetItemByID((id += 37) % 7000));
}
BENCHMARK(LookUpRow);

}  // namespace
