// How the screen shows the logic core's events: on the bar over the hero, on figures, and on the whole screen.
#include <gmock/gmock.h>

#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/hit.h"
#include "battle/world/world_mgr.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "ui/framework/app_panel.h"
#include "view/hero/player_view.h"
#include "view/hud/hero_hp_slider.h"
#include "view/hud/text_tips.h"
#include "view/marl_game_view_mgr.h"
#include "view/model_mask.h"

using testing::Contains;

namespace {

struct BattleReports : LobbyTest {
  BattleReports() {
    CGameBoot::Instance()->EnterToBattle();
    while (CGameBoot::Instance()->IsSwitching() || App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading))
      RunFrame();
    hero = Ref(dynamic_cast<PlayerView*>(MarlGameViewMgr::Get().OwnHeroView()));
    RunSeconds(3);  // until the hero is visible
  }
  template <class Event>
  void PostAndRun(Event event) {
    X2MBridge::Post(std::move(event));
    RunSeconds(0.3);
  }
  std::size_t CountIcons(const char* row) { return hero->GetHpSlider()->GetNode().Child(row).Children().size(); }

  Ref<PlayerView> hero;
};

}  // namespace

TEST_F(BattleReports, ShowsBuffsOnTheHerosBar) {
  constexpr const char *buffs = "BuffListParent/icons", *foods = "FoodBuffListParent/icons";
  constexpr int buff = 5002;
  PostAndRun(LMEvent_OnBuffAdd{.View = hero, .buffID = buff, .Level = 1});
  PostAndRun(LMEvent_OnContinousFoodBuffAdd{.View = hero, .buffID = buff, .countdown = 9});
  EXPECT_EQ(CountIcons(buffs), 1u);
  EXPECT_EQ(CountIcons(foods), 1u);
  PostAndRun(LMEvent_OnBuffRemove{.View = hero, .buffID = buff});
  EXPECT_EQ(CountIcons(buffs), 0u);
  EXPECT_EQ(CountIcons(foods), 1u);
  PostAndRun(LMEvent_OnContinousFoodBuffRemove{.View = hero, .buffID = buff});
  EXPECT_EQ(CountIcons(foods), 0u);
  PostAndRun(LMEvent_OnBuffShowTip{.View = hero, .Tip = "Strong", .Duration = 2});
  const auto tips = MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<TextTips>();
  ASSERT_EQ(tips.size(), 1u);
  EXPECT_EQ(tips[0]->GetNode().Child("TextContext").Require<Text>().text, "Strong");
}

TEST_F(BattleReports, ShowsTipsOverTheHeroFromTheFirstFrame) {
  for (const char* const text : {"Strong", "Stronger"}) {  // the second tip reuses the first one's object
    X2MBridge::Post(LMEvent_OnBuffShowTip{.View = hero, .Tip = text, .Duration = 2});
    const TextTips* tip = nullptr;
    for (int frame = 0; frame < 20 && !tip; ++frame) {
      RunFrame();
      for (const TextTips* const found : MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<TextTips>()) tip = found;
    }
    ASSERT_TRUE(tip);
    const Vector3 position = tip->GetNode().local.position;
    EXPECT_NE(position, Vector3{}) << text;
    RunFrame();
    EXPECT_EQ(tip->GetNode().local.position, position) << text;
    RunSeconds(3);  // the tip disappears after 2 s
  }
}

TEST_F(BattleReports, ShowsElementsRidersAndWeaponSizesOnTheHero) {
  using enum GameBattleElementEnum;
  PostAndRun(LMEvent_BodyAddElem{.view = hero, .elemType = eIce});
  EXPECT_EQ(hero->Mask->CountOf(eIce), 1);
  EXPECT_EQ(hero->Mask->CountOf(eFire), 0);

  constexpr int monsterID = 100100;
  CRoomInstance& room = *CMapMgr::Get()->GetCurRoomInstance();
  const auto monster = room.AddMonsterToRoom(monsterID, room.GetCenterPos());
  RunSeconds(0.5);
  const Ref rider(MarlGameViewMgr::Get().FindView(monster->ID));
  PostAndRun(LMEvent_AddFollowEntity{.ViewFollow = rider, .ViewRoot = hero});
  EXPECT_EQ(rider->GetNode().Parent(), hero->Mask->EffectMask.Get());
  PostAndRun(LMEvent_LeaveFollowEntity{.ViewFollow = rider});
  EXPECT_NE(rider->GetNode().Parent(), hero->Mask->EffectMask.Get());

  const Node& rightHand = *hero->Mask->RightWeapon;
  ASSERT_FALSE(rightHand.Children().empty());
  PostAndRun(LMEvent_ChangeWeaponScale{.View = hero, .Scale = 2});
  EXPECT_EQ(rightHand.Children()[0]->local.scale, (Vector3{2, 2, 2}));
}

TEST_F(BattleReports, TracksARevivalOnlyWhenTheHeroIsAliveAgain) {
  const auto isTracked = Contains(testing::HasSubstr("队友救助"));  // "saved by a teammate"
  PostAndRun(LMEvent_PlayerRevive{.entityID = hero->EntID, .bEnd = true});
  EXPECT_THAT(ServiceLog::Take(), Not(isTracked));
  PostAndRun(LMEvent_PlayerRevive{.entityID = hero->EntID, .bEnd = true, .isUp = true});
  EXPECT_THAT(ServiceLog::Take(), isTracked);
}

TEST_F(BattleReports, ShowsATipAndShakesTheCamera) {
  constexpr const char* tip = "当前状态不可拾取武器";  // "you can't pick up weapons now"
  PostAndRun(LMEvent_FloatTip{.TipContent = tip});
  EXPECT_THAT(hand.ReadScreen(), Contains(tip));
  X2MBridge::Post(LMEvent_PlayCameraShake{.ShakeType = {}});
  RunFrame();
  RunFrame();
  EXPECT_TRUE(Node::Find("CameraMgr")->Require<ClipPlayer>().IsPlaying("CamShake_Crit"));
}
