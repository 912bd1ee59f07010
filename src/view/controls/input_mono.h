// Reads the player's controls once per rendered frame and tells the logic. Main thread.
#pragma once

#include "platform/engine/node.h"
#include "platform/fixed.h"

class InputMono : public Component {
 public:
  static inline bool firesByKey = false;                 // F, too
  bool Enable = true;                                    // false while the stick on the screen is held
  void SetJoyDir(TSVector2 dirJoy) { DirJoy = dirJoy; }  // offset by radius

 private:
  void Update() override;
  TSVector2 DirJoy;
};
