#include "lobby/town/town_scene.h"

#include "battle/town/town_context.h"
#include "battle/world/entity_kind.h"
#include "lobby/achievement/achi_lobby.h"
#include "lobby/ranch/ranch_land.h"
#include "platform/text.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "view/to_scene.h"

namespace {

struct Place {
  const char* name;  // the id of an entity
  float x, z;
};

// The places of the town's objects; battle/town/houses.inc tells what each id is. South of the houses, the street is
// free for heroes and people.
constexpr Place entrances[] = {{"50000", 0, 1},    {"50001", 30, -9},   {"50002", 30, -15}, {"50003", -8, 9},
                               {"50004", -4, -4},  {"50005", -4, 18},   {"50006", 30, -21}, {"50007", 5, 18},
                               {"50008", 24, -21}, {"50009", 13, 18},   {"50010", 22, 18},  {"50011", -2, 9},
                               {"50012", 4, 9},    {"50013", 10, 9},    {"50014", -8, 4},   {"50015", -14, -5},
                               {"50016", -19, -5}, {"50017", -24, -5},  {"50018", 30, 18},  {"50019", -23, 25},
                               {"50020", -8, 25},  {"50021", 7, 25},    {"50022", 20, 25},  {"50023", 33, 25},
                               {"50024", -30, 21}, {"50025", -30, -27}, {"50026", -34, 0},  {"50027", -18, -27},
                               {"50028", 12, -27}, {"50029", 20, -27},  {"50030", 6, 3},    {"50031", 14, -6},
                               {"50032", 18, -6},  {"50033", 22, -6},   {"50034", 26, -6},  {"50035", 30, -3}};
// The four walls around the town.
constexpr Place edges[] = {{"50200", -38, 0}, {"50201", 38, 0}, {"50202", 0, -38}, {"50203", 0, 38}};

constexpr int firstPlotID = 50100;  // of the nodes that mark the farm's plots

Node& AddNode(Node& parent, const std::string& name, float x = 0, float z = 0) {
  Node& node = Node::Create(name, &parent);
  node.local.position = {x, 0, z};
  return node;
}

// A person appears at (x, z), and patrols between this place and a point that is patrolLength to the right of it.
constexpr int traveller = 2001;
constexpr int allAnimals = 3001;  // all animals appear at the place of this id, but patrol where the traveller does
struct Person {
  int id;
  float x, z, patrolLength;
};
constexpr Person people[] = {{traveller, -2, -12, 6}, {2002, -14, -14, 8}, {2003, -26, -12, 4},    {2004, 14, 1, 6},
                             {2005, -19, -10, 4},     {2006, 12, -12, 8},  {allAnimals, 4, -20, 4}};

void BuildNpcPlaces() {
  Node& root = Node::Create("NPCPos");
  for (const Person& person : people) {
    AddNode(root, Format("pos{0}", person.id), person.x, person.z);
    Node& path = AddNode(root, Format("posList{0}", person.id), person.x, person.z);
    for (const float fraction : {0.0f, 0.5f, 1.0f}) AddNode(path, "point", person.patrolLength * fraction, 0);
  }
  constexpr float exitZ = -34;
  for (const int id : {traveller, allAnimals}) {  // nobody else leaves the town
    Node& pathOut = AddNode(root, Format("outPosList{0}", id));
    for (const float z : {-17.0f, -24.0f, exitZ}) AddNode(pathOut, "point", 0, z);
  }
  AddNode(root, "exit", 0, exitZ);
}

}  // namespace

void BuildTownScene() {
  Node::Create("LobbySceneMgr").Add<LobbySceneMgr>();
  Node& houses = Node::Create("Entrance");
  for (const Place& place : entrances) AddNode(houses, place.name, place.x, place.z);
  // The locks on the merchant's shelves. The shelves' views show them until the merchant likes the player enough.
  for (const char* const shelf : {"50015", "50016", "50017"})
    Node::Create("lock", &houses.Child(shelf)).SetActive(false);
  Node& walls = Node::Create("MapEdges");
  for (const Place& place : edges) AddNode(walls, place.name, place.x, place.z);
  Node& plots = Node::Create("Lands");
  constexpr int plotCount = 18, plotsPerRow = 6, distance = 3;
  for (int i = 0; i < plotCount; ++i) {
    const int column = i % plotsPerRow, row = i / plotsPerRow;
    AddNode(plots, std::to_string(firstPlotID + i), float(18 + column * distance), float(4 + row * distance));
  }
  AddNode(Node::Create("LobbyObj"), "BirthStartPos", 5, -8);  // where heroes appear
  Node::Create("DailyAwardBox").local.position = {12, 0, -2};
  Node& museum = Node::Create("Museum");
  AddNode(museum, "gonggaopai", 22, 19).Add<AchievementBoard>();  // the board with achievements
  AddNode(museum, "jiangbei", 13, 19).Add<TrophyStand>();         // the stand with the trophy
  Node& ranch = Node::Create("Rangeland");                        // the animals graze to the left of this place
  ranch.local.position = {-10.5f, 0, 6};
  ranch.Add<RL_Lobby_Randland>();
  AddNode(ranch, "sign", 1, 0).Add<RL_Lobby_Level>();
  BuildNpcPlaces();
}

const Node* FindPlotNode(int soil) { return Node::Find(Format("Lands/{0}", firstPlotID + soil - 1)); }

void CreateTownEntity(ETypeEntity kind, int id, const Node& place, Ref<Object> data, Ref<Object> pathOut,
                      bool walksIn) {
  const Transform transform = place.WorldTransform();
  MLEvent_CreateEntity event{.pos = ToBattle(transform.position), .quaternion = ToBattle(transform.rotation)};
  event.EntityType = kind;
  event.EntityID = id;
  event.ObjToEntity = std::move(data);
  event.ObjToEntityExt = std::move(pathOut);
  event.walksIn = walksIn;
  X2LBridge::Post(std::move(event));
}

// The path whose points are the children of this node. null: there is no such node.
static Ref<TownPath> FindTownPath(const std::string& name) {
  const Node* const pathNode = Node::Find("NPCPos/" + name);
  if (!pathNode) return nullptr;
  const auto path = Make<TownPath>();
  for (const auto& point : pathNode->Children()) path->points.push_back(ToBattle(point->WorldTransform().position));
  return path;
}

Ref<TownPath> GetPosPathList(int npc) {
  const auto path = FindTownPath(Format("posList{0}", npc));
  return path ? path : Make<TownPath>();
}
Ref<TownPath> GetOutDoorPathList(int npc) { return FindTownPath(Format("outPosList{0}", npc)); }

void SendCreateLobbyEntity() {
  const auto create = [](const char* parent, int firstID, int lastID) {
    for (int id = firstID; id <= lastID; ++id) {
      if (const Node* const place = Node::Find(parent + std::to_string(id)))
        CreateTownEntity(ETypeEntity::LobbyObj, id, *place);
    }
  };
  create("Entrance/", 50000, 50035);
  create("MapEdges/", 50200, 50203);
}
