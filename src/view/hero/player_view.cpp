#include "view/hero/player_view.h"

#include "battle/entity/player.h"

void PlayerView::BindView(Ref<BaseEntity> entity) {
  OnBaseBindView(entity);
  OnEntityBindView();
  if (MakeModel("ModelPrefab/Hero/entity" + std::to_string(entity->IDType))) TellBound();
}
