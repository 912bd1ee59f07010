// Whatever lives in the lock-step world: its ids, its place, its body, its components, the link to its view, and the
// steps in which it ends.
//
// An entity that was disposed has only ended its behaviour. Who refers to it may go on reading it; who wants to act on
// it asks IsGone first.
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

  int ID = 0;      // in this process, never used again
  int IDType = 0;  // the row of the config
  int typeID = 0;  // IDType folded, where config ids share a class but are ticked apart
  ETypeEntity TypeEntity = ETypeEntity::Empty;
  FP RotateSpd = 2, MoveSpd = 5;
  Ref<CustomTSTransform> transform;
  Ref<LogicGo> GoLogic;             // the body, where there is one
  Ref<BaseEntityView> BaseEntView;  // written by the view before it says that it is bound
  bool IsActive = true;             // seen, once its view has come
  bool ForceResistBullet = false;   // bullets end on it
  bool ReboundBullet = false;
  bool StandsStill = false;  // needs no ticks
  FP DelayDisposeTime = 2;   // how long a follower stays
  bool EndWithHost = true;

  bool IsDead() const { return isDead; }
  void SetIsDead(bool value) { isDead = value; }
  bool IsDeleate() const { return stage != Stage::Lives; }
  void SetIsDeleate(bool value);  // marked: it disposes itself at the end of its next tick
  bool IsDisposed() const { return stage == Stage::Ended; }
  bool IsMonster() const { return TypeEntity == ETypeEntity::Monster || TypeEntity == ETypeEntity::Boss; }
  TSVector Position() const;
  void SetPosition(TSVector position);               // at once, whatever stands in the way
  virtual std::string ToString() const;              // for the log
  virtual void AddTo(StateHasher& hash) const;       // what devices must have alike (state_hash.cpp)
  virtual void FillShown(ShownEntity& shown) const;  // what views read of it (shown_entities.cpp)

  // --- the steps of a life, in their order
  void BindComps() { OnBindComps(); }
  void BindPhysics(int id) { OnBindPhysics(id); }
  void BeforeBindView() { OnBeforeBindView(); }
  virtual void CallAwake();
  virtual void CallStart();
  virtual void OnBindView();  // whenever the view reports, before the start or after it
  virtual void FrameTick();   // may dispose the entity: who goes on after it asks IsDisposed
  virtual void DisposeAll();  // each step acts once, the call may come again
  virtual void DisposeLogicGo();
  virtual void DisposeCustom();
  virtual void Dispose();
  virtual void OnDispose();
  virtual void CallDestroy();
  virtual void LetGo();                               // 10 s after the end: drops the references to other entities
  virtual bool StaysListed() const { return false; }  // in the world, though it has ended
  void Disappear() { OnDisappear(); }

  // --- contacts of the body. The other one may be ending in the same step.
  virtual void OnCustomCollisionEnter(const CustomTSCollision&) {}
  virtual void OnCustomCollisionStay(const CustomTSCollision&) {}
  virtual void OnCustomCollisionExit(const CustomTSCollision&) {}

  // --- components, ticked in the order in which they came
  void RegisterComp(Ref<BaseComponent> com);
  void UnRegisterComp(BaseComponent& com);

  // --- view: what is asked before it is bound waits for it
  virtual void SetActive(bool bActive);
  void SetScale(FP scale);
  void SetScale(TSVector scale);
  void SetHide(bool bHide, bool andBody = true);  // nothing hits a hidden body, or stops at it
  bool IsHidden() const { return hidden; }
  void SyncViewPos();
  void OnAddCacheFuncList(std::function<void()> action);

  // --- followers end with this entity, or before it
  void AddFollowEntity(BaseEntity& ent);
  void RemoveFollowEntity(BaseEntity& ent);
  void DisposeFollowEntities();

  // --- nothing here calls these
  virtual void CallUpdate();

 protected:
  virtual void OnBindComps();  // the base first, then one's own
  virtual void OnBindPhysics(int id);
  virtual void OnBeforeBindView() {}
  virtual void OnDisappear() {}
  virtual void OnAddFollowEntity(BaseEntity& ent);
  virtual void OnRemoveFollowEntity(BaseEntity&) {}
  virtual void OnSetScale(FP) {}
  virtual void OnSetScaleVec(TSVector) {}
  virtual void OnSetScaleBefore(FP) {}
  virtual void ForgetView() { BaseEntView = nullptr; }                              // which may soon show somebody else
  void SetDisposed();                                                               // it has ended
  void TellContact(std::string_view eventKey, const CustomTSCollision& col) const;  // on the game's bus
  // The body, for OnBindPhysics. Its center is relative to the entity's place.
  void OnCreatePhxCapsule(int id, FP length, FP radius, TSVector center = {});
  void OnCreatePhxBox(int id, TSVector size, TSVector center = {});
  void CreateKinematicBox(int id, TSVector size, TSVector center = {});  // two kinematic bodies report no contact

  WorldMgr* mWorldMgr = nullptr;  // set when it wakes; outlives every entity's behaviour
  bool mViewBinded = false;
  std::vector<Ref<BaseComponent>> mComs;

  // --- nothing here calls these
  void OnCreatephxCone(int id, FP height, FP radius, bool isKinematic);

 private:
  void TrigFuncList();

  enum class Stage { Lives, Leaves, Ended } stage = Stage::Lives;
  bool isDead = false, unbound = false;
  int layerTempForHide = -1;
  bool hidden = false;
  std::vector<Ref<BaseEntity>> FollowEntities;
  std::vector<std::function<void()>> mCacheFuncList;
};

// None, dead, marked or disposed. Whatever acts later than it was asked to tests this first.
inline bool IsGone(const BaseEntity* entity) { return !entity || entity->IsDead() || entity->IsDeleate(); }

// --- nothing here calls these
bool IsFaceFront(const BaseEntity* entity, const BaseEntity* target);  // false without either
