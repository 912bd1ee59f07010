#include "boot/client_windows.h"

#include "lobby/town/town_scene.h"
#include "run/hud/hud.h"
#include "run/run_windows.h"
#include "ui/windows/common_windows.h"
#include "view/entity_templates.h"
#include "view/model_mask.h"

#define FEATURE(name) void Register##name(Windows& windows);
#define WINDOWS(name) FEATURE(name)
#define ANSWERS(name)
#include "lobby/features.inc"
#undef FEATURE

void RegisterWindows() {
  Windows windows;
  RegisterCommonWindows(windows);
  RegisterHudWindows(windows);
  RegisterRunWindows(windows);
#define FEATURE(name) Register##name(windows);
#include "lobby/features.inc"
#undef FEATURE
#undef WINDOWS
#undef ANSWERS
  RegisterModelTemplates();
  RegisterEntityTemplates();
  RegisterTownViews();
}
