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

void NextMapPortal::OnButtonPress(Player& player) {
  const BattleContext& run = BattleContext::Get();
  if (run.isTutorial && run.guideStep == EBattleGuideStep::EGuide_Finish) {
    constexpr int endTutorial = 3;
    X2MBridge::Post(LMEvent_BattleGuideStep{.guideStep = run.guideStep, .curSubStep = endTutorial});
    CMapMgr::Get()->IsTutorialFinished = true;
  }
  OnTranslate(player);
  ReleaseButton();
}

void NextMapPortal::OnTranslate(Player& player) {
  if (HeroInReach() != &player) return;
  bEnableOprate = false;  // a second press would skip a map
  CMapMgr::Get()->GotoNextMap();
}

void OpenPortal(CRoomInstance& room) {
  const auto isPortal = [](const auto& entity) { return entity->IDType == ObjectIds::portal; };
  if (std::ranges::any_of(room.entities, isPortal)) return;
  const Vector2Int center = room.GetCenterPos();
  const auto portal = CMapMgr::Get()->CreateOneGoods(ObjectIds::portal, center.x, center.y);
  if (!portal) return;
  room.entities.push_back(portal);
  // A hero's button is for the nearest thing. If goods of the boss lie on the portal, nobody could use it. So they move
  // aside.
  WorldMgr::Get()->ForEachEntity([&](BaseEntity& entity) {
    const TSVector place = portal->Position();
    const bool liesOnPortal = dynamic_cast<InteractivePickup*>(&entity) && entity.Position().DistanceTo(place) < 0.5_fp;
    if (liesOnPortal) entity.SetPosition(room.NearestFree(place + TSVector{0, 0, -1}));
  });
}
