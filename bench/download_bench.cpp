// Files from a web server on this machine.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "app/web_server.h"
#include "boot/scenes.h"
#include "platform/device.h"
#include "platform/engine/console.h"
#include "platform/engine/engine.h"
#include "platform/formats/digest.h"
#include "resources/download/http_download_service.h"
#include "shell/app/game_boot.h"
#include "support/config.h"
#include "ui/framework/app_panel.h"

namespace {

// Downloads a file, checks it and puts it in its place. Targets: 1 s, and no frame above 5 ms meanwhile.
void DownloadHundredMegabytes(benchmark::State& state) {
  using Time = std::chrono::steady_clock;
  // Drops console output during the run, and the end of the function resets the sink.
  Console::sink = [](ConsoleLevel, const std::string&) {};
  LoadSampleGame();
  RegisterScenes();
  Scenes::Load("Boot");
  Engine::RunFrame();
  App_Panel::Instance().CloseWindow(PanelType::WindowID_DataTableUpdate);
  WebServer web;
  const std::string file(100'000'000, 'x');
  web.Put("/file", {{.bytes = file}});
  // Computed before the loop, so that the time for this checksum doesn't count as download time.
  const uint32_t crc = Crc32(file);
  double longestFrame = 0;  // ms
  for (auto _ : state) {
    // The callbacks hold a reference to this flag. The loop below leaves the scope only after one
    // of them has set it, and a failure sets it too, or the wait would never end.
    bool done = false;
    const auto service = Make<HttpDownloadService>();
    service->startDownloadService(
        {.fileURL = web.Url("/file"),
         .destPath = Folders::persistent + "/downloaded",
         .totalSize = int(file.size()),
         .max_thread_count = -1,
         .verifyCRC = crc},
        {.notifyDownloadEnd = [&](int, int, const std::string&) { done = true; },
         .notifyDownloadFailed = [&](const std::string& why) { done = true, state.SkipWithError(why.c_str()); }});
    while (!done) {
      const auto start = Time::now();
      Engine::RunFrame();
      // Taken before the sleep, so the pause isn't part of the frame. The maximum runs over all
      // iterations.
      longestFrame = std::max(longestFrame, std::chrono::duration<double, std::milli>(Time::now() - start).count());
      // Leaves the processor to other threads between frames, at the price of a little added time
      // in the result.
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }
  state.counters["longest frame, ms"] = longestFrame;
  Engine::Quit();
  Console::sink = nullptr;
}
// Real time counts because this thread sleeps between frames, and its processor time would leave
// that waiting out.
BENCHMARK(DownloadHundredMegabytes)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
