// Which view class belongs to which object in a room, by the ids of the game's tables.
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

static void ListRoom() {
  constexpr const char* goods = "Prefab/Map/Goods/";
  ListView<CRoomObjGoodView10000>(goods, 10000);          // a block of the outer wall
  ListView<CRoomObjGoodView10001>(goods, 10001);          // a wall along z
  ListView<CRoomObjGoodView10002>(goods, 10002);          // a wall along x
  ListView<CRoomObjGoodView10100>(goods, 10100);          // a tile of the floor
  ListView<CRoomObjGoodView10200>(goods, 10200);          // obstacles
  ListView<CRoomObjGoodView10300>(goods, 10300);          // boxes
  ListView<CRoomObjGoodView10303>(goods, 10303);          // a tree
  ListView<CRoomObjGoodView10304>(goods, 10304);          // ores
  ListViews<CRoomObjGoodView10303>(goods, 10352, 10363);  // more trees
  ListViews<CRoomObjGoodView10400>(goods, 10400, 10402);  // traps whose spikes come and go
  ListView<CRoomObjGoodView10405>(goods, 10405);          // an ornament
  ListViews<CRoomObjGoodView10406>(goods, 10406, 10407);  // traps that are always visible
  ListView<CRoomObjGoodView10500>(goods, 10500);          // a door
  ListView<CRoomObjGoodView10501>(goods, 10501);          // the portal to the next map
  ListView<CRoomObjGoodView10502>(goods, 10502);          // a wide door along x
  ListView<CRoomObjGoodView10503>(goods, 10503);          // a wide door along z
  ListViews<CRoomObjGoodView10600>(goods, 10600, 10699);  // liquids
  ListView<CRoomObjGoodView10700>(goods, 10700);          // the merchant
  ListView<CRoomObjGoodView10701>(goods, 10701);          // the sale at some booths
  ListView<CRoomObjGoodView10702>(goods, 10702);          // a booth
  ListViews<CRoomObjGoodView10703>(goods, 10703, 10704);  // events such as the wheel and the well
  ListView<CRoomObjGoodView10705>(goods, 10705);          // a challenge
  ListView<CRoomObjGoodView10703>(goods, 10709);          // another such event
  ListViews<CRoomObjGoodView10721>(goods, 10721, 10726);  // people from the town
  ListView<CRoomObjGoodView10800>(goods, 10800);          // the gift box
  ListView<CRoomObjGoodView10900>(goods, 10900);          // a cage
  ListViews<CRoomObjGoodView13011>(goods, 13011, 13155);  // boxes of single themes
  ListOnScreen<CRoomObjBreakName>("Prefab/Map/Goods/Fell_Name");
}

static void ListFloor() {
  constexpr const char* food = "Prefab/Food/";
  ListView<CGameObjFoodBaseView>(food, 2001);  // gold
  ListView<CGameObjFoodBaseView>(food, 3001);  // experience
  ListView<CGameObjFoodView4001>(food, 4001);  // an item
  ListView<CGameObjFoodView4002>(food, 4002);  // a weapon
  ListView<CGameObjFoodBaseView>(food, 5001);  // energy
  ListView<CGameObjFoodView6001>(food, 6001);  // a skill
  ListView<CGameObjFoodView7001>(food, 7001);  // a box
  ListOnScreen<CGameObjItemName>("Prefab/Food/aliment_item_name");
  ListOnScreen<CGameObjSkillName>("Prefab/Food/skill_item_name");
  ListOnScreen<CGameObjBoxName>("Prefab/Food/box_item_name");
  ListOthers<BaseEntityView>("Resource/CreateSkill/");
  ListView<CSkillGoodsView1077>("Resource/CreateSkill/CreateSkill_", 1077);
  Assets::AddTemplate<ParticleSystem>("Resource/CreateSkill/CreateSkill_1077Effect");
}

static void ListMechanisms() {
  Assets::AddTemplate("Prefab/Mechanism/", [](Node& root) {
    root.Add<MechanismEntityView>();
    for (const char* const effect :
         {"JiGuan_TieKuai", "JiGuan_Shayu", "JiGuan_DianJi", "JiGuan_DianQuan", "circle_Pev"}) {
      Node::Create(effect, &root).SetActive(false);
    }
  });
  constexpr int earthCore = 5, biohazard = 9;
  ListView<MechanismEarthCoreView>("Prefab/Mechanism/Mechanism", earthCore);
  ListView<MechanismEarthCoreView>("Prefab/Mechanism/Mechanism", biohazard);
}

// The models whose paths are in the tables.
static void ListObjectModels() {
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

void ListObjectViews() {
  ListRoom();
  ListFloor();
  ListMechanisms();
  ListObjectModels();
}
