// Reading a config blob of the real size, and looking up its rows.
#include <chrono>
#include <cstdio>
#include <random>

#include "config.pb.h"
#include "config/tables.h"
#include "core/config/frame_application.h"
#include "platform/engine/assets.h"

namespace {

// The median of some runs, in seconds.
template <class Function, class Prepare = void (*)()>
double Measure(
    Function function, Prepare prepare = [] {}) {
  std::vector<double> times;
  for (int i = 0; i < 15; ++i) {
    prepare();
    const auto start = std::chrono::steady_clock::now();
    function();
    times.push_back(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  std::ranges::nth_element(times, times.begin() + 7);
  return times[7];
}

bool Report(const char* what, double value, const char* unit, bool met, const char* target) {
  std::printf("%-44s %9.1f %-5s target %-12s %s\n", what, value, unit, target, met ? "met" : "MISSED");
  return met;
}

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

}  // namespace

int main() {
  const std::string bytes = MakeBlob(100'000);
  std::printf("a blob of %.1f MB with 100,000 rows\n", double(bytes.size()) / 1e6);

  std::string loaded;  // which the blob keeps
  const double ours = Measure([&] { ConfigBlob blob(std::move(loaded)); }, [&] { loaded = bytes; });
  const double official = Measure([&] {
    official::TAllGameCfg config;
    if (!config.ParseFromString(bytes)) std::abort();
  });
  bool met = Report("decoding", ours * 1e3, "ms", ours <= 0.1, "<= 100 ms");
  met &=
      Report("the official library's time against ours", official / ours, "times", official >= 3 * ours, ">= 3 times");

  Assets::Provide(FrameApplication::DATATABLE_FILE_PATH_LOCAL, bytes);
  DataTableMgr::Instance().Init(false);
  const CDT_Item& items = CDTMgr::Instance().DT_Item;
  constexpr int lookups = 1'000'000;
  int found = 0;
  const double lookup = Measure([&] {
                          for (int i = 0; i < lookups; ++i) found += items.GetItemByID(i * 37 % 7000) ? 1 : 0;
                        }) /
                        lookups;
  met &= Report("a lookup among 1,000 rows", lookup * 1e9, "ns", lookup <= 300e-9 && found != 0, "<= 300 ns");
  return met ? 0 : 1;
}
