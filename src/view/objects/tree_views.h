// The views of trees and ores. They shake with each blow of a tool, and change to their broken model with the last one.
#pragma once

#include "platform/engine/animator.h"
#include "platform/engine/children.h"
#include "view/objects/object_view.h"

struct LMEvent_GoodBreakStateChange;

class TreeOrOreLabel : public ObjectLabel {  // the name above a tree or an ore
 public:
  TreeOrOreLabel() : ObjectLabel(40) {}
  void Init(const std::string& name, BaseEntityView& view);

 private:
  Child<Text> Text_Name{this, "Text_Name"};
};
using CRoomObjBreakName = TreeOrOreLabel;  // old name

class TreeOrOreView : public ObjectView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  bool HandleEvent(BaseEvent& event) override;

 protected:
  virtual void ShowBlow() = 0;  // an effect
  virtual void ShowLastBlow() = 0;
  void OnPressReply(int code) override;

 private:
  bool OnToolHit(const LMEvent_GoodBreakStateChange& event);
  Child<Animator> shaker{this, "child"};  // of the model
};
using CRoomObjGoodViewBreakBase = TreeOrOreView;  // old name

class FellableTreeView : public TreeOrOreView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  void ShowBlow() override;
  void ShowLastBlow() override;
  void SetBroken(bool isBroken);
  Child<Node> ObjTree{this, "child/ObjTree"}, ObjTree_Dead{this, "child/ObjTree_Dead"};
};
using CRoomObjGoodView10303 = FellableTreeView;  // old name

class MineableOreView : public TreeOrOreView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  void ShowBlow() override;
  void ShowLastBlow() override;
  void SetBroken(bool isBroken);
  Child<Node> Obj{this, "child/Obj"}, Obj_Dead{this, "child/Obj_Dead"};
};
using CRoomObjGoodView10304 = MineableOreView;  // old name
