/*
 * Runs the two presses that objects with an offer share, and gives events helpers for bodies,
 * errors in the tables, goods and places. The first press asks CanOffer() and shows the offer; the
 * second calls Accept(), whose outcome decides whether the hero keeps his button and whether the
 * object is used up. One flag for the object, not one for each hero, remembers that an offer is
 * open, so a change of the button clears it.
 */
#include "battle/objects/room_events.h"

#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/physics_objects.h"
#include "config/cells.h"
#include "config/tables.h"
#include "core/log/diagnostic.h"
#include "shell/app/layers.h"
#include "shell/events/rooms.h"
#include "shell/post.h"

void RoomEventObject::CreateBody(int id, TSVector size, TSVector center) {
  OnCreatePhxBox(id, size, center);
  Body()->SetLayer(CLayerMgr::Stone);
}

void RoomEventObject::DisableWithError(std::string_view missing) {
  Diagnostic::Error("the event {0} has no {1}", IDType, missing);
  bEnableOprate = false;
}

// --- two presses

void OfferingObject::TriggerOprate(Player& hero) {
  if (!bEnableOprate) return;  // used up. The hero still has the button, since he hasn't moved
  X2MBridge::Send_LMEvent_MapItemShowName(ID, false, hero.IsSelf);  // the offer or a reply takes the place of the name

  const bool isFirstPress = !isOfferShown;
  if (isFirstPress) {
    isOfferShown = CanOffer(hero);
    TellView(hero, isOfferShown ? OfferShown : NoOffer);
    if (!isOfferShown) ReleaseButton();
    return;
  }

  // Cleared before Accept(): whatever the outcome, a further press starts again with the offer.
  isOfferShown = false;
  const Outcome outcome = Accept(hero);
  if (outcome == Outcome::UsedUp) bEnableOprate = false;
  TellView(hero, outcome == Outcome::UsedUp ? OfferTaken : NoOffer);
  if (outcome == Outcome::LosesButton) ReleaseButton();
}

void OfferingObject::OnButtonChanged(Player& hero, bool gets) {
  isOfferShown = false;
  RoomEventObject::OnButtonChanged(hero, gets);
  if (!gets) TellView(hero, NoOffer);
}

void OfferingObject::TellView(const Player& hero, PressIndex index) const {
  X2MBridge::Post(LMEvent_OnPlalyerOprate{
      .nEntityID = ID, .bShow = index == OfferShown, .IndexOprate = index, .PlayerUin = hero.PlayerUinID});
}

void OfferingObject::SendPressReply(const Player& hero, PressReply reply) const {
  X2MBridge::Send_LMEvent_SkillBtnPressTick(reply, ID, hero.IsSelf);
}

// --- goods and places

std::vector<std::string> ReadGoods(const BaseEntity& event, std::string_view cell) {
  auto entries = BattleDropObject::UsableEntries(cell);
  // A cell of three entries with two usable ones gives 2 >= 3, so it is logged, and the two are
  // still returned. The test for empty catches a cell without any pieces, where 0 >= 0 would pass.
  const bool areAllUsable = !entries.empty() && entries.size() >= CDTMgr::SpliteStrToString(cell, '|').size();
  if (!areAllUsable) {
    LogErrorOnce(cell, Format("the event {0} cannot give all of this: {1}", event.IDType, cell).c_str());
  }
  return entries;
}

TSVector NearestFreeInRoom(const BaseEntity& entity, TSVector place) {
  const CRoomInstance* const room = CMapMgr::Get()->GetEntityRoomInstance(&entity);
  // Outside of any room, the place is returned unchanged.
  return room ? room->NearestFree(place) : place;
}
