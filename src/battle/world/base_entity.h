// The base class of everything in the world of a battle or of the town: heroes, monsters, bullets, areas, pickups, room
// objects. An entity has ids, a position, components (parts such as its buffs), a body if others can touch it, and a
// view that shows it.
//
// A disposed entity stays in memory while somebody refers to it, and can still be read. So if you have kept an entity,
// test it with IsDeadOrRemoved() before you let it act.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "battle/forward.h"
#include "battle/world/component.h"
#include "battle/world/entity_kind.h"

class BaseEntity : public Object, public IRollbackAble {
 public:
  BaseEntity();
  ~BaseEntity() override;

  // --- what it is
  int ID = 0;       // run-time id, unique in this process
  int IDType = 0;   // config id: the row in the table of characters, bullets or objects
  int ClassID = 0;  // of room objects: the config id whose class this one shares, see WorldMgr::GetTypeID(). Others: 0
  ETypeEntity TypeEntity = ETypeEntity::Empty;
  bool IsStatic = false;  // never moves: needs no ticks, and its view needs no updates

  // --- where it is
  Ref<CustomTSTransform> transform;  // position, rotation and scale
  Ref<LogicGo> GoLogic;              // the body. Code that doesn't replace it calls Body()
  FP MoveSpd = 5;                    // m a second
  FP RotateSpd = 2;  // tenths of the remaining turn by which the view turns in each rendered frame: 2 is a fifth

  // --- its view
  Ref<BaseEntityView> BaseEntView;  // null before the main core has bound a view, and after the end
  bool IsActive = true;             // false: the view is switched off

  // --- bullets that touch it
  bool ForceResistBullet = false;  // bullets of other sides end on this entity
  bool ReboundBullet = false;      // bullets of the other side fly back from this entity

  // --- followers, see AddFollowEntity()
  FP DelayDisposeTime = 2;  // s after which each follower of this entity is disposed. 0: they end with this entity
  bool EndWithHost = true;  // of a follower: it is disposed together with the entity that it follows

  bool IsDead() const { return isDead; }
  void SetIsDead(bool value) { isDead = value; }
  void RemoveFromWorld() { SetIsDeleate(true); }  // the entity disposes itself at the end of its next tick
  void CancelRemoval() { SetIsDeleate(false); }   // before that tick, as for a revived hero
  bool IsRemoved() const { return IsDeleate(); }  // RemoveFromWorld() was called, or the entity is disposed
  bool IsDisposed() const { return stage == Stage::Disposed; }
  // Null: the entity never had a body. Body()->IsInWorld() tells whether the body is still in the physics.
  LogicGo* Body() const { return GoLogic.Get(); }
  bool IsMonster() const { return TypeEntity == ETypeEntity::Monster || TypeEntity == ETypeEntity::Boss; }
  TSVector Position() const;
  void SetPosition(TSVector position);          // at once, also into walls
  virtual std::string ToString() const;         // for the log: "1001 #57", the config id and the run-time id
  virtual void AddTo(StateHasher& hash) const;  // all that has to be equal on the devices of a team
  virtual void FillViewState(EntityViewState& shown) const;  // what views need, see view_states.h

  // --- the steps of a life, in this order. The world calls the first six
  void BindComps() { OnBindComps(); }              // creates the components
  void BindPhysics(int id) { OnBindPhysics(id); }  // creates the body, under the run-time id
  void BeforeBindView() { OnBeforeBindView(); }    // sets what the view needs, such as that a monster is a boss
  virtual void CallAwake();                        // still in the frame in which the entity is created
  // Before the next round of ticks. An entity that a tick creates may have had its own first tick by then.
  virtual void CallStart();
  virtual void FrameTick();   // once per logic frame. It may dispose the entity: test IsDisposed() after a call
  virtual void OnBindView();  // the main core has bound a view: at any time after CallAwake()
  // Ends the entity, by the next five steps. May be called twice. Then OnDispose() runs again, and must do no harm.
  virtual void DisposeAll();
  virtual void Dispose();         // calls the next three
  virtual void DisposeCustom();   // releases the view
  virtual void DisposeLogicGo();  // takes the body out of the physics
  virtual void OnDispose();
  virtual void CallDestroy();  // ends the components
  // 10 s after the end, or when the world ends: drops the references to other entities.
  virtual void ReleaseRefs();

  // True: DisposeAll() leaves the entity in the lists of the world, such as a dead hero, whom AllPlayerIsDead() counts.
  virtual bool StaysListed() const { return false; }
  void Disappear() { OnDisappear(); }  // a creature leaves without having been killed

  // --- the body touches another one, whose entity may have ended in the same step
  virtual void OnCustomCollisionEnter(const CustomTSCollision&) {}
  virtual void OnCustomCollisionStay(const CustomTSCollision&) {}  // in each further frame in which they touch
  virtual void OnCustomCollisionExit(const CustomTSCollision&) {}

  // --- components, ticked in the order in which they were registered
  void RegisterComp(Ref<BaseComponent> com);
  void UnRegisterComp(BaseComponent& com);

  // --- the view. All of this also works before one is bound.
  virtual void SetActive(bool bActive);
  void SetScale(FP scale);
  void SetScale(TSVector scale);
  // Hides the entity, or shows it again. Does nothing if the entity has no body. andBody: others can also walk through
  // the hidden entity, and if it is living, attacks and searches pass it by: see Entity::IsGhost().
  void SetHide(bool bHide, bool andBody = true);
  bool IsHidden() const { return isHidden; }
  void SyncViewPos();                                  // the view jumps to the entity instead of moving there
  void OnceViewIsBound(std::function<void()> action);  // calls the action now, or as soon as a view is bound

  // --- old names. This code calls RemoveFromWorld(), IsRemoved() and OnceViewIsBound() instead
  bool IsDeleate() const { return stage != Stage::Active; }
  void SetIsDeleate(bool value);
  void OnAddCacheFuncList(std::function<void()> action) { OnceViewIsBound(std::move(action)); }

  // --- followers, such as an arrow that sticks in a monster. EndWithHost and DelayDisposeTime say when they end.
  void AddFollowEntity(BaseEntity& follower);
  void RemoveFollowEntity(BaseEntity& follower);
  void DisposeFollowEntities();

  // --- nothing here calls these
  virtual void CallUpdate();  // passes the call on to the components

 protected:
  virtual void OnBindComps();          // registers the components. Overrides call the base class first
  virtual void OnBindPhysics(int id);  // makes the body, by one of the functions below
  virtual void OnBeforeBindView() {}
  virtual void OnDisappear() {}
  virtual void OnAddFollowEntity(BaseEntity& follower);
  virtual void OnRemoveFollowEntity(BaseEntity&) {}
  virtual void OnSetScaleBefore(FP) {}  // at once
  virtual void OnSetScale(FP) {}        // once a view is bound
  virtual void OnSetScaleVec(TSVector) {}
  virtual void ClearView() { BaseEntView = nullptr; }  // the view may soon show another entity
  void SetDisposed();                                  // from now on IsDisposed() is true
  // Raises the event on the game's bus, with the body that was touched.
  void DispatchCollision(std::string_view eventKey, const CustomTSCollision& col) const;

  // --- bodies, for OnBindPhysics(), which passes its id on. The center is relative to the entity's position
  void OnCreatePhxCapsule(int id, FP length, FP radius, TSVector center = {});
  void OnCreatePhxBox(int id, TSVector size, TSVector center = {});
  void CreateKinematicBox(int id, TSVector size, TSVector center = {});  // two kinematic bodies report no contact

  WorldMgr* mWorldMgr = nullptr;  // set by CallAwake(). The world lives longer than its entities
  bool mViewBinded = false;       // OnBindView() was called

  // --- nothing here calls these
  void OnCreatephxCone(int id, FP height, FP radius, bool isKinematic);

 private:
  void CallComponents(void (BaseComponent::*step)());
  void RunActionsForView();

  enum class Stage { Active, Removing, Disposed } stage = Stage::Active;  // Removing: see RemoveFromWorld()
  bool isDead = false;
  std::vector<Ref<BaseComponent>> components;
  std::vector<Ref<BaseEntity>> followers;
  std::vector<std::function<void()>> actionsForView;  // wait until a view is bound, see OnceViewIsBound()
  bool isViewReleased = false;                        // DisposeCustom() was called
  bool isHidden = false;                              // by SetHide()
  int layerBeforeHiding = -1;                         // of the body
};

// True: the entity must not act any more. It is null, dead, about to be removed, or disposed.
inline bool IsDeadOrRemoved(const BaseEntity* entity) { return !entity || entity->IsDead() || entity->IsRemoved(); }

// --- nothing here calls these
bool IsFaceFront(const BaseEntity* entity, const BaseEntity* target);  // false if either is null
