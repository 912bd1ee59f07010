// A component of each model with a body. It knows the parts of the model on which weapons and effects are mounted, and
// changes the look of the body. The parts below "rotate" turn with the model in windows.
#pragma once

#include <map>
#include <optional>

#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "view/materials/body_material.h"

enum class GameBattleElementEnum;

class ModelMask : public Component {
 public:
  // Below "points" are places around the model. Below "rotate" is the body, which is animated, with the weapons.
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

  // --- the look of the body
  void SetEntity();  // the model belongs to a view, and not to a window: gives it a material of its own
  void Hitted();     // a white flash of 0.3 s
  void SetGray(bool gray);
  void SetTexture(const std::string& path);
  void AddElement(GameBattleElementEnum element) { ++elements[element]; }  // such as fire. Only counted, not shown
  void RemoveElement(GameBattleElementEnum element) { --elements[element]; }
  int CountOf(GameBattleElementEnum element) const;
  Ref<Texture> BodyTexture() const { return mShaderBase ? mShaderBase->CurTexture : nullptr; }  // of SetTexture()

 private:
  void Update() override;
  std::optional<ModelMaterialNormal> mShaderBase;  // the body's material. Empty before SetEntity()
  std::map<GameBattleElementEnum, int> elements;
  double mHittedTime = -1;  // s, unscaled, when the flash began; -1: there is none
};

void RegisterModelTemplates();  // the templates of bodies and weapons
