// The views of doors, trees, pickups, people and other objects: what the player sees of them in a battle. The logic
// core doesn't run here: the tests add the entities, and publish their positions (`viewStates`) in its place.
#include <gmock/gmock.h>

#include <algorithm>

#include "app/hand.h"
#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/objects/cage.h"
#include "battle/objects/pickups.h"
#include "battle/objects/random_events.h"
#include "battle/objects/reward_box.h"
#include "battle/objects/theme_hazards.h"
#include "battle/objects/townspeople.h"
#include "battle/objects/traders.h"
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
#include "support/sample_game.h"
#include "support/screen_rect.h"
#include "support/view_stage.h"
#include "ui/framework/app_panel.h"
#include "ui/windows/common_windows.h"
#include "view/hud/event_name.h"
#include "view/hud/text_tips.h"
#include "view/objects/event_views.h"
#include "view/objects/mechanism_views.h"
#include "view/objects/pickup_labels.h"
#include "view/objects/tiles.h"

using items::apple, items::axe, items::bread;
using testing::ElementsAre;
using testing::IsEmpty;
using weapons::blade, weapons::pistol, weapons::rifle;

namespace {

constexpr int notEnoughGold = 1;  // a code of LMEvent_SkillBtnPressTick
// Config ids of entities.
constexpr int itemPickup = 4001, weaponPickup = 4002, boxPickup = 7001;
constexpr int plainTree = 10303, giftBox = 10800, plainCage = 10900, salesman = 10725, turnEvent = 10703,
              boothSale = 10701;
constexpr int ownPlayer = 7, friendOfPlayer = 8, nobody = -1;  // ids of players
constexpr const char* notEnoughGoldText = "金币数量不足！";

struct ObjectsTest : ViewTest, Bridges {
  ObjectsTest() {
    Node::Create("PanelTop").Add<Rectangle>();
    Windows windows;  // registers the classes that are added to it
    RegisterCommonWindows(windows);
  }
  ~ObjectsTest() override {
    App_Panel::DestroyUI();
    views.ThemeID = 1;
  }
  template <class Event>
  void PostToViews(Event event) {
    X2MBridge::Post(std::move(event));
    DeliverEvents();
  }
  template <class T>
  Ref<T> AddObject(int id, TSVector position = {}) {
    return AddEntity<T>(ETypeEntity::Goods, id, position);
  }
  void AddHeroOfOwnPlayer() {
    const auto hero = Make<Player>();
    hero->PlayerUinID = ownPlayer;
    hero->IsSelf = true;
    AddEntity(hero, ETypeEntity::Hero, heroes::ranger);
  }
  struct Offer {
    int count = 1, price = 0;
    bool isFreeForAd = false;
  };
  Ref<ItemPickup> DropItem(int id) { return DropItem(id, {}); }
  Ref<ItemPickup> DropItem(int id, Offer offer) {
    const auto data = Make<DropItemData>();
    data->ItemId = id, data->ItemCout = offer.count, data->SalePrice = offer.price;
    const auto item = Make<ItemPickup>();
    item->SetData(data);
    item->CanLookAd = offer.isFreeForAd;
    AddEntity(item, ETypeEntity::Foods, itemPickup);
    return item;
  }
  void ShowName(const BaseEntity& entity) {
    PostToViews(LMEvent_MapItemShowName{.entityID = entity.ID, .bShow = true});
  }
  const Node& NodeOf(const BaseEntity& entity) { return FindView(entity)->GetNode(); }
  bool IsShown(const BaseEntity& entity, const char* part) { return NodeOf(entity).Child(part).IsActiveInScene(); }

  // The first text of each visible label, which is the name.
  std::vector<std::string> LabelTexts() {
    std::vector<std::string> texts;
    for (const ObjectLabel* const label : views.UIRoot_Common()->GetAllBelow<ObjectLabel>()) {
      const auto found = label->GetNode().GetAllBelow<Text>();
      if (!found.empty()) texts.push_back(found[0]->text);
    }
    return texts;
  }
  std::vector<std::string> TipTexts() {  // what objects say for a moment
    RunFrame(0.1);
    std::vector<std::string> texts;
    for (const TextTips* const tip : views.UIRoot_Common()->GetAllBelow<TextTips>()) {
      texts.push_back(tip->GetNode().Child("TextContext").Require<Text>().text);
    }
    return texts;
  }
};

}  // namespace

// --- labels

// Templates from artists may have a ContentSizeFitter, which makes a widget as wide as its text.
TEST_F(ObjectsTest, LabelsChangeTheirWidthWithEachText) {
  constexpr int freeRefreshes = 0, priceInGold = 0;
  constexpr bool isFreeForAd = false;
  BaseEntityView& view = *FindView(*DropItem(bread));
  const struct {
    const char* path;  // of the template
    const char* text;  // the part of the label with the price
    std::function<void(const Node& label, int price)> show;
  } labels[] = {
      {"Prefab/Map/Goods/Event_Tips", "Text_Name",
       [&](const Node& label, int price) {
         label.Require<ObjectTipsLabel>().Init(std::to_string(price), view, priceInGold);  // says the number
       }},
      {"Prefab/UI/NPC/Event_NPC_Tips", "Tips01/Text_02",
       [&](const Node& label, int price) {
         label.Require<ShopOfferLabel>().Init(view, nullptr);
         label.Require<ShopOfferLabel>().ShowRefeshInfo(price, freeRefreshes);
       }},
      {"Prefab/Food/aliment_item_name_2", "rect/Text_Price",
       [&](const Node& label, int price) { label.Require<WeaponOfferLabel>().Init(pistol, view, price, isFreeForAd); }},
  };
  for (const auto& [path, textPath, show] : labels) {
    Assets::FindTemplate(path)->Child(textPath).Add<ContentSizeFitter>();
    const Node& label = Assets::FindTemplate(path)->Clone(views.UIRoot_Common());
    const Text& text = label.Child(textPath).Require<Text>();
    std::vector<float> widths;
    for (const int price : {1, 1000, 7}) {
      show(label, price);
      RunFrame(0.02);
      widths.push_back(text.GetNode().Require<Rectangle>().Size().x);
      EXPECT_EQ(widths.back(), text.PreferredWidth()) << path << " " << price;
    }
    EXPECT_GT(widths[1], widths[0]) << path;
    EXPECT_EQ(widths[2], widths[0]) << path;
  }
}

TEST_F(ObjectsTest, TheBackgroundOfALabelFitsItsText) {
  const Node& label = Assets::FindTemplate("Prefab/Map/Goods/Event_Name")->Clone(views.UIRoot_Common());
  const auto widthWith = [&](const char* text) {
    label.Require<ObjectNameLabel>().Init(text, *FindView(*DropItem(bread)));
    return label.Child("Image_BG").Require<Rectangle>().Size().x;
  };
  const float shortWidth = widthWith("tree");
  EXPECT_GT(widthWith("a very old tree"), shortWidth);
  EXPECT_EQ(widthWith("tree"), shortWidth);
}

// Here the template has no ContentSizeFitter, and the label sets its own width.
TEST_F(ObjectsTest, ALabelKeepsItsLeftEdgeWhenItsWidthChanges) {
  Node& original = *Assets::FindTemplate("Prefab/UI/NPC/Event_NPC_Tips");
  original.Add<LayoutGroup>();  // arranges the parts of the label, as in the templates of artists
  const Node& label = original.Clone(views.UIRoot_Common());
  ShopOfferLabel& tips = label.Require<ShopOfferLabel>();
  tips.Init(*FindView(*DropItem(bread)), nullptr);
  std::vector<float> rightEdges;
  for (const int price : {1, 1000, 7}) {
    constexpr int freeRefreshes = 0;
    tips.ShowRefeshInfo(price, freeRefreshes);
    RunFrame(0.02);
    const ScreenRect background = ScreenRectOf(label.Child("Tips01"));
    EXPECT_EQ(background.min.x, ScreenRectOf(label).min.x) << price;
    rightEdges.push_back(background.max.x);
  }
  EXPECT_GT(rightEdges[1], rightEdges[0]);
  EXPECT_EQ(rightEdges[2], rightEdges[0]);
}

// --- tiles

// The id of a wall tells its length. Each length has two ids: the odd one lies along z, and the next one along x.
TEST_F(ObjectsTest, WallsHaveABlockForEachUnitOfTheirLength) {
  constexpr int length8AlongZ = 10007, length10AlongX = 10010;
  const auto alongZ = AddObject<WallRow>(length8AlongZ, {2, 0, 2}), alongX = AddObject<WallRow>(length10AlongX);
  const auto blocks = [&](const BaseEntity& wall) { return NodeOf(wall).Child("child").Children(); };
  ASSERT_EQ(blocks(*alongZ).size(), 8);
  EXPECT_EQ(blocks(*alongZ).back()->WorldTransform().position, (Vector3{2, 0, 9}));
  ASSERT_EQ(blocks(*alongX).size(), 10);
  EXPECT_EQ(blocks(*alongX).back()->WorldTransform().position, (Vector3{9, 0, 0}));
  // One material for all blocks is faster to draw.
  EXPECT_EQ(blocks(*alongZ).front()->Require<MeshRenderer>().sharedMaterial,
            blocks(*alongZ).back()->Require<MeshRenderer>().sharedMaterial);
}

// The pictures of a theme are in a folder with its number.
TEST_F(ObjectsTest, BoxesGetThePicturesOfTheMapsTheme) {
  views.ThemeID = 3;
  const auto textureOf = [&](int id) {
    const auto entity = AddEntity(ETypeEntity::Goods, id);
    const auto& material = NodeOf(*entity).Child("child/box").Require<MeshRenderer>().sharedMaterial;
    return material ? std::get<Ref<Texture>>(material->properties.at("_MainTex"))->path : "";
  };
  constexpr int plainBox = 10325, obstacle = 10207, boxOfOneTheme = 13042;
  EXPECT_EQ(textureOf(plainBox), "Images/Map0101/Theme/3/10300");  // which several boxes share
  EXPECT_EQ(textureOf(obstacle), "Images/Map0101/Theme/3/10207");
  EXPECT_EQ(textureOf(boxOfOneTheme), "");  // stays as in its template
}

TEST_F(ObjectsTest, FloorTilesGetThePicturesOfTheMapsTheme) {
  views.ThemeID = 3;
  constexpr int tileBetweenCells = 10101, tileOfAllThemes = 10104, tileOfTheme = 10105;
  for (const int id : {tileBetweenCells, tileOfAllThemes, tileOfTheme}) views.CreateFloorTile(id, {1, 0, 0});
  std::vector<std::string> floor;
  for (const auto* const tile : Node::Find("MapRoot")->GetAllBelow<FloorTileView>()) {
    const Node& picture = tile->GetNode().Child("child/good");
    const bool isAside = picture.WorldTransform().position.x == 1.5f;  // half a cell
    floor.push_back(picture.Require<SpriteRenderer>().sprite->path + (isAside ? " aside" : ""));
  }
  EXPECT_THAT(floor, ElementsAre("Images/Map0101/Theme/3/10101 aside", "Images/Map0101/Base/10104",
                                 "Images/Map0101/Theme/3/10105"));
  views.RemoveFloorTiles();
  EXPECT_THAT(Node::Find("MapRoot")->GetAllBelow<FloorTileView>(), IsEmpty());
}

// --- objects that the logic changes

TEST_F(ObjectsTest, DoorsOpenAndCloseWhenTheLogicTellsThem) {
  constexpr int door = 10500, wideDoor = 10502;
  const auto wide = AddObject<RoomDoor>(wideDoor), narrow = AddObject<RoomDoor>(door);
  const auto isOpen = [&](const BaseEntity& entity) {
    EXPECT_NE(IsShown(entity, "OpenParent"), IsShown(entity, "CloseParent"));
    return IsShown(entity, "OpenParent");
  };
  EXPECT_EQ(NodeOf(*wide).Child("OpenParent").Children().size(), 5);  // a model in each of its cells
  EXPECT_TRUE(isOpen(*wide));
  PostToViews(LMEvent_SetDoorState{.entity = wide, .DoorState = EDoorState::eClose});
  EXPECT_TRUE(!isOpen(*wide) && isOpen(*narrow));
  PostToViews(LMEvent_SetDoorState{.entity = wide, .DoorState = EDoorState::eOpen});
  EXPECT_TRUE(isOpen(*wide));
}

TEST_F(ObjectsTest, TreesShakeWithEachBlowAndFallWithTheLast) {
  const auto tree = AddObject<FellableTree>(plainTree);
  const auto& animator = NodeOf(*tree).Child("child").Require<Animator>();
  const auto hitTree = [&](int blowsLeft) {
    PostToViews(LMEvent_GoodBreakStateChange{.curBlood = blowsLeft, .entityID = tree->ID});
    RunFrame(0.01);
  };
  constexpr const char* shaking = "tree_ani";  // a clip
  RunFrame(0.01);
  EXPECT_NE(animator.CurrentState().name, shaking);
  hitTree(1);
  EXPECT_EQ(animator.CurrentState().name, shaking);
  EXPECT_TRUE(IsShown(*tree, "child/ObjTree"));
  hitTree(0);
  EXPECT_TRUE(!IsShown(*tree, "child/ObjTree") && IsShown(*tree, "child/ObjTree_Dead"));
}

TEST_F(ObjectsTest, TreesTellTheOwnPlayerWhichToolHeNeeds) {
  const auto tree = AddObject<FellableTree>(plainTree);
  // errorCode: for a tree, the tool that the hero lacks. Other objects have codes of their own.
  PostToViews(LMEvent_SkillBtnPressTick{.entityID = tree->ID, .errorCode = axe, .IsSelf = false});
  EXPECT_THAT(TipTexts(), IsEmpty());  // another player has pressed
  PostToViews(LMEvent_SkillBtnPressTick{.entityID = tree->ID, .errorCode = axe, .IsSelf = true});
  constexpr const char* iNeedAnAxe = "我可能需要一把斧头才行！";
  EXPECT_THAT(TipTexts(), ElementsAre(iNeedAnAxe));
}

// The mechanisms of a theme, such as quicksand, warn the heroes before they do harm.
TEST_F(ObjectsTest, EffectsOfMechanismsEndAfterTheirDurationInBattleTime) {
  constexpr const char *ironBlock = "JiGuan_TieKuai", *warning = "circle_Pev";  // nodes with effects
  constexpr bool active = true;
  const auto trap = AddEntity<QuicksandHazard>(ETypeEntity::Mechanism, int(HazardTheme::EDesert));
  auto& view = *FindView<ThemeHazardView>(*trap);
  const auto visibleEffects = [&] {
    std::vector<std::string> effects;
    for (const char* const effect : {ironBlock, warning}) {
      if (IsShown(*trap, effect)) effects.emplace_back(effect);
    }
    return effects;
  };
  view.PlayEffect(ironBlock, active, 1.5f);
  view.PlayEffect(warning, active, 0.6f);
  RunBattleFrame(0.5);
  view.PlayEffect(warning, active, 0.6f);  // doesn't prolong the running effect
  RunFrame(60);                            // a pause
  EXPECT_THAT(visibleEffects(), ElementsAre(ironBlock, warning));
  RunBattleFrame(0.2);  // 0.7 s of the battle have passed
  EXPECT_THAT(visibleEffects(), ElementsAre(ironBlock));
  RunBattleFrame(0.9);  // 1.6 s
  EXPECT_THAT(visibleEffects(), IsEmpty());
  constexpr float endless = -1;
  view.PlayEffect(warning, active, endless);
  RunFrame(9);
  EXPECT_THAT(visibleEffects(), ElementsAre(warning));
  view.PlayEffect("NoSuchNode", active, 1);  // does nothing
}

// --- pickups

TEST_F(ObjectsTest, OnlyOneItemShowsItsNameAtATime) {
  const auto breads = DropItem(bread, {.count = 2}), gun = DropItem(rifle, {.price = 30});
  EXPECT_THAT(LabelTexts(), IsEmpty());
  ShowName(*breads);
  EXPECT_THAT(LabelTexts(), ElementsAre("<color=#F2F2F2>面包x2</color>"));  // "bread"
  ShowName(*gun);
  EXPECT_THAT(LabelTexts(), ElementsAre("<color=#15CD67>游侠步枪</color> <color=#FFB600FF>30</color>"));  // "rifle"
  PostToViews(LMEvent_SkillBtnPressTick{.entityID = gun->ID, .errorCode = notEnoughGold, .IsSelf = true});
  EXPECT_THAT(TipTexts(), ElementsAre(notEnoughGoldText));
  RemoveEntity(*gun);
  EXPECT_THAT(LabelTexts(), IsEmpty());

  // The apple gets the view that the gun had. If a player can watch an ad instead of paying, the label tells the number
  // of pieces, also a single one, and no price.
  ShowName(*DropItem(apple, {.price = 9, .isFreeForAd = true}));
  EXPECT_THAT(LabelTexts(), ElementsAre("<color=#F2F2F2>苹果</color>x1<color=#F6F074>   看视频</color>"));
}

TEST_F(ObjectsTest, OnlyLabelsOfWeaponsShowValues) {
  const auto valuesOf = [&](int id) {
    const auto item = DropItem(id);
    ShowName(*item);
    const Node& label = views.UIRoot_Common()->GetAllBelow<ItemPickupLabel>()[0]->GetNode();
    const Node& panel = label.Child("child/WeaponInfoPanel");
    std::vector<std::string> values;
    for (const Text* const text : panel.GetAllBelow<Text>()) values.push_back(text->text);
    if (!panel.IsActive()) values.clear();
    RemoveEntity(*item);
    return values;
  };
  // Attack, energy of an attack, chance of a critical hit, accuracy: the cells of their rows.
  EXPECT_THAT(valuesOf(pistol), ElementsAre("12", "1", "5%", "90"));
  EXPECT_THAT(valuesOf(blade), ElementsAre("20", "0", "5%", "0"));
  EXPECT_THAT(valuesOf(bread), IsEmpty());
}

TEST_F(ObjectsTest, WeaponsMoveUpAndDownAboveTheirStand) {
  constexpr int weaponWithSmallModel = 80005;
  const auto dropWeapon = [&] {
    const auto data = Make<DropItemData>();
    data->ItemId = weaponWithSmallModel;
    const auto weapon = Make<WeaponPickup>();
    weapon->SetData(data);
    AddEntity(weapon, ETypeEntity::Foods, weaponPickup);
    return weapon;
  };
  const auto weapon = dropWeapon();
  const auto models = NodeOf(*weapon).Child("modelParent").Children();
  ASSERT_EQ(models.size(), 2);  // the weapon and its stand
  const Node& weaponModel = *models[0];
  EXPECT_FALSE(weaponModel.IsActive());
  for (int i = 0; i < 100; ++i) RunFrame(0.02);  // the weapon appears after 1.4 s, and rises to its height
  float lowest = 0, highest = -9;
  for (int i = 0; i < 300; ++i) {
    RunFrame(0.02);
    lowest = std::min(lowest, weaponModel.local.position.z);
    highest = std::max(highest, weaponModel.local.position.z);
  }
  EXPECT_TRUE(weaponModel.IsActive());
  EXPECT_EQ(weaponModel.local.scale.x, 4);  // larger models get 1.5
  // The height is z, since the model's parent lies on its back.
  EXPECT_NEAR(lowest, -1.6, 0.05);
  EXPECT_NEAR(highest, -0.8, 0.05);
  for (const double phoneCall : {40, 600}) {  // s. Nothing is rendered meanwhile, so the next frame is as long
    RunFrame(phoneCall);
    EXPECT_THAT(weaponModel.local.position.z, testing::AllOf(testing::Ge(-1.65), testing::Le(-0.75))) << phoneCall;
  }

  // The next weapon gets this view, and only its own models.
  views.UnBindViewByID(weapon->ID);
  const auto nextWeapon = dropWeapon();
  EXPECT_EQ(NodeOf(*nextWeapon).Child("modelParent").Children().size(), 2);
}

TEST_F(ObjectsTest, BoxesOpenUnlessTheHeroLacksTheGold) {
  Node::Create("SoundMgr").Add<CSoundMgr>();  // a box creaks
  constexpr int woodenBox = 1;
  const auto gift = Make<RewardBox>();
  gift->boxItem = CDTMgr::Instance().DT_BoxItem.GetItemByID(woodenBox);
  AddEntity(gift, ETypeEntity::Goods, giftBox);
  const auto data = Make<DropBoxData>();
  data->BoxID = woodenBox, data->SalePrice = 30;
  const auto boxForSale = Make<BoxPickup>();
  boxForSale->SetData(data);
  AddEntity(boxForSale, ETypeEntity::Foods, boxPickup);
  const auto isOpen = [&](const BaseEntity& box) {
    RunFrame(0.01);
    return NodeOf(box).GetAllBelow<Animator>()[0]->CurrentState().name == "open";
  };
  constexpr const char* glow = "effectparent";  // visible while the hero can use the box
  EXPECT_FALSE(IsShown(*boxForSale, glow));
  ShowName(*boxForSale);
  EXPECT_TRUE(IsShown(*boxForSale, glow));
  PostToViews(LMEvent_SkillBtnPressTick{.entityID = boxForSale->ID, .errorCode = notEnoughGold, .IsSelf = true});
  EXPECT_FALSE(isOpen(*boxForSale) || isOpen(*gift));
  EXPECT_THAT(TipTexts(), ElementsAre(notEnoughGoldText));
  PostToViews(LMEvent_SkillBtnPressTick{.entityID = boxForSale->ID, .IsSelf = true});  // no error
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = gift->ID});
  EXPECT_TRUE(isOpen(*boxForSale) && isOpen(*gift));
}

// --- cages, people and events

constexpr const char *ok = "确定", *cancel = "取消", *shallTheCageBeOpened = "确定打开笼子吗？",
                     *notAllowed = "不可操作";

TEST_F(ObjectsTest, CagesOpenWhenThePlayerHasConfirmed) {
  struct Logic : Object, IGEventListener {
    bool HandleEvent(BaseEvent& event) override {
      openedCage = event.As<MLEvent_ReleaseNPC>().ID;
      return eventConsumed;
    }
    int openedCage = 0;
  };
  const auto logic = Make<Logic>();
  X2LBridge::Instance()->AttachListener(MLEvent_ReleaseNPC::Key, logic.Get());
  const auto cage = AddObject<PrisonerCage>(plainCage);
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = cage->ID, .PlayerUin = ownPlayer});
  constexpr const char *model = "meshparent", *effectOfOpening = "effectparent";
  EXPECT_TRUE(IsShown(*cage, model) && !IsShown(*cage, effectOfOpening));
  Hand hand([&] { RunFrame(0.02); });
  EXPECT_THAT(hand.ReadScreen(), testing::Contains(shallTheCageBeOpened));
  hand.Press(ok);
  DeliverEvents();
  EXPECT_EQ(logic->openedCage, cage->ID);
  EXPECT_TRUE(IsShown(*cage, model) && IsShown(*cage, effectOfOpening));
  RunFrame(1.1);  // the cage disappears 1 s later
  EXPECT_FALSE(IsShown(*cage, model));
}

// The press of any hero reaches all devices. Without an owner, all players are asked, and the first one to agree opens
// the cage.
TEST_F(ObjectsTest, OnlyTheOwnerOfACageIsAskedInATeam) {
  views.IsTeam = true;  // until the next scene begins
  AddHeroOfOwnPlayer();
  const auto cage = AddObject<PrisonerCage>(plainCage);
  Hand hand([&] { RunFrame(0.02); });
  // What the own player sees after a press of one of the two.
  const auto press = [&](int64_t owner, int64_t presser) -> std::string {
    cage->OwnerPlayerID = owner;
    PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = cage->ID, .PlayerUin = presser});
    RunFrame(0.02);
    const auto texts = hand.ReadScreen();
    if (std::ranges::find(texts, notAllowed) != texts.end()) return "refused";
    if (std::ranges::find(texts, cancel) == texts.end()) return "nothing";
    hand.Press(cancel);
    return "asked";
  };
  EXPECT_EQ(press(ownPlayer, ownPlayer), "asked");
  EXPECT_EQ(press(nobody, friendOfPlayer), "asked");
  EXPECT_EQ(press(friendOfPlayer, friendOfPlayer), "nothing");  // the friend is asked, on his device
  EXPECT_EQ(press(friendOfPlayer, ownPlayer), "refused");
}

TEST_F(ObjectsTest, TheQuestionDisappearsWhenAnotherPlayerHasOpenedTheCage) {
  views.IsTeam = true;  // until the next scene begins
  AddHeroOfOwnPlayer();
  const auto cage = AddObject<PrisonerCage>(plainCage);
  cage->OwnerPlayerID = nobody;
  for (int presses = 0; presses < 2; ++presses)  // the second press replaces the question
    PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = cage->ID, .PlayerUin = friendOfPlayer});
  EXPECT_TRUE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
  RemoveEntity(*cage);
  RunFrame(0.02);
  EXPECT_FALSE(App_Panel::Instance().IsWindowOpened(PanelType::WindowID_CommonPopPanel));
}

namespace {

// Two people offer something, and each shows a picture of it. The own hero comes to the first one.
struct OfferTest : ObjectsTest {
  OfferTest() {
    AddHeroOfOwnPlayer();
    for (const auto& each : {person, other}) {
      PostToViews(LMEvent_L2M_CreateNPCView{.NPCID = salesman, .EntityID = each->ID, .giftIcon = "coin"});
    }
  }
  std::size_t CountPictures() { return views.UIRoot_Common()->GetAllBelow<OfferPictureLabel>().size(); }
  void ShowNameOfPerson() {
    constexpr int level = 1;
    const auto offer = CDTMgr::Instance().DT_Event_Custom.GetItemByID(people::diqi, level);
    PostToViews(LMEvent_MapItemShowName{.entityID = person->ID, .bShow = true, .offer = offer, .price = 20});
  }
  void HideNameOfPerson() { PostToViews(LMEvent_MapItemShowName{.entityID = person->ID}); }
  void PostPress(LMEvent_OnPlalyerOprate event) {
    event.nEntityID = person->ID;
    PostToViews(event);
  }
  const Ref<GoodsSeller> person = AddObject<GoodsSeller>(salesman), other = AddObject<GoodsSeller>(salesman);
  static constexpr const char *nameOfSalesman = "蒂奇", *crispSweetApples = "苹果，又脆又甜的苹果！";
};

}  // namespace

using enum OfferingObject::PressIndex;

TEST_F(OfferTest, TheNameOfAPersonReplacesThePicture) {
  EXPECT_EQ(CountPictures(), 2);
  ShowNameOfPerson();
  EXPECT_THAT(LabelTexts(), testing::Contains(nameOfSalesman));
  EXPECT_EQ(CountPictures(), 1);
  HideNameOfPerson();
  EXPECT_EQ(CountPictures(), 2);
}

TEST_F(OfferTest, TheWordsOfAPersonReplaceThePictureForThePlayerWhoHasPressed) {
  ShowNameOfPerson();
  HideNameOfPerson();
  PostPress({.bShow = true, .IndexOprate = OfferShown, .PlayerUin = friendOfPlayer});
  EXPECT_THAT(views.UIRoot_Common()->GetAllBelow<ObjectTipsLabel>(), IsEmpty());
  PostPress({.bShow = true, .IndexOprate = OfferShown, .PlayerUin = ownPlayer});
  EXPECT_THAT(LabelTexts(), testing::Contains(crispSweetApples));
  EXPECT_EQ(CountPictures(), 1);
  HideNameOfPerson();
  PostPress({.bShow = false, .PlayerUin = ownPlayer});  // the hero leaves: the logic hides the words by the same event
  EXPECT_EQ(CountPictures(), 2);
}

TEST_F(OfferTest, ThePictureIsHiddenTogetherWithThePerson) {
  FindView(*other)->SetActive(false);  // a fight hides him
  EXPECT_EQ(CountPictures(), 1);
  FindView(*other)->SetActive(true);
  EXPECT_EQ(CountPictures(), 2);
}

TEST_F(OfferTest, ThePictureDoesNotComeBackWhenThePersonHasNothingLeft) {
  ShowNameOfPerson();
  person->bEnableOprate = false;  // the logic sets this when he has given what he has
  PostPress({.IndexOprate = OfferTaken, .PlayerUin = ownPlayer});
  HideNameOfPerson();
  EXPECT_EQ(CountPictures(), 1);
}

TEST_F(ObjectsTest, BoothsDescribeEachOfTheirSalesByChance) {
  TEvent_Custom_Angel apples, bread, soup;
  apples.sDesc = "apples", bread.sDesc = "bread", soup.sDesc = "soup";
  const auto booths = Make<BoothSale>();
  booths->event_Custom_Angels = {&apples, &bread, &soup};
  AddEntity(booths, ETypeEntity::Goods, boothSale);
  std::set<std::string> descriptions;
  for (int i = 0; i < 100; ++i) descriptions.insert(FindView<BoothSaleView>(*booths)->GetTips());
  EXPECT_THAT(descriptions, ElementsAre("apples", "bread", "soup"));
}

TEST_F(ObjectsTest, PeopleCallOutEveryTenSeconds) {
  const auto person = AddObject<GoodsSeller>(salesman);
  const auto& body = *NodeOf(*person).GetAllBelow<ClipPlayer>()[0];
  for (int call = 1; call <= 2; ++call) {
    SCOPED_TRACE(call);
    RunFrame(9.9);
    EXPECT_FALSE(body.IsPlaying("Skill01"));
    RunFrame(0.2);
    EXPECT_TRUE(body.IsPlaying("Skill01"));  // his gesture while he calls
    RunFrame(1.6);                           // longer than the clip
    EXPECT_TRUE(body.IsPlaying("Idle"));
  }
}

TEST_F(ObjectsTest, WheelsTurnWhenTheHeroHasPaid) {
  constexpr int wheelRow = 2;
  const auto wheel = Make<RandomEvent>();
  wheel->event_Custom_Turn = CDTMgr::Instance().DT_Event_Custom_Turn.GetItemByID(wheelRow);
  AddEntity(wheel, ETypeEntity::Goods, turnEvent);
  const Node& model = *NodeOf(*wheel).Child("child").Children()[0];
  const auto& body = model.Child("body").Require<ClipPlayer>();
  const auto isTurning = [&] {
    const bool turns = body.IsPlaying("Skill02");
    EXPECT_EQ(model.Child("Effect").IsActive(), turns);
    return turns;
  };
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = wheel->ID, .bShow = true, .IndexOprate = OfferShown});
  EXPECT_FALSE(isTurning());
  PostToViews(LMEvent_OnPlalyerOprate{.nEntityID = wheel->ID, .IndexOprate = OfferTaken});  // the hero has paid
  EXPECT_TRUE(isTurning());
  FindView(*wheel)->SetActive(false);          // a fight hides the room
  for (int i = 0; i < 12; ++i) RunFrame(0.1);  // longer than it turns
  FindView(*wheel)->SetActive(true);
  EXPECT_TRUE(!isTurning() && body.IsPlaying("Idle"));
}
