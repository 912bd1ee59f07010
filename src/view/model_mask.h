// On every figure: where on it things are mounted, and the body that moves. What stands in "rotate" turns with it.
#pragma once

#include <map>
#include <optional>

#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "view/materials/body_material.h"

enum class GameBattleElementEnum;

class ModelMask : public Component {
 public:
  // The first child of a figure holds its points, the second one the body.
  Child<Node> BodyCenter{this, "points/BodyCenter"}, BulletHitMask{this, "points/BulletHitMask"},
      BehindMask{this, "points/BehindMask"}, EffectMask{this, "points/EffectMask"}, FootMask{this, "points/FootMask"},
      HeadMask{this, "points/HeadMask"}, SkullMask{this, "points/SkullMask"},
      HeadTopEffect{this, "points/HeadTopEffect"}, HPMask{this, "points/HPMask"}, ZeroMask{this, "points/ZeroMask"},
      SpecialHitMask{this, "points/SpecialHitMask"};
  Child<ClipPlayer> AnimatorBodyObj{this, "rotate/body"};
  Child<Node> Body{this, "rotate/body"}, RotateMask{this, "rotate"};
  Child<Node> RightWeapon{this, "rotate/body/RightWeapon"}, LeftWeapon{this, "rotate/body/LeftWeapon"},
      CenterWeapon{this, "rotate/body/CenterWeapon"}, CenterWeapon1{this, "rotate/body/CenterWeapon1"},
      BehindWeapon{this, "rotate/body/BehindWeapon"}, LeftBullet{this, "rotate/body/LeftBullet"};

  // --- what the body looks like, for whom it belongs to from SetEntity on
  void SetEntity();
  void Hitted();  // it flashes
  void SetGray(bool gray);
  void SetTexture(const std::string& path);
  void AddElement(GameBattleElementEnum element) { ++elements[element]; }  // burning or frozen: counted, not shown
  void RemoveElement(GameBattleElementEnum element) { --elements[element]; }
  int CountOf(GameBattleElementEnum element) const;
  Ref<Texture> BodyTexture() const { return mShaderBase ? mShaderBase->CurTexture : nullptr; }

 private:
  void Update() override;
  std::optional<ModelMaterialNormal> mShaderBase;
  std::map<GameBattleElementEnum, int> elements;
  double mHittedTime = -1;  // s, unscaled; below 0: it does not flash
};

void ListModels();  // the templates of figures and weapons
