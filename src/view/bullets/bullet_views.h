// The views of bullets. Each BulletBaseView returns to a pool, and keeps the model of its first bullet, also in its
// size.
#pragma once

#include "platform/engine/children.h"
#include "view/base_entity_view.h"
#include "view/view_pools.h"

class BulletBaseView : public BaseEntityView {
 public:
  BulletBaseView() { AutoDeleteView = true; }
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;   // returns to its pool at once
  virtual void OnHitDelay() {}  // the bullet has hit, and ends later. No view shows that

 protected:
  void Update() override;
  virtual void Fly(const EntityViewState& state);     // moves the view towards its bullet, in each rendered frame
  Vector3 GapTo(const EntityViewState& state) const;  // from the view to its bullet
  void MoveAndSpin(Vector3 way, Vector3 axis);        // moves by `way`, and turns a bit about one of the view's axes

  bool RotateByPos = false;  // turns into the direction of its flight
  float RotFac = 0.3f;       // the share of this turn in a rendered frame

 private:
  Child<Node> child{this, "child"};  // the parent of the model
  bool mModelInited = false;
};

// --- views that change when their bullet sticks to an entity

class BulletView2000000 : public BulletBaseView {  // a part of it, RootHide, is only visible during the flight
 public:
  float AutoDeactiveTime = 0;  // s, how long RootHide stays visible on the entity
  void BindView(Ref<BaseEntity> entity) override;
  void OnAttachToEntity() override;
  Child<Node> RootHide{this, "RootHide"};
};

class BulletView1010014 : public BulletView2000000 {  // a bomb that smokes until it explodes
 public:
  void OnAttachToEntity() override;

 private:
  Weak<PoolLease> ReadyEffect;
};

// --- views that follow their bullet in another way

class BulletView2000328 : public BulletBaseView {  // always looks where it flies
 public:
  BulletView2000328() {
    RotateByPos = true;
    RotFac = 1;
  }
};

class BulletViewMoveFac : public BulletBaseView {  // a thrown blade that spins
  void Fly(const EntityViewState& state) override;
};

class BulletViewSyncFac : public BulletBaseView {  // exactly at the place of its bullet
  void Fly(const EntityViewState& state) override;
};

class BulletView11000201 : public BulletBaseView {  // a bomb that tumbles during its flight
  void Fly(const EntityViewState& state) override;
};

// Circles around HostPos while its height differs from that of its bullet. These views don't return to a pool.
class BulletSplitView : public BaseEntityView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  void Update() override;
  Child<Node> child{this, "child"}, HostPos{this, "HostPos"};
};

void RegisterLaserViews();  // laser_views.cpp
