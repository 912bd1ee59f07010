#include "battle/town/award_box.h"

#include "battle/town/ad_offer.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "shell/app/layers.h"
#include "shell/events/reports.h"
#include "shell/events/town.h"
#include "shell/post.h"

void DailyAwardChest::OnBindPhysics(int id) {
  OnCreatePhxBox(id, {1, 3, 1});
  Body()->SetLayer(CLayerMgr::Stone);
}

void DailyAwardChest::TriggerOprate(Player& player) {
  ReleaseButton();
  OfferAd(player, *this, {.ShowType = ShowTypeEnum::SignDaily});
}

// A static function: opens the chest that is in the town now, if there is one.
void DailyAwardChest::Open() {
  const WorldMgr* const world = WorldMgr::Get();
  if (!world) return;
  for (DailyAwardChest* const box : world->GetEntities<DailyAwardChest>()) {
    if (box->isOpen) continue;
    box->isOpen = true;
    box->bEnableOprate = false;
    box->ReleaseButton();
    X2MBridge::Post(LMEvent_DailyBoxOpen{});  // the view opens the lid
    constexpr FP vanishDelay = 1.5_fp;        // s
    world->Timers()->AddDelayToTrrgger(
        [box = Ref<DailyAwardChest>(box)](FP) {
          if (!box->IsDisposed()) box->DisposeAll();
        },
        vanishDelay);
  }
}
