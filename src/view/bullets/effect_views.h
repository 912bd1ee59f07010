// The views of area effects.
#pragma once

#include "view/base_entity_view.h"

class EffectView : public BaseEntityView {
 public:
  bool AutoDelView = false;  // of its template: it goes by itself, and may outlive its effect
  void BindView(Ref<BaseEntity> entity) override;
};
