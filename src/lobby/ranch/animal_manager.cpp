/*
 * Turns the hero's place in each frame into the action of his button, and the server's replies
 * into changes on the ranch. UpdateNearest looks through the animals and droppings of RanchHerd
 * and keeps the ones within reach; UpdateButton derives an action from them. A press goes out
 * through Rangeland_Module, and OnPickUpShit or OnPastureReap then removes the view. The
 * references to the nearest things are weak, so a view that is destroyed in between reads as null.
 */
#include "lobby/ranch/animal_manager.h"

#include "battle/entity/player.h"
#include "battle/town/town_context.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "core/framework/resource_mgr.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/town/farm_item.h"
#include "lobby/warehouse/use_item_module.h"
#include "proto/farm.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "ui/framework/ui_frame.h"
#include "view/base_entity_view.h"
#include "view/hud/hp_slider.h"
#include "view/hud/object_label.h"
#include "view/marl_game_view_mgr.h"

static constexpr int dungItem = 204;  // what the player gets for a dropping
static constexpr float reach = 1;     // the hero "stands at" things up to this distance

RL_Lobby_AnimalManager& RL_Lobby_AnimalManager::Instance() {
  static RL_Lobby_AnimalManager instance;
  return instance;
}

// --- what the hero stands at

static Node& NodeOf(const Weak<Node>& dropping) { return *dropping; }
static Node& NodeOf(const Weak<RL_Lobby_Animal>& animal) { return animal->GetNode(); }

// The visible animal or dropping that is nearest to the hero, and closer than maxDistance. The list's end: none.
template <class Things>
static auto FindNearest(const Things& things, Vector3 heroPosition,
                        float maxDistance = std::numeric_limits<float>::max()) {
  // The limit is also the first "best distance", so one comparison serves both. With a limit of 1
  // and distances of 1, 0.8, 0.5 and 0.5, the third thing wins: 1 isn't below the limit, and a tie
  // keeps the earlier one.
  auto nearest = things.end();
  float nearestDistance = maxDistance;
  for (auto thing = things.begin(); thing != things.end(); ++thing) {
    if (!*thing || !NodeOf(*thing).IsActive()) continue;
    const float distance = (NodeOf(*thing).WorldTransform().position - heroPosition).Length();
    if (distance >= nearestDistance) continue;
    nearest = thing;
    nearestDistance = distance;
  }
  return nearest;
}

void RL_Lobby_AnimalManager::UpdateNearest(const BaseEntityView& hero) {
  const Vector3 heroPosition = hero.GetNode().WorldTransform().position;
  const bool isAtOtherThing = Neutral_Module::GetModule().GetModuleData().hasTarget;  // such as a person or a house
  if (isAtOtherThing) {
    // UpdateButton still runs after this, so a reap or pick-up action from the frame before gives
    // way.
    ForgetNearest();
  } else {
    // The animal comes before the dropping, so SetNearestAnimal sees the dropping of the frame
    // before.
    UpdateNearestAnimal(heroPosition);
    UpdateNearestDropping(heroPosition);
  }
  UpdateButton(hero.EntID);
}

// The hero stays at the same animal until he leaves it, even if another one comes closer.
void RL_Lobby_AnimalManager::UpdateNearestAnimal(Vector3 heroPosition) {
  // With animal A at 0.9 and B at 0.3, A stays the nearest until it is farther away than 1 or
  // destroyed. This keeps the two from taking turns while the hero moves between them.
  const bool isStillThere =
      nearestAnimal && (nearestAnimal->GetNode().WorldTransform().position - heroPosition).Length() <= reach;
  if (isStillThere) return;
  const auto nearest = FindNearest(animals, heroPosition, reach);
  SetNearestAnimal(nearest == animals.end() ? nullptr : nearest->Get());
}

// If the hero stands at a dropping already, the animal neither stops nor shows its name.
void RL_Lobby_AnimalManager::SetNearestAnimal(RL_Lobby_Animal* animal) {
  if (nearestAnimal) nearestAnimal->SetIsNearestAnimal(false);
  nearestAnimal = animal;
  if (animal && !nearestDropping) animal->SetIsNearestAnimal(true);
  // Set even if the animal wasn't told because of a dropping, so feeding works there, too. 0 means
  // no animal.
  Neutral_Module::GetModule().SetNearby(&Neutral_Module::ModuleData::animal, animal ? animal->Slot().iAnimalID : 0);
}

void RL_Lobby_AnimalManager::UpdateNearestDropping(Vector3 heroPosition) {
  const auto nearest = FindNearest(droppings, heroPosition, reach);
  nearestDropping = nearest == droppings.end() ? Weak<Node>() : *nearest;
}

void RL_Lobby_AnimalManager::ForgetNearest() {
  nearestDropping = {};
  SetNearestAnimal(nullptr);
}

void RL_Lobby_AnimalManager::Deactivate() {
  ForgetNearest();
  ShowDroppingLabel(false);
  const bool hasAction = buttonAction.use != SkillBtnState::eNull;
  // Forgetting the action makes the next UpdateButton see a difference, and so set the button
  // again.
  buttonAction = {};
  // Only an action from here is taken away; if there was none, the button is left as it is.
  if (hasAction) ContextButton::SetMainCoreAction(SkillBtnState::eNull, {});
}

// --- the hero's button

// A grown animal comes first, then a dropping. Anywhere else on the ranch, the button hatches eggs.
void RL_Lobby_AnimalManager::UpdateButton(int heroEntity) {
  using enum SkillBtnState;
  // Beside a chick and a dropping, canReap is false and canPickUp is true: the use is
  // eRangelandAnimal with an empty slotToReap, which a press takes as a pick-up.
  const bool canReap = nearestAnimal && nearestAnimal->IsGrown();
  const bool canPickUp = !canReap && nearestDropping;
  ButtonAction action{.heroEntity = heroEntity};
  if (canReap) action.slotToReap = nearestAnimal->Slot().iSlotID;
  if (canReap || canPickUp) {
    action.use = eRangelandAnimal;
  } else if (Rangeland_Module::IsHeroOnPasture()) {
    action.use = eGraze;
  }
  // The label depends on nothing but the action, so it can be skipped together with the button.
  // Between two grown animals, the slot differs and the button is set anew.
  if (action == buttonAction) return;
  buttonAction = action;
  ShowDroppingLabel(canPickUp);
  // The action is captured by value: a press reaps the slot that was chosen here, whatever
  // buttonAction holds by then.
  ContextButton::SetMainCoreAction(action.use, [action] {
    if (action.use == eGraze)
      OnGrazy();
    else
      OnRangeLandOperation(action.slotToReap);
  });
}

void RL_Lobby_AnimalManager::OnGrazy() {
  X2MBridge::Post(LMEvent_OpenUseItem_Panel{.UseType = UseItem_Module::ChoosesEgg});
}

void RL_Lobby_AnimalManager::OnRangeLandOperation(std::optional<int> animalSlot) {
  if (TownContext::Get().isVisitingFriend) return;
  Rangeland_Module& ranch = Rangeland_Module::GetModule();
  if (animalSlot)
    ranch.Reap(*animalSlot);
  else
    ranch.SendPasturePickupShitReq();
}

bool RL_Lobby_AnimalManager::FeedAnimal(int item, int bagCell) {
  RL_Lobby_Animal* const animal = Instance().GetNearestAnimal();
  if (animal) animal->Feed(item, bagCell);
  // Tells whether an animal was there, not whether it ate.
  return animal;
}

// --- replies

// The reply doesn't say which dropping was picked up, so the nearest one disappears.
void RL_Lobby_AnimalManager::OnPickUpShit() {
  const BaseEntityView* const hero = MarlGameViewMgr::Get().OwnHeroView();
  // No limit to the distance here, since the hero may have walked on before the reply came.
  // Without a hero nothing disappears, and UpdateAllShit later removes what is too much.
  const auto nearest = hero ? FindNearest(droppings, hero->GetNode().WorldTransform().position) : droppings.end();
  nearestDropping = {};
  if (nearest == droppings.end()) return;
  constexpr int pieces = 1;
  // The flight needs the dropping's position, so it starts before the node is destroyed. The
  // erasing comes last, because it invalidates the iterator.
  PlayFlyToWarehouse((*nearest)->WorldTransform().position, dungItem, pieces);
  (*nearest)->Destroy();
  droppings.erase(nearest);
}

void RL_Lobby_AnimalManager::OnPastureReap(const TMsgResPastureReap& reaped) {
  if (RL_Lobby_Animal* const animal = Find(reaped.iSlotID)) {
    if (const auto row = animal->GetRow()) CSoundMgr::Instance().MPlaySound(row->iOptSoundId);
    PlayFlyToWarehouse(animal->GetNode().WorldTransform().position, reaped.iItemID, reaped.iCount);
    animal->DestroySelf();
    // Works because a weak reference to a destroyed animal is null; other dead entries go as well.
    std::erase_if(animals, [](const auto& shownAnimal) { return !shownAnimal; });  // the destroyed one
  }
  SetNearestAnimal(nullptr);
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);
}

// --- the label with the name of a dropping

namespace {

class BianBianState : public Component {  // "bian bian" is a dropping
  Child<Text> Txt_Name{this, "NormalState/Image/Txt_Name"};
  void Awake() override {
    if (const auto item = CDTMgr::Instance().DT_Item.GetItemByID(dungItem)) Txt_Name->text = item->sName;
  }
};

}  // namespace

static constexpr const char* labelPath = "Prefab/UI/Rangeland/BianBianState";

// Stands in this file because BianBianState is visible only here.
void RegisterDroppingLabel() { RegisterWidget<BianBianState>(labelPath); }

void RL_Lobby_AnimalManager::ShowDroppingLabel(bool show) {
  // The label is created when it is first shown. If its template can't be loaded, droppingLabel
  // stays null, hiding does nothing, and the next showing tries again.
  const bool isFirstTime = show && !droppingLabel;
  if (const Node* const labelTemplate = isFirstTime ? ResourceMgr::LoadGameObj(labelPath) : nullptr) {
    droppingLabel = &labelTemplate->Clone(MarlGameViewMgr::Get().UIRoot_Common());
    droppingLabel->local = {};
  }
  if (droppingLabel) droppingLabel->SetActive(show);
}

void RL_Lobby_AnimalManager::UpdateDroppingLabel() const {
  if (!droppingLabel || !droppingLabel->IsActive() || !nearestDropping) return;
  constexpr Vector3 aboveDropping{0, 2.5f, 0};
  PlaceOnScreen(*droppingLabel, nearestDropping->WorldTransform().position + aboveDropping);
}
