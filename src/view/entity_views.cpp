/*
 * Binding stores the entity, lets the subclass build its model, tells the logic of the view, and
 * then runs the subclass's hook, which announces the animator.
 */
#include "view/entity_views.h"

#include "shell/events/views.h"
#include "shell/post.h"

void BaseEntityView::BindView(Ref<BaseEntity> entity) {
  EntityBinded = entity;
  MakeModel();  // before the logic, which reads it, hears of the view
  X2LBridge::Post(MLEvent_EntityOnBind{.Entity = entity, .View = Ref<BaseEntityView>(this)});
  OnEntityBindView();
}

void BaseEntityView::UnbindView() { EntityBinded = nullptr; }

void EntityView::MakeModel() { Mask = Ref(&GetNode().Add<ModelMask>()); }

// EntityBinded must be set already, as the event carries it.
void EntityView::OnEntityBindView() {
  X2LBridge::Post(LMEvent_AnimatorOnBind{.Entity = EntityBinded, .View = Ref(&GetNode().Add<MarlAnimatorView>())});
}
