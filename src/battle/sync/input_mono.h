// Reads the player's controls once per rendered frame and tells the logic. Main thread.
#pragma once

#include <vector>

#include "platform/engine/node.h"
#include "platform/fixed.h"

// The buttons of the battle's screen, the fire button first.
struct SkillBtns {
  struct Button {
    bool triggered = false;  // since it was last asked
    bool longPress = false;
    int touchState = 0;
  };
  std::vector<Button> buttons = std::vector<Button>(4);
};

class InputMono : public Component {
 public:
  bool Enable = true;                                    // false while the stick on the screen is held
  void SetJoyDir(TSVector2 dirJoy) { DirJoy = dirJoy; }  // offset by radius
  SkillBtns Skills;

 private:
  void Update() override;
  TSVector2 DirJoy;
};
