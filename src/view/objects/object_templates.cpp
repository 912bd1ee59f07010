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
  RegisterView<CRoomObjGoodView10000>(goods, 10000);          // a block of the outer wall
  RegisterView<CRoomObjGoodView10001>(goods, 10001);          // a wall along z
  RegisterView<CRoomObjGoodView10002>(goods, 10002);          // a wall along x
  RegisterView<CRoomObjGoodView10100>(goods, 10100);          // a tile of the floor
  RegisterView<CRoomObjGoodView10200>(goods, 10200);          // obstacles
  RegisterView<CRoomObjGoodView10300>(goods, 10300);          // boxes
  RegisterView<CRoomObjGoodView10303>(goods, 10303);          // a tree
  RegisterView<CRoomObjGoodView10304>(goods, 10304);          // ores
  RegisterViews<CRoomObjGoodView10303>(goods, 10352, 10363);  // more trees
  RegisterViews<CRoomObjGoodView10400>(goods, 10400, 10402);  // traps whose spikes come and go
  RegisterView<CRoomObjGoodView10405>(goods, 10405);          // an ornament
  RegisterViews<CRoomObjGoodView10406>(goods, 10406, 10407);  // traps that are always visible
  RegisterView<CRoomObjGoodView10500>(goods, 10500);          // a door
  RegisterView<CRoomObjGoodView10501>(goods, 10501);          // the portal to the next map
  RegisterView<CRoomObjGoodView10502>(goods, 10502);          // a wide door along x
  RegisterView<CRoomObjGoodView10503>(goods, 10503);          // a wide door along z
  RegisterViews<CRoomObjGoodView10600>(goods, 10600, 10699);  // liquids
  RegisterView<CRoomObjGoodView10700>(goods, 10700);          // the merchant
  RegisterView<CRoomObjGoodView10701>(goods, 10701);          // the sale at some booths
  RegisterView<CRoomObjGoodView10702>(goods, 10702);          // a booth
  RegisterViews<CRoomObjGoodView10703>(goods, 10703, 10704);  // events such as the wheel and the well
  RegisterView<CRoomObjGoodView10705>(goods, 10705);          // a challenge
  RegisterView<CRoomObjGoodView10703>(goods, 10709);          // another such event
  RegisterViews<CRoomObjGoodView10721>(goods, 10721, 10726);  // people from the town
  RegisterView<CRoomObjGoodView10800>(goods, 10800);          // the gift box
  RegisterView<CRoomObjGoodView10900>(goods, 10900);          // a cage
  RegisterViews<CRoomObjGoodView13011>(goods, 13011, 13155);  // boxes of single themes
  RegisterWidget<CRoomObjBreakName>("Prefab/Map/Goods/Fell_Name");
}

static void RegisterPickupViews() {
  constexpr const char* food = "Prefab/Food/";
  RegisterView<CGameObjFoodBaseView>(food, 2001);  // gold
  RegisterView<CGameObjFoodBaseView>(food, 3001);  // experience
  RegisterView<CGameObjFoodView4001>(food, 4001);  // an item
  RegisterView<CGameObjFoodView4002>(food, 4002);  // a weapon
  RegisterView<CGameObjFoodBaseView>(food, 5001);  // energy
  RegisterView<CGameObjFoodView6001>(food, 6001);  // a skill
  RegisterView<CGameObjFoodView7001>(food, 7001);  // a box
  RegisterWidget<CGameObjItemName>("Prefab/Food/aliment_item_name");
  RegisterWidget<CGameObjSkillName>("Prefab/Food/skill_item_name");
  RegisterWidget<CGameObjBoxName>("Prefab/Food/box_item_name");
  RegisterDefaultView<BaseEntityView>("Resource/CreateSkill/");
  RegisterView<CSkillGoodsView1077>("Resource/CreateSkill/CreateSkill_", 1077);  // with an effect of its own
  Assets::AddTemplate<ParticleSystem>("Resource/CreateSkill/CreateSkill_1077Effect");
}

static void RegisterMechanisms() {
  // The nodes of effects: an iron block, a shark, an electric shock, an electric ring, and a warning on the floor.
  Assets::AddTemplate("Prefab/Mechanism/", [](Node& root) {
    root.Add<MechanismEntityView>();
    for (const char* const effect :
         {"JiGuan_TieKuai", "JiGuan_Shayu", "JiGuan_DianJi", "JiGuan_DianQuan", "circle_Pev"}) {
      Node::Create(effect, &root).SetActive(false);
    }
  });
  for (const auto type : {EMechanismType::EEarthCore, EMechanismType::EBiohazard}) {
    RegisterView<MechanismEarthCoreView>("Prefab/Mechanism/Mechanism", int(type));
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
