/*
 * Ties a usable object to the heroes' steps and to the events of the main core. Each step updates
 * who is in reach, and a change of the button shows or hides the object's name. OnDispose() undoes
 * what CallAwake() and CallStart() have set up.
 */
#include "battle/objects/operable.h"

#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/world/world_mgr.h"
#include "shell/events/rooms.h"
#include "shell/nodes/bridges.h"

UsableObject::UsableObject() = default;
UsableObject::~UsableObject() = default;

void UsableObject::CallAwake() {
  BaseEntity::CallAwake();
  if (const auto bridge = X2LBridge::Instance()) {
    for (const auto key : EventKeys()) bridge->AttachListener(key, this);
  }
}

void UsableObject::CallStart() {
  BaseEntity::CallStart();
  ListenToPlayerMoves({this, &UsableObject::OnPlayerMove});
}

void UsableObject::OnDispose() {
  BaseEntity::OnDispose();
  StopListeningToPlayerMoves({this, &UsableObject::OnPlayerMove});
  const bool isListening = ListenerStatus != AttachableStatus::Detached;
  if (const auto bridge = X2LBridge::Instance(); bridge && isListening) {
    // EventKeys() is asked again here, so it has to return the same keys as in CallAwake(), or a
    // listener stays attached.
    for (const auto key : EventKeys()) bridge->DetachListener(key, this);
  }
  // Otherwise a hero could keep a button for an object that is gone.
  ReleaseButton();
}

// A change of bEnableOprate is noticed here, at a hero's next step. Until then, a hero who stands
// still keeps his button.
void UsableObject::OnPlayerMove(Player& player) {
  const bool isUsable = !IsDisposed() && bEnableOprate;
  UpdateHeroInReach(player, isUsable ? GetOprateDistance() : 0);  // 0: no use now
}

SkillBtnState UsableObject::ButtonState() const { return SkillBtnState::eTalk; }

void UsableObject::OnButtonChanged(Player& player, bool gets) {
  ShowName(*this, player, gets ? NameToShow() : LMEvent_MapItemShowName{.bShow = false});
}

// "shop". No view shows this text: each object's view has a name of its own.
LMEvent_MapItemShowName UsableObject::NameToShow() const { return {.bShow = true, .Name = "商店"}; }

void ShowName(BaseEntity& thing, const Player& hero, LMEvent_MapItemShowName name) {
  if (!hero.IsSelf) return;
  name.entityID = thing.ID;
  // Hiding needs no view, so it is posted at once.
  if (!name.bShow) return X2MBridge::Post(std::move(name));
  thing.OnceViewIsBound([&thing, name] {
    WorldMgr* const world = WorldMgr::Get();
    const Player* const host = world ? world->EntHost() : nullptr;
    // The view may come late, when the hero has already walked on. Without this look, a name would
    // appear for a thing he can't use.
    const bool hasButton = host && host->OptTarget.Get() == &thing;
    if (hasButton) X2MBridge::Post(name);
  });
}

void ListenToPlayerMoves(const Handler<Player&>& callback) {
  WorldMgr* const world = WorldMgr::Get();
  if (!world) return;
  for (Player* const player : world->GetPlayers()) {
    // A player without a MoveComp is skipped, and his steps go unnoticed.
    if (player->MoveComp) player->MoveComp->AddActionPlayerMove(callback);
  }
}

void StopListeningToPlayerMoves(const Handler<Player&>& callback) {
  WorldMgr* const world = WorldMgr::Get();
  // The world may be gone before its objects are disposed, and then there is nothing to remove.
  if (!world) return;
  for (Player* const player : world->GetPlayers()) {
    if (player->MoveComp) player->MoveComp->RemoveActionPlayerMove(callback);
  }
}
