// The widgets on the screen during a run, and the windows of a run.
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
    Windows windows;
    RegisterHudWindows(windows);
    RegisterRunWindows(windows);
  }
  Node& screen = *Node::Find("UIRoot");
};

}  // namespace

TEST_F(HudTest, ShowsGoldWeaponAndPriceAsTheLogicTells) {
  panels.ShowWindow(PanelType::WindowID_Battle);
  CUIFrame::SendNotification(Notifications::BATTLE_GET_GOLD, FP(130));
  const WeaponViewData bow{.ID = 80001, .MPCost = 3, .IsCheaper = true, .IsMainWeapon = true};
  CUIFrame::SendNotification(Notifications::BATTLE_WEAPON_TYPE_SET, bow);
  EXPECT_THAT(hand.ReadScreen(), Contains("130"));
  EXPECT_THAT(hand.ReadScreen(), Contains("3"));
  const SkillBtn& weapon = (*MarlGameViewMgr::Get().SkillButtons)[SkillBtns::Weapon];
  EXPECT_TRUE(weapon.ImgIcon->IsEnabled());
  EXPECT_EQ(weapon.TxtMpCost->color, (Color{0, 1, 0}));
  CUIFrame::SendNotification(Notifications::BATTLE_WEAPON_TYPE_SET, WeaponViewData());
  EXPECT_FALSE(weapon.ImgIcon->IsEnabled());
  panels.CloseWindow(PanelType::WindowID_Battle);
  panels.ShowWindow(PanelType::WindowID_Battle);
  EXPECT_THAT(hand.ReadScreen(), Not(Contains("130")));  // the next run begins without gold
}

TEST_F(HudTest, KeepsEachPressUntilTheGameReadsIt) {
  SkillBtns& row = Node::Create("row", &screen).Add<SkillBtns>();
  RunFrame(0.02);
  for (const int button : {SkillBtns::Weapon, SkillBtns::Interaction}) hand.Press(row[std::size_t(button)].GetNode());
  EXPECT_EQ(row.GetSkillIdx(), SkillBtns::Interaction);
  EXPECT_EQ(row.GetSkillIdx(), SkillBtns::Weapon);
  EXPECT_EQ(row.GetSkillIdx(), -1);
  hand.PutFinger(row[SkillBtns::Attack].GetNode());
  RunFrame(0.02);
  EXPECT_TRUE(row.IsLongPress());
  EXPECT_EQ(row.GetTouchState(), int(InputUIEventType::LongPress));
  hand.LiftFinger();
  EXPECT_FALSE(row.IsLongPress());
  EXPECT_EQ(row.GetSkillIdx(), SkillBtns::Attack);  // also if the finger has left the button

  row.StartSkillCD(0, 0.5f);
  const Image& icon = *row[SkillBtns::ActiveSkill].ImgIcon;
  EXPECT_EQ(icon.fillAmount, 0.5f);
  const auto play = [&](double seconds) {
    battleStatus.aliveTime += FP::FromFloat(float(seconds)).raw;
    RunFrame(seconds);
  };
  play(0.25);
  EXPECT_NEAR(icon.fillAmount, 0.75, 1e-3);
  RunFrame(5);  // in a pause, the battle's clock stands still
  EXPECT_NEAR(icon.fillAmount, 0.75, 1e-3);
  play(0.5);
  EXPECT_EQ(icon.fillAmount, 1);
  row.StartSkill(0);
  EXPECT_EQ(icon.fillAmount, 0);
}

TEST_F(HudTest, ABossBarFollowsTheBossAndOutlivesHimBriefly) {
  BattleBossHP_Panel& bar = Node::Create("bar", &screen).Add<BattleBossHP_Panel>();
  const Node& seen = bar.GetNode().Child("child");
  const auto width = [&](const char* name) { return seen.Child(name).Require<Rectangle>().sizeDelta.x; };
  RunFrame(0.02);
  EXPECT_FALSE(seen.IsActive());
  bar.OnShowBossHP(true, 150001);
  bar.OnBossHPChange(50, 100);
  EXPECT_EQ(width("BossHP_FG"), 50);
  EXPECT_EQ(width("BossHP_FGReduce1"), 100);
  for (int i = 0; i < 30; ++i) RunFrame(0.02);
  EXPECT_EQ(width("BossHP_FGReduce1"), 40);
  bar.OnShowBossHP(false, 150001);
  RunFrame(1.9);
  EXPECT_TRUE(seen.IsActive());
  RunFrame(0.2);
  EXPECT_FALSE(seen.IsActive());
}

// South and west of the start lies a ring, and another room behind its western one.
TEST_F(HudTest, TheMapShowsAllRoomsOfARing) {
  const auto room = [](const char* name) {
    const auto made = Make<CRoomRelation>();
    const auto info = std::make_shared<CRoomTmxInfo>();
    info->RoomName = name;
    made->tmxInfo = info;
    return made;
  };
  const auto start = room("start"), south = room("south"), corner = room("corner"), west = room("west");
  // The links are those that the reader of a level makes: along the ring.
  start->South = south, south->West = corner, corner->North = west;
  west->East = room("start"), west->West = room("far");
  start->West = room("west");  // without neighbours: "west" has been read already
  Node& place = Node::Create("map", &screen);
  place.Add<Rectangle>();
  MiniMapPanel& map = place.Add<MiniMapPanel>();
  map.SetRoomRelation({.RoomRelation = start, .startX = 2, .startY = 0, .lengthX = 3, .lengthY = 2});
  const auto uncovered = [&] {
    std::vector<std::string> names;
    for (const auto* const item : map.GetNode().GetAllBelow<MiniMapRoomItem>()) {
      if (item->GetNode().Child("Img_Room").IsActive()) names.push_back(item->GetNode().name);
    }
    return names;
  };
  map.SetRoomShow("start", {"start"});
  EXPECT_THAT(uncovered(), UnorderedElementsAre("start", "south", "west"));
  map.SetRoomShow("west", {"start", "west"});
  EXPECT_THAT(uncovered(), UnorderedElementsAre("start", "south", "west", "far"));
  EXPECT_TRUE(map.GetNode().Child("Panel_Base/west/Img_e").IsActive());
  RunFrame(0.02);
  EXPECT_EQ(map.GetNode().Child("Panel_Base/start").local.position, (Vector3{50, 25, 0}));
}

// Updates replace the pictures in the bundles.
TEST_F(HudTest, TakesItsPicturesFromTheBundles) {
  const PackedBundles packed;
  packed.Write("images_battleinui", "Sprite icon_talk\n");
  packed.Write("images_map0101_cubemaps", "Texture 3\n");
  packed.UseManifest("");
  SkillBtn& button = Node::Create("button", &screen).Add<SkillBtn>();
  button.ChangeState(SkillBtnState::eTalk);
  EXPECT_EQ(button.ImgIcon->sprite->path, "icon_talk");
  NPCHPSlider& wish = Node::Create("wish", &screen).Add<NPCHPSlider>();
  wish.SetHintImage("Images/BattleInUI/icon_talk", false);
  EXPECT_EQ(wish.GetNode().Child("HintImg").Require<Image>().sprite->path, "icon_talk");
  Node& camera = Node::Create("MainCamera");
  camera.Add<Camera>();
  auto& sky = camera.Add<Skybox>().material->properties;
  MiniMapPanel::OnMapChangeThemeID(3);
  for (int i = 0; i < 5; ++i) RunFrame(0.02);
  EXPECT_EQ(std::get<Ref<Texture>>(sky["_UpTex"])->path, "3");
}

TEST_F(HudTest, RanksATeamByItsDamage) {
  panels.ShowWindow(PanelType::WindowID_DPS);
  DPS_Moudle& ranking = DPS_Moudle::GetModule();
  auto& members = ranking.GetModuleData().members;
  members = {{1, 1001, "one"}, {2, 1101, "two"}, {3, 1001, "three"}};
  const auto best = [&](int64_t uid, int damage) {
    ranking.OnHit(uid, damage);
    return members[0].name;
  };
  EXPECT_EQ(best(1, 100), "one");
  EXPECT_EQ(best(3, 100), "one");  // the same damage, but later
  EXPECT_EQ(best(3, -50), "one");  // healing doesn't count
  EXPECT_EQ(best(9, 500), "one");  // not in the team
  EXPECT_EQ(best(3, 1), "three");
  EXPECT_THAT(hand.ReadScreen(), Contains("201"));
}

// --- a run's windows

TEST_F(HudTest, ABargainGivesThePromisedSkill) {
  static std::vector<std::string> posted;
  posted.clear();
  onPosted = [](const BaseEvent& event) {
    if (event.EventKey() == MLEvent_AddSkill::Key) posted.push_back("skill");
    if (event.EventKey() == MLEvent_DisableOprate::Key) posted.push_back("done");
  };
  GameEventNpc_Module::GetModule().GetModuleData() = {.NpcCfg = CDTMgr::Instance().DT_Event_Custom_Demon.GetItemByID(1),
                                                      .EventEntityID = 7};
  panels.ShowWindow(PanelType::WindowID_EventNpc);
  hand.Press("火焰");
  onPosted = nullptr;
  EXPECT_THAT(posted, ElementsAre("skill", "done"));
  EXPECT_FALSE(panels.IsWindowOpened(PanelType::WindowID_EventNpc));
  for (const char* const damaged : {"", "x|1", "10", "10|x", "12"}) EXPECT_THROW(EventEffectData{damaged}, Failure);
  EXPECT_NO_THROW(EventEffectData{"0"});  // a choice without an effect
}

// The same window also shows the animals of the town, each with a picture of its own.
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
  const ErrorLog log;  // there are fewer skills than requested, which is an error
  SkillSelect_Module::GetModule().QueueChoice(3);
  EXPECT_TRUE(panels.IsWindowOpened(PanelType::WindowID_ChooseSkill));
  RunFrame(0.02), RunFrame(0.02);
  EXPECT_FALSE(panels.IsWindowOpened(PanelType::WindowID_ChooseSkill));
}

TEST(SkillSelect, FewSkillsStopInTheMiddle) {
  EXPECT_THAT(SkillSelectPanel::FillCells({1, 2, 3, 4, 5, 6, 7, 8, 9}), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9));
  EXPECT_THAT(SkillSelectPanel::FillCells({1, 2}), ElementsAre(1, 1, 1, 2, 2, 2, 0, 0, 0));
  for (int column = 0; column < SkillColumns::count; ++column) {
    EXPECT_EQ(SkillColumns::MiddleCell(column), column);
    EXPECT_EQ(SkillColumns::Height(column, column, 3), 0);
    EXPECT_EQ(std::abs(SkillColumns::Height(column, (column + 1) % 3, 3)), 190);
  }
}

TEST(StageTrack, TheFlagStopsOnTheStageThatWasReached) {
  EXPECT_EQ(StageTrack::At(0, 7).passedStages, 0);
  EXPECT_EQ(StageTrack::At(1, 7).passedStages, 2);
  EXPECT_EQ(StageTrack::At(9, 7).passedStages, 7);
  EXPECT_EQ(StageTrack::At(9, 40).passedStages, StageTrack::count);
  EXPECT_EQ(StageTrack::At(9, 7).FlagPosition({10, 10}), (Vector2{60, 0}));
  EXPECT_EQ(StageTrack::Chapter(7), 2);
  EXPECT_EQ(StageTrack::Layer(10), 5);
}
