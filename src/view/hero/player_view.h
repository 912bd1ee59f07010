// The view of a hero: the own one, or a team mate's.
#pragma once

#include "view/entity_view.h"

class PlayerView : public EntityView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
