// The views of bullets. They are pooled and keep their model, with the size that their first bullet gave it.
#pragma once

#include "platform/engine/children.h"
#include "view/base_entity_view.h"
#include "view/view_pools.h"

class BulletBaseView : public BaseEntityView {
 public:
  BulletBaseView() { AutoDeleteView = true; }
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;   // back to its pool at once
  virtual void OnHitDelay() {}  // its bullet has hit, and ends later

 protected:
  void Update() override;
  virtual void Fly(const ShownEntity& shown);     // a frame's way to its bullet
  Vector3 WayTo(const ShownEntity& shown) const;  // that is left to its bullet
  void Tumble(Vector3 way, Vector3 axis);         // there, turning about an own axis

  bool RotateByPos = false;  // it looks where it flies
  float RotFac = 0.3f;       // how far it turns there in a frame

 private:
  Child<Node> child{this, "child"};  // the model stands in it
  bool mModelInited = false;
};

// --- what changes when they stick to somebody

class BulletView2000000 : public BulletBaseView {  // part of it is seen only while it flies
 public:
  float AutoDeactiveTime = 0;  // s that it is seen longer
  void BindView(Ref<BaseEntity> entity) override;
  void OnAttachToEntity() override;
  Child<Node> RootHide{this, "RootHide"};
};

class BulletView1010014 : public BulletView2000000 {  // smoulders until it bursts
 public:
  void OnAttachToEntity() override;

 private:
  Weak<Lent> ReadyEffect;
};

// --- other ways to follow

class BulletView2000328 : public BulletBaseView {
 public:
  BulletView2000328() {
    RotateByPos = true;
    RotFac = 1;
  }
};

class BulletViewMoveFac : public BulletBaseView {  // spins, and closes in quickly
  void Fly(const ShownEntity& shown) override;
};

class BulletViewSyncFac : public BulletBaseView {  // always where its bullet is
  void Fly(const ShownEntity& shown) override;
};

class BulletView11000201 : public BulletBaseView {  // a bomb that tumbles along
  void Fly(const ShownEntity& shown) override;
};

// Circles a point while it is above or below its bullet. It is not used again.
class BulletSplitView : public BaseEntityView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  void Update() override;
  Child<Node> child{this, "child"}, HostPos{this, "HostPos"};
};

void ListLasers();  // laser_views.cpp
