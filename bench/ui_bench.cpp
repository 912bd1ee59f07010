// What windows cost, open and closed.
#include <benchmark/benchmark.h>

#include <set>

#include "lobby/module.h"
#include "platform/engine/engine.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"

namespace {

struct Plain_Panel : CPanelBase {
  Cells<Text> texts{this, "texts/text", 100};
  Cells<Image> images{this, "images/image", 100};
};

// That many different windows, which listen to one piece of news.
struct Screen {
  explicit Screen(std::size_t count) {
    for (const char* const name : {"UIRoot", "PanelTop"}) Node::Create(name).Add<Rectangle>();
    std::set<std::string_view> known;
    Windows windows;
    for (const auto& row : GamePanelList::windowClass()) {
      if (!row.ClassName || GamePanelList::NeedCache(row.id) || ids.size() == count) continue;
      if (!known.insert(row.ClassName).second) continue;
      windows.Add<Plain_Panel>(row.ClassName, row.ClassName, {"news"});
      ids.push_back(row.id);
    }
    for (const PanelType id : ids) App_Panel::Instance().ShowWindow(id);
    for (int i = 0; i < 3; ++i) Engine::Frame();
  }
  ~Screen() {
    Engine::Quit();
    App_Panel::ForgetClient();
    ModuleBase::ForgetAll();
  }
  std::vector<PanelType> ids;
};

// Target: 1 us.
void FrameWithClosedWindows(benchmark::State& state) {
  const Screen screen(60);
  for (const PanelType id : screen.ids) App_Panel::Instance().CloseWindow(id);
  for (auto _ : state) Engine::Frame();
}
BENCHMARK(FrameWithClosedWindows);

// Target: 2 us.
void NewsToTwentyWindows(benchmark::State& state) {
  const Screen screen(20);
  for (auto _ : state) CUIFrame::SendNotification("news");
}
BENCHMARK(NewsToTwentyWindows);

// With 200 widgets, which were built before. Target: 100 us.
void WindowOpenedAndClosed(benchmark::State& state) {
  const Screen screen(1);
  for (auto _ : state) {
    App_Panel::Instance().CloseWindow(screen.ids[0]);
    App_Panel::Instance().ShowWindow(screen.ids[0]);
  }
}
BENCHMARK(WindowOpenedAndClosed)->Unit(benchmark::kMicrosecond);

}  // namespace
