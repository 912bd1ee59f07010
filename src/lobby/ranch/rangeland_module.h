// The ranch's data and requests.
#pragma once

#include "lobby/module.h"
#include "lobby/requests.h"

enum E_RANGELAND_TYPE { E_RANGELAND_UPGRADE, E_RANGELAND_FEED };  // the pages of its window

class Rangeland_Module : public Module<Rangeland_Module> {
 public:
  struct ModuleData {
    int iFodderNum = 0;  // in its store
  };
  static void GrazeAnimation(int egg) { Requests::Make("Rangeland_Module.GrazeAnimation " + std::to_string(egg)); }
  static void OpenRangelandPanel(E_RANGELAND_TYPE page) {
    Requests::Make("Rangeland_Module.OpenRangelandPanel " + std::to_string(page));
  }
};
