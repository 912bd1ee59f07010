#include "view/entity_views.h"

#include "shell/nodes/bridges.h"

void BaseEntityView::BindView(Ref<BaseEntity> entity) {
  EntityBinded = entity;
  X2LBridge::Post(MLEvent_EntityOnBind{.Entity = entity, .View = Ref<BaseEntityView>(this)});
  OnEntityBindView();
}

void BaseEntityView::UnbindView() { EntityBinded = nullptr; }

void EntityView::OnEntityBindView() {
  Mask = Ref(&GetNode().Add<ModelMask>());
  X2LBridge::Post(LMEvent_AnimatorOnBind{.Entity = EntityBinded, .View = Ref(&GetNode().Add<MarlAnimatorView>())});
}
