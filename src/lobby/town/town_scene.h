// The town's scene: nodes that mark where houses, people and fields stand. Other code finds them by their names:
//   Entrance/50007   NPCPos/posList2001   Lands/50100   LobbyObj/BirthStartPos
#pragma once

#include "platform/engine/animator.h"
#include "platform/engine/children.h"

class LobbySceneMgr : public Component {
 public:
  static LobbySceneMgr* Instance() { return _instance.Get(); }  // null in other scenes
  // The three workshops, for tools, weapons and food. Each plays a clip while it makes something.
  Child<Animator> m_buildingTiejiang{this, "buildingTiejiang"}, m_buildingWuqi{this, "buildingWuqi"},
      m_buildingChuFang{this, "buildingChuFang"};

 private:
  void Awake() override { _instance = this; }
  static inline Weak<LobbySceneMgr> _instance;
};

void BuildTownScene();
void RegisterTownViews();            // registers the views of everything that stands or walks about in the town
const Node* FindPlotNode(int soil);  // the place of a farm plot, by its number from 1 on; null: the scene has none

// Posts MLEvent_CreateEntity, which creates an entity of the town at this place.
// - data: for a person, the TownPath of his patrol; for a farm plot, its TSoilInfo
// - pathOut: the TownPath on which a person leaves the town
// - walksIn: an animal comes in through the gate. Otherwise, it stands at its place from the start
enum class ETypeEntity;
void CreateTownEntity(ETypeEntity kind, int id, const Node& place, Ref<Object> data = nullptr,
                      Ref<Object> pathOut = nullptr, bool walksIn = false);

void SendCreateLobbyEntity();  // creates all houses, shelves, racks and edges of the town

struct TownPath;
Ref<TownPath> GetPosPathList(int npc);      // a person's patrol; without points if the scene has none for him
Ref<TownPath> GetOutDoorPathList(int npc);  // a person's way out of the town; null: the scene has none for him
