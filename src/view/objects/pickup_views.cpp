/*
 * Shows the things that lie on the floor: gold, items, weapons, skills, boxes and the trail of a
 * spell. A view is filled in BindView(), which runs the base class first, then takes the icon,
 * model or effect from the entity's data, and for a thing with a name creates the label last.
 * After that, Update() pulls the node towards the entity, while a weapon's model bobs on its own
 * below that node. The answer to a press of the button arrives in OnPressReply().
 */
#include "view/objects/pickup_views.h"

#include <algorithm>

#include "battle/objects/pickups.h"
#include "battle/skill/spell_objects.h"
#include "battle/weapon/weapon_data.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "config/tables/weapons.h"
#include "core/framework/game_common_funs.h"
#include "core/framework/resource_mgr.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "shell/events/rooms.h"
#include "view/marl_game_view_mgr.h"
#include "view/objects/box_model.h"
#include "view/objects/pickup_labels.h"
#include "view/to_scene.h"

// The share of the way made in a frame is 55 times the frame's length: at 110 frames a second it
// is 0.5, so half of the remaining distance is covered. Without an entity or its state, the view
// stays where it is.
void PickupBaseView::Update() {
  const EntityViewState* const state = BaseEntSelf ? EntityState() : nullptr;
  if (!state) return;
  constexpr float speed = 55;  // with 55 rendered frames a second or fewer, the view is always at its entity
  // The whole transform is read, changed and written back, so a part whose flag is off keeps its
  // present value.
  Transform world = GetNode().WorldTransform();
  if (UpdateSelf) world.position = world.position.Lerp(ToScene(state->position), float(Time::Delta()) * speed);
  if (UpdateRotation) {
    world.rotation = world.rotation.Lerp(ToScene(state->rotation), state->rotateSpd.ToFloat() * 0.1f);
  }
  GetNode().SetWorldTransform(world);
}

// CreateName() calls this after it has set the label, so a pickup whose BindView() stopped early
// for lack of data doesn't register for these events here.
void InteractivePickupView::ListenToPresses() {
  Listen({LMEvent_MapItemShowName::Key, LMEvent_SkillBtnPressTick::Key});
}

// CreateName() calls this with false, so the glow is hidden from the start as well.
void InteractivePickupView::SetNameShow(bool show) {
  PickupBaseView::SetNameShow(show);
  EffectShow(show);
}

void InteractivePickupView::OnPressReply(int code) {
  if (code == notEnoughGold) Say("金币数量不足！");  // "not enough gold!"
}

// --- an item

void ItemPickupView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(entity);
  const auto& pickup = dynamic_cast<const ItemPickup&>(*entity);
  // The label is created at the end, so a pickup without data gets no label.
  if (!pickup.Item_Data) return Diagnostic::Error("CGameObjFoodView4001 Data == null");
  // A quality of 7 becomes 5 and -1 becomes 0, which lights no glow.
  SetQualityEffShow(std::clamp(pickup.Item_Data->iQuality, 0, int(QualityEffList.size())));
  sprite->sprite = MarlGameViewMgr::GetItemIcon(pickup.Item_Data->sIcon);
  // Icon on and model off is the look of a plain item. WeaponPickupView::BindView() swaps the two
  // afterwards.
  sprite->GetNode().SetActive(true);
  modelParent->SetActive(false);
  GetNode().local.rotation = {};
  CreateName<ItemPickupLabel>("Prefab/Food/aliment_item_name", pickup);
}

// Quality 3 switches on the glow with index 2 and switches off the others, so what an earlier call
// lit doesn't remain. No index matches 0.
void ItemPickupView::SetQualityEffShow(int quality) {
  for (std::size_t i = 0; i < QualityEffList.size(); ++i) QualityEffList[i].SetActive(quality == int(i) + 1);
}

// --- a weapon

void WeaponPickupView::BindView(Ref<BaseEntity> entity) {
  ItemPickupView::BindView(entity);
  const auto& pickup = dynamic_cast<const ItemPickup&>(*entity);
  // The base class has reported the missing data already, but its return only ends its own call,
  // so the check is needed again.
  if (!pickup.Item_Data) return;
  sprite->GetNode().SetActive(false);
  modelParent->SetActive(true);
  // These are set at each binding, since the sale case below narrows them from -1.6 to -0.8 down
  // to -1.5 to -1, and OnCache() doesn't restore them.
  highest = -0.8f, lowest = -1.6f, isRising = false;
  MakeWeapon(pickup.Item_Data->iID);
  switch (pickup.dropData->DropFrom) {
    case EDropItemFrom::eDefault:
    case EDropItemFrom::eBox: MakeStand(); break;
    case EDropItemFrom::eSale:  // on a booth
      // The base class has just lit the glow of the item's quality, so this must come after it.
      SetQualityEffShow(noQualityEffect);
      highest = -1, lowest = -1.5f;
      break;
    case EDropItemFrom::eMonsterDead: break;
  }
  constexpr double delay = 1.4;  // s. By then, the pickup has glided to its place
  // The call has a name so that OnCache() can cancel it. The model is empty if MakeWeapon() found
  // none.
  CallLater("show weapon", delay, [this] {
    if (model) model->SetActive(true);
  });
}

// The row's own drop path comes first. Otherwise the first part of sModelPath that isn't empty
// gets a suffix: "|A/B" gives "A/B_Show". The result is empty if there is no row or no path. It is
// a template because guns and other weapons have different row types.
template <class WeaponRow>
static std::string DropModelPath(const Row<WeaponRow>& weapon) {
  if (!weapon) return {};
  if (!weapon->sDropModelPath.empty()) return std::string(weapon->sDropModelPath);
  for (const auto path : Split(weapon->sModelPath, '|')) {
    if (!path.empty()) return std::string(path) + "_Show";
  }
  return {};
}

void WeaponPickupView::MakeWeapon(int id) {
  constexpr int smallModels[] = {80005, 82013, 82015, 83018, 83019, 83028};  // weapons that need a larger scale
  const auto& tables = CDTMgr::Instance();
  // Whatever isn't a gun is looked up in the table of near weapons.
  const std::string path = WeaponData::GetTypeByID(id) == WeaponType::Gun
                               ? DropModelPath(tables.DT_Weapon_Remote.GetItemByID(id))
                               : DropModelPath(tables.DT_Weapon_Near.GetItemByID(id));
  // "No path for the model of this dropped weapon."
  if (path.empty()) return Diagnostic::Error("[CGameObjFoodView4001]没有找到正确的掉落的武器的模型路径:{0}", id);
  const Node* const original = ResourceMgr::LoadGameObj(path);
  if (!original) return;
  const bool isSmall = std::ranges::find(smallModels, id) != std::end(smallModels);
  const float scale = isSmall ? 4 : 1.5f;
  model = &original->Clone(modelParent.Get());
  model->SetActive(false);                      // until BindView() shows it
  constexpr Vector3 position{0.27f, 0, -2.4f};  // below `lowest`, so the weapon rises first
  model->local = {position, Quaternion::Euler(0, -90, 65), {scale, scale, scale}};
}

// The stand hangs below the same parent as the weapon, so OnCache() removes both together. The
// delay before the weapon appears doesn't apply to it.
void WeaponPickupView::MakeStand() {
  const Node* const original = ResourceMgr::LoadGameObj("ModelPrefab/Weapon/WeaponStand");
  if (original) original->Clone(modelParent.Get()).local = {{}, Quaternion::Euler(-90, 0, 0), {0.7f, 0.7f, 0.7f}};
}

void WeaponPickupView::OnCache() {
  // A call left over from this pickup would show the next one's weapon too early: cached after 1 s
  // and bound again at once, the view would show it after 0.4 s instead of 1.4 s.
  CancelCalls("show weapon");
  GameCommonFuns::DestroyChildren(modelParent.Get());
  ItemPickupView::OnCache();
}

void WeaponPickupView::Update() {
  if (model) {
    constexpr float speed = 0.7f;             // m a second
    float& height = model->local.position.z;  // z, since the model's parent lies on its back
    // The model moves while it is still hidden: from -2.4 at 0.7 m a second, it has risen by 0.98
    // m to -1.42 when it appears after 1.4 s.
    if (height <= lowest) isRising = true;
    if (height >= highest) isRising = false;
    // The limits also hold after a phone call, when a rendered frame is as long as the call.
    const float step = speed * float(Time::Delta());
    // The height stops exactly at a limit, so the comparisons above turn the direction in the next
    // frame.
    height = isRising ? std::min(height + step, highest) : std::max(height - step, lowest);
  }
  ItemPickupView::Update();
}

// --- a skill

void SkillPickupView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(entity);
  const auto& pickup = dynamic_cast<const SkillPickup&>(*entity);
  if (!pickup.Skill_Data) return Diagnostic::Error("CGameObjFoodView6001 Data == null");
  sprite->sprite = MarlGameViewMgr::GetSkillIcon(pickup.Skill_Data->iSkillIcon);
  GetNode().local.rotation = {};
  CreateName<SkillPickupLabel>("Prefab/Food/skill_item_name", pickup);
}

// --- a box

void BoxPickupView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(entity);
  const auto& pickup = dynamic_cast<const BoxPickup&>(*entity);
  if (!pickup.Box_Data) return Diagnostic::Error("CGameObjFoodView7001 Data == null");
  // Animat can be empty, so OnPressReply() checks it before it plays the lid's animation.
  Animat = LidOf(AddObject(std::string(pickup.Box_Data->sBoxModel), *meshparent));
  GetNode().local.rotation = {};
  CreateName<BoxPickupLabel>("Prefab/Food/box_item_name", pickup);
}

void BoxPickupView::OnPressReply(int code) {
  // The logic only sends this code, so in the game, the lid never opens: the box disappears at once.
  if (code != notEnoughGold && Animat) Animat->Play("open");
  InteractivePickupView::OnPressReply(code);
}

// --- the trail of a spell

void SpellTrailView::BindView(Ref<BaseEntity> entity) {
  BaseEntityView::BindView(entity);
  const auto* const good = dynamic_cast<const SkillGoodBase*>(entity.Get());
  // Other entities, and spells that don't want the effect, leave the view bare without an error.
  if (!good || !good->ShowEff) return;
  const Node* const original =
      ResourceMgr::LoadGameObj(Format("Resource/CreateSkill/CreateSkill_{0}Effect", entity->IDType));
  if (original) original->Clone(&GetNode()).local = {};
}
