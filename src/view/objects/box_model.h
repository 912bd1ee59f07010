// Models of boxes, whose lid opens.
#pragma once

#include "platform/engine/animator.h"

inline Animator* LidOf(const Node* model) {  // null for none
  const Node* const lid = model ? model->ChildIf("child/baoxiang") : nullptr;
  return lid ? lid->Get<Animator>() : nullptr;
}
