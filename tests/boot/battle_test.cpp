// A battle in the whole client: what windows change in it, what the screen shows of it, and what it brings the player.
#include <map>

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/skill/skill_agent.h"
#include "battle/skill/skill_offers.h"
#include "battle/world/battle_data.h"
#include "battle/world/world_mgr.h"
#include "boot/client.h"
#include "config/tables/skills.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/coins_module.h"
#include "lobby/reward/game_over_module.h"
#include "platform/engine/audio.h"
#include "platform/engine/input.h"
#include "platform/engine/renderer.h"
#include "proto/bag.h"
#include "proto/battle_items.h"
#include "proto/enums.h"
#include "proto/museum.h"
#include "proto/single_play.h"
#include "run/skill_select.h"
#include "shell/events/battle.h"
#include "shell/events/hud.h"
#include "shell/events/network.h"
#include "shell/events/windows.h"
#include "support/level_run.h"
#include "support/sample_game.h"
#include "ui/framework/control.h"
#include "view/hero/player_view.h"
#include "view/hud/hero_hp_slider.h"
#include "view/marl_game_view_mgr.h"

using items::bread;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int testBuff = 5003, testSkill = 2101;

// By default, all cores run on the main thread, so that a test can read and change the battle.
struct Battle : Client {
  explicit Battle(eDemoThreadMode threads = eDemoThreadMode::LMN) : Client(threads) {
    EnterBattle();
    WaitUntilLoadingCloses();
    if (threads != eDemoThreadMode::L_M_N) hero = Ref<Player>(WorldMgr::Get()->EntHost());
    Recorder::Take();
  }
  template <class Event>
  void TellLogic(Event event) {  // as windows do
    X2LBridge::Post(std::move(event));
    RunFrame();
  }
  template <class Event>
  void TellScreen(Event event) {  // as the battle does
    X2MBridge::Post(std::move(event));
    RunFrame();
  }
  static std::size_t CountEntities(int id) {
    std::size_t count = 0;
    WorldMgr::Get()->ForEachEntity([&](const BaseEntity& entity) { count += entity.IDType == id; });
    return count;
  }
  Ref<Player> hero;  // null if the battle has a thread of its own
};

// The battle itself posts no events here, so the screen gets only those of the test.
struct PausedBattle : testing::WithParamInterface<eDemoThreadMode>, Battle {
  PausedBattle() : Battle(GetParam()) {
    GameMgr::SetPauseGame(true);
    RunFrame();
    battleStatus.aliveTime = FP(90).raw;  // s
    battleStatus.curMapIndex = 2;
    Recorder::Take();
  }
  ~PausedBattle() override { GameMgr::SetPauseGame(false); }
  std::map<int, int> Achievements() const {  // the reported value of each kind
    std::map<int, int> values;
    for (const auto& report : reports.all) values[report->iAchiType] = report->iFinishValue;
    return values;
  }
  // The events for the analytics.
  static std::string RunEvent(int result) {
    return "track Dungeon Dungeon_Team_up=0 Dungeon_id=0 Dungeon_result=" + std::to_string(result) + commonFields;
  }
  static std::string WeaponEvent(int result) {
    return "track Dungeon_weapon_use Dungeon_Team_up=0 Dungeon_id=0 Dungeon_result=" + std::to_string(result) +
           commonFields + " weapon_id=" + std::to_string(weapons::blade);  // the hero's first weapon
  }
  static constexpr int won = 1, lost = 2;  // results
  const SentRequests<TMsgReqReportAchi> reports;
  const SentRequests<TMsgReqSinglePlayFinish> results;
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Threads, PausedBattle, allModes);

// --- the end of a run

TEST_P(PausedBattle, ReportsAWonRunToTheServers) {
  TellScreen(LMEvent_OnGameOver{.bWin = true, .Golds = 5});
  EXPECT_EQ(GameOver_Module::gameoverEvt->Golds, 5);
  ASSERT_EQ(results.all.size(), 1u);
  EXPECT_TRUE(results.all[0]->bWin);
  EXPECT_EQ(results.all[0]->lBattleTime, 90);
  EXPECT_EQ(Achievements(), (std::map<int, int>{{EN_ACHI_TYPE_GAME_COUNT_GOLD, 5},
                                                {EN_ACHI_TYPE_PASS_COUNT, 1},
                                                {EN_ACHI_TYPE_TIME_PASS, 90},
                                                {EN_ACHI_TYPE_PASS_CUSTOMS, 2}}));
  EXPECT_THAT(Recorder::Take(),
              ElementsAre("ads LoadAd 1", "sends TMsgReqReportAchi", "opens GameOver", "news SendGameOverEvent",
                          "sends TMsgReqReportAchi", "sends TMsgReqReportAchi", "sends TMsgReqSinglePlayFinish",
                          RunEvent(won), WeaponEvent(won), "sends TMsgReqReportAchi"));
}

TEST_P(PausedBattle, ReportsALostRunToTheServers) {
  TellScreen(LMEvent_OnGameOver{.ShowOverPanel = false});
  ASSERT_EQ(results.all.size(), 1u);
  EXPECT_FALSE(results.all[0]->bWin);
  EXPECT_EQ(Achievements(), (std::map<int, int>{{EN_ACHI_TYPE_PASS_CUSTOMS, 1}}));  // the second map was not passed
  EXPECT_THAT(Recorder::Take(), ElementsAre("news SendGameOverEvent", "sends TMsgReqSinglePlayFinish", RunEvent(lost),
                                            WeaponEvent(lost), "sends TMsgReqReportAchi"));
}

TEST_F(Battle, SendsTheLootOfARunOnceWhenItsButtonIsPressedTwice) {
  TellScreen(LMEvent_OnGameOver{.bWin = true, .Golds = 130, .OutBPItems = {{.Numebr = 2, .IiD = bread}}});
  EXPECT_TRUE(IsBattlePaused());
  Recorder::Take();
  const SentRequests<TMsgReqBatchChangeItemNum> loot;
  Node& button = hand.Find("领取");  // collect
  for (int press = 1; press <= 2; ++press) {
    Input::PointerDown(button);
    Input::PointerUp();
  }
  RunFrames(4);  // the presses take effect
  FinishSwitch();
  constexpr double seconds = 0, silentSeconds = 0;
  ProtoController::Update(seconds, silentSeconds);  // sends queued requests. There is no network here that calls it
  ASSERT_EQ(loot.all.size(), 1u);
  std::map<int, int> items;
  for (const auto& item : loot.all[0]->vecChangeItem) items[item->iItemID] = item->iItemCount;
  constexpr int beans = 30 + 130 / 4;  // for the first map, and one for each 4 gold
  EXPECT_EQ(items, (std::map<int, int>{{bread, 2}, {int(CoinType::LumoBeans), beans}}));
  EXPECT_THAT(Recorder::Take(), Contains("opens Lobby"));
  EXPECT_TRUE(IsRunning<LobbyLauncher>());
  EXPECT_FALSE(IsBattlePaused() || IsOpen(PanelType::WindowID_GameOver) || IsOpen(PanelType::WindowID_Battle));
}

TEST_F(Battle, ReportsTheRunOnceWhenThePlayerGivesUp) {
  hand.Press("暂停");  // pause
  EXPECT_TRUE(IsBattlePaused());
  hand.Press("继续");  // continue
  EXPECT_FALSE(IsBattlePaused());
  hand.Press("暂停");
  const SentRequests<TMsgReqSinglePlayFinish> results;
  hand.Press("返回大厅");  // back to the town
  FinishSwitch();
  EXPECT_EQ(results.all.size(), 1u);
  EXPECT_TRUE(IsRunning<LobbyLauncher>());
  EXPECT_FALSE(IsBattlePaused());
  for (const auto window : {PanelType::WindowID_GameOver, PanelType::WindowID_Battle, PanelType::WindowID_Pause}) {
    EXPECT_FALSE(IsOpen(window));
  }
}

TEST_F(Battle, TheMusicComesBackAfterAPauseOnlyIfThePlayerStaysInTheRun) {
  const AudioSource& music = Node::Find("SoundMgr/Music")->Require<AudioSource>();
  bool isRunHeard = false;
  Hand listener([&] {
    RunFrame();
    isRunHeard |= music.IsPlaying() && music.Clip()->path == "Music/Battle";
  });
  hand.Press("暂停");      // pause
  listener.Press("继续");  // continue
  EXPECT_TRUE(isRunHeard);
  hand.Press("暂停");
  isRunHeard = false;
  listener.Press("返回大厅");  // back to the town
  FinishSwitch();
  RunFrame();
  EXPECT_FALSE(isRunHeard);
  EXPECT_TRUE(music.IsPlaying() && music.Clip()->path == "Music/Town");
}

// --- what the hero picks up

TEST_P(PausedBattle, ShowsOnlyTheGoldOfTheOwnHero) {
  TellScreen(LMEvent_Battle_GetGold{.GoldTotal = 7, .IsSelf = true});
  TellScreen(LMEvent_Battle_GetGold{.GoldTotal = 9});  // a teammate's gold
  EXPECT_THAT(Recorder::Take(), ElementsAre("news BATTLE_GET_GOLD 7"));
}

// The battle keeps items for the warehouse until the run ends.
TEST_P(PausedBattle, PutsOnlyItemsForTheBagIntoTheBagAtOnce) {
  constexpr int warehouseItem = 5, bagItem = 6, unknownItem = 7;
  LoadConfig("[Item]\niID iWarehouseSort\n5 1\n6 0\n");
  const auto& changesOfBag = BackPack_Module::GetModule().GetModuleData().changes;  // there is no server to take them
  const auto pickUp = [&](int id) {
    TellScreen(LMEvent_PropPick{.propData = {.Numebr = 1, .IiD = id}});
    return Recorder::Take();
  };
  EXPECT_THAT(pickUp(warehouseItem), IsEmpty());
  EXPECT_THAT(changesOfBag, IsEmpty());
  EXPECT_THAT(pickUp(bagItem), ElementsAre("news Mode_BoxItem_UpdateDataDes"));
  ASSERT_THAT(changesOfBag, testing::SizeIs(1));
  EXPECT_EQ(changesOfBag[0]->item.IiD, bagItem);
  EXPECT_THAT(TakeFailures(), IsEmpty());
  EXPECT_THAT(pickUp(unknownItem), ElementsAre("news Mode_BoxItem_UpdateDataDes"));
  EXPECT_THAT(changesOfBag, testing::SizeIs(2));
  EXPECT_THAT(TakeFailures(), ElementsAre("MBattleLogic.PropPickUp: no item 7"));
}

// --- the choice of skills

// The hero gains two levels at once. Each time, three columns of skills spin, and can't be pressed until they stop.
TEST_F(Battle, OffersNoSkillAgainThatThePlayerHasJustChosen) {
  // Only three skills are left for this hero, so each is on offer until he has it.
  CHeroSkillRandom& offers = CHeroSkillRandom::Instance();
  std::vector<int> skills = offers.GetSkill9(), learntSkills;
  skills.resize(3);
  for (const auto& row : DataTableMgr::Instance().GetAllSkill_slotin()) {
    if (std::ranges::count(skills, row.iSkillID) == 0) offers.ExcludeSkillInRandList(row.iSkillID);
  }
  // The event has the level after the reached one: these are the levels 2 and 3.
  for (const int level : {3, 4}) X2MBridge::Post(LMEvent_ShowChoose{.curLevel = level, .IsSelf = true});
  RunFrame();
  for (const char* const title : {"请选择2级技能", "请选择3级技能"}) {  // "choose a skill for level 2", and 3
    ASSERT_TRUE(IsOpen(PanelType::WindowID_ChooseSkill));
    EXPECT_THAT(hand.ReadScreen(), Contains(title));
    const Node& window = *CUIFrame::Instance().GetControl("SkillSelect_Control")->ViewObj;
    const auto columns = window.GetAllBelow<SkillSelectColumnPanel>();
    Node& firstSkill = columns[0]->list[0].GetNode();
    EXPECT_THROW(hand.Press(firstSkill), Failure);
    RunFrames(150);  // until the columns have stopped
    std::vector<int> offeredSkills;
    for (const auto* const column : columns) offeredSkills.push_back(column->OfferedSkill());
    std::erase(offeredSkills, 0);  // the third column is empty the second time
    EXPECT_THAT(offeredSkills, testing::UnorderedElementsAreArray(skills));
    hand.Press(firstSkill);
    hand.Press("确定");  // OK
    learntSkills.push_back(offeredSkills[0]);
    std::erase(skills, offeredSkills[0]);
  }
  EXPECT_FALSE(IsOpen(PanelType::WindowID_ChooseSkill));
  RunFrame();
  for (const int skill : learntSkills) EXPECT_TRUE(hero->SkillAgent->GetSkillByID(skill));
}

// --- what windows change in the battle

TEST_F(Battle, GivesTheHeroBuffsAndAttributes) {
  TellLogic(MLEvent_AddBuff{.buffID = testBuff});
  EXPECT_TRUE(hero->GetBuffByID(testBuff));
  hero->SetHPValue(100);
  TellLogic(MLEvent_ChangeAttribute{.strAttr = "HPRecover + 20"});  // heals at once
  EXPECT_EQ(hero->HPValue(), 120);
}

TEST_F(Battle, PutsItemsIntoTheHerosBagAndDropsThem) {
  constexpr int itemOnTheFloor = 4001;  // a kind of entities
  const auto& bag = hero->BattleData().GetItemList();
  X2LBridge::Send_MLEvent_PropPick({.Numebr = 2, .Locaposint = 256 + 7, .IiD = bread});  // a slot has only 8 bits
  RunFrame();
  EXPECT_THAT(bag, ElementsAre(PropData{.Numebr = 2, .Locaposint = 7, .IiD = bread}));

  const std::size_t itemsBefore = CountEntities(itemOnTheFloor);
  X2LBridge::Send_MLEvent_PropDiscard({.Numebr = 2, .IiD = bread});
  RunFrames(10);
  EXPECT_THAT(bag, IsEmpty());
  EXPECT_EQ(CountEntities(itemOnTheFloor), itemsBefore + 1);  // both pieces are one item on the floor
  TellLogic(MLEvent_PropCreate{.PropDataList = {{.Numebr = 1, .IiD = items::apple}}});
  constexpr const char* aBread = "2;30101;1;10000";  // an item, its id, one piece, with a chance of 10000 / 10000
  TellLogic(MLEvent_RewardItem{.pos = hero->Position(), .dropStr = {aBread}});
  RunFrames(60);  // the bread flies for a moment
  EXPECT_EQ(CountEntities(itemOnTheFloor), itemsBefore + 3);
}

TEST_F(Battle, CreatesObjects) {
  constexpr int wall = 10000;
  const std::size_t wallsBefore = CountEntities(wall);
  TellLogic(MLEvent_CreateEntity{.pos = hero->Position(), .EntityType = ETypeEntity::Goods, .EntityID = wall});
  EXPECT_EQ(CountEntities(wall), wallsBefore + 1);
}

TEST_F(Battle, ReplacesTheHeroWhenThePlayerChoosesAnotherOne) {
  ASSERT_NE(hero->IDType, heroes::ranger);
  BattleContext::Publish([](BattleContext& context) { context.iRoleID = heroes::ranger; });
  TellLogic(MLEvent_ChangeRoleInfo{.ChangeID = true});
  RunFrames(10);  // the old hero ends with a logic frame
  const Player* const newHero = WorldMgr::Get()->EntHost();
  ASSERT_TRUE(newHero);
  EXPECT_EQ(newHero->IDType, heroes::ranger);
  EXPECT_TRUE(hero->IsRemoved());
}

TEST_F(Battle, TellsTheLogicThatThePlayerHasWatchedAnAd) {
  OptStatusEnum adStatus{};
  X2LBridge::SendM2LOnAdPlaySuccess(OptStatusEnum::ShowADSuccess, [&](OptStatusEnum status) { adStatus = status; });
  RunFrame();
  EXPECT_EQ(adStatus, OptStatusEnum::ShowADSuccess);
}

// The server sends the input to all members, so all devices change the hero in the same logic frame.
TEST_F(Battle, SendsChangesOfTheHeroWithHisInputInATeam) {
  LevelRun::SetTeamBattle();
  const PostedEvents<LMEvent_SendUdpSyncData> sent;
  TellLogic(MLEvent_AddBuff{.buffID = testBuff});
  TellLogic(MLEvent_AddSkill{.skillID = testSkill});
  TellLogic(MLEvent_ChangeAttribute{.strAttr = "HPRecover + 20"});
  TellLogic(MLEvent_PropPick{.propData = {.Numebr = 2, .IiD = bread}});
  RunFrames(10);  // more than two logic frames
  std::vector<int> buffs, skills, attributes, items;
  for (const auto& event : sent.all) {
    const auto* const input = dynamic_cast<const TFrameOnePlayerInput*>(event.tarsMsg.Get());
    if (!input) continue;
    const TPlayerInputData& data = *input->PlayerInput;
    if (data.oprateBuffs) buffs.push_back(data.oprateBuffs->nBuffId);
    if (data.oprateSkills) skills.push_back(data.oprateSkills->nSkillID);
    if (data.oprateAttrs) attributes.push_back(data.oprateAttrs->iPropValue);
    if (data.oprateItems) items.push_back(data.oprateItems->nItemID);
  }
  EXPECT_THAT(buffs, ElementsAre(testBuff));
  EXPECT_THAT(skills, ElementsAre(testSkill));
  EXPECT_THAT(attributes, ElementsAre(20000));  // in thousandths
  EXPECT_THAT(items, ElementsAre(bread));
  EXPECT_THAT(hero->BattleData().GetItemList(), IsEmpty());
  EXPECT_FALSE(hero->GetBuffByID(testBuff) || hero->SkillAgent->GetSkillByID(testSkill));
  LevelRun::SetTeamBattle(false);
}

// In the demon's bargain, the player can choose an item. As if his hero had picked it up, bread goes into the player's
// bag, and timber stays in the battle until the run ends.
TEST_F(Battle, GivesTheChosenItemsToThePlayerInATeam) {
  LevelRun::SetTeamBattle();
  const PostedEvents<LMEvent_SendUdpSyncData> sent;
  TellLogic(MLEvent_RewardItem{.dropStr = {"2;30101;2;10000", "2;30202;3;10000"}});  // 2 loaves, 3 pieces of timber
  RunFrames(10);                                                                     // more than two logic frames
  LevelRun::SetTeamBattle(false);
  const auto& changesOfBag = BackPack_Module::GetModule().GetModuleData().changes;  // there is no server to take them
  ASSERT_THAT(changesOfBag, testing::SizeIs(1));
  EXPECT_EQ(changesOfBag[0]->item.IiD, bread);
  EXPECT_EQ(changesOfBag[0]->item.Numebr, 2);
  std::vector<int> items;  // that travel with the hero's input
  for (const auto& event : sent.all) {
    const auto* const input = dynamic_cast<const TFrameOnePlayerInput*>(event.tarsMsg.Get());
    if (input && input->PlayerInput->oprateItems) items.push_back(input->PlayerInput->oprateItems->nItemID);
  }
  EXPECT_THAT(items, ElementsAre(items::timber));
}

// The player can't use an apple out of his bag.
TEST_F(Battle, HealsTheHeroWithAChosenAppleInATeam) {
  hero->DataEntity->attribute->Excute("ExtraRecoverHP", 5);  // from each potion, and apples are potions
  LevelRun::SetTeamBattle();
  const PostedEvents<LMEvent_SendUdpSyncData> sent;
  TellLogic(MLEvent_RewardItem{.dropStr = {"2;30102;1;10000"}});
  RunFrames(10);  // more than two logic frames
  LevelRun::SetTeamBattle(false);
  EXPECT_THAT(BackPack_Module::GetModule().GetModuleData().changes, IsEmpty());
  std::vector<int> heals;  // that travel with the hero's input
  for (const auto& event : sent.all) {
    const auto* const input = dynamic_cast<const TFrameOnePlayerInput*>(event.tarsMsg.Get());
    if (input && input->PlayerInput->oprateAttrs) heals.push_back(input->PlayerInput->oprateAttrs->iPropValue);
  }
  EXPECT_THAT(heals, ElementsAre((80 + 5) * 1000));  // in thousandths
}

// --- what the screen shows of the hero

TEST_F(Battle, ShowsTheHerosLifeAndShieldOnHisBar) {
  const Node& bar = dynamic_cast<const PlayerView*>(MarlGameViewMgr::Get().OwnHeroView())->GetHpSlider()->GetNode();
  const Text& text = bar.Child("TxtHpShieldNum").Require<Text>();
  EXPECT_EQ(text.text, "800+6");  // HP and shield of the default hero
  const auto hit = [&](int damage) {
    hero->BeHit({.num = damage});
    RunFrames(2);
    return text.text;
  };
  EXPECT_EQ(hit(4), "800+2");
  EXPECT_EQ(hit(10), "792+0");
}

namespace {

// The hero can be revived once. His second death is the last one.
struct HeroDeath : Battle {
  void Kill() {
    for (int frames = 0; !hero->IsDead() && frames < 600; ++frames) {  // for a while, a revived hero can't be hurt
      LevelRun::Kill(*hero);
      RunFrame();
    }
    RunFrames(3);
  }
  void Revive() {
    App_Panel::Instance().CloseWindow(PanelType::WindowID_AloneRevive);
    TellLogic(MLEvent_AloneRevive{.OptType = MLEvent_AloneRevive::revive});
    RunFrames(60);  // until he has got up
  }
  static bool IsGrey() {
    const auto* const view = dynamic_cast<const EntityView*>(MarlGameViewMgr::Get().OwnHeroView());
    const auto& body = view->Mask->Body->Require<SkinnedMeshRenderer>();
    return body.sharedMaterial->keywords.contains("SHOW_GRAY");
  }
  static float CameraHeight() { return Node::Find("MainCamera")->WorldTransform().position.y; }
};

}  // namespace

TEST_F(HeroDeath, TurnsTheHeroGreyUntilHeIsRevived) {
  EXPECT_FALSE(IsGrey());
  Kill();
  EXPECT_TRUE(IsGrey());
  EXPECT_EQ(Time::scale, 1);
  Revive();
  EXPECT_FALSE(IsGrey());
}

TEST_F(HeroDeath, ShowsTheLastDeathFromNearbyInSlowMotionUntilTheResultIsShown) {
  const float usualHeight = CameraHeight();
  Kill(), Revive(), Kill();
  EXPECT_TRUE(IsGrey());
  EXPECT_FLOAT_EQ(Time::scale, 0.3f);
  EXPECT_GT(CameraHeight(), usualHeight - 1) << "the camera has only begun to come down";
  RunFrames(180);  // 3 s: the camera has come down
  EXPECT_LT(CameraHeight(), usualHeight - 5);
  EXPECT_FLOAT_EQ(Time::scale, 0.3f);
  for (int frames = 0; frames < 60 && !IsOpen(PanelType::WindowID_GameOver); ++frames) RunFrame();
  EXPECT_TRUE(IsOpen(PanelType::WindowID_GameOver));
  EXPECT_EQ(Time::scale, 1);
}

TEST_F(HeroDeath, EndsTheSlowMotionWhenThePlayerLogsOut) {
  Kill(), Revive(), Kill();
  EXPECT_FLOAT_EQ(Time::scale, 0.3f);
  EnterStart();
  EXPECT_EQ(Time::scale, 1);
}
