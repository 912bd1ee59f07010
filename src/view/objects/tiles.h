// The views of what a room is built of: walls, obstacles, boxes, the floor and its liquids. They get the pictures of
// the map's theme once, when they are bound, and listen to no events.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"
#include "view/base_entity_view.h"

class WallBlockView : public BaseEntityView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 protected:
  void Update() override { Component::Update(); }  // no more calls: walls never move
  void AddBlocks(Vector3 stepToNextBlock);         // for a row of blocks: adds all but the first one
  Child<Node> child{this, "child"};
  Child<MeshRenderer> box{this, "child/box"};
};
using CRoomObjGoodView10000 = WallBlockView;  // old name
class WallAlongZView : public WallBlockView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
using CRoomObjGoodView10001 = WallAlongZView;  // old name
class WallAlongXView : public WallBlockView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
};
using CRoomObjGoodView10002 = WallAlongXView;  // old name

class RockObstacleView : public BaseEntityView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  Child<MeshRenderer> box{this, "child/box"};
};
using CRoomObjGoodView10200 = RockObstacleView;  // old name

class BreakableBoxView : public BaseEntityView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 protected:
  virtual void SetPicture();

 private:
  Child<MeshRenderer> box{this, "child/box"};
};
using CRoomObjGoodView10300 = BreakableBoxView;  // old name
// A box that only one theme has. Its template has the right picture already.
class ThemedBoxView : public BreakableBoxView {
  void SetPicture() override {}
};
using CRoomObjGoodView13011 = ThemedBoxView;  // old name

class FloorTileView : public BaseEntityView {  // has no entity in the battle
 public:
  void SetID(int id);  // of the tile's picture

 private:
  Child<SpriteRenderer> good{this, "child/good"};
};
using CRoomObjGoodView10100 = FloorTileView;  // old name

class LiquidCellView : public BaseEntityView {
 public:
  void BindView(Ref<BaseEntity> entity) override;

 private:
  Child<SpriteRenderer> good{this, "child/good"};
};
using CRoomObjGoodView10600 = LiquidCellView;  // old name

class SalesBoothView : public BaseEntityView {};
using CRoomObjGoodView10702 = SalesBoothView;  // old name
class TrapOrnamentView : public BaseEntityView {};
using CRoomObjGoodView10405 = TrapOrnamentView;  // old name
