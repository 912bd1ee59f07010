// What open and closed windows add to a frame, and how long it takes to open one.
#include <benchmark/benchmark.h>

#include <set>

#include "lobby/bag/backpack_module.h"
#include "lobby/services/service_log.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "proto/enums.h"
#include "proto/zone.h"
#include "run/hud/battle_panel.h"
#include "support/config.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"

void RegisterBag(Windows& windows);

namespace {

struct Plain_Panel : CPanelBase {
  ChildArray<Text> texts{this, "texts/text", 100};
  ChildArray<Image> images{this, "images/image", 100};
};

// A number of different windows, which all listen to the notification "news".
struct Screen {
  explicit Screen(std::size_t count) {
    for (const char* const name : {"UIRoot", "PanelTop"}) Node::Create(name).Add<Rectangle>();
    std::set<std::string_view> usedClasses = {"BackPack_Control"};  // the real one is opened below
    Windows windows;
    for (const auto& row : GamePanelList::windowClass()) {
      if (!row.ClassName || GamePanelList::NeedCache(row.id) || ids.size() == count) continue;
      if (!usedClasses.insert(row.ClassName).second) continue;
      const WindowClass* const real = Windows::Find(row.ClassName);  // not null if a client ran before in this process
      windows.Add<Plain_Panel>(row.ClassName, real ? real->UI_Prefab_Path.c_str() : row.ClassName, {"news"});
      ids.push_back(row.id);
    }
    for (const PanelType id : ids) App_Panel::Instance().ShowWindow(id);
    for (int i = 0; i < 3; ++i) Engine::RunFrame();
  }
  ~Screen() {
    Engine::Quit();
    App_Panel::DestroyUI();
    ModuleBase::ClearAllData();
  }
  std::vector<PanelType> ids;
};

// Target: 1 us.
void FrameWithClosedWindows(benchmark::State& state) {
  const Screen screen(60);
  for (const PanelType id : screen.ids) App_Panel::Instance().CloseWindow(id);
  for (auto _ : state) Engine::RunFrame();
}
BENCHMARK(FrameWithClosedWindows);

// Without any notification. Target: 5 us.
void FrameWithOpenHud(benchmark::State& state) {
  const Screen screen(0);
  Node& node = Node::Create("hud", Node::Find("UIRoot"));
  node.Add<Rectangle>();
  Battle_Panel& hud = node.Add<Battle_Panel>();
  hud.Initialize();
  hud.Open();
  for (int i = 0; i < 3; ++i) Engine::RunFrame();
  for (auto _ : state) Engine::RunFrame();
}
BENCHMARK(FrameWithOpenHud);

// Target: 2 us.
void NotificationToTwentyWindows(benchmark::State& state) {
  const Screen screen(20);
  for (auto _ : state) CUIFrame::SendNotification("news");
}
BENCHMARK(NotificationToTwentyWindows);

// The window has 200 widgets, and has been built before. Target: 100 us.
void WindowOpenedAndClosed(benchmark::State& state) {
  const Screen screen(1);
  for (auto _ : state) {
    App_Panel::Instance().CloseWindow(screen.ids[0]);
    App_Panel::Instance().ShowWindow(screen.ids[0]);
  }
}
BENCHMARK(WindowOpenedAndClosed)->Unit(benchmark::kMicrosecond);

// 20 changes of a bag with 130 slots come in a frame. The window is updated once for all of them. Target: 300 us.
void BagChangedTwentyTimes(benchmark::State& state) {
  // The rows of Global: a bag has 130 slots, and a page shows 24.
  LoadConfig("[Global]\niID sParam1\n2001 130\n2002 24\n[Item]\niID sName sIcon iQuality\n7 bread bread 1\n");
  for (const char* const name : {"UIRoot", "PanelTop"}) Node::Create(name).Add<Rectangle>();
  Windows windows;
  RegisterBag(windows);
  const auto change = [](int slot, int count) {
    const auto item = Make<TChangeItem>();
    item->usIndex = slot;
    item->iID = 7;
    item->iCurCnt = count;
    const auto kind = Make<TChangeTypeInfo>();
    kind->usType = NotifyType_Item;
    kind->astChangeItemlist = {item};
    const auto changes = Make<TMsgChangeNotify>();
    changes->astChangeTypeList = {kind};
    ProtoController::simuRecvMsg(E_MSG_ID::E_MSG_ID_CHANGE_NOTIFY, changes);
  };
  BackPack_Module::GetModule();
  for (int slot = 0; slot < 130; ++slot) change(slot, 1);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_BackPack);
  int count = 0;
  for (auto _ : state) {
    ++count;
    for (int slot = 0; slot < 20; ++slot) change(slot, count % 90 + 1);
    Engine::RunFrame();
  }
  ServiceLog::Take();
  Engine::Quit();
  App_Panel::DestroyUI();
  ModuleBase::ClearAllData();
}
BENCHMARK(BagChangedTwentyTimes)->Unit(benchmark::kMicrosecond);

}  // namespace
