// The views of pickups: gold, items, weapons, skills and boxes on the floor. The logic moves them, also to the hero who
// picks them up.
#pragma once

#include "config/row.h"
#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "view/objects/object_view.h"

class PickupBaseView : public ObjectView {  // gold, experience and energy
 protected:
  void Update() override;
};
using CGameObjFoodBaseView = PickupBaseView;  // old name

// Pickups that a hero takes with his button.
class InteractivePickupView : public PickupBaseView {
 public:
  InteractivePickupView() { AutoDeleteView = true; }
  void SetNameShow(bool show) override;
  void EffectShow(bool show) { effectparent->SetActive(show); }  // a glow, which is visible together with the name

 protected:
  template <class Label, class Pickup>
  void CreateName(const char* path, const Pickup& pickup) {  // hidden until the own hero is in reach
    auto* const label = AddLabel<Label>(path);
    if (label) label->Init(pickup, *this);
    mNameCtrl = label;
    SetNameShow(false);
    ListenToPresses();
  }
  void OnPressReply(int code) override;
  static constexpr int notEnoughGold = 1;  // the only code that the logic sends for pickups

 private:
  void ListenToPresses();
  Child<Node> effectparent{this, "effectparent"};
};

class ItemPickupView : public InteractivePickupView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 protected:
  void SetQualityEffShow(int quality);  // from 1 to 5, or noQualityEffect
  static constexpr int noQualityEffect = 0;
  Child<Node> modelParent{this, "modelParent"};
  Child<SpriteRenderer> sprite{this, "meshparent/sprite"};

 private:
  ChildArray<Node> QualityEffList{this, "effectparent/quality", 5};  // a glow for each quality
};
using CGameObjFoodView4001 = ItemPickupView;  // old name

class WeaponPickupView : public ItemPickupView {  // the weapon bobs up and down
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void OnCache() override;

 private:
  void Update() override;
  void MakeWeapon(int id);
  void MakeStand();
  Weak<Node> model;
  float highest = 0, lowest = 0;  // the limits of the model's height (z, since its parent lies on its back)
  bool isRising = false;
};
using CGameObjFoodView4002 = WeaponPickupView;  // old name

class SkillPickupView : public InteractivePickupView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  Child<SpriteRenderer> sprite{this, "meshparent/sprite"};
};
using CGameObjFoodView6001 = SkillPickupView;  // old name

class BoxPickupView : public InteractivePickupView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  void OnPressReply(int code) override;
  Child<Node> meshparent{this, "meshparent"};
  Weak<Animator> Animat;
};
using CGameObjFoodView7001 = BoxPickupView;  // old name

class SpellTrailView : public BaseEntityView {  // a piece of the trail that a spell leaves
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
using CSkillGoodsView1077 = SpellTrailView;  // old name
