/*
 * Draws the ranch into the town's scene and keeps it in step with the data of Rangeland_Module.
 * The land waits briefly, draws the current state once, and from then on follows the module's
 * notifications. Two herds take turns on the same ground: the player's own is hidden during a
 * visit, and the friend's is filled when a visit begins and destroyed when it ends. The sign
 * listens on its own and rewrites its text from the module's data.
 */
#include "lobby/ranch/ranch_land.h"

#include "battle/town/town_context.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "lobby/ranch/animal_manager.h"
#include "platform/text.h"
#include "shell/app/scene_state.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

static RL_Lobby_AnimalManager& OwnHerd() { return RL_Lobby_AnimalManager::Instance(); }

void RL_Lobby_Randland::Start() {
  constexpr double delay = 0.5;  // s. Until then, the ranch is empty, and ignores notifications
  CallLater("begin", delay, [this] { ShowCurrentState(); });
}

// Draws the whole state before it starts to listen, so changes made during the delay are shown
// too.
void RL_Lobby_Randland::ShowCurrentState() {
  if (TownContext::Get().isVisitingFriend) {
    VisitFriend();
  } else {
    OwnHerd().UpdateAllAnimals(GetNode());
    OwnHerd().UpdateAllShit(GetNode());
  }
  for (const auto notification :
       {E_MSG_UpdateAllAnimals, E_MSG_AddNewAnimals, E_MSG_UpdateShitNum, E_MSG_VisitFriend, E_MSG_ExitVisitFriend}) {
    Rangeland_Lobby_Controller::addRecvHandler(notification, {this, &RL_Lobby_Randland::OnControllerNotify});
  }
}

void RL_Lobby_Randland::OnControllerNotify(E_Rangeland_LOBBY_MSG_ID notification, const Ref<TAnimalSlot>& animal) {
  switch (notification) {
    case E_MSG_UpdateAllAnimals:
      OwnHerd().ShowOrHideSelf(true);  // a visit has hidden them
      return animal ? OwnHerd().UpdateAnimal(animal) : OwnHerd().UpdateAllAnimals(GetNode());
    case E_MSG_UpdateShitNum: return OwnHerd().UpdateAllShit(GetNode());
    case E_MSG_AddNewAnimals: return OwnHerd().AddAnimal(animal, GetNode());
    case E_MSG_VisitFriend: return VisitFriend();
    // The own herd reappears with E_MSG_UpdateAllAnimals, which EndVisit() sends next.
    case E_MSG_ExitVisitFriend: return friendHerd.DestroyAll();
    default: return;
  }
}

void RL_Lobby_Randland::VisitFriend() {
  OwnHerd().Deactivate();
  OwnHerd().ShowOrHideSelf(false);
  friendHerd.DestroyAll();  // the player may come from another friend
  friendHerd.UpdateAllAnimals(GetNode());
  friendHerd.UpdateAllShit(GetNode());
}

void RL_Lobby_Randland::Update() {
  if (!CGameBootState::IsLobbyState()) return;
  const BaseEntityView* const hero = MarlGameViewMgr::Get().OwnHeroView();
  // During a visit, the module's growths are those of the friend's animals, while replies are
  // about the player's own ranch.
  if (TownContext::Get().isVisitingFriend || !hero) return;
  Rangeland_Module::GetModule().RefreshDueAnimals();
  OwnHerd().UpdateNearest(*hero);
  OwnHerd().UpdateDroppingLabel();
}

void RL_Lobby_Randland::OnDestroy() {
  OwnHerd().Deactivate();
  OwnHerd().DestroyAll();
}

// --- the sign

void RL_Lobby_Level::Awake() {
  Rangeland_Lobby_Controller::addRecvHandler(E_MSG_UpdateAnimalNum, {this, &RL_Lobby_Level::OnControllerNotify});
  UpdateAnimalValue();
}

void RL_Lobby_Level::UpdateAnimalValue() {
  const auto& data = Rangeland_Module::GetModule().GetModuleData();
  const auto level = CDTMgr::Instance().DT_Pasture.GetItemByID(data.usLevel);
  // Without a row for this level, the sign keeps its old text.
  if (level) textAnimalValue->text = Format("({0}/{1})", data.vAnimal.size(), level->iMaxNum);
}
