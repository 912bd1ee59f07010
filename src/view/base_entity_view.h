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
  bool UpdateSelf = true;      // the view follows its entity
  bool SetAwakePos = true;     // BindView() moves the view to its entity at once
  bool UpdateRotation = true;  // the view turns with its entity
  bool UpdateScale = false;    // the view grows with its entity
  // False: UnbindView() destroys the scene object. True: the object returns to its pool, or the view removes it later.
  bool AutoDeleteView = false;
};

class BaseEntityView : public Component, public ViewSettings {
 public:
  // Shows this entity from now on. A view that loads a model doesn't call this version: it calls OnBaseBindView()
  // first, and NotifyBound() when the model is there.
  virtual void BindView(Ref<BaseEntity> entity);
  virtual void UnbindView();  // overrides call the base last, since it may destroy the scene object
  virtual void OnCache();     // before the view returns to its pool, or MarlGameViewMgr destroys it
  virtual void SetActive(bool active) { GetNode().SetActive(active); }
  virtual void SetScale(float scale) { SetScale(Vector3{scale, scale, scale}); }
  virtual void SetScale(Vector3 scale) { GetNode().local.scale = scale; }
  void SyncView();                             // moves to its entity at once
  const EntityViewState* EntityState() const;  // the entity's present values. Null: it has ended, or can't move
  static Node* FindChildRecursively(const Node& parent, std::string_view name);  // null: there is none

  // --- entities that stick to others, such as an arrow in a monster
  virtual void OnAttachToEntity() {}                         // called for the arrow. The monster may have no view
  virtual void OnAddFollowEntity(BaseEntityView* follower);  // called for the monster; the follower is the arrow's view
  virtual void OnLeaveFollowEntity();                        // called for the arrow, when the monster dies first

  // The entity. The logic changes it on another thread, so views may only read members that never change. Null:
  // unbound.
  Ref<BaseEntity> BaseEntSelf;
  int EntID = 0;  // 0: unbound

 protected:
  void OnBaseBindView(Ref<BaseEntity> entity);
  void NotifyBound();  // tells the logic, which then sends the events that have waited for this view
  void Update() override;
  // Moves towards `target`, as far as the view gets in one rendered frame. Also turns and grows with the entity.
  void Follow(const EntityViewState& state, TSVector target);
  void OnCreated() override { initialSettings = *this; }
  void OnDestroy() override { BaseEntSelf = nullptr; }  // the entity also refers to the view: neither would be freed

 private:
  ViewSettings initialSettings;  // as the constructor has set them
  float TargetSimuSpeed = 0;     // m a second, towards LastSyncPos
  double FrameStartTime = 0;     // s, when the view began to turn and grow; 0: it has the entity's rotation and scale
  TSVector LastSyncPos;          // the last `target` of Follow()
  Rotation LastSyncRot;          // the entity's rotation at that time
  mutable std::size_t tableIndex = 0;  // the entity's index in the table, see ViewStateTable::Find()
};
