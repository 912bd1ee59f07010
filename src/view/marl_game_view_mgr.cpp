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
  ++sceneCount;
  IsTeam = team;
  mEntRoot = Node::Find("SpawnParent");
  mMapRoot = Node::Find("MapRoot");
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
  if (!QVShaderUtil::Instance()) {
    if (const Node* const shaders = ResourceMgr::LoadGameObj("Prefab/Shader/DynamicShader")) {
      shaders->Clone().name = "DynamicShader";
    }
  }
  CGameUpdater::AddUpdateUI({this, &MarlGameViewMgr::OnUpdate});
}

void MarlGameViewMgr::CallDestroy() {
  ++sceneCount;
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
  if (!_UIRoot_Common) {
    Node& root = Node::Create("UIRoot_Common", mUIRoot.Get());
    root.Add<Rectangle>();
    _UIRoot_Common = &root;
  }
  return _UIRoot_Common.Get();
}

const ViewStateTable& MarlGameViewMgr::Entities() {
  const auto before = std::exchange(entitiesFrame, Time::FrameCount());
  if (before != entitiesFrame || !entities) {
    entities = ViewStateTable::newest.Get();
    if (!entities) entities = Make<ViewStateTable>();
  }
  return *entities;
}

// --- the views of entities

MarlGameViewMgr::Kind MarlGameViewMgr::KindOf(ETypeEntity type) {
  using M = MarlGameViewMgr;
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
  const auto bind = [this, entity, path, root = kind.root, pooled = bool(kind.pool)](Node* node, Weak<PoolLease> lent) {
    if (!node && pooled) return Diagnostic::Error("MarlGameViewMgr BindView error:{0}", path);
    if (!node) return Diagnostic::Error("BindView error path: {0} / IDType => {1}", path, entity->IDType);
    if (root) node->SetParent((this->*root).Get(), true);
    Bind(entity, {node, lent}, ViewDic);
  };
  if (kind.pool) {
    kind.pool->GetAsync(path, [bind](Weak<PoolLease> lent) { bind(lent ? &lent->GetNode() : nullptr, lent); });
  } else {
    ResourceMgr::LoadGameObjAsync(path, [this, bind, asked = sceneCount](Node* original) {
      if (asked == sceneCount) bind(original ? &original->Clone() : nullptr, {});
    });
  }
}

// Adds the object to the table before it binds the views, so that it can be unbound even if one of them throws.
void MarlGameViewMgr::Bind(const Ref<BaseEntity>& entity, SceneObject shown, std::map<int, SceneObject>& table) {
  entitiesFrame = -1;  // the entity may be newer than the table that was read in this frame
  table[entity->ID] = shown;
  const auto* const living = dynamic_cast<const Entity*>(entity.Get());
  if (living && living->IsSelf) ownHeroID = entity->ID;
  for (BaseEntityView* const view : shown.node->GetAll<BaseEntityView>()) {
    try {
      view->BindView(entity);
    } catch (...) { ReportFailure((ClassName(typeid(*view)) + ".BindView").c_str()); }
  }
}

void MarlGameViewMgr::UnBindViewByID(int id) {
  const auto found = ViewDic.extract(id);
  if (found.empty() || found.mapped().IsReleased()) return;
  const SceneObject& shown = found.mapped();
  if (shown.IsPooled()) {
    ViewPool::ReturnToPool(*shown.node);
  } else {
    for (BaseEntityView* const view : shown.node->GetAll<BaseEntityView>()) view->OnCache();
    shown.node->Destroy();
  }
}

BaseEntityView* MarlGameViewMgr::FindView(int id) const {
  const auto found = ViewDic.find(id);
  return found == ViewDic.end() || found->second.IsReleased() ? nullptr : found->second.node->Get<BaseEntityView>();
}

BaseEntityView* MarlGameViewMgr::FindViewByConfigID(int configID) const {
  for (const auto& [id, shown] : ViewDic) {
    BaseEntityView* const view = FindView(id);
    if (view && view->BaseEntSelf && view->BaseEntSelf->IDType == configID) return view;
  }
  return nullptr;
}

void MarlGameViewMgr::ReturnEffectsToPool() {
  EffectCache().Clear();
  const auto isOver = [](const auto& entry) { return entry.second.IsReleased(); };
  std::erase_if(ViewDic, isOver);
  std::erase_if(mEffViewDic, isOver);
}

// --- the floor

void MarlGameViewMgr::CreateFloorTile(int id, Vector3 position) {
  const Node* const original = ResourceMgr::LoadGameObj("Prefab/Map/Goods/10100");
  if (!original) return;
  Node& tile = original->Clone(mMapRoot.Get());
  tile.SetWorldTransform({position});
  auto& view = tile.Require<CRoomObjGoodView10100>();
  view.SetID(id);
  FloorTiles.push_back(&view);
}

void MarlGameViewMgr::RemoveFloorTiles() {
  for (const auto& tile : std::exchange(FloorTiles, {})) {
    if (tile) tile->GetNode().Destroy();
  }
}

// --- the views of area effects

void MarlGameViewMgr::BindEffView(Ref<EffectEntity> entity, const std::string& path, Vector3 scale, int callerID) {
  if (Test_DisAble_Eff || mEffViewDic.contains(entity->ID) || !loadingEffects.insert(entity->ID).second) return;
  EffectCache().GetAsync(path, [=, this](Weak<PoolLease> effect) {
    const bool isWanted = loadingEffects.erase(entity->ID);
    if (!effect) return Diagnostic::Error("BindEffView error path: {0}", path);
    if (!isWanted) return void(ViewPool::ReturnToPool(effect->GetNode()));
    PlaceEffect(*entity, effect->GetNode(), path, scale, callerID);
    Bind(entity, {&effect->GetNode(), effect}, mEffViewDic);
  });
}

// Puts an area effect at the place of its entity, or on the body of its caller if the table names a part of it (iNode).
void MarlGameViewMgr::PlaceEffect(const EffectEntity& entity, Node& effect, const std::string& path, Vector3 scale,
                                  int callerID) {
  entitiesFrame = -1;
  std::size_t place = 0;
  const EntityViewState* const shown = Entities().Find(entity.ID, place);
  effect.SetWorldTransform({ToScene(shown ? shown->position : entity.transform->Position()),
                            ToScene(shown ? shown->rotation : entity.transform->GetRotation())});
  effect.local.scale = scale;
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(entity.FxID);
  const auto* const caller = dynamic_cast<EntityView*>(FindView(callerID));
  if (!row || !caller) return;
  if (row->iNode > 0) {
    effect.SetParent(&caller->NodeForEffect(RoleDummyNodeType(row->iNode)));
    effect.local = {.scale = scale};
  }
  if (row->iPassMapCache == 0) EffectCache().AddNotCache(path);  // stays when the next map begins
}

void MarlGameViewMgr::UnbindEffView(int id) {
  loadingEffects.erase(id);
  const auto found = mEffViewDic.extract(id);
  if (found.empty() || found.mapped().IsReleased()) return;
  const auto* const view = found.mapped().node->Get<EffectView>();
  if (!view || !view->AutoDelView) ViewPool::ReturnToPool(*found.mapped().node);  // otherwise it ends by itself
}
