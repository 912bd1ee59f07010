// The ground of the town: where its houses, people and fields stand, by names that others look up:
//   Entrance/50007   NPCPos/posList2001   Lands/50100   LobbyObj/BirthStartPos
#pragma once

#include "platform/engine/animator.h"
#include "platform/engine/children.h"

class LobbySceneMgr : public Component {
 public:
  static LobbySceneMgr* Instance() { return _instance.Present() ? _instance.Get() : nullptr; }
  Child<Animator> m_buildingTiejiang{this, "buildingTiejiang"}, m_buildingWuqi{this, "buildingWuqi"},
      m_buildingChuFang{this, "buildingChuFang"};  // of the three workshops

 private:
  void Awake() override { _instance = this; }
  static inline Weak<LobbySceneMgr> _instance;
};

void BuildTownScene();
void ListTownViews();          // of all that stands or walks about in it
const Node* LandOf(int soil);  // the farm's plots are numbered from 1 on; null where the scene has none

// Asks the town's world for a new entity at a place of the scene.
enum class ETypeEntity;
void PutIntoTown(ETypeEntity kind, int id, const Node& place, Ref<Object> data = nullptr, Ref<Object> more = nullptr,
                 bool walksIn = false);

void SendCreateLobbyEntity();  // for all that always stands in it

struct TownPath;
Ref<TownPath> GetPosPathList(int npc);      // where he walks about; empty where the scene has nothing for him
Ref<TownPath> GetOutDoorPathList(int npc);  // his way out of the town, or none
