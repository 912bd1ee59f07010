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

static void RegisterRoomViews() {
  constexpr const char* goods = "Prefab/Map/Goods/";
  RegisterView<WallBlockView>(goods, 10000);             // a block of the outer wall
  RegisterView<WallAlongZView>(goods, 10001);            // a wall along z
  RegisterView<WallAlongXView>(goods, 10002);            // a wall along x
  RegisterView<FloorTileView>(goods, 10100);             // a tile of the floor
  RegisterView<RockObstacleView>(goods, 10200);          // obstacles
  RegisterView<BreakableBoxView>(goods, 10300);          // boxes
  RegisterView<FellableTreeView>(goods, 10303);          // a tree
  RegisterView<MineableOreView>(goods, 10304);           // ores
  RegisterViews<FellableTreeView>(goods, 10352, 10363);  // more trees
  RegisterViews<FloorSpikesView>(goods, 10400, 10402);   // traps whose spikes come and go
  RegisterView<TrapOrnamentView>(goods, 10405);          // an ornament
  RegisterViews<MudPatchView>(goods, 10406, 10407);      // traps that are always visible
  RegisterView<RoomDoorView>(goods, 10500);              // a door
  RegisterView<NextMapPortalView>(goods, 10501);         // the portal to the next map
  RegisterView<WideDoorAlongXView>(goods, 10502);        // a wide door along x
  RegisterView<WideDoorAlongZView>(goods, 10503);        // a wide door along z
  RegisterViews<LiquidCellView>(goods, 10600, 10699);    // liquids
  RegisterView<RoomMerchantView>(goods, 10700);          // the merchant
  RegisterView<BoothSaleView>(goods, 10701);             // the sale at some booths
  RegisterView<SalesBoothView>(goods, 10702);            // a booth
  RegisterViews<RandomEventView>(goods, 10703, 10704);   // events such as the wheel and the well
  RegisterView<MonsterChallengeView>(goods, 10705);      // a challenge
  RegisterView<RandomEventView>(goods, 10709);           // another such event
  RegisterViews<TownspersonView>(goods, 10721, 10726);   // people from the town
  RegisterView<RewardBoxView>(goods, 10800);             // the gift box
  RegisterView<PrisonerCageView>(goods, 10900);          // a cage
  RegisterViews<ThemedBoxView>(goods, 13011, 13155);     // boxes of single themes
  RegisterWidget<TreeOrOreLabel>("Prefab/Map/Goods/Fell_Name");
}

static void RegisterPickupViews() {
  constexpr const char* food = "Prefab/Food/";
  RegisterView<PickupBaseView>(food, 2001);    // gold
  RegisterView<PickupBaseView>(food, 3001);    // experience
  RegisterView<ItemPickupView>(food, 4001);    // an item
  RegisterView<WeaponPickupView>(food, 4002);  // a weapon
  RegisterView<PickupBaseView>(food, 5001);    // energy
  RegisterView<SkillPickupView>(food, 6001);   // a skill
  RegisterView<BoxPickupView>(food, 7001);     // a box
  RegisterWidget<ItemPickupLabel>("Prefab/Food/aliment_item_name");
  RegisterWidget<SkillPickupLabel>("Prefab/Food/skill_item_name");
  RegisterWidget<BoxPickupLabel>("Prefab/Food/box_item_name");
  RegisterDefaultView<BaseEntityView>("Resource/CreateSkill/");
  RegisterView<SpellTrailView>("Resource/CreateSkill/CreateSkill_", 1077);  // with an effect of its own
  Assets::AddTemplate<ParticleSystem>("Resource/CreateSkill/CreateSkill_1077Effect");
}

static void RegisterMechanisms() {
  // The nodes of effects: an iron block, a shark, an electric shock, an electric ring, and a warning on the floor.
  Assets::AddTemplate("Prefab/Mechanism/", [](Node& root) {
    root.Add<ThemeHazardView>();
    for (const char* const effect :
         {"JiGuan_TieKuai", "JiGuan_Shayu", "JiGuan_DianJi", "JiGuan_DianQuan", "circle_Pev"}) {
      Node::Create(effect, &root).SetActive(false);
    }
  });
  for (const auto type : {HazardTheme::EEarthCore, HazardTheme::EBiohazard}) {
    RegisterView<BurningTileView>("Prefab/Mechanism/Mechanism", int(type));
  }
}

// The models whose paths are in the tables.
static void RegisterObjectModels() {
  Assets::AddTemplate<MeshRenderer>("Prefab/Map/Door/");
  Assets::AddTemplate<MeshRenderer>("Prefab/Map/Ore/");
  Assets::AddTemplate<MeshRenderer>("ModelPrefab/Weapon/");
  Assets::AddTemplate("Prefab/Map/Box/", [](Node& root) {
    const auto lid = Make<AnimationController>();
    lid->states = {{"closed"}, {"open"}};
    Node::Create("baoxiang", &Node::Create("child", &root)).Add<Animator>().SetController(lid);
  });
  Assets::AddTemplate("Prefab/Map/Event/", [](Node& root) {
    auto& body = Node::Create("body", &root).Add<ClipPlayer>();
    for (const char* const clip : {"Idle", "Skill01", "Skill02"}) body.Add(clip, Make<AnimationClip>());
    for (const char* const effect : {"Effect", "Eff_Loop"}) Node::Create(effect, &root).Add<ParticleSystem>();
  });
}

void RegisterObjectViews() {
  RegisterRoomViews();
  RegisterPickupViews();
  RegisterMechanisms();
  RegisterObjectModels();
}
