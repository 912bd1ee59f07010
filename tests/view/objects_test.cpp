#include <gmock/gmock.h>

#include <algorithm>

#include "app/hand.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/objects/cage.h"
#include "battle/objects/pickups.h"
#include "battle/objects/reward_box.h"
#include "battle/objects/room_events.h"
#include "battle/objects/theme_hazards.h"
#include "battle/objects/townspeople.h"
#include "battle/objects/trees_and_ores.h"
#include "battle/objects/walls_and_doors.h"
#include "config/tables.h"
#include "config/tables/events.h"
#include "config/tables/items.h"
#include "lobby/town/shop_labels.h"
#include "platform/engine/renderer.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "shell/events/views.h"
#include "support/screen_rect.h"
#include "support/view_stage.h"
#include "ui/framework/app_panel.h"
#include "ui/windows/common_windows.h"
#include "view/hud/event_name.h"
#include "view/hud/text_tips.h"
#include "view/objects/mechanism_views.h"
#include "view/objects/pickup_labels.h"
#include "view/objects/tiles.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int notEnoughGold = 1;  // an error code of a press
constexpr int breadId = 30101, axeId = 30301;

struct ObjectsTest : ViewTest, Bridges {
  ObjectsTest() {
    Node::Create("PanelTop").Add<Rectangle>();
    Windows windows;
    RegisterCommonWindows(windows);
  }
  ~ObjectsTest() override { App_Panel::DestroyUI(); }
  template <class Event>
  void PostToViews(Event event) {
    X2MBridge::Post(std::move(event));
    DeliverEvents();
  }
  template <class T>
  Ref<T> AddObject(int id, TSVector place = {}) {
    return AddEntity<T>(ETypeEntity::Goods, id, place);
  }
  Ref<CGameObjFoodEntity4001> DropItem(int id, int count = 1, int price = 0, bool forAnAd = false) {
    const auto data = Make<DropItemData>();
    data->ItemId = id, data->ItemCout = count, data->SalePrice = price;
    const auto item = Make<CGameObjFoodEntity4001>();
    item->SetData(data);
    item->CanLookAd = forAnAd;
    AddEntity(item, ETypeEntity::Foods, 4001);
    return item;
  }
  const Node& NodeOf(const BaseEntity& entity) { return FindView(entity)->GetNode(); }
  bool IsShown(const BaseEntity& entity, const char* part) { return NodeOf(entity).Child(part).IsActiveInScene(); }

  // The first text of each visible label.
  std::vector<std::string> LabelTexts() {
    std::vector<std::string> texts;
    for (const ObjectLabel* const label : views.UIRoot_Common()->GetAllBelow<ObjectLabel>()) {
      const auto found = label->GetNode().GetAllBelow<Text>();
      if (!found.empty()) texts.push_back(found[0]->text);
    }
    return texts;
  }
  std::vector<std::string> TipTexts() {
    RunFrame(0.1);
    std::vector<std::string> texts;
    for (const TextTips* const tip : views.UIRoot_Common()->GetAllBelow<TextTips>()) {
      texts.push_back(tip->GetNode().Child("TextContext").Require<Text>().text);
    }
    return texts;
  }
};

}  // namespace

// Templates from artists may have a ContentSizeFitter, which makes a widget as wide as its text.
TEST_F(ObjectsTest, LabelsChangeTheirWidthWithEachText) {
  constexpr int gun = 80001;
  BaseEntityView& view = *FindView(*DropItem(breadId));
  const struct {
    const char *path, *text;
    std::function<void(const Node&, int)> show;
  } labels[] = {
      {"Prefab/Map/Goods/Event_Tips", "Text_Name",
       [&](const Node& label, int price) { label.Require<CRoomObjEventTips>().Init(std::to_string(price), view, 0); }},
      {"Prefab/UI/NPC/Event_NPC_Tips", "Tips01/Text_02",
       [&](const Node& label, int price) {
         label.Require<CLobbyObjEventNPCTips>().Init(view, nullptr);
         label.Require<CLobbyObjEventNPCTips>().ShowRefeshInfo(price, 0);
       }},
      {"Prefab/Food/aliment_item_name_2", "rect/Text_Price",
       [&](const Node& label, int price) { label.Require<CLobbyObjEventWeaponInfo>().Init(gun, view, price, false); }},
  };
  for (const auto& [path, name, show] : labels) {
    Assets::FindTemplate(path)->Child(name).Add<ContentSizeFitter>();
    const Node& label = Assets::FindTemplate(path)->Clone(views.UIRoot_Common());
    const Text& text = label.Child(name).Require<Text>();
    for (const int price : {1, 1000, 7}) {
      show(label, price);
      RunFrame(0.02);
      EXPECT_EQ(text.GetNode().Require<Rectangle>().Size().x, text.PreferredWidth()) << path << " " << price;
    }
  }
}

// Here the template has no such component, and the label sets its own width.
TEST_F(ObjectsTest, ALabelKeepsItsLeftEdgeWhenItsWidthChanges) {
  Node& art = *Assets::FindTemplate("Prefab/UI/NPC/Event_NPC_Tips");
  art.Add<LayoutGroup>();
  const Node& label = art.Clone(views.UIRoot_Common());
  CLobbyObjEventNPCTips& tips = label.Require<CLobbyObjEventNPCTips>();
  tips.Init(*FindView(*DropItem(breadId)), nullptr);
  for (const int price : {1, 1000, 7}) {
    tips.ShowRefeshInfo(price, 0);
    RunFrame(0.02);
    EXPECT_EQ(ScreenRectOf(label.Child("Tips01")).min.x, ScreenRectOf(label).min.x) << price;
  }
}

// --- tiles

TEST_F(ObjectsTest, WallsHaveABlockForEachUnitOfTheirLength) {
  const auto along = AddObject<CRoomObjGoodEntity10001>(10007, {2, 0, 2}),
             across = AddObject<CRoomObjGoodEntity10001>(10010);
  const auto blocks = [&](const BaseEntity& wall) { return NodeOf(wall).Child("child").Children(); };
  ASSERT_EQ(blocks(*along).size(), 8);
  EXPECT_EQ(blocks(*along).back()->WorldTransform().position, (Vector3{2, 0, 9}));
  ASSERT_EQ(blocks(*across).size(), 10);
  EXPECT_EQ(blocks(*across).back()->WorldTransform().position, (Vector3{9, 0, 0}));
  EXPECT_EQ(blocks(*along).front()->Require<MeshRenderer>().sharedMaterial,
            blocks(*along).back()->Require<MeshRenderer>().sharedMaterial);
}

TEST_F(ObjectsTest, TilesGetThePicturesOfTheMapsTheme) {
  views.ThemeID = 3;
  const auto texture = [&](int id) {
    const auto entity = AddEntity(ETypeEntity::Goods, id);
    const auto& look = NodeOf(*entity).Child("child/box").Require<MeshRenderer>().sharedMaterial;
    return look ? std::get<Ref<Texture>>(look->properties.at("_MainTex"))->path : "";
  };
  EXPECT_EQ(texture(10325), "Images/Map0101/Theme/3/10300");
  EXPECT_EQ(texture(10207), "Images/Map0101/Theme/3/10207");
  EXPECT_EQ(texture(13042), "");

  for (const int id : {10101, 10104, 10105}) views.CreateFloorTile(id, {1, 0, 0});
  std::vector<std::string> floor;
  for (const auto* const tile : Node::Find("MapRoot")->GetAllBelow<CRoomObjGoodView10100>()) {
    const Node& good = tile->GetNode().Child("child/good");
    floor.push_back(good.Require<SpriteRenderer>().sprite->path +
                    (good.WorldTransform().position.x > 1 ? " aside" : ""));
  }
  EXPECT_THAT(floor, ElementsAre("Images/Map0101/Theme/3/10101 aside", "Images/Map0101/Base/10104",
                                 "Images/Map0101/Theme/3/10105"));
  views.RemoveFloorTiles();
  EXPECT_THAT(Node::Find("MapRoot")->GetAllBelow<CRoomObjGoodView10100>(), IsEmpty());
}

// --- objects that the logic changes

TEST_F(ObjectsTest, DoorsOpenAndCloseWhenTheLogicTellsThem) {
  const auto door = AddObject<CRoomObjGoodEntity10500>(10502), other = AddObject<CRoomObjGoodEntity10500>(10500);
  const auto isOpen = [&](const BaseEntity& which) {
    EXPECT_NE(IsShown(which, "OpenParent"), IsShown(which, "CloseParent"));
    return IsShown(which, "OpenParent");
  };
  EXPECT_EQ(NodeOf(*door).Child("OpenParent").Children().size(), 5);  // cells
  EXPECT_TRUE(isOpen(*door));
  PostToViews(LMEvent_SetDoorState{.entity = door, .DoorState = EDoorState::eClose});
  EXPECT_TRUE(!isOpen(*door) && isOpen(*other));
  PostToViews(LMEvent_SetDoorState{.entity = door, .DoorState = EDoorState::eOpen});
  EXPECT_TRUE(isOpen(*door));
}

TEST_F(ObjectsTest, TreesShakeWithEachBlowAndFallWithTheLast) {
  const auto tree = AddObject<CRoomObjGoodEntity10303>(10303);
  const auto& shakes = NodeOf(*tree).Child("child").Require<Animator>();
  PostToViews(LMEvent_GoodBreakStateChange{.curBlood = 1, .entityID = tree->ID});
  RunFrame(0.01);
  EXPECT_EQ(shakes.CurrentState().name, "tree_ani");
  EXPECT_TRUE(IsShown(*tree, "child/ObjTree"));
  PostToViews(LMEvent_GoodBreakStateChange{.curBlood = 0, .entityID = tree->ID});
  EXPECT_TRUE(!IsShown(*tree, "child/ObjTree") && IsShown(*tree, "child/ObjTree_Dead"));

  PostToViews(LMEvent_SkillBtnPressTick{.entityID = tree->ID, .errorCode = axeId, .IsSelf = false});
  EXPECT_THAT(TipTexts(), IsEmpty());  // another player has pressed
  PostToViews(LMEvent_SkillBtnPressTick{.entityID = tree->ID, .errorCode = axeId, .IsSelf = true});
  EXPECT_THAT(TipTexts(), ElementsAre("我可能需要一把斧头才行！"));
}

TEST_F(ObjectsTest, EffectsOfMechanismsEndAfterTheirDurationInBattleTime) {
  const auto trap = AddEntity<MechanismEntityDesert>(ETypeEntity::Mechanism, 4);
  auto& view = *FindView<MechanismEntityView>(*trap);
  const auto seen = [&] {
    std::string all;
    for (const char* const effect : {"JiGuan_TieKuai", "circle_Pev"}) {
      if (IsShown(*trap, effect)) all += std::string(effect) + " ";
    }
    return all;
  };
  view.PlayEffect("JiGuan_TieKuai", true, 1.5f);
  view.PlayEffect("circle_Pev", true, 0.6f);
  RunBattleFrame(0.5);
  view.PlayEffect("circle_Pev", true, 0.6f);  // doesn't prolong the running effect
  RunFrame(60);                               // a pause
  EXPECT_EQ(seen(), "JiGuan_TieKuai circle_Pev ");
  RunBattleFrame(0.2);
  EXPECT_EQ(seen(), "JiGuan_TieKuai ");
  RunBattleFrame(0.9);
  EXPECT_EQ(seen(), "");
  view.PlayEffect("circle_Pev", true, -1);
  RunFrame(9);
  EXPECT_EQ(seen(), "circle_Pev ");
  view.PlayEffect("nothing", true, 1);
}

// --- pickups

TEST_F(ObjectsTest, OnlyOneItemShowsItsNameAtATime) {
  const auto bread = DropItem(breadId, 2), gun = DropItem(80002, 1, 30);
  EXPECT_THAT(LabelTexts(), IsEmpty());
  PostToViews(LMEvent_MapItemShowName{.entityID = bread->ID, .bShow = true});
  EXPECT_THAT(LabelTexts(), ElementsAre("<color=#F2F2F2>面包x2</color>"));
  PostToViews(LMEvent_MapItemShowName{.entityID = gun->ID, .bShow = true});
  EXPECT_THAT(LabelTexts(), ElementsAre("<color=#15CD67>游侠步枪</color> <color=#FFB600FF>30</color>"));
  PostToViews(LMEvent_SkillBtnPressTick{.entityID = gun->ID, .errorCode = notEnoughGold, .IsSelf = true});
  EXPECT_THAT(TipTexts(), ElementsAre("金币数量不足！"));
  RemoveEntity(*gun);
  EXPECT_THAT(LabelTexts(), IsEmpty());
  // This item gets the view that the gun had.
  PostToViews(LMEvent_MapItemShowName{.entityID = DropItem(30102, 1, 9, true)->ID, .bShow = true});
  EXPECT_THAT(LabelTexts(), ElementsAre("<color=#F2F2F2>苹果</color>x1<color=#F6F074>   看视频</color>"));
}

TEST_F(ObjectsTest, OnlyLabelsOfWeaponsShowValues) {
  const auto values = [&](int id) {
    const auto item = DropItem(id);
    PostToViews(LMEvent_MapItemShowName{.entityID = item->ID, .bShow = true});
    std::string texts;
    const Node& label = views.UIRoot_Common()->GetAllBelow<CGameObjItemName>()[0]->GetNode();
    for (const Text* const text : label.Child("child/WeaponInfoPanel").GetAllBelow<Text>()) texts += text->text + " ";
    if (!label.Child("child/WeaponInfoPanel").IsActive()) texts = "none";
    RemoveEntity(*item);
    return texts;
  };
  EXPECT_EQ(values(80001), "12 1 5% 90 ");
  EXPECT_EQ(values(90001), "20 0 5% 0 ");
  EXPECT_EQ(values(30101), "none");
}

TEST_F(ObjectsTest, WeaponsMoveUpAndDownAboveTheirStand) {
  const auto data = Make<DropItemData>();
  data->ItemId = 80005;
  const auto weapon = Make<CGameObjFoodEntity4002>();
  weapon->SetData(data);
  AddEntity(weapon, ETypeEntity::Foods, 4002);
  const auto parts = NodeOf(*weapon).Child("modelParent").Children();
  ASSERT_EQ(parts.size(), 2);
  EXPECT_FALSE(parts[0]->IsActive());
  float lowest = 0, highest = -9;
  for (int i = 0; i < 400; ++i) {
    RunFrame(0.02);
    if (i < 100) continue;
    lowest = std::min(lowest, parts[0]->local.position.z);
    highest = std::max(highest, parts[0]->local.position.z);
  }
  EXPECT_TRUE(parts[0]->IsActive());
  EXPECT_EQ(parts[0]->local.scale.x, 4);
  EXPECT_NEAR(lowest, -1.6, 0.05);
  EXPECT_NEAR(highest, -0.8, 0.05);

  views.UnBindViewByID(weapon->ID);  // before the logic knows that the view is bound
  const auto next = Make<CGameObjFoodEntity4002>();
  next->SetData(data);
  AddEntity(next, ETypeEntity::Foods, 4002);
  EXPECT_EQ(NodeOf(*next).Child("modelParent").Children().size(), 2);
}

TEST_F(ObjectsTest, BoxesOpenUnlessTheHeroLacksTheGold) {
  Node::Create("SoundMgr").Add<CSoundMgr>();  // for the creak
  const auto content = CDTMgr::Instance().DT_BoxItem.GetItemByID(1);
  const auto gift = Make<CRoomObjGoodEntity10800>();
  gift->boxItem = content;
  AddEntity(gift, ETypeEntity::Goods, 10800);
  const auto data = Make<DropBoxData>();
  data->BoxID = 1, data->SalePrice = 30;
  const auto find = Make<CGameObjFoodEntity7001>();
  find->SetData(data);
  AddEntity(find, ETypeEntity::Foods, 7001);
  const auto isOpen = [&](const BaseEntity& box) {
    RunFrame(0.01);
    return NodeOf(box).GetAllBelow<Animator>()[0]->CurrentState().name == "open";
  };
  EXPECT_FALSE(IsShown(*find, "effectparent"));
  PostToViews(LMEvent_MapItemShowName{.entityID = find->ID, .bShow = true});
  EXPECT_TRUE(IsShown(*find, "effectparent"));
  PostToViews(LMEvent_SkillBtnPressTick{.entityID = find->ID, .errorCode = notEnoughGold, .IsSelf = true});
  EXPECT_FALSE(isOpen(*find) || isOpen(*gift));
  EXPECT_THAT(TipTexts(), ElementsAre("金币数量不足！"));
  PostToViews(LMEvent_SkillBtnPressTick{.entityID = find->ID, .IsSelf = true});
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = gift->ID});
  EXPECT_TRUE(isOpen(*find) && isOpen(*gift));
}

// --- objects and people that a hero operates

TEST_F(ObjectsTest, CagesOpenWhenThePlayerHasConfirmed) {
  struct Logic : Object, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      freedID = event.As<MLEvent_ReleaseNPC>().ID;
      return true;
    }
    int freedID = 0;
  };
  const auto logic = Make<Logic>();
  X2LBridge::Instance()->AttachListener(MLEvent_ReleaseNPC::Key, logic.Get());
  const auto cage = AddObject<CRoomObjGoodEntity10900>(10900);
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = cage->ID, .PlayerUin = 7});
  EXPECT_TRUE(IsShown(*cage, "meshparent") && !IsShown(*cage, "effectparent"));
  Hand hand([&] { RunFrame(0.02); });
  EXPECT_THAT(hand.ReadScreen(), testing::Contains("确定打开笼子吗？"));
  hand.Press("确定");
  DeliverEvents();
  EXPECT_EQ(logic->freedID, cage->ID);
  EXPECT_TRUE(IsShown(*cage, "meshparent") && IsShown(*cage, "effectparent"));
  RunFrame(1.1);
  EXPECT_FALSE(IsShown(*cage, "meshparent"));
}

// This is the device of player 7.
TEST_F(ObjectsTest, OnlyTheOwnerOpensACageInATeam) {
  views.IsTeam = true;
  const auto hero = Make<Player>();
  hero->PlayerUinID = 7;
  hero->IsSelf = true;
  AddEntity(hero, ETypeEntity::Hero, 1001);
  const auto cage = AddObject<CRoomObjGoodEntity10900>(10900);
  Hand hand([&] { RunFrame(0.02); });
  const auto answer = [&](int64_t owner, int64_t presser) -> std::string {
    cage->OwnerPlayerID = owner;
    PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = cage->ID, .PlayerUin = presser});
    RunFrame(0.02);
    const auto texts = hand.ReadScreen();
    if (std::ranges::find(texts, "不可操作") != texts.end()) return "refused";
    if (std::ranges::find(texts, "取消") == texts.end()) return "nothing";
    hand.Press("取消");
    return "asked";
  };
  EXPECT_EQ(answer(7, 7), "asked");
  EXPECT_EQ(answer(-1, 8), "asked");   // the cage belongs to nobody
  EXPECT_EQ(answer(8, 8), "nothing");  // only the device of player 8 asks
  EXPECT_EQ(answer(8, 7), "refused");
  cage->OwnerPlayerID = -1;
  for (int presses = 0; presses < 2; ++presses)
    PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = cage->ID, .PlayerUin = 8});
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
  RemoveEntity(*cage);  // another player has opened it
  RunFrame(0.02);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
}

TEST_F(ObjectsTest, PeopleShowAPictureOfTheirGiftUntilTheyHaveGivenIt) {
  const auto hero = Make<Player>();
  hero->PlayerUinID = 7;
  hero->IsSelf = true;
  AddEntity(hero, ETypeEntity::Hero, 1001);
  const auto cook = AddObject<CRoomObjGoodEntity10725>(10725), other = AddObject<CRoomObjGoodEntity10725>(10725);
  const auto previews = [&] { return views.UIRoot_Common()->GetAllBelow<CRoomObjEventPreview>().size(); };
  for (const auto& each : {cook, other}) {
    PostToViews(LMEvent_L2M_CreateNPCView{.NPCID = 10725, .EntityID = each->ID, .giftIcon = "coin"});
  }
  EXPECT_EQ(previews(), 2);

  const auto offer = CDTMgr::Instance().DT_Event_Custom.GetItemByID(2005, 1);
  PostToViews(LMEvent_MapItemShowName{.entityID = cook->ID, .bShow = true, .offer = offer, .price = 20});
  EXPECT_THAT(LabelTexts(), testing::Contains("蒂奇"));
  EXPECT_EQ(previews(), 1);
  PostToViews(LMEvent_MapItemShowName{.entityID = cook->ID});
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = cook->ID, .bShow = true, .IndexOprate = 1, .PlayerUin = 8});
  EXPECT_THAT(views.UIRoot_Common()->GetAllBelow<CRoomObjEventTips>(), IsEmpty());  // another player has pressed
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = cook->ID, .bShow = true, .IndexOprate = 1, .PlayerUin = 7});
  EXPECT_THAT(LabelTexts(), testing::Contains("苹果，又脆又甜的苹果！"));
  EXPECT_EQ(previews(), 1);

  PostToViews(LMEvent_MapItemShowName{.entityID = cook->ID});
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = cook->ID, .PlayerUin = 7});
  EXPECT_EQ(previews(), 2);
  FindView(*other)->SetActive(false);  // a fight in another room hides him
  EXPECT_EQ(previews(), 1);
  FindView(*other)->SetActive(true);
  EXPECT_EQ(previews(), 2);
  const auto& body = *NodeOf(*other).GetAllBelow<ClipPlayer>()[0];
  RunFrame(10.1);
  EXPECT_TRUE(body.IsPlaying("Skill01"));
  RunFrame(1.6);
  EXPECT_TRUE(body.IsPlaying("Idle"));

  cook->bEnableOprate = false;
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = cook->ID, .IndexOprate = 2, .PlayerUin = 7});
  PostToViews(LMEvent_MapItemShowName{.entityID = cook->ID});
  EXPECT_EQ(previews(), 1);
}

TEST_F(ObjectsTest, WheelsTurnWhenTheHeroHasPaid) {
  const auto wheel = Make<CRoomObjGoodEntity10703>();
  wheel->event_Custom_Turn = CDTMgr::Instance().DT_Event_Custom_Turn.GetItemByID(2);
  AddEntity(wheel, ETypeEntity::Goods, 10703);
  const Node& model = *NodeOf(*wheel).Child("child").Children()[0];
  const auto& body = model.Child("body").Require<ClipPlayer>();
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = wheel->ID, .bShow = true, .IndexOprate = 1});
  EXPECT_FALSE(body.IsPlaying("Skill02") || model.Child("Effect").IsActive());
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = wheel->ID, .IndexOprate = 2});
  EXPECT_TRUE(body.IsPlaying("Skill02") && model.Child("Effect").IsActive());
  FindView(*wheel)->SetActive(false);  // a fight hides the room
  for (int i = 0; i < 12; ++i) RunFrame(0.1);
  FindView(*wheel)->SetActive(true);
  EXPECT_TRUE(body.IsPlaying("Idle") && !model.Child("Effect").IsActive());
}
