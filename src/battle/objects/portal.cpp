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

SkillBtnState CRoomObjGoodEntity10501::ButtonState() const { return SkillBtnState::ePortal; }

void CRoomObjGoodEntity10501::OnButtonPress(Player& player) {
  const BattleContext& run = BattleContext::Get();
  if (run.isTutorial && run.guideStep == EBattleGuideStep::EGuide_Finish) {
    X2MBridge::Post(LMEvent_BattleGuideStep{.guideStep = EBattleGuideStep::EGuide_Finish, .curSubStep = 3});
    CMapMgr::Get()->IsTutorialFinished = true;
  }
  OnTranslate(player);
  ReleaseButton();
}

void CRoomObjGoodEntity10501::OnTranslate(Player& player) {
  if (HeroInReach() != &player) return;
  bEnableOprate = false;  // a second press would skip a map
  CMapMgr::Get()->GotoNextMap(false);
}

void OpenPortal(CRoomInstance& room) {
  constexpr int portalID = 10501;
  const auto isPortal = [](const auto& entity) { return entity->IDType == portalID; };
  if (std::ranges::any_of(room.entities, isPortal)) return;
  const Vector2Int center = room.GetCenterPos();
  const auto portal = CMapMgr::Get()->CreateOneGoods(portalID, center.x, center.y);
  if (!portal) return;
  room.entities.push_back(portal);
  // The nearest thing has a hero's button. Goods of the boss that lie on the portal would keep it from the portal for
  // ever, so they move aside.
  WorldMgr::Get()->ForEachEntity([&](BaseEntity& entity) {
    const TSVector place = portal->Position();
    if (dynamic_cast<InteractivePickup*>(&entity) && entity.Position().DistanceTo(place) < 0.5_fp)
      entity.SetPosition(room.NearestFree(place + TSVector{0, 0, -1}));
  });
}
