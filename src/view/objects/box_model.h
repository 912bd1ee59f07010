// The models of boxes have a lid, whose animator has the state "open". "baoxiang" is pinyin for a treasure chest.
#pragma once

#include "platform/engine/animator.h"

inline Animator* LidOf(const Node* model) {  // null: no model, or a model without a lid
  const Node* const lid = model ? model->FindChild("child/baoxiang") : nullptr;
  return lid ? lid->Get<Animator>() : nullptr;
}
