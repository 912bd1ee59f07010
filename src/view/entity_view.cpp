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

// --- binding

void EntityView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(std::move(entity));
  OnEntityBindView();
}

void EntityView::OnEntityBindView() {
  const auto* const living = dynamic_cast<const Entity*>(BaseEntSelf.Get());
  IsSelf = living && living->IsSelf;
  if (BaseEntSelf->TypeEntity != ETypeEntity::Monster) InitSlider();
  if (IsSelf) {
    Views().SetCamFollowTarget(this);
    Views().CamDirectFocusTarget();
  }
  MarlAnimatorView* animator = GetNode().Get<MarlAnimatorView>();
  if (!animator) animator = &GetNode().Add<MarlAnimatorView>();
  X2LBridge::Post(LMEvent_AnimatorOnBind{.Entity = BaseEntSelf, .View = Ref(animator)});
}

// nameInLog: the name of the view in messages about a missing ModelMask. Heroes use "MonsterView", too.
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
  const EntityViewState* const shown = EntityState();
  if (shown && shown->isHidden) SetActive(false);
  return true;
}

void EntityView::UnbindView() {
  if (mHpSlider) mHpSlider->GetNode().Destroy();
  if (Model) Model->Destroy();
  if (auto* const smoke = GetNode().Get<DynamicDissolve>()) smoke->Destroy();
  Mask = nullptr;
  originalMaterials.clear();
  mSecondWeaponDict = {};
  CancelCalls("weapon effect");
  BaseEntityView::UnbindView();
}

// --- the bar. Only those of heroes are ever visible, and only in a battle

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
  node.local = {.position = {999, 999, 999}};  // out of sight, until its first LateUpdate()
  HpSlider& slider = node.Require<HpSlider>();
  mHpSlider = &slider;
  slider.Reset();
  if (const EntityViewState* const shown = EntityState()) slider.SetProcess(int(shown->HP), int(shown->maxHP));
  slider.SetTarget(GetNode(), IsSelf && BaseEntSelf->TypeEntity == ETypeEntity::Hero);
  UpdateSliderVisibility();
}

// A ClipPlayer starts its default clip when it becomes active. So the clip that was playing is started again.
void EntityView::SetActive(bool active) {
  auto* const animator = GetNode().Get<MarlAnimatorView>();
  const bool goesOn = active && !GetNode().IsActive() && animator && animator->IsPlaying(animator->LastClip());
  BaseEntityView::SetActive(active);
  if (goesOn) animator->Play(std::string(animator->LastClip()), 0);
  UpdateSliderVisibility();
}

// --- hits and numbers

// hit.Num is the change of the hit points. Above 0 it heals. At 0 the body flashes, but no number rises.
void EntityView::BeHit(const LMEvent_EnityBeHit& hit) {
  if (hit.Num != 0) {
    if (mHpSlider) mHpSlider->SetProcess(hit.HP, hit.MaxHP);
    Views().ShowHpFloatText(GetNode(), hit.Num, hit.AtkType);
  }
  if (hit.Num <= 0 && Mask) Mask->Hitted();
}

// A new level starts at 0 points. So a rise to the next level shows the points up to this level's end, and another
// event brings the rest.
void EntityView::UpdateExp(FP originValue, int originLevel, FP curValue, int curLevel, FP curMax) {
  const FP reached = curLevel > originLevel ? curMax : curValue;
  if (IsSelf) Views().ShowExpFloatText(GetNode(), (reached - originValue).Floor());
}

void EntityView::ShowMpSlider(int value) {
  if (IsSelf) Views().ShowMpFloatText(GetNode(), value);
}

void EntityView::MaxHpChange(int64_t before, int64_t after, int64_t current) {
  if (IsSelf && after != before) Views().ShowHpFloatText(GetNode(), int(after - before), EAttackType::Normal);
  OnMaxHpChange(after, current);
  if (mHpSlider) mHpSlider->SetProcess(int(current), int(after));
}

// --- weapons

Node* EntityView::MountOf(std::size_t index) const {
  static constexpr Child<Node> ModelMask::*all[mountCount] = {&ModelMask::RightWeapon, &ModelMask::LeftWeapon,
                                                              &ModelMask::CenterWeapon, &ModelMask::CenterWeapon1,
                                                              &ModelMask::BehindWeapon};
  return Mask ? (Mask.Get()->*all[index]).Get() : nullptr;
}

static std::vector<std::string> PathsOf(const WeaponViewData& weapon) {
  return weapon.ID != 0 ? WeaponData::GetModelPath(weapon.ID) : std::vector<std::string>();
}

void EntityView::ShowWeapon() {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(BaseEntSelf->IDType);
  if (row && !row->sWeaponPath.empty()) CreateWeaponGo(CDTMgr::SpliteStrToString(row->sWeaponPath, '|'), nullptr);
}

void EntityView::ChangeMainWeapon(const WeaponViewData& old, const WeaponViewData& now) {
  ClearWeaponGo(old);
  CreateWeaponGo(PathsOf(now), &now);
}

// Shows nothing if one of its mounts ever had a weapon that comes with a second one.
void EntityView::ChangeSecondaryWeapon(const WeaponViewData& old, const WeaponViewData& now) {
  ClearWeaponGo(old);
  const auto paths = PathsOf(now);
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

void EntityView::ClearWeaponGo(const WeaponViewData& weapon) {
  const auto paths = PathsOf(weapon);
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
  CallLater("weapon effect", 0.1, [this, fxID, receive = effect.NewCallback()] { PlayEffect(fxID, {}, receive); });
}

void EntityView::DestroyActiveFxOnDisableEff() { ActiveEffectGo.Release(); }

void EntityView::OnAddFollowEntity(BaseEntityView* follower) {
  Node* const middle = Mask ? Mask->EffectMask.Get() : nullptr;
  if (!follower || !middle) return BaseEntityView::OnAddFollowEntity(follower);
  follower->UpdateSelf = false;
  follower->GetNode().SetParent(middle, true);
  follower->OnAttachToEntity();
}

// --- invisibility

void EntityView::StartInvisible() {
  if (!originalMaterials.empty()) return;  // a second start would keep the invisible materials as the old ones
  const auto body = ResourceMgr::LoadRes<Material>("Effect/Hero_Skill/Materials/yinshencaizhi");
  const auto face = ResourceMgr::LoadRes<Material>("Effect/Common/ako_star_01");
  for (SkinnedMeshRenderer* const renderer : GetNode().GetAllBelow<SkinnedMeshRenderer>()) {
    const Ref<Material> look = std::exchange(renderer->sharedMaterial, body);
    if (look && look->path.find("face") != look->path.npos) renderer->sharedMaterial = face;
    originalMaterials.emplace_back(renderer, look);
  }
}

void EntityView::ResumeVisible() {
  for (const auto& [renderer, look] : std::exchange(originalMaterials, {})) {
    if (renderer) renderer->sharedMaterial = look;
  }
}
