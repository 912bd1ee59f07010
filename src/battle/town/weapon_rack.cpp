#include "battle/town/weapon_rack.h"

#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/objects/pickups.h"
#include "battle/town/item_flight.h"
#include "battle/town/town_context.h"
#include "battle/world/world_mgr.h"
#include "shell/events/windows.h"
#include "shell/post.h"

WeaponRackPlace::WeaponRackPlace() = default;
WeaponRackPlace::~WeaponRackPlace() = default;

void WeaponRackPlace::ShowAll() {
  for (int id = FirstID; id <= LastID; ++id) {
    if (auto* const place = dynamic_cast<WeaponRackPlace*>(GetLobbyEntity(id))) place->Show();
  }
}

void WeaponRackPlace::CallStart() {
  TownFixture::CallStart();
  Show();
}

int WeaponRackPlace::Weapon() const {
  const TownContext& town = TownContext::Get();
  return town.isVisitingFriend ? 0 : town.rack.weapons[std::size_t(IDType - FirstID)];
}

void WeaponRackPlace::Show() {
  constexpr int middle = WeaponPlatform_3;
  const bool showsName = !TownContext::Get().rack.isOpen;  // the name tells what is missing to open the rack
  if (IDType == middle) UpdateOperateEnable(showsName);
  const int weapon = Weapon();
  const bool isShown = shown && !IsDeadOrRemoved(shown.Get()) && shown->dropData->ItemId == weapon;
  if (isShown) {
    shown->CanOperate = true;  // a press has cleared this until the server's reply, which has come now
    return;
  }
  if (const auto old = std::exchange(shown, nullptr); old && !old->IsDisposed()) RemoveShownItem(*old);
  if (weapon == 0) return;
  const auto drop = BattleDropObject::CreateDropObj(PropType::eWeapon, weapon, {.from = EDropItemFrom::eSale});
  const auto dropped = mWorldMgr->LobbyDrop(Position(), {drop});
  shown = Ref(dynamic_cast<WeaponPickup*>(dropped.front().Get()));
  if (!shown) return;
  // At a press, the hero doesn't take the weapon at once: the main core requests it from the server.
  shown->PickCondition = [this](WeaponPickup&) { return CanTake(); };
  shown->BindReplacePickAction = [this](WeaponPickup&) { ReportPress(*mWorldMgr->EntHost()); };
}

bool WeaponRackPlace::CanTake() const {
  const char* obstacle = nullptr;
  if (!TownContext::Get().rack.isOpen) {
    obstacle = "需要武器锻造台达到一级";  // "needs a smithy of level 1"
  } else if (Weapon() == 0) {
    obstacle = "槽位上没有武器 无法取走武器";  // "there is no weapon to take here"
  }
  if (obstacle) X2MBridge::Post(LMEvent_FloatTip{.TipContent = obstacle});
  return !obstacle;
}
