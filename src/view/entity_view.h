// The view of who lives in the battle: heroes, monsters, assists, people and traps. It has a figure whose clips the
// battle's minds play, and on which weapons and effects are mounted.
#pragma once

#include <string>

#include "view/base_entity_view.h"
#include "view/model_mask.h"

// A part of the figure, as effect rows name it.
enum class RoleDummyNodeType {
  None,
  Body,
  Effect,
  HP,
  Foot,
  Head,
  Bullet,
  Behind,
  Base = 9,
  LeftHand,
  RightHand,
  Skull
};

class EntityView : public BaseEntityView {
 public:
  Ref<ModelMask> Mask;  // of the figure. The logic hands it back to the main core
  Weak<Node> Model;     // the figure
  bool IsSelf = false;  // the own hero

  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;
  void OnAddFollowEntity(BaseEntityView* follower) override;
  Node* GetKetNode(RoleDummyNodeType index) const;     // null for none
  Node& NodeForEffect(RoleDummyNodeType index) const;  // there, or else as near to it as can be

 protected:
  void OnEntityBindView();  // after OnBaseBindView
  // Puts the figure on it. Without one, or without a mask on it, the battle never hears of this view.
  bool MakeModel(const std::string& path, float scale = 1);
};
