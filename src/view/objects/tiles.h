// The views of what a room is built of: walls, obstacles, boxes, the floor and its liquids. They get the pictures of
// the map's theme once, when they are bound, and listen to no events.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "view/base_entity_view.h"

class CRoomObjGoodView10000 : public BaseEntityView {  // a block of the outer wall
 public:
  CRoomObjGoodView10000() { UpdateSelf = false; }
  void BindView(Ref<BaseEntity> entity) override;

 protected:
  void AddBlocks(Vector3 stepToNextBlock);  // adds the other blocks of a longer wall
  Child<Node> child{this, "child"};
  Child<MeshRenderer> box{this, "child/box"};
};
class CRoomObjGoodView10001 : public CRoomObjGoodView10000 {  // several blocks, along z
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
class CRoomObjGoodView10002 : public CRoomObjGoodView10000 {  // several blocks, along x
 public:
  CRoomObjGoodView10002() { UpdateSelf = true; }
  void BindView(Ref<BaseEntity> entity) override;
};

class CRoomObjGoodView10200 : public BaseEntityView {  // an obstacle
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  Child<MeshRenderer> box{this, "child/box"};
};

class CRoomObjGoodView10300 : public BaseEntityView {  // a box
 public:
  void BindView(Ref<BaseEntity> entity) override;

 protected:
  virtual void DoGood();  // sets the picture

 private:
  Child<MeshRenderer> box{this, "child/box"};
};
// A box that only one theme has. Its template has the right picture already.
class CRoomObjGoodView13011 : public CRoomObjGoodView10300 {
  void DoGood() override {}
};

class CRoomObjGoodView10100 : public BaseEntityView {  // a tile of the floor, which has no entity in the battle
 public:
  void SetID(int id);  // of the tile's picture

 private:
  Child<SpriteRenderer> good{this, "child/good"};
};

class CRoomObjGoodView10600 : public BaseEntityView {  // a cell of a liquid, whose picture fits the cells around it
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  Child<SpriteRenderer> good{this, "child/good"};
};

class CRoomObjGoodView10702 : public BaseEntityView {};  // a booth
class CRoomObjGoodView10405 : public BaseEntityView {};  // an ornament
