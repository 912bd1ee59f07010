// The views of pickups: gold, items, weapons, skills and boxes on the floor. The logic moves them, also to the hero who
// picks them up.
#pragma once

#include "config/row.h"
#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "view/objects/object_view.h"

class CGameObjFoodBaseView : public ObjectView {  // gold, experience and energy
 protected:
  void Update() override;
};

// The pickups that a hero takes by pressing the button.
class InteractivePickupView : public CGameObjFoodBaseView {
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

class CGameObjFoodView4001 : public InteractivePickupView {  // an item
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

class CGameObjFoodView4002 : public CGameObjFoodView4001 {  // a weapon, which bobs up and down
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void OnCache() override;

 private:
  void Update() override;
  void MakeWeapon(int id);
  void MakeStand();
  Weak<Node> model;
  float floated_High = 0, floated_Low = 0;  // the limits of the model's height (z, since its parent lies on its back)
  bool isUp = false;                        // the model is rising
};

class CGameObjFoodView6001 : public InteractivePickupView {  // a skill
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  Child<SpriteRenderer> sprite{this, "meshparent/sprite"};
};

class CGameObjFoodView7001 : public InteractivePickupView {  // a box
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  void OnPressReply(int code) override;
  Child<Node> meshparent{this, "meshparent"};
  Weak<Animator> Animat;
};

class CSkillGoodsView1077 : public BaseEntityView {  // an object that a spell has made, with an effect of its own
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
