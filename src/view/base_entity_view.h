// The base of all views. A view is a component of a scene object, and shows one entity of the battle. The logic moves
// entities only 15 times a second, so the view glides from place to place.
//
// MarlGameViewMgr binds a view to its entity, and unbinds it when the entity has ended. Views of bullets, effects,
// monsters and pickups then return to a pool and show another entity later. So UnbindView() has to remove what belongs
// to the old entity.
#pragma once

#include <string_view>

#include "battle/forward.h"
#include "battle/world/view_states.h"
#include "platform/engine/node.h"

// How a view behaves. Its class sets these values in the constructor. Later changes last until the view returns to its
// pool.
struct ViewSettings {
  bool UpdateSelf = true;       // follows its entity
  bool SetAwakePos = true;      // BindView() moves it to its entity at once
  bool UpdateRotation = true;   // turns with its entity
  bool UpdateScale = false;     // grows with its entity
  bool AutoDeleteView = false;  // UnbindView() keeps the scene object, which returns to a pool or ends by itself
};

class BaseEntityView : public Component, public ViewSettings {
 public:
  // An override may call the base. Or it calls OnBaseBindView() first, and NotifyBound() when the view is complete.
  virtual void BindView(Ref<BaseEntity> entity);
  virtual void UnbindView();  // overrides call the base last, since it may destroy the scene object
  virtual void OnCache();     // before the view returns to its pool, or MarlGameViewMgr destroys it
  virtual void SetActive(bool active) { GetNode().SetActive(active); }
  virtual void SetScale(float scale) { SetScale(Vector3{scale, scale, scale}); }
  virtual void SetScale(Vector3 scale) { GetNode().local.scale = scale; }
  virtual void OnAttachToEntity() {}  // its entity sticks to another one from now on, which may have no view
  virtual void OnAddFollowEntity(BaseEntityView* follower);  // the follower's entity sticks to this one
  virtual void OnLeaveFollowEntity();                        // this view's entity sticks to no other one any more
  void SyncView();                                           // moves to its entity at once
  const EntityViewState* EntityState() const;  // the entity's present values. Null: it has ended, or can't move
  static Node* FindChildRecursively(const Node& parent, std::string_view name);  // null: there is none

  // The entity. The logic changes it on another thread, so views may only read members that never change. Null:
  // unbound.
  Ref<BaseEntity> BaseEntSelf;
  int EntID = 0;  // 0: unbound

 protected:
  void OnBaseBindView(Ref<BaseEntity> entity);
  void NotifyBound();  // tells the logic, which then sends the events that have waited for this view
  void Update() override;
  void Follow(const EntityViewState& shown,
              TSVector target);  // moves towards `target`, by the way of one rendered frame
  void OnCreated() override { initialSettings = *this; }
  void OnDestroy() override { BaseEntSelf = nullptr; }  // the entity also refers to the view: neither would be freed

 private:
  ViewSettings initialSettings;  // as the constructor has set them
  float TargetSimuSpeed = 0;     // units a second
  double FrameStartTime = 0;     // s, when the entity was last seen to move or turn; 0: the view has turned and grown
  TSVector LastSyncPos;          // the last `target` of Follow()
  Rotation LastSyncRot;
  mutable std::size_t tableIndex = 0;  // the entity's index in the table, see ViewStateTable::Find()
};
