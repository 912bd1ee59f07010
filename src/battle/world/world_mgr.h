// The lock-step world of one battle, or of the lobby town: all entities, the systems that tick them in their fixed
// order, the physics, and the services through which entities hit, find and create each other.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "battle/forward.h"
#include "battle/world/area_shape.h"
#include "battle/world/entity_kind.h"
#include "battle/world/entity_list.h"
#include "battle/world/event_mgr.h"
#include "battle/world/life_cycle.h"
#include "battle/world/shown_entities.h"
#include "battle/world/world_hits.h"
#include "battle/world/world_players.h"
#include "battle/world/world_queries.h"

struct TOneGroupFrameData;

// Why everybody stands still. Each scene ends its own pause.
enum class Pauses { Entrance, Fall, Zoom };

struct WorldState {  // of a frame that was saved
  int CurFrame = 0, EntityCnt = 0;
  int GetHash(int& idx) const;
};

// What an area effect is made of. The defaults are those of an effect that is only shown.
struct EffectArgs {
  TSVector pos, center, size;
  Rotation rot = Rotation::identity;
  TSVector offsetPos;
  std::string effPath;
  Entity* caller = nullptr;
  int AutoDeletLogic = 0;  // ms; below 1: never
  TSVector effScale = TSVector::one;
  bool followTarget = false;
  bool autoRelease = false;
  int hittedFxID = 0;
  ShapeType shapeType = ShapeType::BOX;
  std::shared_ptr<IntervalCheckData> intervalData;
  std::shared_ptr<std::vector<int>> buffs;  // none is not the same as an empty list: then the effect does not hurt
  int targetMask = 0;
  int debuffID = 0;
  bool resistBullet = false;
  int fxID = 0;
  bool reboundBullet = false;
  int critDebuffID = 0;
  int extraHurtMask = 0;
  int firstHurtDelay = 0;  // ms
  bool enableHurt = true;
  int extraHurt = 0;
  bool isFromWeapon = false;
};

// What an entity gets besides its place. Most need nothing.
struct EntityArgs {
  Entity* owner = nullptr;     // who fired the bullet, cast the spell, or is the boss of this part
  EventArg content;            // of a pickup
  Ref<WeaponData> weaponData;  // of a hero's bullet
  bool faceTarget = true;      // a hero's plain bullet knows his target already when its body is made
  bool showEff = true;         // of a spell's thing (skill/spell_objects.h)
};

// Its further functions stand by subject: who hurts whom in world_hits.h, who is near in world_queries.h, and the
// heroes in world_players.h.
class WorldMgr : public IMgr, public WorldHits, public WorldQueries, public WorldPlayers {
 public:
  static WorldMgr* Get();  // none when no game is running

  WorldMgr();
  ~WorldMgr() override;
  void InitWorld();
  void FrameTick();
  void CallDestroy() override;
  void TakeSnapShot(int frame) override;
  void RollbackTo(int frame) override;
  const std::map<int, WorldState>& FrameStates() const { return FrameStateDic; }  // that were saved

  int CurTick = 0;  // the next frame to run
  FP CurTime() const;
  bool PauseAction() const { return !pauses.empty(); }     // heroes and monsters stand still
  void Pause(Pauses why, const Entity* whose = nullptr);   // whose: the boss of the scene
  void Resume(Pauses why, const Entity* whose = nullptr);  // ends this pause, and no other
  FP MonsterBulletSpdAdd;
  bool MapEnds = false, BattleEnds = false;  // while all that belongs to it is taken away
  EntityShow Shown;                          // what the main core hears of the entities

  CustomPhysicsWorldManager& PhysicsMgr() { return *physicsMgr.Get(); }
  CBulletCreater& BulletCreater() { return *_BulletCreater; }
  CMonsterDropManager* MonsterDropMgr() { return _monsterDropMgr.Get(); }
  CLobbyDropManager* LobbyDropMgr() { return _lobbyDropMgr.Get(); }
  void ClearDrops();

  // --- entities by class: exactly T, not what derives from it. Config ids that share a class but are ticked apart
  // are told apart by their folded id.
  template <class T>
  EntityList<T> GetEntities(int typeID = 0) const {
    return EntityList<T>(EntitiesOf({typeid(T), typeID}));
  }
  EntityList<MonsterEntity> GetMonsters();
  BaseEntity* GetEntityByID(int Id);
  const std::map<int, Ref<BaseEntity>>& EntitiesByID() const { return IDEntDic; }
  template <class Visit>
  void VisitAll(Visit visit) {  // by ascending run-time id
    EntityVector entities;      // some may go meanwhile, and others come
    entities.reserve(IDEntDic.size());
    for (const auto& [id, entity] : IDEntDic) entities.push_back(entity);
    for (const auto& entity : entities) visit(*entity);
  }

  std::vector<Ref<BulletBaseEntity>> BulletList;
  std::vector<Ref<EntityComp>> EntityCompList;
  void RemoveEntity(BaseEntity& e);
  void RemoveEffect(BaseEntity* e);
  void RemoveBullet(BulletBaseEntity& bullet);
  void EffectCache(EffectEntity* ent);
  void OnEnded(BaseEntity& e);  // it lets go of what it refers to 10 s later

  // --- systems, in the order of systems.cpp
  void RegisterSystem(Ref<ISystem> sys);
  void UnRegisterSystem(ISystem& sys);
  TimerSystem* Timers() const { return timers.Get(); }  // while the systems run
  template <class T>
  T* GetSystem() const {  // the first that is a T
    for (const auto& sys : mSystemList) {
      if (auto* found = dynamic_cast<T*>(sys.Get())) return found;
    }
    return nullptr;
  }

  // --- creation (world_factory.cpp) by config id: the id's own class, else the fallback of its kind
  static int GetTypeID(int entID);
  Ref<BaseEntity> CreateEntityByTypeID(int entID, ETypeEntity entityType, TSVector position, Rotation rot,
                                       const EntityArgs& args = {});
  template <class T>
  Ref<T> CreateEntity(int entID, TSVector position, Rotation rot, Entity* entOwner = nullptr) {
    Ref<T> entity = Make<T>();
    SetUpEntity(*entity, entID, position, rot, entOwner);
    return entity;
  }
  Ref<Player> CreatePlayer(int heroID, TSVector position, Rotation rot, bool isSelf);  // isSelf: of this device
  Ref<BulletBaseEntity> WeaponCreateBullet(const WeaponShot& shot);  // of a hero (weapon/weapon_bullets.cpp)

  // --- area effects (effect_factory.cpp)
  template <class T>
  Ref<T> CreateEffect(const EffectArgs& args) {
    Ref<T> effect = Make<T>();
    SetUpEffect(*effect, args);
    return effect;
  }
  Ref<EffectEntity> CreateEffect(const EffectArgs& args);                          // of the class that fits the shape
  Ref<PureEffectEntity> CreatePureEffect(int fxID, TSVector pos, Entity* caller);  // none without an effect row
  Ref<PureEffectEntity> CreatePureEffect(int fxID, Entity* caller) { return CreatePureEffect(fxID, {}, caller); }

  // --- lobby objects, drops, camera
  // Goods fly out one after the other, to free map cells within the radius. Weapons lie at the place at once.
  void BattleDrop(TSVector pos, const std::vector<Ref<BattleDropObject>>& goodslist, int radius);
  // All goods lie at the place at once.
  std::vector<Ref<BaseEntity>> PutDown(TSVector pos, const std::vector<Ref<BattleDropObject>>& goodslist);
  std::vector<Ref<BaseEntity>> LobbyDrop(TSVector pos, const std::vector<Ref<BattleDropObject>>& goodslist);
  void ZoomCamera(BaseEntity* target, FP zoomVal, FP zoomDuration, FP timeScale);
  void ResetZoomCamera();

 private:
  struct EntityClass {  // the exact C++ class, and the folded config id where ids share it
    std::type_index type;
    int typeID;
    bool operator==(const EntityClass&) const = default;
  };
  struct EntityClassHash {
    std::size_t operator()(const EntityClass& c) const { return c.type.hash_code() * 31 + std::size_t(c.typeID); }
  };
  using ClassList = std::shared_ptr<EntityVector>;
  static EntityVector& Changeable(ClassList& list);
  std::shared_ptr<const EntityVector> EntitiesOf(EntityClass type) const;
  void RegisterSystems();
  void OnRecvPassiveSkillEvents(const std::string& eventType, int, const EventArgs& args);  // to all who live
  void SetUpEntity(BaseEntity& entity, int entID, TSVector position, Rotation rot, Entity* entOwner);
  void SetUpEffect(EffectEntity& effect, const EffectArgs& args);
  void AddEntity(BaseEntity& e);
  void ApplyInputs(const TOneGroupFrameData& group);

  std::unordered_map<EntityClass, ClassList, EntityClassHash> TypeEntDic;  // looked up, never walked
  std::map<int, Ref<BaseEntity>> IDEntDic;
  std::vector<Ref<BaseEntity>> EntityToStart;
  std::set<std::pair<Pauses, int>> pauses;  // with the id of who is looked at
  WorldState CurState;
  std::map<int, WorldState> FrameStateDic;
  std::deque<std::pair<int, Ref<BaseEntity>>> ended;  // with the tick of their end
  std::vector<Ref<ISystem>> mSystemList;
  Ref<TimerSystem> timers;  // among them
  Ref<CustomPhysicsWorldManager> physicsMgr;
  std::unique_ptr<CBulletCreater> _BulletCreater;
  Ref<CMonsterDropManager> _monsterDropMgr;
  Ref<CLobbyDropManager> _lobbyDropMgr;
};
