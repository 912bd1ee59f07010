// Makes a scene object show one entity of the battle, whose place it follows smoothly: battles are computed 15 times a
// second. The base of all views.
//
// The view manager binds it, and unbinds it when its entity has ended. Most views are pooled and then show another one:
// what BindView makes, UnbindView takes away.
#pragma once

#include <string_view>

#include "battle/forward.h"
#include "battle/world/shown_entities.h"
#include "platform/engine/node.h"

// How a view behaves. A template's class sets them in its constructor; whatever changes them later counts until the
// view goes back to its pool.
struct ViewSettings {
  bool UpdateSelf = true;       // follows its entity
  bool SetAwakePos = true;      // stands where the entity is as soon as it is bound
  bool UpdateRotation = true;   // turns with it
  bool UpdateScale = false;     // grows with it
  bool AutoDeleteView = false;  // its object stays when it is unbound: a pool wants it back, or it goes by itself
};

class BaseEntityView : public Component, public ViewSettings {
 public:
  virtual void BindView(
      Ref<BaseEntity> entity);  // who replaces it calls OnBaseBindView, and TellBound when it is ready
  virtual void UnbindView();    // one's own first, the base last: it may destroy the object
  virtual void OnCache();       // it goes back to its pool, or is about to be destroyed
  virtual void SetActive(bool active) { GetNode().SetActive(active); }
  virtual void SetScale(float scale) { SetScale(Vector3{scale, scale, scale}); }
  virtual void SetScale(Vector3 scale) { GetNode().local.scale = scale; }
  virtual void OnAttachToEntity() {}  // it sticks to a body from now on, which may have no view
  virtual void OnAddFollowEntity(BaseEntityView* follower);
  virtual void OnLeaveFollowEntity();
  void SyncView();                   // at once where its entity is
  const ShownEntity* Shown() const;  // the entity as it is now; null once it has ended, and for what stands still
  static Node* FindChildRecursively(const Node& parent, std::string_view name);  // the nearest one; null for none

  Ref<BaseEntity> BaseEntSelf;  // only what never changes may be read of it here: the logic works on it meanwhile
  int EntID = 0;                // 0 while it shows nobody

 protected:
  void OnBaseBindView(Ref<BaseEntity> entity);
  void TellBound();  // the logic, which has waited to tell it things
  void Update() override;
  void Follow(const ShownEntity& shown, TSVector target);  // a frame's way to there
  void OnCreated() override { settings = *this; }
  void OnDestroy() override { BaseEntSelf = nullptr; }  // they would keep each other for ever

 private:
  ViewSettings settings;  // of its template
  float TargetSimuSpeed = 0;
  double FrameStartTime = 0;  // of the turn that is under way; 0: none
  TSVector LastSyncPos;
  Rotation LastSyncRot;
  mutable std::size_t place = 0;  // in the table of entities
};
