// Where the player stands in the tutorial battle. The guide sets it on the main thread, every thread may read it.
#pragma once

#include <atomic>

enum class EBattleGuideStep {
  EGuide_ControlJoyStick,
  EGuide_Aattack,
  EGuide_Skill,
  EGuide_Finish,
  EGuide_PickAxe = 1000
};

class BattleGuideManager {
 public:
  static BattleGuideManager& Instance() {
    static BattleGuideManager instance;
    return instance;
  }
  std::atomic<bool> isStart = false;  // the tutorial battle is running
  std::atomic<bool> IsEnding = false;
  std::atomic<EBattleGuideStep> CurGuideStep = EBattleGuideStep::EGuide_ControlJoyStick;
  EBattleGuideStep GetCurGuideStep() const { return CurGuideStep; }
};
