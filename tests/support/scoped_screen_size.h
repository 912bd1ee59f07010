// Changes the size of the screen as long as this object exists. Create it before the client or the window that has to
// fit.
#pragma once

#include "core/framework/game_updater.h"
#include "platform/device.h"

struct ScreenSize {
  int width, height;  // pixels
};

class ScopedScreenSize {
 public:
  explicit ScopedScreenSize(ScreenSize size) { Set(size); }
  ~ScopedScreenSize() { Set(before); }
  ScopedScreenSize(const ScopedScreenSize&) = delete;

 private:
  static void Set(ScreenSize size) {
    Screen::width = size.width;
    Screen::height = size.height;
    CGameMgr::Instance().Init();  // reads the new size
  }
  const ScreenSize before{Screen::width, Screen::height};
};
