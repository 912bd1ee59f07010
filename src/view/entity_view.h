// The view of an entity with a body: a hero, a monster, an assist, a person or a fighting trap. It has a model that
// plays the clips of the logic, weapons in its hands, a bar above it, and effects on the parts of its body.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <vector>

#include "shell/events/weapon_view_data.h"
#include "view/base_entity_view.h"
#include "view/model_mask.h"
#include "view/view_pools.h"

class HpSlider;
class SkinnedMeshRenderer;
struct LMEvent_EnityBeHit;
struct Material;

// The part of the model to which an effect is attached. The numbers are in the column iNode of the table Fx_fx.
enum class RoleDummyNodeType {
  None,
  Body,
  Effect,  // the middle of the body
  HP,
  Foot,
  Head,
  Bullet,  // where bullets hit the body
  Behind,
  Base = 9,  // the view itself
  LeftHand,
  RightHand,
  Skull
};

class EntityView : public BaseEntityView {
 public:
  Ref<ModelMask> Mask;  // the parts of the model; null: there is no model
  Weak<Node> Model;
  bool IsSelf = false;  // the own hero

  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;
  void SetActive(bool active) override;
  void OnAddFollowEntity(BaseEntityView* follower) override;

  // --- hits, and the numbers that rise from the entity
  void BeHit(const LMEvent_EnityBeHit& hit);
  virtual void UpdateExp(FP originValue, int originLevel, FP curValue, int curLevel, FP curMax);
  void MaxHpChange(int64_t before, int64_t after, int64_t current);
  void ShowMpSlider(int value);  // a number such as "MP+5" rises from the own hero

  // --- weapons. A weapon has up to five models, each for another mount: right hand, left hand, two in the middle, back
  void ShowWeapon();  // the weapon in the entity's row of the table Character_Char
  void ChangeMainWeapon(const WeaponViewData& old, const WeaponViewData& now);
  void ChangeSecondaryWeapon(const WeaponViewData& old, const WeaponViewData& now);
  void ChangeWeaponScale(float scale);
  void ShowWeaponObj(bool show);  // hides the weapons while a hero uses a tool, such as an axe

  // --- effects
  Node* GetKetNode(RoleDummyNodeType part) const;     // the "key node". Null: for None, or there is no model
  Node& NodeForEffect(RoleDummyNodeType part) const;  // without this part: the middle of the body, or else the view
  void PlayEffect(int fxID, Quaternion rotation, ViewPool::Callback callback = {});
  // Of a weapon: isActive when the hero takes it into his hand, otherwise when he puts it away.
  void PlayActiveDisableEffect(bool isActive, int fxID);
  void DestroyActiveFxOnDisableEff();  // ends the effect of the active weapon. The logic never asks for this

  void StartInvisible();
  void ResumeVisible();

 protected:
  void OnEntityBindView();  // after OnBaseBindView
  // Adds the model. False: there is no template for the path, or it has no ModelMask.
  bool MakeModel(const std::string& path, float scale = 1, const char* nameInLog = "MonsterView");
  virtual const char* SliderPath() const { return "Prefab/UI/HpSlider"; }
  virtual void InitSlider();
  virtual bool IsSliderVisible() const;
  void UpdateSliderVisibility();  // shows or hides the bar. Call it whenever IsSliderVisible() may have changed
  Weak<HpSlider> mHpSlider;

 private:
  // weapon: null for ShowWeapon(), whose models are never replaced by others.
  void CreateWeaponGo(const std::vector<std::string>& paths, const WeaponViewData* weapon);
  void ClearWeaponGo(const WeaponViewData& weapon);
  Node* MountOf(std::size_t index) const;

  static constexpr std::size_t mountCount = 5;
  std::array<Weak<Node>, mountCount> mWeaponRoots;   // the mounts that had a weapon so far
  std::array<Weak<Node>, mountCount> mWeaponDict;    // the weapon's model at each mount
  std::array<bool, mountCount> mSecondWeaponDict{};  // true: this mount once had a weapon that comes with a second one
  EffectHandle ActiveEffectGo, DisableEffectGo;      // see PlayActiveDisableEffect()
  // While the entity is invisible: the materials that its model had before.
  std::vector<std::pair<Weak<SkinnedMeshRenderer>, Ref<Material>>> originalMaterials;
};
