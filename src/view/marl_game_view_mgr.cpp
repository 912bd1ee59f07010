/*
 * Gives entities their scene objects and takes them away again. BindView() and BindEffView() get
 * an object from a pool or a loaded template, and Bind() enters it in a table by entity id before
 * it binds the object's views. The unbind methods remove the entry, then return or destroy the
 * object. Templates may arrive late, so sceneCount and loadingEffects tell the callbacks whether a
 * result is still wanted. CallAwake() has to find the roots before objects are put below them, and
 * CallDestroy() empties tables and pools for the next scene.
 */
#include "view/marl_game_view_mgr.h"

#include "battle/entity/entity.h"
#include "battle/skill/area_effects.h"
#include "battle/world/entity_kind.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "core/framework/game_updater.h"
#include "core/framework/resource_mgr.h"
#include "platform/engine/engine.h"
#include "platform/engine/widgets.h"
#include "platform/failure.h"
#include "shell/events/prop_data.h"
#include "view/bullets/effect_views.h"
#include "view/camera/camera_targets.h"
#include "view/entity_view.h"
#include "view/materials/body_material.h"
#include "view/objects/tiles.h"
#include "view/to_scene.h"

MarlGameViewMgr& MarlGameViewMgr::Get() {
  static const auto instance = Make<MarlGameViewMgr>();
  return *instance;
}

// --- a scene

void MarlGameViewMgr::CallAwake(bool team) {
  // Raised here and in CallDestroy(), so a request made at count 1 is already outdated at 2,
  // between the scenes, and stays so at 3, in the next one.
  ++sceneCount;
  IsTeam = team;
  mEntRoot = Node::Find("SpawnParent");
  mMapRoot = Node::Find("MapRoot");
  // Becomes a child of the map's root, which therefore has to be found first.
  mFoodRoot = &Node::Create("FoodRoot", mMapRoot.Get());
  mBulletRoot = Node::Find("BulletRoot");
  mMonsterRoot = Node::Find("MonsterParent");
  mNeutralTrapRoot = Node::Find("NeutralTrapParent");
  mMechanismRoot = Node::Find("MechanismParent");
  mMapEffRoot = Node::Find("EffParent");
  mObjPoolParent = &Node::Create("ObjPoolParent");
  mEffectPoolParent = &Node::Create("EffectPoolParent");
  mUIRoot = Node::Find("UIRoot");
  if (const Node* const camera = Node::Find("MainCamera")) {
    CamFollow = camera->Get<CamFollowTarget>();
    CamZoom = camera->Get<CamZoomTarget>();
  }
  CreateBattlePanel();
  if (!QVShaderUtil::Instance()) {  // the first scene makes it, and it stays in all others
    if (const Node* const shaders = ResourceMgr::LoadGameObj("Prefab/Shader/DynamicShader")) {
      shaders->Clone().name = "DynamicShader";
    }
  }
  CGameUpdater::AddUpdateUI({this, &MarlGameViewMgr::OnUpdate});
}

void MarlGameViewMgr::CallDestroy() {
  ++sceneCount;
  // Names the same object and method as AddUpdateUI() in CallAwake(), so that the updates stop
  // with the scene.
  CGameUpdater::RemoveUpdateUI({this, &MarlGameViewMgr::OnUpdate});
  SetCamFollowTarget(nullptr);
  ViewDic.clear();
  mEffViewDic.clear();
  loadingEffects.clear();
  FloorTiles.clear();
  mFuncList.clear();
  mLastTipTime = 0;
  InteractionState = {};
  if (mFoodRoot) mFoodRoot->Destroy();
  if (_UIRoot_Common) _UIRoot_Common->Destroy();
  // The member is null before Release() runs, so the next use of EffectCache() or ObjCache() makes
  // a new pool.
  if (const auto pool = std::exchange(_EffectCache, nullptr)) pool->Release();
  if (const auto pool = std::exchange(_ObjCache, nullptr)) pool->Release();
  entities = nullptr;
}

void MarlGameViewMgr::OnUpdate(float) {
  EffectCache().OnUpdate();
  ShowNextText();
}

MapEffectCache& MarlGameViewMgr::EffectCache() {
  if (!_EffectCache) _EffectCache = Make<MapEffectCache>();
  return *_EffectCache;
}
MapObjCache& MarlGameViewMgr::ObjCache() {
  if (!_ObjCache) _ObjCache = Make<MapObjCache>();
  return *_ObjCache;
}

Node* MarlGameViewMgr::UIRoot_Common() {
  // The reference is weak: once the root is destroyed, the next call makes a new one below the
  // present mUIRoot.
  if (!_UIRoot_Common) {
    Node& root = Node::Create("UIRoot_Common", mUIRoot.Get());
    root.Add<Rectangle>();
    _UIRoot_Common = &root;
  }
  return _UIRoot_Common.Get();
}

const ViewStateTable& MarlGameViewMgr::Entities() {
  // Read once per rendered frame, so that views which ask at different moments agree on the
  // positions. Bind() and PlaceEffect() set the frame to -1 to force a new read. If there is no
  // table yet, an empty one spares callers a null check.
  if (entitiesFrame != Time::FrameCount() || !entities) {
    entitiesFrame = Time::FrameCount();
    entities = ViewStateTable::newest.Get();
    if (!entities) entities = Make<ViewStateTable>();
  }
  return *entities;
}

// --- the views of entities

MarlGameViewMgr::Kind MarlGameViewMgr::KindOf(ETypeEntity type) {
  using M = MarlGameViewMgr;
  // The root is a pointer to a member, not a node, so it is resolved when the object arrives and
  // not when it is requested. Monsters and bosses share a template, but only monsters are pooled.
  switch (type) {
    case ETypeEntity::Monster: return {"Prefab/Monster/MonsterNode", &M::mMonsterRoot, &ObjCache()};
    case ETypeEntity::Boss: return {"Prefab/Monster/MonsterNode", &M::mMonsterRoot};
    case ETypeEntity::Hero: return {"Prefab/PlayerNode_", &M::mEntRoot};
    case ETypeEntity::NPC: return {"Prefab/Npc/NpcNode_", &M::mEntRoot};
    case ETypeEntity::Goods: return {"Prefab/Map/Goods/", &M::mMapRoot};
    case ETypeEntity::SkillGoods: return {"Resource/CreateSkill/CreateSkill_", &M::mMapRoot};
    case ETypeEntity::Bullet: return {"Prefab/Bullet/", &M::mBulletRoot, &EffectCache()};
    case ETypeEntity::Foods: return {"Prefab/Food/", &M::mFoodRoot, &ObjCache()};
    case ETypeEntity::LobbyObj: return {"Prefab/Lobby/", &M::mFoodRoot};
    case ETypeEntity::Assist: return {"Prefab/Assist/AssistNode_", &M::mFoodRoot};
    case ETypeEntity::EntityComp: return {"Prefab/Comp/EntityComp", &M::mMonsterRoot};
    case ETypeEntity::NeutralTrap: return {"Prefab/NeutralTrap/NeutralTrapNode", &M::mNeutralTrapRoot};
    case ETypeEntity::Mechanism: return {"Prefab/Mechanism/Mechanism", &M::mMechanismRoot};
    default: return {};
  }
}

void MarlGameViewMgr::BindView(Ref<BaseEntity> entity) {
  if (ViewDic.contains(entity->ID)) return;
  const Kind kind = KindOf(entity->TypeEntity);
  const std::string path = kind.prefix + std::to_string(WorldMgr::GetTypeID(entity->IDType));
  // Both ways of getting an object end here. It holds the entity by Ref while the template is
  // being loaded.
  const auto bind = [this, entity, root = kind.root](Node& node, Weak<PoolLease> lease) {
    constexpr bool keepWorld = true;
    if (root) node.SetParent((this->*root).Get(), keepWorld);
    Bind(entity, {&node, lease}, ViewDic);
  };
  if (kind.pool) {
    kind.pool->GetAsync(path, [bind, path](Weak<PoolLease> lease) {
      if (!lease) return Diagnostic::Error("MarlGameViewMgr BindView error:{0}", path);
      bind(lease->GetNode(), lease);
    });
  } else {
    ResourceMgr::LoadGameObjAsync(path, [this, bind, path, entity, requestScene = sceneCount](const Node* original) {
      if (requestScene != sceneCount) return;  // the scene has ended meanwhile
      if (!original) return Diagnostic::Error("BindView error path: {0} / IDType => {1}", path, entity->IDType);
      // The empty lease marks the object as not pooled, so UnBindViewByID() will destroy it.
      bind(original->Clone(), {});
    });
  }
}

void MarlGameViewMgr::Bind(const Ref<BaseEntity>& entity, SceneObject object, std::map<int, SceneObject>& table) {
  entitiesFrame = -1;          // the entity may be newer than the table that was read in this frame
  table[entity->ID] = object;  // first of all, so that the object can be released even if a view throws below
  const auto* const living = dynamic_cast<const Entity*>(entity.Get());
  // The id is kept after the hero's view has gone. OwnHeroView() then gives null, because
  // FindView() no longer finds an object.
  if (living && living->IsSelf) ownHeroID = entity->ID;
  for (BaseEntityView* const view : object.node->GetAll<BaseEntityView>()) {
    // A view that throws is reported, and the object's other views are still bound.
    try {
      view->BindView(entity);
    } catch (...) { ReportFailure((ClassName(typeid(*view)) + ".BindView").c_str()); }
  }
}

void MarlGameViewMgr::UnBindViewByID(int id) {
  // The entry is taken out first, so FindView() no longer finds this entity while its object is
  // being released.
  const auto found = ViewDic.extract(id);
  if (found.empty() || found.mapped().IsReleased()) return;
  const SceneObject& object = found.mapped();
  if (object.IsPooled()) {
    ViewPool::ReturnToPool(*object.node);
  } else {
    // Views of objects without a pool get OnCache() here, as their last call before the object is
    // destroyed.
    for (BaseEntityView* const view : object.node->GetAll<BaseEntityView>()) view->OnCache();
    object.node->Destroy();
  }
}

BaseEntityView* MarlGameViewMgr::FindView(int id) const {
  const auto found = ViewDic.find(id);
  // An entry can outlast its object, so one that was destroyed or went back to its pool counts as
  // missing.
  return found == ViewDic.end() || found->second.IsReleased() ? nullptr : found->second.node->Get<BaseEntityView>();
}

BaseEntityView* MarlGameViewMgr::FindViewByConfigID(int configID) const {
  // The map is sorted by entity id, so of several entities with this config id the lowest id wins.
  for (const auto& [id, object] : ViewDic) {
    BaseEntityView* const view = FindView(id);
    if (view && view->BaseEntSelf && view->BaseEntSelf->IDType == configID) return view;
  }
  return nullptr;
}

void MarlGameViewMgr::ReturnEffectsToPool() {
  EffectCache().Clear();
  const auto isReleased = [](const auto& entry) { return entry.second.IsReleased(); };
  // Entries of returned objects have to go, or the contains() checks in BindView() and
  // BindEffView() would take their entities for bound.
  std::erase_if(ViewDic, isReleased);
  std::erase_if(mEffViewDic, isReleased);
}

// --- the floor

void MarlGameViewMgr::CreateFloorTile(int id, Vector3 position) {
  const Node* const original = ResourceMgr::LoadGameObj("Prefab/Map/Goods/10100");  // a FloorTileView
  if (!original) return;
  Node& tile = original->Clone(mMapRoot.Get());
  tile.SetWorldTransform({position});
  auto& view = tile.Require<FloorTileView>();
  view.SetID(id);
  FloorTiles.push_back(&view);
}

void MarlGameViewMgr::RemoveFloorTiles() {
  // The list is emptied before the first tile is destroyed. Tiles that are already gone are
  // skipped.
  for (const auto& tile : std::exchange(FloorTiles, {})) {
    if (tile) tile->GetNode().Destroy();
  }
}

// --- the views of area effects

void MarlGameViewMgr::BindEffView(Ref<EffectEntity> entity, const std::string& path, Vector3 scale, int callerID) {
  if (Test_DisAble_Eff || mEffViewDic.contains(entity->ID)) return;
  const bool isNew = loadingEffects.insert(entity->ID).second;
  if (!isNew) return;  // its template is being loaded already
  EffectCache().GetAsync(path, [=, this](Weak<PoolLease> effect) {
    // erase() returns how many ids it removed: 1 if the effect is still awaited, 0 if
    // UnbindEffView() or CallDestroy() has removed it. It runs before the check for errors, so
    // that a failed load does not block a later request.
    const bool isWanted = loadingEffects.erase(entity->ID);  // false: the entity has ended meanwhile
    if (!effect) return Diagnostic::Error("BindEffView error path: {0}", path);
    if (!isWanted) return void(ViewPool::ReturnToPool(effect->GetNode()));
    // Placed before Bind(), so that the views already find the final position and parent when they
    // are bound.
    PlaceEffect(*entity, effect->GetNode(), path, scale, callerID);
    Bind(entity, {&effect->GetNode(), effect}, mEffViewDic);
  });
}

// Puts an area effect at the place of its entity. If its row in the table names a part of the body (iNode), it is put
// on this part of the entity that has made it (the caller).
void MarlGameViewMgr::PlaceEffect(const EffectEntity& entity, Node& effect, const std::string& path, Vector3 scale,
                                  int callerID) {
  entitiesFrame = -1;  // the entity may be newer than the table that was read in this frame
  std::size_t unusedIndex = 0;
  // The table has no state for an entity that is newer than it. Then the entity's own transform
  // gives the place.
  const EntityViewState* const state = Entities().Find(entity.ID, unusedIndex);
  effect.SetWorldTransform({ToScene(state ? state->position : entity.transform->Position()),
                            ToScene(state ? state->rotation : entity.transform->GetRotation())});
  effect.local.scale = scale;
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(entity.FxID);
  // The cast gives null both for a missing view and for one that is no EntityView. The effect then
  // stays at its entity's place.
  const auto* const caller = dynamic_cast<EntityView*>(FindView(callerID));
  if (!row || !caller) return;
  if (row->iNode > 0) {
    effect.SetParent(&caller->NodeForEffect(RoleDummyNodeType(row->iNode)));
    // Position and rotation return to their defaults, so the effect sits directly on the body
    // part. Only the scale is set again.
    effect.local = {.scale = scale};
  }
  if (row->iPassMapCache == 0) EffectCache().AddNotCache(path);  // stays when the next map begins
}

void MarlGameViewMgr::UnbindEffView(int id) {
  // If the template is still being loaded, this is what makes the callback in BindEffView() return
  // the effect at once.
  loadingEffects.erase(id);
  const auto found = mEffViewDic.extract(id);
  if (found.empty() || found.mapped().IsReleased()) return;
  const auto* const view = found.mapped().node->Get<EffectView>();
  // Such an effect only loses its entry here, and its object is left to finish.
  const bool endsByItself = view && view->AutoDelView;
  if (!endsByItself) ViewPool::ReturnToPool(*found.mapped().node);
}
