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
#include "proto/farm.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "ui/framework/ui_frame.h"
#include "view/base_entity_view.h"
#include "view/hud/hp_slider.h"
#include "view/hud/object_label.h"
#include "view/marl_game_view_mgr.h"

static constexpr int dung = 204;   // the item that a dropping gives
static constexpr float reach = 1;  // the hero stands at things that are no farther away

RL_Lobby_AnimalManager& RL_Lobby_AnimalManager::Instance() {
  static RL_Lobby_AnimalManager instance;
  return instance;
}

// --- what the hero stands at

static Node& NodeOf(const Weak<Node>& dropping) { return *dropping; }
static Node& NodeOf(const Weak<RL_Lobby_Animal>& animal) { return animal->GetNode(); }

// The nearest visible thing that is closer than `least`; the list's end: there is none.
template <class Things>
static auto FindNearest(const Things& things, Vector3 hero, float least = std::numeric_limits<float>::max()) {
  auto nearest = things.end();
  for (auto thing = things.begin(); thing != things.end(); ++thing) {
    if (!*thing || !NodeOf(*thing).IsActive()) continue;
    const float distance = (NodeOf(*thing).WorldTransform().position - hero).Length();
    if (distance < least) least = distance, nearest = thing;
  }
  return nearest;
}

void RL_Lobby_AnimalManager::UpdateNearest(const BaseEntityView& hero) {
  const Vector3 place = hero.GetNode().WorldTransform().position;
  if (Neutral_Module::GetModule().GetModuleData().hasTarget) {
    SetNUll();
  } else {
    CheckNearestAnimal(place);
    CheckNearestShit(place);
  }
  CheckCanOperation(hero.EntID);
}

// The hero stays at the same animal until he leaves it, even if another one comes closer.
void RL_Lobby_AnimalManager::CheckNearestAnimal(Vector3 hero) {
  if (nearestAnimal && (nearestAnimal->GetNode().WorldTransform().position - hero).Length() <= reach) return;
  const auto nearest = FindNearest(animals, hero, reach);
  SetNearestAnimal(nearest == animals.end() ? nullptr : nearest->Get());
}

// If the hero stands at a dropping already, the animal neither stops nor shows its name.
void RL_Lobby_AnimalManager::SetNearestAnimal(RL_Lobby_Animal* animal) {
  if (nearestAnimal) nearestAnimal->SetIsNearestAnimal(false);
  nearestAnimal = animal;
  if (animal && !nearestDropping) animal->SetIsNearestAnimal(true);
  Neutral_Module::GetModule().SetNearby(&Neutral_Module::ModuleData::animal, animal ? animal->Slot().iAnimalID : 0);
}

void RL_Lobby_AnimalManager::CheckNearestShit(Vector3 hero) {
  const auto nearest = FindNearest(droppings, hero, reach);
  nearestDropping = nearest == droppings.end() ? Weak<Node>() : *nearest;
}

void RL_Lobby_AnimalManager::SetNUll() {
  nearestDropping = {};
  SetNearestAnimal(nullptr);
}

void RL_Lobby_AnimalManager::Deactivate() {
  SetNUll();
  ShowDroppingLabel(false);
  if (std::exchange(buttonAction, {}).use != SkillBtnState::eNull)
    ContextButton::SetMainCoreAction(SkillBtnState::eNull, {});
}

// --- the hero's button

// A grown animal comes first, then a dropping. Anywhere else on the ranch, the button hatches eggs.
void RL_Lobby_AnimalManager::CheckCanOperation(int hero) {
  using enum SkillBtnState;
  ButtonAction now{.hero = hero, .use = Rangeland_Module::IsHeroOnPasture() ? eGraze : eNull};
  if (nearestAnimal && nearestAnimal->IsGrown())
    now = {hero, eRangelandAnimal, nearestAnimal->Slot().iSlotID};
  else if (nearestDropping)
    now = {hero, eRangelandAnimal, {}};
  if (now == buttonAction) return;
  buttonAction = now;
  ShowDroppingLabel(now.use == eRangelandAnimal && !now.slot);
  ContextButton::SetMainCoreAction(now.use, [now] { now.use == eGraze ? OnGrazy() : OnRangeLandOperation(now.slot); });
}

void RL_Lobby_AnimalManager::OnGrazy() {
  constexpr int graze = 1;  // the window lists eggs
  X2MBridge::Post(LMEvent_OpenUseItem_Panel{.UseType = graze});
}

void RL_Lobby_AnimalManager::OnRangeLandOperation(std::optional<int> slot) {
  Rangeland_Module& ranch = Rangeland_Module::GetModule();
  if (TownContext::Get().isVisitingFriend) return;
  slot ? ranch.Reap(*slot) : ranch.SendPasturePickupShitReq();
}

bool RL_Lobby_AnimalManager::FeedAnimal(int item, int cell) {
  RL_Lobby_Animal* const animal = Instance().GetNearestAnimal();
  if (animal) animal->Feed(item, cell);
  return animal;
}

// --- replies

// The reply doesn't say which dropping, so the one nearest to the hero goes.
void RL_Lobby_AnimalManager::OnPickUpShit() {
  const BaseEntityView* const hero = MarlGameViewMgr::Get().OwnHeroView();
  const auto nearest = hero ? FindNearest(droppings, hero->GetNode().WorldTransform().position) : droppings.end();
  nearestDropping = {};
  if (nearest == droppings.end()) return;
  PlayFlyToWarehouse((*nearest)->WorldTransform().position, dung, 1);
  (*nearest)->Destroy();
  droppings.erase(nearest);
}

void RL_Lobby_AnimalManager::OnPastureReap(const TMsgResPastureReap& reaped) {
  if (RL_Lobby_Animal* const animal = Find(reaped.iSlotID)) {
    if (const auto row = animal->GetRow()) CSoundMgr::Instance().MPlaySound(row->iOptSoundId);
    PlayFlyToWarehouse(animal->GetNode().WorldTransform().position, reaped.iItemID, reaped.iCount);
    animal->DestroySelf();
    std::erase_if(animals, [](const auto& one) { return !one; });
  }
  SetNearestAnimal(nullptr);
  CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);
}

// --- the name of a dropping

namespace {

class BianBianState : public Component {
  Child<Text> Txt_Name{this, "NormalState/Image/Txt_Name"};
  void Awake() override {
    if (const auto item = CDTMgr::Instance().DT_Item.GetItemByID(dung)) Txt_Name->text = item->sName;
  }
};

}  // namespace

static constexpr const char* namePath = "Prefab/UI/Rangeland/BianBianState";

void RegisterDroppingLabel() { RegisterWidget<BianBianState>(namePath); }

void RL_Lobby_AnimalManager::ShowDroppingLabel(bool show) {
  const Node* const original = show && !m_BianBianUI ? ResourceMgr::LoadGameObj(namePath) : nullptr;
  if (original) {
    m_BianBianUI = &original->Clone(MarlGameViewMgr::Get().UIRoot_Common());
    m_BianBianUI->local = {};
  }
  if (m_BianBianUI) m_BianBianUI->SetActive(show);
}

void RL_Lobby_AnimalManager::UpdateDroppingLabel() const {
  if (!m_BianBianUI || !m_BianBianUI->IsActive() || !nearestDropping) return;
  PlaceOnScreen(*m_BianBianUI, nearestDropping->WorldTransform().position + Vector3{0, 2.5f, 0});
}
