#include "boot/client_windows.h"

#include "lobby/town/town_scene.h"
#include "run/hud/hud.h"
#include "run/run_windows.h"
#include "ui/windows/common_windows.h"
#include "view/entity_templates.h"
#include "view/model_mask.h"

// Declares a function such as RegisterMail(windows) for each feature of the town that has windows.
#define FEATURE(name) void Register##name(Windows& windows);
#define WINDOWS(name) FEATURE(name)
#define ANSWERS(name)  // has no windows
#include "lobby/features.inc"
#undef FEATURE

void RegisterWindows() {
  Windows windows;
  RegisterCommonWindows(windows);
  RegisterHudWindows(windows);
  RegisterRunWindows(windows);
#define FEATURE(name) Register##name(windows);  // calls these functions
#include "lobby/features.inc"
#undef FEATURE
#undef WINDOWS
#undef ANSWERS
  RegisterModelTemplates();
  RegisterEntityTemplates();
  RegisterTownViews();
}
