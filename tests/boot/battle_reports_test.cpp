// How the screen shows the logic core's events: on the bar over the hero, on figures, and on the whole screen.
#include <gmock/gmock.h>

#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/level/room_instance.h"
#include "battle/world/hit.h"
#include "battle/world/world_mgr.h"
#include "core/framework/view_utils.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"
#include "shell/post.h"
#include "support/lobby_test.h"
#include "support/sample_game.h"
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
    RunUntil([] {
      return !CGameBoot::Instance()->IsSwitching() &&
             !App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading);
    });
    hero = Ref(dynamic_cast<PlayerView*>(MarlGameViewMgr::Get().OwnHeroView()));
    RunSeconds(3);  // the hero fades in. Before that, no tip is shown
  }
  template <class Event>
  void TellScreen(Event event) {
    X2MBridge::Post(std::move(event));
    RunSeconds(0.3);
  }
  static std::vector<TextTips*> Tips() { return MarlGameViewMgr::Get().UIRoot_Common()->GetAllBelow<TextTips>(); }

  Ref<PlayerView> hero;
};

}  // namespace

TEST_F(BattleReports, ShowsBuffsAndFoodsOnTheHerosBar) {
  const auto countIcons = [&](const char* row) { return hero->GetHpSlider()->GetNode().Child(row).Children().size(); };
  constexpr const char *buffs = "BuffListParent/icons", *foods = "FoodBuffListParent/icons";
  constexpr int buff = 5002, otherBuff = 5003;
  for (const int id : {buff, otherBuff}) {
    TellScreen(LMEvent_OnBuffAdd{.View = hero, .buffID = id, .Level = 1});
    TellScreen(LMEvent_OnContinousFoodBuffAdd{.View = hero, .buffID = id, .countdown = 9});
  }
  EXPECT_EQ(countIcons(buffs), 2u);
  EXPECT_EQ(countIcons(foods), 2u);
  TellScreen(LMEvent_OnBuffRemove{.View = hero, .buffID = buff});
  EXPECT_EQ(countIcons(buffs), 1u);
  EXPECT_EQ(countIcons(foods), 2u);
  TellScreen(LMEvent_OnContinousFoodBuffRemove{.View = hero, .buffID = buff});
  EXPECT_EQ(countIcons(buffs), 1u);
  EXPECT_EQ(countIcons(foods), 1u);
}

// The hero moves away from the middle of the screen before the second tip, which reuses the object of the first one.
TEST_F(BattleReports, ShowsTipsOverTheHeroFromTheFirstFrame) {
  MarlGameViewMgr::Get().SetCamFollowTarget(nullptr);
  for (const char* const text : {"Strong", "Stronger"}) {
    X2MBridge::Post(LMEvent_OnBuffShowTip{.View = hero, .Tip = text, .Duration = 2});
    EXPECT_TRUE(RunUntil([] { return !Tips().empty(); }));
    const Node& tip = Tips()[0]->GetNode();
    EXPECT_EQ(tip.Child("TextContext").Require<Text>().text, text);
    const Vector3 heroOnScreen =
        ViewUtils::CovertWorlPosToUIPos(*tip.Parent(), hero->GetNode().WorldTransform().position);
    EXPECT_NEAR(tip.local.position.x, heroOnScreen.x, 1);
    EXPECT_NEAR(tip.local.position.y, heroOnScreen.y + 50, 1);
    Player& entity = *WorldMgr::Get()->EntHost();
    entity.SetPosition(entity.Position() + TSVector{2, 0, 0});
    RunSeconds(3);
    EXPECT_TRUE(Tips().empty());  // a tip disappears after 2 s
  }
}

// In these tests, Mask is the hero's figure. Its members are the nodes of his body, such as the one of his right hand.
TEST_F(BattleReports, ShowsElementsOnTheHero) {
  using enum GameBattleElementEnum;
  TellScreen(LMEvent_BodyAddElem{.view = hero, .elemType = eIce});
  EXPECT_EQ(hero->Mask->CountOf(eIce), 1);
  EXPECT_EQ(hero->Mask->CountOf(eFire), 0);
}

// Some monsters and arrows stick to the hero.
TEST_F(BattleReports, AttachesAMonsterToTheHeroUntilItLeaves) {
  CRoomInstance& room = *CMapMgr::Get()->GetCurRoomInstance();
  const auto monster = room.AddMonsterToRoom(monsters::dummy, room.GetCenterPos());
  RunSeconds(0.5);
  const Ref follower(MarlGameViewMgr::Get().FindView(monster->ID));
  TellScreen(LMEvent_AddFollowEntity{.ViewFollow = follower, .ViewRoot = hero});
  EXPECT_EQ(follower->GetNode().Parent(), hero->Mask->EffectMask.Get());
  TellScreen(LMEvent_LeaveFollowEntity{.ViewFollow = follower});
  EXPECT_NE(follower->GetNode().Parent(), hero->Mask->EffectMask.Get());
}

TEST_F(BattleReports, ShowsTheSizeOfTheHerosWeapon) {
  const Node& rightHand = *hero->Mask->RightWeapon;
  ASSERT_FALSE(rightHand.Children().empty());
  TellScreen(LMEvent_ChangeWeaponScale{.View = hero, .Scale = 2});
  EXPECT_EQ(rightHand.Children()[0]->local.scale, (Vector3{2, 2, 2}));
}

TEST_F(BattleReports, TracksARevivalOnlyWhenTheHeroIsAliveAgain) {
  const auto isTracked = Contains(testing::HasSubstr("队友救助"));          // "saved by a teammate"
  TellScreen(LMEvent_PlayerRevive{.entityID = hero->EntID, .bEnd = true});  // the teammate has broken off
  EXPECT_THAT(ServiceLog::Take(), Not(isTracked));
  TellScreen(LMEvent_PlayerRevive{.entityID = hero->EntID, .bEnd = true, .isUp = true});
  EXPECT_THAT(ServiceLog::Take(), isTracked);
}

TEST_F(BattleReports, ShowsATip) {
  constexpr const char* tip = "当前状态不可拾取武器";  // "you can't pick up weapons now"
  TellScreen(LMEvent_FloatTip{.TipContent = tip});
  EXPECT_THAT(hand.ReadScreen(), Contains(tip));
}

TEST_F(BattleReports, ShakesTheCamera) {
  const ClipPlayer& camera = Node::Find("CameraMgr")->Require<ClipPlayer>();
  const std::pair<CameraShakeType, const char*> shakes[] = {{CameraShakeType::EquipDrop, "CamShake_EquipDrop"},
                                                            {CameraShakeType::Crit, "CamShake_Crit"}};
  for (const auto& [type, clip] : shakes) {
    EXPECT_FALSE(camera.IsPlaying(clip));
    X2MBridge::Post(LMEvent_PlayCameraShake{.ShakeType = type});
    RunFrames(2);
    EXPECT_TRUE(camera.IsPlaying(clip));
  }
}
