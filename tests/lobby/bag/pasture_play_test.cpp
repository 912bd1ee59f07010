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
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"

using testing::Contains;

namespace {

enum { lamb = 210001, hen, wheat = 30201, net = 30206, hensEgg = 60012 };

struct PasturePlay : LobbyTest {
  PasturePlay() {
    CMapMgr::onlyMap = "Pasture";
    FrameSyncMgr::pilot = [this](PlayerInput& input) {
      input = std::exchange(nextInput, {});
      input.isInputFire = isFiring && ++fireFrames % 8 == 0;  // a press in each eighth logic frame
      input.touchState = int(isFiring ? InputUIEventType::PressDown : InputUIEventType::None);
    };
    LobbyAccount& account = server.Account(77);
    for (const auto& [slot, item] : {std::pair(0, wheat), {1, net}}) {
      const auto made = account.bag[slot] = Make<TBagSlot>();
      made->usIndex = slot;
      made->iItemID = item;
      made->iItemCount = 5;
      made->shWear = 100;
    }
    BackPack_Module::GetModule().SendPropAllDataReq();
    RunFrames(5);
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || !WorldMgr::Get() || !WorldMgr::Get()->EntHost()) RunFrame();
    while (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) RunFrame();
    RunFrames(200);
  }
  ~PasturePlay() override {
    FrameSyncMgr::pilot = nullptr;
    CMapMgr::onlyMap.reset();
  }
  template <class Test>
  bool RunUntil(Test test) {
    for (int left = 3000; left > 0 && !test(); --left) RunFrame();
    return test();
  }
  Ref<MonsterEntity> Find(int id) {
    for (MonsterEntity* const monster : WorldMgr::Get()->GetMonsters()) {
      if (monster->IDType == id) return Ref(monster);
    }
    throw Failure("no such creature");
  }
  void GoTo(const BaseEntity& thing) {
    Player& hero = *WorldMgr::Get()->EntHost();
    hero.SetPosition(thing.Position() + TSVector{1.2_fp, 0, 0});
    nextInput.inputDir = {-1, 0};  // a step makes this the current room
    RunFrames(20);
  }
  void UseSlot(int slot, const char* how) {  // the second press shows the button
    for (BackPack_Item* const box : Node::Find("UIRoot")->GetAllBelow<BackPack_Item>()) {
      if (box->backboxId != slot || box->isShortcutOrBox) continue;  // true: a box in the bag's window
      hand.Press(box->GetNode());
      hand.Press(box->GetNode());
      return hand.Press(how);
    }
    throw Failure("nothing at hand");
  }
  CRoomInstance& Room() { return *CMapMgr::Get()->GetCurRoomInstance(); }
  PlayerInput nextInput;
  bool isFiring = false;
  int fireFrames = 0;
};

}  // namespace

TEST_F(PasturePlay, FeedsAndCatchesWildAnimals) {
  const auto tame = Find(hen);
  GoTo(*tame);
  EXPECT_THAT(hand.ReadScreen(), Contains("母鸡"));
  UseSlot(0, "喂食");
  EXPECT_TRUE(RunUntil([&] { return tame->IsDisposed(); }));
  EXPECT_EQ(server.Account(77).bag.at(0)->iItemCount, 4);
  WorldMgr::Get()->ForEachEntity([&](const BaseEntity& thing) {
    if (dynamic_cast<const CGameObjFoodEntity4001*>(&thing)) GoTo(thing);  // an item on the ground
  });
  EXPECT_TRUE(RunUntil([&] {
    const auto& loot = WorldMgr::Get()->EntHost()->BattleData().GetOutItemList();
    return std::ranges::find(loot, hensEgg, &PropData::IiD) != loot.end();
  }));

  // A wild animal fights when it is hit. The net ends the fight, and the doors open.
  const auto wild = Find(lamb);
  GoTo(*wild);
  isFiring = true;
  const bool fights = RunUntil([&] { return Room().RoomState() == ERoomState::eFight; });
  isFiring = false;
  ASSERT_TRUE(fights);
  UseSlot(1, "抓捕");
  EXPECT_TRUE(RunUntil([&] { return Room().RoomState() == ERoomState::ePassed; }));
  EXPECT_TRUE(RunUntil([&] { return wild->IsDisposed(); }));
}
