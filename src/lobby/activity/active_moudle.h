#pragma once

struct Active_Moudle {
  static inline int RewardRadio = 1;                      // of the battle to come
  static double GetActiveResidueTime(int) { return -1; }  // seconds; there are no activities yet
};
