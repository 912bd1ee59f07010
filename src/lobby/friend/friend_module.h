#pragma once

struct Friend_Module {
  static inline bool IsShowTrue = false;  // not after a run has ended
};
