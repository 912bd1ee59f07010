// Reads the player's controls in each rendered frame and sends them to the logic. Main thread.
#pragma once

#include "platform/engine/node.h"
#include "platform/fixed.h"

class InputMono : public Component {
 public:
  static inline bool firesByKey = false;                 // the key F fires, like the fire button
  bool Enable = true;                                    // reads the direction from the keys; false: from the stick
  void SetJoyDir(TSVector2 dirJoy) { DirJoy = dirJoy; }  // the stick on the screen. Length: 0 to 1

 private:
  void Update() override;
  TSVector2 DirJoy;
};
