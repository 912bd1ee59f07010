#include "view/entity_view.h"

#include "battle/entity/entity.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/hit.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/effects.h"
#include "core/framework/resource_mgr.h"
#include "shell/app/scene_state.h"
#include "shell/events/views.h"
#include "shell/post.h"
#include "view/animator_view.h"
#include "view/hud/hp_slider.h"
#include "view/marl_game_view_mgr.h"
#include "view/materials/body_material.h"

static MarlGameViewMgr& Views() { return MarlGameViewMgr::Get(); }

static constexpr const char* weaponEffectCall = "weapon effect";  // the delayed call of PlayActiveDisableEffect()

// --- binding

void EntityView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  OnEntityBindView();
}

void EntityView::OnEntityBindView() {
  const auto* const living = dynamic_cast<const Entity*>(BaseEntSelf.Get());
  IsSelf = living && living->IsSelf;
  if (BaseEntSelf->TypeEntity != ETypeEntity::Monster) InitSlider();  // ordinary monsters have no bar
  if (IsSelf) {
    Views().SetCamFollowTarget(this);
    Views().CamDirectFocusTarget();
  }
  MarlAnimatorView* animator = GetNode().Get<MarlAnimatorView>();
  if (!animator) animator = &GetNode().Add<MarlAnimatorView>();
  X2LBridge::Post(LMEvent_AnimatorOnBind{.Entity = BaseEntSelf, .View = Ref(animator)});
}

// nameInLog: the name of the view in the message about a missing ModelMask. Heroes use "MonsterView", too.
bool EntityView::MakeModel(const std::string& path, float scale, const char* nameInLog) {
  const Node* const original = ResourceMgr::LoadGameObj(path);
  if (!original) return false;
  Node& model = original->Clone(&GetNode());
  model.local = {.scale = {scale, scale, scale}};
  Model = &model;
  Mask = Ref(model.Get<ModelMask>());
  if (!Mask) {
    Diagnostic::Error("[{0}] Mask == null", nameInLog);
    return false;
  }
  Mask->SetEntity();
  const EntityViewState* const state = EntityState();
  const bool isHidden = state && state->isHidden;
  if (isHidden) SetActive(false);
  return true;
}

void EntityView::UnbindView() {
  if (mHpSlider) mHpSlider->GetNode().Destroy();
  if (Model) Model->Destroy();
  if (auto* const dissolve = GetNode().Get<DynamicDissolve>()) dissolve->Destroy();
  Mask = nullptr;
  originalMaterials.clear();
  mSecondWeaponDict = {};
  CancelCalls(weaponEffectCall);
  BaseEntityView::UnbindView();
}

// --- the bar. Only the bars of heroes are ever visible, and only in a battle

bool EntityView::IsSliderVisible() const {
  return BaseEntSelf && BaseEntSelf->TypeEntity == ETypeEntity::Hero && CGameBootState::IsBattleState() &&
         GetNode().IsActive();
}

void EntityView::UpdateSliderVisibility() {
  if (mHpSlider) mHpSlider->GetNode().SetActive(IsSliderVisible());
}

void EntityView::InitSlider() {
  const Node* const original = ResourceMgr::LoadGameObj(SliderPath());
  if (!original) return;
  Node& node = original->Clone(Views().UIRoot_Common());
  constexpr Vector3 outOfSight{999, 999, 999};
  node.local = {.position = outOfSight};  // until the bar's first LateUpdate() moves it above the entity
  HpSlider& slider = node.Require<HpSlider>();
  mHpSlider = &slider;
  slider.Reset();
  if (const EntityViewState* const state = EntityState()) slider.SetProcess(int(state->HP), int(state->maxHP));
  const bool isOwnHero = IsSelf && BaseEntSelf->TypeEntity == ETypeEntity::Hero;
  slider.SetTarget(GetNode(), isOwnHero);
  UpdateSliderVisibility();
}

// When a hidden model appears again, its ClipPlayer starts the default clip. So the clip that was playing before is
// started again.
void EntityView::SetActive(bool active) {
  auto* const animator = GetNode().Get<MarlAnimatorView>();
  const bool appears = active && !GetNode().IsActive();
  const bool wasPlaying = animator && animator->IsPlaying(animator->LastClip());
  BaseEntityView::SetActive(active);
  if (appears && wasPlaying) animator->Play(animator->LastClip());
  UpdateSliderVisibility();
}

// --- hits and numbers

// hit.Num is the change of the hit points. Above 0: the entity is healed, and doesn't flash. 0: it only flashes.
void EntityView::BeHit(const LMEvent_EnityBeHit& hit) {
  if (hit.Num != 0) {
    if (mHpSlider) mHpSlider->SetProcess(hit.HP, hit.MaxHP);
    Views().ShowHpFloatText(GetNode(), hit.Num, hit.AtkType);
  }
  if (hit.Num <= 0 && Mask) Mask->Hitted();
}

// When the hero reaches a new level, curValue starts at 0 again. Then the number shows the points that the old level
// still lacked, and another event brings the rest.
void EntityView::UpdateExp(FP originValue, int originLevel, FP curValue, int curLevel, FP curMax) {
  const bool isNewLevel = curLevel > originLevel;
  const FP reached = isNewLevel ? curMax : curValue;
  if (IsSelf) Views().ShowExpFloatText(GetNode(), (reached - originValue).Floor());
}

void EntityView::ShowMpSlider(int value) {
  if (IsSelf) Views().ShowMpFloatText(GetNode(), value);
}

void EntityView::MaxHpChange(int64_t before, int64_t after, int64_t current) {
  if (IsSelf && after != before) Views().ShowHpFloatText(GetNode(), int(after - before), EAttackType::Normal);
  if (mHpSlider) mHpSlider->SetProcess(int(current), int(after));
}

// --- weapons

Node* EntityView::MountOf(std::size_t index) const {
  static constexpr Child<Node> ModelMask::*mounts[mountCount] = {&ModelMask::RightWeapon, &ModelMask::LeftWeapon,
                                                                 &ModelMask::CenterWeapon, &ModelMask::CenterWeapon1,
                                                                 &ModelMask::BehindWeapon};
  return Mask ? (Mask.Get()->*mounts[index]).Get() : nullptr;
}

// The paths of the weapon's models, one for each mount. An empty path: there is none for this mount.
static std::vector<std::string> ModelPaths(const WeaponViewData& weapon) {
  return weapon.ID != 0 ? WeaponData::GetModelPath(weapon.ID) : std::vector<std::string>();
}

void EntityView::ShowWeapon() {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(BaseEntSelf->IDType);
  if (row && !row->sWeaponPath.empty()) CreateWeaponGo(CDTMgr::SpliteStrToString(row->sWeaponPath, '|'), nullptr);
}

void EntityView::ChangeMainWeapon(const WeaponViewData& old, const WeaponViewData& now) {
  ClearWeaponGo(old);
  CreateWeaponGo(ModelPaths(now), &now);
}

// Doesn't show the new weapon if one of its mounts has ever had a weapon that comes with a second one. Otherwise it
// might lie over the weapon in the hero's hand.
void EntityView::ChangeSecondaryWeapon(const WeaponViewData& old, const WeaponViewData& now) {
  ClearWeaponGo(old);
  const auto paths = ModelPaths(now);
  for (std::size_t i = 0; i < std::min(paths.size(), mountCount); ++i) {
    if (!paths[i].empty() && mSecondWeaponDict[i]) return;
  }
  CreateWeaponGo(paths, &now);
}

static constexpr const char* weaponNamePrefix = "Weapon";  // the names of all weapon models begin with it

void EntityView::CreateWeaponGo(const std::vector<std::string>& paths, const WeaponViewData* weapon) {
  for (std::size_t i = 0; i < paths.size(); ++i) {
    if (paths[i].empty()) continue;
    if (i >= mountCount) return Diagnostic::Error("[EntityView] RoleWeaponDummyType Err typeIdx:{0}", i);
    Node* const mount = MountOf(i);
    if (!mount) return Diagnostic::Error("[EntityView] ChangeWeapon parent == null");
    mWeaponRoots[i] = mount;
    const Node* const original = ResourceMgr::LoadGameObj(paths[i]);
    if (!original) continue;
    Node& model = original->Clone(mount);
    model.name = weaponNamePrefix + original->name;
    model.local = {};
    if (!weapon) continue;
    mWeaponDict[i] = &model;
    mSecondWeaponDict[i] |= weapon->HasSecondWeapon;
  }
}

// Removes all weapon models from the mounts that this weapon uses.
void EntityView::ClearWeaponGo(const WeaponViewData& weapon) {
  const auto paths = ModelPaths(weapon);
  for (std::size_t i = 0; i < std::min(paths.size(), mountCount); ++i) {
    const Node* const mount = MountOf(i);
    if (paths[i].empty() || !mWeaponDict[i] || !mount) continue;
    for (const auto& child : std::vector(mount->Children())) {
      if (child->name.find(weaponNamePrefix) != child->name.npos) child->Destroy();
    }
  }
}

void EntityView::ChangeWeaponScale(float scale) {
  for (const auto& model : mWeaponDict) {
    if (model) model->local.scale = {scale, scale, scale};
  }
}

void EntityView::ShowWeaponObj(bool show) {
  for (const auto& mount : mWeaponRoots) {
    if (mount) mount->SetActive(show);
  }
}

// --- effects

Node* EntityView::GetKetNode(RoleDummyNodeType part) const {
  using enum RoleDummyNodeType;
  if (part == None) return nullptr;
  if (part == Base) return &GetNode();
  static const std::map<RoleDummyNodeType, Child<Node> ModelMask::*> parts = {
      {Body, &ModelMask::Body},         {Effect, &ModelMask::EffectMask},   {HP, &ModelMask::HPMask},
      {Foot, &ModelMask::FootMask},     {Head, &ModelMask::HeadMask},       {Bullet, &ModelMask::BulletHitMask},
      {Behind, &ModelMask::BehindMask}, {LeftHand, &ModelMask::LeftWeapon}, {RightHand, &ModelMask::RightWeapon},
      {Skull, &ModelMask::SkullMask},
  };
  const auto found = parts.find(part);
  if (found == parts.end()) {
    Diagnostic::Error("获取角色身体部位挂点失败 type:{0}", int(part));  // "no node for this part of the body"
    return nullptr;
  }
  return Mask ? (Mask.Get()->*found->second).Get() : nullptr;
}

Node& EntityView::NodeForEffect(RoleDummyNodeType part) const {
  if (Node* const node = GetKetNode(part)) return *node;
  Node* const middle = Mask ? Mask->EffectMask.Get() : nullptr;
  return middle ? *middle : GetNode();
}

void EntityView::PlayEffect(int fxID, Quaternion rotation, ViewPool::Callback callback) {
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  if (!row) return;
  const std::string path(row->sPath);
  const Weak<Node> parent = &NodeForEffect(RoleDummyNodeType(row->iNode));
  Views().EffectCache().GetAsync(path, [=](Weak<PoolLease> effect) {
    if (!effect) return Diagnostic::Error("PlayEffect error fxid: {0},path:{1}", fxID, path);
    if (!parent) return void(ViewPool::ReturnToPool(effect->GetNode()));  // the view was destroyed meanwhile
    effect->GetNode().SetParent(parent.Get());
    effect->GetNode().local = {.rotation = rotation};
    if (callback) callback(effect);
  });
}

void EntityView::PlayActiveDisableEffect(bool isActive, int fxID) {
  EffectHandle& effect = isActive ? ActiveEffectGo : DisableEffectGo;
  constexpr double delay = 0.1;  // s
  CallLater(weaponEffectCall, delay, [this, fxID, receive = effect.NewCallback()] { PlayEffect(fxID, {}, receive); });
}

void EntityView::DestroyActiveFxOnDisableEff() { ActiveEffectGo.Release(); }

void EntityView::OnAddFollowEntity(BaseEntityView* follower) {
  Node* const middle = Mask ? Mask->EffectMask.Get() : nullptr;
  if (!follower || !middle) return BaseEntityView::OnAddFollowEntity(follower);
  follower->UpdateSelf = false;     // from now on, it moves with this model
  constexpr bool keepWorld = true;  // it sticks where it has hit
  follower->GetNode().SetParent(middle, keepWorld);
  follower->OnAttachToEntity();
}

// --- invisibility

void EntityView::StartInvisible() {
  if (!originalMaterials.empty()) return;  // the entity is invisible already
  const auto invisibleBody = ResourceMgr::LoadRes<Material>("Effect/Hero_Skill/Materials/yinshencaizhi");
  const auto invisibleFace = ResourceMgr::LoadRes<Material>("Effect/Common/ako_star_01");
  for (SkinnedMeshRenderer* const renderer : GetNode().GetAllBelow<SkinnedMeshRenderer>()) {
    const Ref<Material> original = renderer->sharedMaterial;
    const bool isFace = original && original->path.find("face") != original->path.npos;
    renderer->sharedMaterial = isFace ? invisibleFace : invisibleBody;
    originalMaterials.emplace_back(renderer, original);
  }
}

void EntityView::ResumeVisible() {
  for (const auto& [renderer, original] : std::exchange(originalMaterials, {})) {
    if (renderer) renderer->sharedMaterial = original;
  }
}
