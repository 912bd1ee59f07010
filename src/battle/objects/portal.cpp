/*
 * Puts a portal into a room and takes the run to the next map when a hero uses it. OpenPortal
 * lists the portal among the room's entities, then shifts goods that would compete for the button.
 */
#include "battle/objects/portal.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/objects/pickups.h"
#include "battle/world/battle_context.h"
#include "battle/world/world_mgr.h"
#include "shell/events/windows.h"
#include "shell/post.h"

SkillBtnState NextMapPortal::ButtonState() const { return SkillBtnState::ePortal; }

void NextMapPortal::TriggerOprate(Player&) {
  const BattleContext& run = BattleContext::Get();
  if (run.isTutorial && run.guideStep == EBattleGuideStep::EGuide_Finish) {
    constexpr int endTutorial = 3;
    X2MBridge::Post(LMEvent_BattleGuideStep{.guideStep = run.guideStep, .curSubStep = endTutorial});
    CMapMgr::Get()->IsTutorialFinished = true;
  }
  bEnableOprate = false;  // a second press would skip a map
  CMapMgr::Get()->GotoNextMap();
  ReleaseButton();
}

// A hero's button is for the nearest thing. If goods of the boss lay on the portal, nobody could use it.
static void MoveGoodsOff(const BaseEntity& portal, const CRoomInstance& room) {
  constexpr FP tooNear = 0.5_fp;
  const TSVector place = portal.Position();
  WorldMgr::Get()->ForEachEntity([&](BaseEntity& entity) {
    // Gold, experience and energy fail the cast and stay, since they need no button. An item 0.3
    // away moves; one at exactly 0.5 stays.
    const bool liesOnPortal =
        dynamic_cast<InteractivePickup*>(&entity) && entity.Position().DistanceTo(place) < tooNear;
    // The search starts one unit along negative z, not on the portal's own spot.
    if (liesOnPortal) entity.SetPosition(room.NearestFree(place + TSVector{0, 0, -1}));
  });
}

void OpenPortal(CRoomInstance& room) {
  const auto isPortal = [](const auto& entity) { return entity->IDType == ObjectIds::portal; };
  // Repeated calls add no second portal, because the push_back below makes the first one visible
  // here.
  if (std::ranges::any_of(room.entities, isPortal)) return;
  const Vector2Int center = room.GetCenterPos();
  const auto portal = CMapMgr::Get()->CreateOneGoods(ObjectIds::portal, center.x, center.y);
  if (!portal) return;
  room.entities.push_back(portal);
  MoveGoodsOff(*portal, room);
}
