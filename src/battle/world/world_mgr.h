// The world of a battle, or of the town: all entities, the systems that tick them, and the physics. FrameSyncMgr calls
// FrameTick() for each logic frame. All devices of a team compute the same world in lock-step.
//
// This class has too many functions for one file:
//   world_mgr.cpp       the start and the end of a world, its frames, and its lists of entities
//   systems.cpp         the order in which entities are ticked
//   world_factory.cpp   creates entities; effect_factory.cpp creates effects
//   world_hits.h        a base class: hits, buffs, and who is on which side
//   world_queries.h     a base class: searches for entities that are near, and for targets
//   world_players.h     a base class: heroes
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
#include "battle/world/view_states.h"
#include "battle/world/world_hits.h"
#include "battle/world/world_players.h"
#include "battle/world/world_queries.h"

struct TOneGroupFrameData;

// Scenes during which heroes and monsters stand still: a boss appears or dies, or the camera zooms in on an entity.
enum class PauseReason { BossEntrance, BossDeath, CameraZoom };

// What TakeSnapShot() saves of a frame.
struct WorldState {
  int CurFrame = 0, EntityCnt = 0;
  int GetHash(int& idx) const;
};

// How to create an effect: an area that hurts or gives buffs, or an effect that is only seen. The latter needs no more
// than a position, effPath and perhaps a caller.
struct EffectArgs {
  // --- place, shape and time
  TSVector pos;
  TSVector center;  // of the shape, relative to pos
  TSVector size;  // of a box. Circle: z is the radius. Sector: x is the radius, y the angle. Capsule: z long, radius y
  Rotation rot = Rotation::identity;
  TSVector offsetPos;                 // relative to the caller. Only with followTarget
  std::string effPath;                // the asset that is shown, in the folder "Effect"
  Entity* caller = nullptr;           // the area is on this entity's side, and has its strength. null: hurts nobody
  int AutoDeletLogic = 0;             // ms until the effect ends. 0: something else has to end it
  TSVector effScale = TSVector::one;  // of the asset
  bool followTarget = false;          // the effect moves with the caller
  bool autoRelease = false;           // only tests read it

  // --- what it does to entities
  int hittedFxID = 0;  // the effect on entities that are hurt. 0: the usual one
  ShapeType shapeType = ShapeType::BOX;
  std::shared_ptr<IntervalCheckData> intervalData;  // how often the area acts. null: once
  std::shared_ptr<std::vector<int>> buffs;          // a circle or sector gives them instead of damage. null: it hurts
  int targetMask = 0;                               // who gets the damage or the buffs: bits of EffectEntity::Target
  int debuffID = 0;                                 // a buff for entities that are hurt. 0: none
  bool resistBullet = false;                        // bullets of other sides end on the area
  int fxID = 0;                                     // the row in the effect table. 0: none
  bool reboundBullet = false;                       // bullets of the other side fly back from the area
  int critDebuffID = 0;                             // a buff for critical hits of a box or a capsule. 0: none
  int extraHurtMask = 0;      // of a sector: who also gets damage, besides the buffs. Bits of EffectEntity::Target
  int firstHurtDelayMs = 0;   // ms
  bool enableHurt = true;     // false: the area hurts nobody
  int extraHurt = 0;          // added to the damage of the buffs
  bool isFromWeapon = false;  // hurts like a blow of the caller's sword
};

// Further properties of a new entity. Most entities need none of them.
struct EntityArgs {
  Entity* owner = nullptr;     // who fires the bullet, casts the spell, or is the boss of this part
  EventArg content;            // of a pickup: what the hero gets
  Ref<WeaponData> weaponData;  // of a hero's bullet
  bool faceTarget = true;      // nothing reads it: a bullet always gets the target of its owner
  bool showEff = true;         // of what a spell leaves on the ground, see SkillGoodBase::ShowEff
};

class WorldMgr : public IMgr, public WorldHits, public WorldQueries, public WorldPlayers {
 public:
  static WorldMgr* Get();  // null: no game is running on this thread

  WorldMgr();
  ~WorldMgr() override;
  void InitWorld();  // creates the first map and the heroes
  void FrameTick();  // computes the next logic frame
  void CallDestroy() override;

  int CurTick = 0;     // the number of the next logic frame. While a frame is computed: its own number
  FP CurTime() const;  // s, from CurTick

  // --- scenes during which heroes and monsters stand still, although the frames go on
  bool PauseAction() const { return !pauses.empty(); }  // true: such a scene is shown
  // boss: the one that appears or dies. Resume() ends the pause that began with the same arguments.
  void Pause(PauseReason reason, const Entity* boss = nullptr);
  void Resume(PauseReason reason, const Entity* boss = nullptr);

  FP MonsterBulletSpdAdd;       // m a second that monsters' bullets fly faster. Talents of heroes change it
  bool IsMapEnding = false;     // true while the entities of a map are removed: they must not act on their end
  bool IsBattleEnding = false;  // the same for the whole battle
  ViewPublisher ViewUpdates;    // what the main core learns of the entities

  CustomPhysicsWorldManager& PhysicsMgr() { return *physicsMgr.Get(); }
  BulletFactory& BulletCreater() { return *_BulletCreater; }
  CMonsterDropManager* MonsterDropMgr() { return _monsterDropMgr.Get(); }
  CLobbyDropManager* LobbyDropMgr() { return _lobbyDropMgr.Get(); }

  // --- find entities
  // Those of exactly the class T, without derived classes. For room objects, typeID is what GetTypeID() returns for
  // them.
  template <class T>
  EntityList<T> GetEntities(int typeID = 0) const {
    return EntityList<T>(EntitiesOf({typeid(T), typeID}));
  }
  EntityList<MonsterEntity> GetMonsters();
  BaseEntity* GetEntityByID(int Id);  // by run-time id. null: it is not in the world
  const std::map<int, Ref<BaseEntity>>& EntitiesByID() const { return entitiesByID; }
  template <class Visit>
  void ForEachEntity(Visit visit) {  // in the order of the run-time ids
    EntityVector entities;           // a copy: visits may add and remove entities
    entities.reserve(entitiesByID.size());
    for (const auto& [id, entity] : entitiesByID) entities.push_back(entity);
    for (const auto& entity : entities) visit(*entity);
  }
  // Bullets and parts of bosses are only in these lists. The functions above don't find them.
  std::vector<Ref<BulletBaseEntity>> BulletList;
  std::vector<Ref<EntityComp>> EntityCompList;

  // --- entities call these when they end. To end one, call its DisposeAll()
  void RemoveEntity(BaseEntity& entity);
  void RemoveBullet(BulletBaseEntity& bullet);
  void OnDisposed(BaseEntity& entity);  // 10 s later the world calls entity.ReleaseRefs()

  // --- systems, in the order of systems.cpp
  void RegisterSystem(Ref<ISystem> system);
  void UnRegisterSystem(ISystem& system);
  TimerSystem* Timers() const { return timers.Get(); }  // null before InitWorld() and after CallDestroy()
  template <class T>
  T* GetSystem() const {  // the first one of this class, or of a derived class. null: there is none
    for (const auto& system : systems) {
      if (auto* found = dynamic_cast<T*>(system.Get())) return found;
    }
    return nullptr;
  }

  // --- create entities (world_factory.cpp)
  // The entity is in the world at once. Its CallStart() comes before the next round of ticks.
  static int GetTypeID(int entID);  // the config id whose class this id shares: 10201 and 10299 share that of 10200
  // Finds the class by the config id. Null, and an error in the log: this kind has no class for the id.
  Ref<BaseEntity> CreateEntityByTypeID(int entID, ETypeEntity entityType, TSVector position, Rotation rot,
                                       const EntityArgs& args = {});
  static bool MakesBullets(int bulletID);  // see BulletBaseEntity::MakesBullets()
  // For classes that many config ids share, as of monsters, heroes and hazards. entOwner: whom a helper helps.
  template <class T>
  Ref<T> CreateEntity(int entID, TSVector position, Rotation rot, Entity* entOwner = nullptr) {
    Ref<T> entity = Make<T>();
    SetUpEntity(*entity, entID, position, rot, entOwner);
    return entity;
  }
  Ref<Player> CreatePlayer(int heroID, TSVector position, Rotation rot, bool isSelf);  // isSelf: plays at this device
  Ref<BulletBaseEntity> WeaponCreateBullet(const WeaponShot& shot);  // a hero shoots (weapon/weapon_bullets.cpp)

  // --- create effects (effect_factory.cpp)
  template <class T>
  Ref<T> CreateEffect(const EffectArgs& args) {
    Ref<T> effect = Make<T>();
    SetUpEffect(*effect, args);
    return effect;
  }
  Ref<EffectEntity> CreateEffect(const EffectArgs& args);  // chooses the class by the shape
  // Effects that are only seen. Null: the effect table doesn't have fxID.
  Ref<PureEffectEntity> CreatePureEffect(int fxID, TSVector pos, Entity* caller);
  Ref<PureEffectEntity> CreatePureEffect(int fxID, Entity* caller) { return CreatePureEffect(fxID, {}, caller); }

  // --- drops
  // The goods fly out one after the other, to free map cells within the radius. Weapons lie at the place at once.
  void BattleDrop(TSVector pos, const std::vector<Ref<BattleDropObject>>& goodslist, int radius);
  // All goods lie at the place at once.
  std::vector<Ref<BaseEntity>> PlaceGoods(TSVector pos, const std::vector<Ref<BattleDropObject>>& goodslist);
  std::vector<Ref<BaseEntity>> LobbyDrop(TSVector pos, const std::vector<Ref<BattleDropObject>>& goodslist);
  void ClearDrops();  // removes all that was dropped in battle

  // --- the camera zooms in, and everybody stands still until it is reset
  void ZoomCamera(BaseEntity* target, FP zoomVal, FP zoomDuration, FP timeScale);
  void ResetZoomCamera();

  // --- nothing here calls these
  void RemoveEffect(BaseEntity* effect);
  void EffectCache(EffectEntity* effect);  // the same
  void TakeSnapShot(int frame) override;
  void RollbackTo(int frame) override;
  const std::map<int, WorldState>& FrameStates() const { return savedStates; }  // of the saved frames

 private:
  struct EntityClass {  // what GetEntities() searches for
    std::type_index type;
    int classID;
    bool operator==(const EntityClass&) const = default;
  };
  struct EntityClassHash {
    std::size_t operator()(const EntityClass& c) const { return c.type.hash_code() * 31 + std::size_t(c.classID); }
  };
  using ClassList = std::shared_ptr<EntityVector>;
  static EntityVector& EditableList(ClassList& list);
  std::shared_ptr<const EntityVector> EntitiesOf(EntityClass type) const;
  void RegisterSystems();  // systems.cpp
  void OnRecvPassiveSkillEvents(const std::string& eventType, int, const EventArgs& args);
  void SetUpEntity(BaseEntity& entity, int entID, TSVector position, Rotation rot, Entity* entOwner);
  void SetUpEffect(EffectEntity& effect, const EffectArgs& args);
  void AddEntity(BaseEntity& entity);
  void ApplyInputs(const TOneGroupFrameData& group);
  void ReleaseOldEntities();  // those that were disposed 10 s ago

  // --- entities
  // Never loop over this map: its order is random.
  std::unordered_map<EntityClass, ClassList, EntityClassHash> entitiesByClass;
  std::map<int, Ref<BaseEntity>> entitiesByID;   // by run-time id
  std::vector<Ref<BaseEntity>> entitiesToStart;  // wait for CallStart()
  struct DisposedEntity {
    int tick;  // CurTick at its end
    Ref<BaseEntity> entity;
  };
  std::deque<DisposedEntity> disposedEntities;  // wait for ReleaseRefs(), the oldest first

  // --- what computes a frame
  std::vector<Ref<ISystem>> systems;
  Ref<TimerSystem> timers;  // in systems
  Ref<CustomPhysicsWorldManager> physicsMgr;
  std::unique_ptr<BulletFactory> _BulletCreater;
  Ref<CMonsterDropManager> _monsterDropMgr;
  Ref<CLobbyDropManager> _lobbyDropMgr;

  std::set<std::pair<PauseReason, int>> pauses;  // with the run-time id of the boss. 0: none
  WorldState CurState;                           // of the next frame
  std::map<int, WorldState> savedStates;         // by frame
};
