#include "view/entity_view.h"

#include "battle/entity/entity.h"
#include "core/framework/resource_mgr.h"
#include "shell/events/views.h"
#include "shell/post.h"
#include "view/animator_view.h"

// --- binding

void EntityView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  OnEntityBindView();
}

void EntityView::OnEntityBindView() {
  const auto* const living = dynamic_cast<const Entity*>(BaseEntSelf.Get());
  IsSelf = living && living->IsSelf;
  MarlAnimatorView* animator = GetNode().Get<MarlAnimatorView>();
  if (!animator) animator = &GetNode().Add<MarlAnimatorView>();
  X2LBridge::Post(LMEvent_AnimatorOnBind{.Entity = BaseEntSelf, .View = Ref(animator)});
}

bool EntityView::MakeModel(const std::string& path, float scale) {
  const Node* const original = ResourceMgr::LoadGameObj(path);
  if (!original) return false;
  Node& model = original->Clone(&GetNode());
  model.local = {.scale = {scale, scale, scale}};
  Model = &model;
  Mask = Ref(model.Get<ModelMask>());
  if (!Mask) Diagnostic::Error("[{0}] Mask == null", ClassName(typeid(*this)));
  return bool(Mask);
}

void EntityView::UnbindView() {
  if (Model) Model->Destroy();
  Mask = nullptr;
  BaseEntityView::UnbindView();
}

// --- its parts

Node* EntityView::GetKetNode(RoleDummyNodeType index) const {
  using enum RoleDummyNodeType;
  if (index == None) return nullptr;
  if (index == Base) return &GetNode();
  static const std::map<RoleDummyNodeType, Child<Node> ModelMask::*> parts = {
      {Body, &ModelMask::Body},         {Effect, &ModelMask::EffectMask},   {HP, &ModelMask::HPMask},
      {Foot, &ModelMask::FootMask},     {Head, &ModelMask::HeadMask},       {Bullet, &ModelMask::BulletHitMask},
      {Behind, &ModelMask::BehindMask}, {LeftHand, &ModelMask::LeftWeapon}, {RightHand, &ModelMask::RightWeapon},
      {Skull, &ModelMask::SkullMask},
  };
  const auto part = parts.find(index);
  if (part == parts.end()) {
    Diagnostic::Error("获取角色身体部位挂点失败 type:{0}", int(index));
    return nullptr;
  }
  return Mask ? (Mask.Get()->*part->second).Get() : nullptr;
}

Node& EntityView::NodeForEffect(RoleDummyNodeType index) const {
  if (Node* const part = GetKetNode(index)) return *part;
  Node* const middle = Mask ? Mask->EffectMask.Get() : nullptr;
  return middle ? *middle : GetNode();
}

void EntityView::OnAddFollowEntity(BaseEntityView* follower) {
  Node* const middle = Mask ? Mask->EffectMask.Get() : nullptr;
  if (!follower || !middle) return BaseEntityView::OnAddFollowEntity(follower);
  follower->UpdateSelf = false;
  follower->GetNode().SetParent(middle, true);
  follower->OnAttachToEntity(this);
}
