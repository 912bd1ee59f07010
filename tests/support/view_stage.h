// The views of a battle, without the battle itself. The test adds entities, and checks what their views show.
#pragma once

#include <map>

#include "battle/entity/player.h"
#include "battle/world/base_entity.h"
#include "battle/world/game_mgr.h"
#include "battle/world/physics_objects.h"
#include "battle/world/view_states.h"
#include "core/framework/game_updater.h"
#include "core/framework/resource_mgr.h"
#include "lobby/town/town_scene.h"
#include "platform/engine/camera.h"
#include "platform/engine/widgets.h"
#include "shell/nodes/bridges.h"
#include "support/config.h"
#include "support/engine.h"
#include "view/base_entity_view.h"
#include "view/entity_templates.h"
#include "view/marl_game_view_mgr.h"
#include "view/model_mask.h"

class ViewStage : protected EngineRun {
 protected:
  ViewStage() {
    LoadSampleGame();
    RegisterModelTemplates();
    RegisterEntityTemplates();
    RegisterTownViews();
    // The views look for these nodes, such as the parents of new views.
    for (const char* const name : {"SpawnParent", "MapRoot", "BulletRoot", "MonsterParent", "NeutralTrapParent",
                                   "MechanismParent", "EffParent", "MainCamera", "CameraMgr"}) {
      Node::Create(name);
    }
    Node::Find("MainCamera")->Add<Camera>();
    Node::Create("UIRoot").Add<Rectangle>();
    Node::Create("UICamera").Add<Camera>();
    struct Root : Component {};
    ResourceMgr::root = &Node::Create("ObjRoot").Add<Root>();  // runs the routines that load assets
    views.CallAwake();
    battleStatus.aliveTime = 0;
  }
  ~ViewStage() {
    views.CallDestroy();
    ViewStateTable::newest.Set(nullptr);
    CGameUpdater::UpdaterDispose();
  }

  // Adds an entity, and waits until it has a view. If the game has no view for its type, FindView() returns null.
  template <class T = BaseEntity>
  Ref<T> AddEntity(ETypeEntity type, int idType, TSVector position = {}) {
    const auto entity = Make<T>();
    AddEntity(entity, type, idType, position);
    return entity;
  }
  Ref<Player> AddOwnHero(TSVector position = {}) {
    constexpr int heroType = 1001;
    const auto hero = Make<Player>();
    hero->IsSelf = true;
    AddEntity(hero, ETypeEntity::Hero, heroType, position);
    return hero;
  }
  void AddEntity(const Ref<BaseEntity>& entity, ETypeEntity type, int idType, TSVector position = {}) {
    entity->ID = ++lastID;
    entity->IDType = idType;
    entity->TypeEntity = type;
    entity->transform->SetPosition(position);
    viewStates[entity->ID] = {.ID = entity->ID, .position = position, .rotation = Rotation::identity};
    PublishViewStates();
    views.BindView(entity);
    for (int frame = 0; frame < 3 && !views.FindView(entity->ID); ++frame) RunFrame(0);
  }
  // Runs a rendered frame in which the time of the battle goes on. With RunFrame(), that time stands still.
  void RunBattleFrame(double seconds) {
    battleStatus.aliveTime += FP::FromFloat(float(seconds)).raw;
    RunFrame(seconds);
  }
  template <class View = BaseEntityView>
  View* FindView(const BaseEntity& entity) {
    return dynamic_cast<View*>(views.FindView(entity.ID));
  }
  void RemoveEntity(const BaseEntity& entity) {  // and its view
    viewStates.erase(entity.ID);
    PublishViewStates();
    if (BaseEntityView* const view = views.FindView(entity.ID)) view->UnbindView();
    views.UnBindViewByID(entity.ID);
  }
  // Passes `viewStates` on to the views, as the logic core does after each frame.
  void PublishViewStates() {
    const auto table = Make<ViewStateTable>();
    for (const auto& [id, entity] : viewStates) table->all.push_back(entity);
    ViewStateTable::newest.Set(table);
  }

  std::map<int, EntityViewState> viewStates;  // by BaseEntity::ID. Call PublishViewStates() after a change
  MarlGameViewMgr& views = MarlGameViewMgr::Get();

 private:
  int lastID = 10;
};
class ViewTest : public testing::Test, protected ViewStage {};

// The bridges that carry events between the cores, for tests whose views post events or receive them. X2LBridge leads
// to the logic core, and X2MBridge to the main core. Here, one node stands for both cores.
class Bridges {
 protected:
  Bridges() {
    X2LBridge::InitStaticInstance();
    core->AttachNode(X2LBridge::Instance());
    core->AttachNode(X2MBridge::InitStaticInstance());
  }
  ~Bridges() {
    X2LBridge::ShutdownStaticInstance();
    X2MBridge::ShutdownStaticInstance();
  }
  void DeliverEvents() {  // all posted events, and then those that their handlers have posted
    for (int pass = 0; pass < 2; ++pass) {
      core->SwapEventQueues();
      core->UpdateEvents();
    }
  }
  const Ref<ObjLogicNode> core = Make<ObjLogicNode>();
};
