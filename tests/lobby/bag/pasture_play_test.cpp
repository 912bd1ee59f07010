// Wild animals in a run, and the items of the shortcut bar that the hero uses on them.
#include <gmock/gmock.h>

#include "battle/entity/ai_entity.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/objects/pickups.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/world/battle_data.h"
#include "battle/world/world_mgr.h"
#include "lobby/bag/backpack_item.h"
#include "lobby/bag/backpack_module.h"
#include "support/achievement_reports.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
#include "ui/framework/app_panel.h"

using testing::Contains;
using enum E_MSG_ID;

namespace {

constexpr int catchNet = 30206, hensEgg = 60012;  // items
constexpr int wheatSlot = 0, netSlot = 1;         // of the shortcut bar

struct PasturePlay : LobbyTest {
  PasturePlay() {
    CMapMgr::onlyMap = "Pasture";                       // the map of the run; it has wild animals
    FrameSyncMgr::pilot = [this](PlayerInput& input) {  // plays the hero: called before each logic frame
      input = std::exchange(nextInput, {});
      // Presses the button twice a second, and so begins a new attack each time.
      input.isInputFire = isFiring && ++fireFrames % 8 == 0;
      input.touchState = int(isFiring ? InputUIEventType::PressDown : InputUIEventType::None);
    };
    LobbyAccount& account = server.Account(77);  // the player's
    for (const auto& [slot, item] : {std::pair(wheatSlot, items::wheat), {netSlot, catchNet}}) {
      const auto stack = account.bag[slot] = Make<TBagSlot>();
      stack->usIndex = slot;
      stack->iItemID = item;
      stack->iItemCount = 5;
      stack->shWear = 100;
    }
    BackPack_Module::GetModule().SendPropAllDataReq();
    RunFrames(5);
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || !WorldMgr::Get() || !WorldMgr::Get()->EntHost()) RunFrame();
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
    RunFrames(200);  // 3.2 s, until the hero appears
  }
  ~PasturePlay() override {
    FrameSyncMgr::pilot = nullptr;
    CMapMgr::onlyMap.reset();
  }
  Ref<MonsterEntity> FindAnimal(int type) {
    for (MonsterEntity* const monster : WorldMgr::Get()->GetMonsters()) {
      if (monster->IDType == type) return Ref(monster);
    }
    throw Failure("no such creature");
  }
  // Puts the hero next to something, and lets him make a step towards it, so that the game notices the new room.
  void GoTo(const BaseEntity& thing) { GoTo(thing.Position()); }
  void GoTo(TSVector place) {
    Player& hero = *WorldMgr::Get()->EntHost();
    hero.SetPosition(place + TSVector{1.2_fp, 0, 0});
    nextInput.inputDir = {-1, 0};
    RunFrames(20);
  }
  void UseShortcut(int slot, const char* button) {
    for (BackPack_Item* const box : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
      if (box->backboxId != slot || box->IsInBagWindow()) continue;
      hand.Press(box->GetNode());  // selects the item
      hand.Press(box->GetNode());  // shows its button
      return hand.Press(button);
    }
    throw Failure("no such slot");
  }
  int CountInSlot(int slot) { return server.Account(77).bag.at(slot)->iItemCount; }
  CRoomInstance& Room() { return *CMapMgr::Get()->GetCurRoomInstance(); }
  PlayerInput nextInput;
  bool isFiring = false;
  int fireFrames = 0;
};

}  // namespace

TEST_F(PasturePlay, GetsAnEggForFeedingAHen) {
  const auto fedHen = FindAnimal(monsters::hen);
  GoTo(*fedHen);
  EXPECT_THAT(hand.ReadScreen(), Contains("母鸡"));             // "hen"
  UseShortcut(wheatSlot, "喂食");                               // feed
  EXPECT_TRUE(RunUntil([&] { return fedHen->IsDisposed(); }));  // always eats wheat, and then goes away
  EXPECT_EQ(CountInSlot(wheatSlot), 5 - 1);
  std::vector<TSVector> itemsOnTheGround;
  WorldMgr::Get()->ForEachEntity([&](const BaseEntity& entity) {
    if (dynamic_cast<const ItemPickup*>(&entity)) itemsOnTheGround.push_back(entity.Position());
  });
  for (const TSVector& place : itemsOnTheGround) GoTo(place);
  EXPECT_TRUE(RunUntil([&] {
    const auto& loot = WorldMgr::Get()->EntHost()->BattleData().GetOutItemList();
    return std::ranges::find(loot, hensEgg, &PropData::IiD) != loot.end();
  }));
}

// A wild animal fights when it is hit, and the doors of the room close.
TEST_F(PasturePlay, EndsTheFightWithAWildAnimalByCatchingIt) {
  const auto wildLamb = FindAnimal(monsters::lamb);
  GoTo(*wildLamb);
  isFiring = true;
  const bool fights = RunUntil([&] { return Room().RoomState() == ERoomState::eFight; });
  isFiring = false;
  ASSERT_TRUE(fights);
  EXPECT_FALSE(wildLamb->IsDead());
  const AchievementReports reports(server);
  UseShortcut(netSlot, "抓捕");  // catch
  EXPECT_TRUE(RunUntil([&] { return Room().RoomState() == ERoomState::ePassed; }));
  EXPECT_TRUE(RunUntil([&] { return wildLamb->IsDisposed(); }));
  EXPECT_EQ(CountInSlot(netSlot), 5 - 1);
  EXPECT_THAT(reports.kinds, testing::ElementsAre(EN_ACHI_TYPE_CATCH_ANIMAL));
}

// While an item moves, the client doesn't know the bag's slots, and nothing happens when the player uses an item. So he
// presses again.
TEST_F(PasturePlay, TakesOneNetWhenThePlayerPressesAgainBecauseTheServerIsSlow) {
  Weak<LobbyClient> waitingClient;
  server.On(E_MSG_ID_BAG_SWAP, [&](LobbyClient& client, const TMsgReqSwapBagItem&) { waitingClient = &client; });
  constexpr int emptySlot = 7;
  BackPack_Module::GetModule().SendPropSwapReq(wheatSlot, emptySlot);
  GoTo(*FindAnimal(monsters::hen));
  for (int use = 0; use < 3; ++use) UseShortcut(netSlot, "抓捕");  // catch
  EXPECT_EQ(CountInSlot(netSlot), 5);
  waitingClient->SendReply(E_MSG_ID_BAG_SWAP, TMsgRspSwapBagItem());
  RunFrames(10);
  EXPECT_EQ(CountInSlot(netSlot), 5 - 1);
}

// After a lost reply, only the next list tells the client the slots. If the server is busy and refuses this list, the
// player's next press requests it again. Without that, he would have to wait 15 s, and the animal would have gone.
TEST_F(PasturePlay, ThrowsANetAtTheNextPressAfterTheServerHasRefusedAList) {
  GoTo(*FindAnimal(monsters::hen));
  server.DamageNextReply(E_MSG_ID_CHANGE_ITEM_NUM);
  server.RefuseNext(E_MSG_ID_GET_BAG_LIST, E_SVR_RET_TOO_OFTEN);
  BackPack_Module::GetModule().PickUp({.Numebr = 1, .IiD = items::bread});
  RunFrames(10);
  UseShortcut(netSlot, "抓捕");  // catch
  RunSeconds(1);
  EXPECT_EQ(CountInSlot(netSlot), 5 - 1);
}
