// The view of who lives in the battle: heroes, monsters, assists, people and traps. It has a figure whose clips the
// battle's minds play, weapons in its hands, a bar above it, and effects on the parts of its body.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <vector>

#include "shell/events/weapon_shown.h"
#include "view/base_entity_view.h"
#include "view/model_mask.h"
#include "view/view_pools.h"

class HpSlider;
class SkinnedMeshRenderer;
struct LMEvent_EnityBeHit;
struct Material;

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
  Ref<ModelMask> Mask;  // of the figure
  Weak<Node> Model;     // the figure
  bool IsSelf = false;  // the own hero

  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;
  void SetActive(bool active) override;
  void OnAddFollowEntity(BaseEntityView* follower) override;

  // --- hits, and the numbers that rise from it
  void BeHit(const LMEvent_EnityBeHit& hit);
  virtual void UpdateExp(FP originValue, int originLevel, FP curValue, int curLevel, FP curMax);
  void MaxHpChange(int64_t before, int64_t after, int64_t current);
  void ShowMpSlider(int value);

  // --- weapons. A weapon has up to five models, each with a mount of its own
  void ShowWeapon();  // of its row among the figures
  void ChangeMainWeapon(const WeaponShown& old, const WeaponShown& now);
  void ChangeSecondaryWeapon(const WeaponShown& old, const WeaponShown& now);
  void ChangeWeaponScale(float scale);
  void ShowWeaponObj(bool show);  // nobody fells a tree with a gun in his hands

  // --- effects
  Node* GetKetNode(RoleDummyNodeType index) const;     // null for none
  Node& NodeForEffect(RoleDummyNodeType index) const;  // there, or else as near to it as can be
  void PlayEffect(int fxID, Quaternion rotation, ViewPool::Receive callback = {});
  void PlayActiveDisableEffect(bool isActive, int fxID);  // a weapon's, in a moment
  void DestroyActiveFxOnDisableEff();

  void StartInvisible();
  void ResumeVisible();

 protected:
  void OnEntityBindView();  // after OnBaseBindView
  // Puts the figure on it; false without one, or without a mask on it.
  bool MakeModel(const std::string& path, float scale = 1, const char* nameInLog = "MonsterView");
  virtual const char* SliderPath() const { return "Prefab/UI/HpSlider"; }
  virtual void InitSlider();
  virtual bool IsSliderSeen() const;
  void UpdateSlider();  // whenever that may have changed
  virtual void OnMaxHpChange(int64_t /*after*/, int64_t /*current*/) {}
  Weak<HpSlider> mHpSlider;

 private:
  void CreateWeaponGo(const std::vector<std::string>& paths, const WeaponShown* weapon);
  void ClearWeaponGo(const WeaponShown& weapon);
  Node* MountOf(std::size_t index) const;

  static constexpr std::size_t mounts = 5;
  std::array<Weak<Node>, mounts> mWeaponRoots;   // that were used
  std::array<Weak<Node>, mounts> mWeaponDict;    // the models there
  std::array<bool, mounts> mSecondWeaponDict{};  // a weapon that brings a second one was there
  HeldEffect ActiveEffectGo, DisableEffectGo;
  std::vector<std::pair<Weak<SkinnedMeshRenderer>, Ref<Material>>> visible;  // what it looks like, while nobody sees it
};
