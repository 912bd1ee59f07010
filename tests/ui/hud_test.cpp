// The widgets on the screen during a run, and the windows of a run, each without the rest of the client. The tests in
// run/run_end_test.cpp use them in a real battle.
#include <gmock/gmock.h>

#include "battle/entity/player.h"
#include "battle/level/map_file.h"
#include "battle/level/room_relation.h"
#include "battle/world/game_mgr.h"
#include "config/tables.h"
#include "config/tables/events.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/town/people_labels.h"
#include "platform/engine/camera.h"
#include "platform/failure.h"
#include "proto/npc.h"
#include "run/event_npc_panel.h"
#include "run/hud/boss_hp.h"
#include "run/hud/dps.h"
#include "run/hud/hud.h"
#include "run/hud/mini_map.h"
#include "run/run_windows.h"
#include "run/skill_columns.h"
#include "run/skill_select.h"
#include "run/stage_track.h"
#include "shell/events/battle.h"
#include "shell/events/rooms.h"
#include "shell/events/weapon_view_data.h"
#include "shell/post.h"
#include "support/bundles.h"
#include "support/config.h"
#include "support/sample_game.h"
#include "support/ui.h"
#include "view/controls/skill_btns.h"
#include "view/marl_game_view_mgr.h"
#include "view/objects/event_npc_module.h"

using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using testing::UnorderedElementsAre;
using Notifications = N::BattleUI;

namespace {

struct HudTest : UiTest {
  HudTest() {
    LoadSampleGame();
    Windows windows;  // registers the classes that are added to it
    RegisterHudWindows(windows);
    RegisterRunWindows(windows);
  }
  SkillBtns& AddSkillButtons() {
    SkillBtns& row = Node::Create("row", &screen).Add<SkillBtns>();
    RunFrame(0.02);
    return row;
  }
  Node& screen = *Node::Find("UIRoot");
};

}  // namespace

TEST_F(HudTest, ShowsTheGoldTheWeaponAndWhatAnAttackCosts) {
  panels.ShowWindow(PanelType::WindowID_Battle);
  CUIFrame::SendNotification(Notifications::BATTLE_GET_GOLD, FP(130));
  const WeaponViewData pistol{.ID = weapons::pistol, .MPCost = 3, .IsCheaper = true, .IsMainWeapon = true};
  CUIFrame::SendNotification(Notifications::BATTLE_WEAPON_TYPE_SET, pistol);
  EXPECT_THAT(hand.ReadScreen(), Contains("130"));
  EXPECT_THAT(hand.ReadScreen(), Contains("3"));
  const SkillBtn& weapon = (*MarlGameViewMgr::Get().SkillButtons)[SkillBtns::Weapon];
  EXPECT_TRUE(weapon.ImgIcon->IsEnabled());
  constexpr Color green{0, 1, 0};  // cheaper than for other heroes
  EXPECT_EQ(weapon.TxtMpCost->color, green);
  const WeaponViewData noWeapon;
  CUIFrame::SendNotification(Notifications::BATTLE_WEAPON_TYPE_SET, noWeapon);
  EXPECT_FALSE(weapon.ImgIcon->IsEnabled());
}

TEST_F(HudTest, TheNextRunBeginsWithoutGold) {
  panels.ShowWindow(PanelType::WindowID_Battle);
  CUIFrame::SendNotification(Notifications::BATTLE_GET_GOLD, FP(130));
  EXPECT_THAT(hand.ReadScreen(), Contains("130"));
  panels.CloseWindow(PanelType::WindowID_Battle);
  panels.ShowWindow(PanelType::WindowID_Battle);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("130")));
}

// Only one press is sent to the logic in each rendered frame.
TEST_F(HudTest, KeepsEachPressUntilTheGameReadsIt) {
  SkillBtns& row = AddSkillButtons();
  constexpr int noButton = -1;
  for (const int button : {SkillBtns::Weapon, SkillBtns::Interaction}) hand.Press(row[std::size_t(button)].GetNode());
  // GetSkillIdx() removes the press that it returns. It follows the order of the buttons, not of the presses.
  EXPECT_EQ(row.GetSkillIdx(), SkillBtns::Interaction);
  EXPECT_EQ(row.GetSkillIdx(), SkillBtns::Weapon);
  EXPECT_EQ(row.GetSkillIdx(), noButton);
}

TEST_F(HudTest, ThePressOfTheFireButtonIsLongWhileTheFingerStays) {
  SkillBtns& row = AddSkillButtons();
  hand.PutFinger(row[SkillBtns::Attack].GetNode());
  RunFrame(0.02);
  EXPECT_TRUE(row.IsLongPress());
  EXPECT_EQ(row.GetTouchState(), int(InputUIEventType::LongPress));
  hand.LiftFinger();
  EXPECT_FALSE(row.IsLongPress());
  EXPECT_EQ(row.GetSkillIdx(), SkillBtns::Attack);  // also after the finger was lifted
}

// The icon empties while the skill runs, and fills in its cooldown ("CD").
TEST_F(HudTest, TheIconOfASkillFillsWhileTheSkillCoolsDown) {
  SkillBtns& row = AddSkillButtons();
  const Image& icon = *row[SkillBtns::ActiveSkill].ImgIcon;
  constexpr float cooldown = 1, passed = 0.5f;  // s
  row.StartSkillCD(cooldown, passed);
  EXPECT_EQ(icon.fillAmount, 0.5f);
  const auto runBattle = [&](double seconds) {
    battleStatus.aliveTime += FP::FromFloat(float(seconds)).raw;
    RunFrame(seconds);
  };
  runBattle(0.25);
  EXPECT_NEAR(icon.fillAmount, 0.75, 1e-3);
  RunFrame(5);  // in a pause, the battle's clock stands still
  EXPECT_NEAR(icon.fillAmount, 0.75, 1e-3);
  runBattle(0.5);
  EXPECT_EQ(icon.fillAmount, 1);
}

TEST_F(HudTest, ACooldownWithoutALengthLastsASecondAndSuchASkillIsOverAtOnce) {
  SkillBtns& row = AddSkillButtons();
  const Image& icon = *row[SkillBtns::ActiveSkill].ImgIcon;
  constexpr float noLength = 0, passed = 0.5f;  // s
  row.StartSkillCD(noLength, passed);
  EXPECT_EQ(icon.fillAmount, 0.5f);
  row.StartSkill(noLength);
  EXPECT_EQ(icon.fillAmount, 0);
}

// The button appears when the player can combine his weapon with one on the ground. All devices of a team learn when a
// hero has done it.
TEST_F(HudTest, TheButtonToCombineWeaponsStaysWhenAFriendHasCombinedHis) {
  SkillBtns& row = AddSkillButtons();
  const Node& button = row[SkillBtns::Synthesis].GetNode();
  CUIFrame::SendNotification(Notifications::BATTLE_UI_SYNTHESIS_CHANGE_STATE, weapons::rifle);  // what he would get
  const auto hero = Make<Player>();
  for (const bool isOwn : {false, true}) {
    EXPECT_TRUE(button.IsActive());
    hero->IsSelf = isOwn;
    CUIFrame::SendNotification(Notifications::BATTLE_UI_SYNTHESIS_SUCCESS, hero);
  }
  EXPECT_FALSE(button.IsActive());
}

namespace {
// The first bar shows the HP of the bosses at once, and the second one follows it.
struct BossBars : HudTest {
  BattleBossHP_Panel& panel = Node::Create("bars", &screen).Add<BattleBossHP_Panel>();
  const Node& visibleParts = panel.GetNode().Child("child");
  float WidthOf(const char* bar) { return visibleParts.Child(bar).Require<Rectangle>().sizeDelta.x; }
  float FirstBar() { return WidthOf("BossHP_FG"); }  // a full one is 100 units wide
  float SecondBar() { return WidthOf("BossHP_FGReduce1"); }
  void Show() { panel.OnShowBossHP(true, 150001); }
  void HideSoon() { panel.OnShowBossHP(false, 150001); }
  void Wait(double seconds) {
    for (; seconds > 0; seconds -= 0.02) RunFrame(0.02);
  }
};
}  // namespace

TEST_F(BossBars, TheSecondOneShrinksAfterAHit) {
  Show();
  panel.OnBossHPChange(50, 100);  // the HP, and their maximum
  EXPECT_EQ(FirstBar(), 50);
  EXPECT_EQ(SecondBar(), 100);
  Wait(0.5);
  EXPECT_NEAR(SecondBar(), 100 - 0.3 * 70, 2);  // since 0.2 s after the hit, it shrinks by 70 units a second
  Wait(0.5);
  EXPECT_EQ(SecondBar(), 50);
}

TEST_F(BossBars, ShowNoLossWhenAnotherBossJoinsTheFight) {
  Show();
  panel.OnBossHPChange(50, 100);
  Wait(1);
  Show();
  panel.OnBossHPChange(150, 200);
  Wait(0.3);
  EXPECT_EQ(FirstBar(), 75);
  EXPECT_EQ(SecondBar(), 75);
}

TEST_F(BossBars, AreFullWhenTheNextFightBeginsSoonAfterTheLastOne) {
  Show();
  panel.OnBossHPChange(0, 100);
  HideSoon();
  Wait(0.3);  // the second one hasn't reached the first one yet
  Show();
  Wait(0.5);
  EXPECT_EQ(FirstBar(), 100);
  EXPECT_EQ(SecondBar(), 100);
}

TEST_F(BossBars, OutliveTheBossForTwoSeconds) {
  Wait(0.02);
  EXPECT_FALSE(visibleParts.IsActive());
  Show();
  HideSoon();
  RunFrame(1.9);
  EXPECT_TRUE(visibleParts.IsActive());
  RunFrame(0.2);
  EXPECT_FALSE(visibleParts.IsActive());
}

// The rooms of the level:
//   far  west    start
//        corner  south
TEST_F(HudTest, TheMapShowsAllRoomsOfARing) {
  const auto room = [](const char* name) {
    const auto made = Make<CRoomRelation>();
    const auto info = std::make_shared<CRoomTmxInfo>();
    info->RoomName = name;
    made->tmxInfo = info;
    return made;
  };
  const auto start = room("start"), south = room("south"), corner = room("corner"), west = room("west");
  // The links are those that the reader of a level makes: it follows the ring. A door to a room that it has read
  // already, such as the door back, leads to a copy without neighbours.
  start->South = south, start->West = room("west");
  south->West = corner, south->North = room("start");
  corner->North = west, corner->East = room("south");
  west->West = room("far"), west->East = room("start"), west->South = room("corner");
  Node& place = Node::Create("map", &screen);
  place.Add<Rectangle>();
  MiniMapPanel& map = place.Add<MiniMapPanel>();
  map.SetRoomRelation({.RoomRelation = start, .startX = 2, .startY = 0, .lengthX = 3, .lengthY = 2});
  const auto visibleRooms = [&] {
    std::vector<std::string> names;
    for (const auto* const item : map.GetNode().GetAllBelow<MiniMapRoomItem>()) {
      if (item->GetNode().Child("Img_Room").IsActive()) names.push_back(item->GetNode().name);
    }
    return names;
  };
  // The player sees the rooms where he has been, and those next to his room.
  map.SetRoomShow("start", {"start"});
  EXPECT_THAT(visibleRooms(), UnorderedElementsAre("start", "south", "west"));
  map.SetRoomShow("west", {"start", "west"});
  EXPECT_THAT(visibleRooms(), UnorderedElementsAre("start", "south", "west", "far", "corner"));
  EXPECT_TRUE(map.GetNode().Child("Panel_Base/west/Img_e").IsActive());  // the corridor to the east

  // The map has room for 4 x 4 rooms, 50 units apart. This level has 3 x 2 of them, and is in the middle.
  EXPECT_EQ(map.GetNode().Child("Panel_Base/start").local.position, (Vector3{50, 25, 0}));
}

// Updates replace the pictures in the bundles. A picture from a bundle only has its name as its path, and those that
// the client brings along also have their folder.
TEST_F(HudTest, TakesItsPicturesFromTheBundles) {
  const PackedBundles packed;
  packed.Write("images_battleinui", "Sprite icon_talk\n");
  packed.Write("images_map0101_cubemaps", "Texture 3\n");
  packed.UseManifest("");
  SkillBtn& button = Node::Create("button", &screen).Add<SkillBtn>();
  button.ChangeState(SkillBtnState::eTalk);
  EXPECT_EQ(button.ImgIcon->sprite->path, "icon_talk");
  NPCHPSlider& wish = Node::Create("wish", &screen).Add<NPCHPSlider>();  // the bar of a person, with what he wants
  constexpr bool isGrey = false;
  wish.SetHintImage("Images/BattleInUI/icon_talk", isGrey);
  EXPECT_EQ(wish.GetNode().Child("HintImg").Require<Image>().sprite->path, "icon_talk");
  Node& camera = Node::Create("MainCamera");
  camera.Add<Camera>();
  auto& sky = camera.Add<Skybox>().material->properties;
  constexpr int theme = 3;  // its picture has the same name
  MiniMapPanel::OnMapChangeThemeID(theme);
  for (int i = 0; i < 5; ++i) RunFrame(0.02);  // until the picture is loaded
  EXPECT_EQ(std::get<Ref<Texture>>(sky["_UpTex"])->path, "3");
}

TEST_F(HudTest, RanksATeamByItsDamage) {
  panels.ShowWindow(PanelType::WindowID_DPS);
  DPS_Moudle& ranking = DPS_Moudle::GetModule();
  auto& members = ranking.GetModuleData().members;
  members = {{.UID = 1, .hero = heroes::ranger, .name = "one"},
             {.UID = 2, .hero = heroes::warden, .name = "two"},
             {.UID = 3, .hero = heroes::ranger, .name = "three"}};
  const auto bestAfterHit = [&](int64_t uid, int damage) {
    ranking.OnHit(uid, damage);
    return members[0].name;
  };
  EXPECT_EQ(bestAfterHit(1, 100), "one");
  EXPECT_EQ(bestAfterHit(3, 100), "one");  // the same damage, but later
  EXPECT_EQ(bestAfterHit(3, -50), "one");  // healing doesn't count
  EXPECT_EQ(bestAfterHit(9, 500), "one");  // not in the team
  EXPECT_EQ(bestAfterHit(3, 1), "three");
  EXPECT_THAT(hand.ReadScreen(), Contains("201"));  // the damage of the whole team
}

// --- a run's windows

TEST_F(HudTest, ABargainGivesThePromisedSkill) {
  static std::vector<std::string> posted;  // static, since onPosted takes no lambda that captures
  posted.clear();
  onPosted = [](const BaseEvent& event) {
    if (event.EventKey() == MLEvent_AddSkill::Key) {
      posted.push_back("skill " + std::to_string(event.As<MLEvent_AddSkill>().skillID));
    }
    if (event.EventKey() == MLEvent_DisableOprate::Key) posted.push_back("done");
  };
  GameEventNpc_Module::GetModule().GetModuleData() = {.NpcCfg = CDTMgr::Instance().DT_Event_Custom_Demon.GetItemByID(1),
                                                      .EventEntityID = 7};
  panels.ShowWindow(PanelType::WindowID_EventNpc);
  hand.Press("火焰");  // "flames": the choice that gives a skill
  onPosted = nullptr;
  EXPECT_THAT(posted, ElementsAre("skill 2101", "done"));  // as in the row of this demon
  EXPECT_FALSE(panels.IsWindowOpened(PanelType::WindowID_EventNpc));
}

// A cell of the table has the kind of an effect and its argument: "10|2101" gives the skill 2101.
TEST(EventEffect, NeedsAKindAndItsArgument) {
  for (const char* const damaged : {"", "x|1", "10", "10|x", "12"}) EXPECT_THROW(EventEffectData{damaged}, Failure);
  EXPECT_NO_THROW(EventEffectData{"0"});  // a choice without an effect
}

// The same window also shows the town's animals, each with a picture of its own. The tour of Tumeimei, the traveller,
// decides which one it is.
TEST_F(HudTest, ShowsTheDemonInThePictureOfTheTemplate) {
  constexpr int animalEvent = 1;
  const auto picture = Make<Sprite>();
  Assets::FindTemplate("Prefab/UI/Event/GameEventNpc_Panel")->Child("offset/_ImgCent").Require<Image>().sprite =
      picture;
  const auto demon = CDTMgr::Instance().DT_Event_Custom_Demon.GetItemByID(1);
  const auto tour = Make<TTumeimeiInfo>();
  tour->iEventID = animalEvent;
  NPCTask_Module::GetModule().GetModuleData().TumeimeiInfo = tour;
  const auto isPictureShown = [&](E_GameEventNpc_OPENTYPE type, PanelType window) {
    GameEventNpc_Module::GetModule().GetModuleData() = {.NpcCfg = demon, .panel_OpenType = type};
    panels.ShowWindow(window);
    const Node& panel = screen.GetAllBelow<GameEventNpc_Panel>().at(0)->GetNode();
    const bool isShown = panel.Child("_ImgCent").Require<Image>().sprite == picture;
    panels.CloseWindow(window);
    return isShown;
  };
  EXPECT_TRUE(isPictureShown(E_Event_Custom_Demon, PanelType::WindowID_EventNpc));
  EXPECT_FALSE(isPictureShown(E_TAnimalTask, PanelType::WindowID_GameEventNpcPanel));
  EXPECT_TRUE(isPictureShown(E_Event_Custom_Demon, PanelType::WindowID_EventNpc));
}

TEST_F(HudTest, ADemonWithoutBargainsOffersNone) {
  AddToSampleGame("[Event_Custom_Demon]\niEventID sDesc\n99 ……\n");
  const auto row = CDTMgr::Instance().DT_Event_Custom_Demon.GetItemByID(99);
  GameEventNpc_Module::GetModule().GetModuleData() = {.NpcCfg = row};
  panels.ShowWindow(PanelType::WindowID_EventNpc);
  EXPECT_THAT(hand.ReadScreen(), Contains("……"));
  EXPECT_EQ(screen.GetAllBelow<UISliderEffectEvent_Panel>().size(), 0u);
}

TEST_F(HudTest, ClosesTheChoiceWhenNoSkillIsLeft) {
  const ErrorLog log;  // no hero has begun a run here, so there are no skills to choose from, which is an error
  constexpr int level = 3;
  SkillSelect_Module::GetModule().QueueChoice(level);
  EXPECT_TRUE(panels.IsWindowOpened(PanelType::WindowID_ChooseSkill));
  for (int i = 0; i < 2; ++i) RunFrame(0.02);
  EXPECT_FALSE(panels.IsWindowOpened(PanelType::WindowID_ChooseSkill));
}

TEST(SkillSelect, FewSkillsFillAWholeColumnEach) {
  EXPECT_THAT(SkillSelectPanel::FillCells({1, 2, 3, 4, 5, 6, 7, 8, 9}), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9));
  EXPECT_THAT(SkillSelectPanel::FillCells({1, 2}), ElementsAre(1, 1, 1, 2, 2, 2, 0, 0, 0));  // 0: no skill
}

TEST(SkillSelect, EachColumnStopsWithOneCellInTheMiddle) {
  constexpr double afterTheStop = 3;  // s
  constexpr float cellDistance = 190;
  for (int column = 0; column < SkillColumns::count; ++column) {
    const int middleCell = column, otherCell = (column + 1) % SkillColumns::cells;
    EXPECT_EQ(SkillColumns::MiddleCell(column), middleCell);
    EXPECT_EQ(SkillColumns::Height(column, middleCell, afterTheStop), 0);
    EXPECT_EQ(std::abs(SkillColumns::Height(column, otherCell, afterTheStop)), cellDistance);
  }
}

TEST(StageTrack, TheFlagStopsOnTheStageThatWasReached) {
  constexpr int reachedStage = 7;
  EXPECT_EQ(StageTrack::At(0, reachedStage).passedStages, 0);
  EXPECT_EQ(StageTrack::At(1, reachedStage).passedStages, 2);  // after 1 s: the flag needs 0.44 s for each stage
  EXPECT_EQ(StageTrack::At(9, reachedStage).passedStages, reachedStage);
  EXPECT_EQ(StageTrack::At(9, 40).passedStages, StageTrack::count);  // there are fewer than 40 stages

  constexpr Vector2 step{10, 10};                                                   // from stage to stage
  EXPECT_EQ(StageTrack::At(9, reachedStage).FlagPosition(step), (Vector2{60, 0}));  // 6 steps from the first stage
  EXPECT_EQ(StageTrack::Chapter(7), 2);  // a chapter has 5 stages, which are its layers
  EXPECT_EQ(StageTrack::Layer(10), 5);
}
