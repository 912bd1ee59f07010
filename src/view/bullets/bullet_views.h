// The views of bullets. A BulletBaseView returns to a pool when its bullet ends. The next bullet gets the same model,
// in its own size.
#pragma once

#include "platform/engine/children.h"
#include "view/base_entity_view.h"
#include "view/view_pools.h"

class BulletBaseView : public BaseEntityView {
 public:
  BulletBaseView() { AutoDeleteView = true; }
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;   // returns to its pool at once
  virtual void OnHitDelay() {}  // after a hit of a bullet that ends later. No view does anything then

 protected:
  void Update() override;
  virtual void Fly(const EntityViewState& state);     // moves the view towards its bullet, in each rendered frame
  Vector3 GapTo(const EntityViewState& state) const;  // from the view to its bullet
  void MoveAndSpin(Vector3 step, Vector3 axis);       // moves by `step`, and turns a bit about one of the view's axes

  bool RotateByPos = false;  // the view turns into the direction of its flight
  float RotFac = 0.3f;       // the share of the remaining turn in each rendered frame

 private:
  Child<Node> child{this, "child"};  // the parent of the model
  bool mModelInited = false;
  Weak<Node> model;    // null: the bullet is invisible
  Vector3 modelScale;  // of a bullet with a scaleFactor of 1
};

// --- views that change when their bullet sticks to an entity

class StickingBulletView : public BulletBaseView {  // its part RootHide is only visible during the flight
 public:
  float AutoDeactiveTime = 0;  // s that RootHide stays visible after the bullet has stuck to an entity
  void BindView(Ref<BaseEntity> entity) override;
  void OnAttachToEntity() override;
  Child<Node> RootHide{this, "RootHide"};
};
using BulletView2000000 = StickingBulletView;  // old name

class StickyTimeBombView : public StickingBulletView {  // a bomb that sticks to an entity, and smokes until it explodes
 public:
  void OnAttachToEntity() override;

 private:
  Weak<PoolLease> ReadyEffect;  // the smoke
};
using BulletView1010014 = StickyTimeBombView;  // old name

// --- views that follow their bullet in another way

// A shot that returns. It always points in the direction of its flight.
class ReturningShotView : public BulletBaseView {
 public:
  ReturningShotView() {
    RotateByPos = true;
    RotFac = 1;
  }
};
using BulletView2000328 = ReturningShotView;  // old name

class ThrownBladeView : public BulletBaseView {  // a thrown blade that spins
  void Fly(const EntityViewState& state) override;
};
using BulletViewMoveFac = ThrownBladeView;  // old name

class HeroRingView : public BulletBaseView {  // a ring around a hero, exactly at the place of its bullet
  void Fly(const EntityViewState& state) override;
};
using BulletViewSyncFac = HeroRingView;  // old name

class TumblingBombView : public BulletBaseView {  // a bomb that tumbles during its flight
  void Fly(const EntityViewState& state) override;
};
using BulletView11000201 = TumblingBombView;  // old name

// One of two balls that circle around a bigger one. While the view isn't at the height of its bullet, it circles around
// HostPos instead, a point beside the view. These views don't return to a pool.
class OrbSatelliteView : public BaseEntityView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  void Update() override;
  Child<Node> child{this, "child"}, HostPos{this, "HostPos"};
};
using BulletSplitView = OrbSatelliteView;  // old name

void RegisterLaserViews();  // laser_views.cpp
