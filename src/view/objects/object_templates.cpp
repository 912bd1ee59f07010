// Which view class belongs to which object in a room, by the ids of the game's tables.
#include "battle/objects/theme_hazards.h"
#include "platform/engine/animator.h"
#include "platform/engine/renderer.h"
#include "view/entity_templates.h"
#include "view/objects/door_views.h"
#include "view/objects/event_views.h"
#include "view/objects/mechanism_views.h"
#include "view/objects/npc_views.h"
#include "view/objects/pickup_labels.h"
#include "view/objects/pickup_views.h"
#include "view/objects/tiles.h"
#include "view/objects/tree_views.h"

// Pairs the ids of room objects with the classes that show them. A range gives neighbouring ids
// one class; ids that are apart need calls of their own. RandomEventView, for example, has a range
// for 10703 and 10704 and a separate call for 10709, because 10705 belongs to
// MonsterChallengeView.
static void RegisterRoomViews() {
  constexpr const char* goods = "Prefab/Map/Goods/";
  // --- what a room is built of
  RegisterView<WallBlockView>(goods, 10000);
  RegisterView<WallAlongZView>(goods, 10001);
  RegisterView<WallAlongXView>(goods, 10002);
  RegisterView<FloorTileView>(goods, 10100);
  RegisterView<RockObstacleView>(goods, 10200);
  RegisterView<RoomDoorView>(goods, 10500);
  RegisterView<WideDoorAlongXView>(goods, 10502);
  RegisterView<WideDoorAlongZView>(goods, 10503);
  RegisterViews<LiquidCellView>(goods, 10600, 10699);

  // --- what heroes hit, and what hurts them
  RegisterView<BreakableBoxView>(goods, 10300);
  RegisterViews<ThemedBoxView>(goods, 13011, 13155);
  RegisterView<FellableTreeView>(goods, 10303);
  RegisterViews<FellableTreeView>(goods, 10352, 10363);
  RegisterView<MineableOreView>(goods, 10304);
  RegisterViews<FloorSpikesView>(goods, 10400, 10402);
  RegisterView<TrapOrnamentView>(goods, 10405);
  RegisterViews<MudPatchView>(goods, 10406, 10407);
  RegisterWidget<TreeOrOreLabel>("Prefab/Map/Goods/Fell_Name");

  // --- what they use with their button
  RegisterView<NextMapPortalView>(goods, 10501);
  RegisterView<RoomMerchantView>(goods, 10700);
  RegisterView<BoothSaleView>(goods, 10701);
  RegisterView<SalesBoothView>(goods, 10702);
  RegisterViews<RandomEventView>(goods, 10703, 10704);
  RegisterView<MonsterChallengeView>(goods, 10705);
  RegisterView<RandomEventView>(goods, 10709);
  RegisterViews<TownspersonView>(goods, 10721, 10726);
  RegisterView<RewardBoxView>(goods, 10800);
  RegisterView<PrisonerCageView>(goods, 10900);
}

static void RegisterPickupViews() {
  constexpr const char* food = "Prefab/Food/";
  for (const int id : {2001, 3001, 5001}) RegisterView<PickupBaseView>(food, id);  // gold, experience and energy
  RegisterView<ItemPickupView>(food, 4001);
  RegisterView<WeaponPickupView>(food, 4002);
  RegisterView<SkillPickupView>(food, 6001);
  RegisterView<BoxPickupView>(food, 7001);
  // ItemPickupLabel also covers weapons: it recognizes them by the id of the item and adds their
  // values.
  RegisterWidget<ItemPickupLabel>("Prefab/Food/aliment_item_name");
  RegisterWidget<SkillPickupLabel>("Prefab/Food/skill_item_name");
  RegisterWidget<BoxPickupLabel>("Prefab/Food/box_item_name");
  // The plain view stands in for whatever has no class of its own under this path. 1077 has one,
  // and its particles are a separate template.
  RegisterDefaultView<BaseEntityView>("Resource/CreateSkill/");
  RegisterView<SpellTrailView>("Resource/CreateSkill/CreateSkill_", 1077);
  Assets::AddTemplate<ParticleSystem>("Resource/CreateSkill/CreateSkill_1077Effect");
}

static void RegisterMechanisms() {
  // The nodes of effects: an iron block, a shark, an electric shock, an electric ring, and a warning on the floor.
  Assets::AddTemplate("Prefab/Mechanism/", [](Node& root) {
    root.Add<ThemeHazardView>();
    // ThemeHazardView::PlayEffect() looks for an effect by the name of its node, so these names
    // have to match those that the logic sends. For a name that isn't found, it does nothing.
    for (const char* const effect :
         {"JiGuan_TieKuai", "JiGuan_Shayu", "JiGuan_DianJi", "JiGuan_DianQuan", "circle_Pev"}) {
      // Starts switched off, so that nothing is visible until PlayEffect() asks for it.
      Node::Create(effect, &root).SetActive(false);
    }
  });
  // The value of the enum serves as the id. Renumbering HazardTheme would therefore move this view
  // to other templates.
  for (const auto type : {HazardTheme::EEarthCore, HazardTheme::EBiohazard}) {
    RegisterView<BurningTileView>("Prefab/Mechanism/Mechanism", int(type));
  }
}

// The models whose paths are in the tables.
static void RegisterObjectModels() {
  Assets::AddTemplate<MeshRenderer>("Prefab/Map/Door/");
  Assets::AddTemplate<MeshRenderer>("Prefab/Map/Ore/");
  Assets::AddTemplate<MeshRenderer>("ModelPrefab/Weapon/");
  // The Animator sits two levels below the root. RewardBoxView plays "open" on the lid of its box,
  // so that state has to keep its name.
  Assets::AddTemplate("Prefab/Map/Box/", [](Node& root) {
    const auto lid = Make<AnimationController>();
    lid->states = {{"closed"}, {"open"}};
    Node::Create("baoxiang", &Node::Create("child", &root)).Add<Animator>().SetController(lid);
  });
  Assets::AddTemplate("Prefab/Map/Event/", [](Node& root) {
    auto& body = Node::Create("body", &root).Add<ClipPlayer>();
    // TownspersonView::Yell() asks for "Skill01" and "Idle" by these names, so renaming a clip
    // here means a change there.
    for (const char* const clip : {"Idle", "Skill01", "Skill02"}) body.Add(clip, Make<AnimationClip>());
    for (const char* const effect : {"Effect", "Eff_Loop"}) Node::Create(effect, &root).Add<ParticleSystem>();
  });
}

// The entry point for all four groups. A new object belongs in the group that uses its path, for
// example a pickup in RegisterPickupViews().
void RegisterObjectViews() {
  RegisterRoomViews();
  RegisterPickupViews();
  RegisterMechanisms();
  RegisterObjectModels();
}
