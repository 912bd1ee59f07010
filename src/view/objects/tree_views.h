// The views of trees and ores. They shake with each blow of a tool, and change to their broken model with the last one.
#pragma once

#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "view/objects/object_view.h"

struct LMEvent_GoodBreakStateChange;

class TreeOrOreLabel : public ObjectLabel {  // the name above it
 public:
  TreeOrOreLabel() : ObjectLabel(40) {}
  void Init(const std::string& name, BaseEntityView& view);

 private:
  Child<Text> Text_Name{this, "Text_Name"};
};
using CRoomObjBreakName = TreeOrOreLabel;  // its name in the game

class TreeOrOreView : public ObjectView {  // a tree or an ore
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 protected:
  virtual void OnBeHited() {}  // by a blow, after which it still stands
  virtual void OnDead() {}     // by the last blow
  void OnPressReply(int code) override;

 private:
  bool OnToolHit(const LMEvent_GoodBreakStateChange& event);
  Child<Animator> _ani_Drop{this, "child"};  // shakes with each blow
};
using CRoomObjGoodViewBreakBase = TreeOrOreView;  // its name in the game

class FellableTreeView : public TreeOrOreView {  // a tree
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  void OnBeHited() override;
  void OnDead() override;
  void OnSetShow(bool isIntact);
  Child<Node> ObjTree{this, "child/ObjTree"}, ObjTree_Dead{this, "child/ObjTree_Dead"};
};
using CRoomObjGoodView10303 = FellableTreeView;  // its name in the game

class MineableOreView : public TreeOrOreView {  // an ore
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  void OnBeHited() override;
  void OnDead() override;
  void OnSetShow(bool isIntact);
  Child<Node> Obj{this, "child/Obj"}, Obj_Dead{this, "child/Obj_Dead"};
};
using CRoomObjGoodView10304 = MineableOreView;  // its name in the game
