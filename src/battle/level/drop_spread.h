// Drops that fall to the floor: at once, or one after the other in a ring around the place.
#pragma once

#include <functional>
#include <vector>

#include "battle/level/drop_chances.h"
#include "battle/level/vector2_int.h"
#include "battle/world/life_cycle.h"

using DropList = std::vector<Ref<BattleDropObject>>;
using Pickups = std::vector<Ref<BaseEntity>>;

// One drop.
class GoodBaseCtrl : public Object {
 public:
  void StartDrop(TSVector dropPos, DropList goods, int radius, std::function<void()> atEnd);
  void FrameTick();
  Ref<BaseEntity> CreateGood(const BattleDropObject& dropObj, TSVector dropPos, bool fliesOut);
  void Dispose() { bStart = false; }

 protected:
  virtual std::vector<Vector2Int> GetGoldsList(TSVector, int, Vector2Int&) { return {}; }
  virtual class CDropBaseManager* DropBaseManager() { return nullptr; }
  virtual TSVector GetRandomEndPosition() { return pos; }

  std::vector<Vector2Int> Goldslist;  // map cells where goods may come to lie
  Vector2Int GoldsCenter;
  TSVector pos;

 private:
  std::function<void()> callback;
  bool bStart = false;
  int currentFrame = 0;
  std::size_t currentindex = 0;
  DropList goodslist;
};

class CDropBaseManager : public IMgr {
 public:
  virtual void AddDropEntity(Ref<BaseEntity> ent);
  const Pickups& GetAllDropFoods() const { return listDropFoods; }
  void FrameTick();
  void Dispose();

 protected:
  void StartDrop(Ref<GoodBaseCtrl> ctrl, TSVector pos, DropList goodslist, int radius);

 private:
  std::vector<Ref<GoodBaseCtrl>> mList;  // still at work
  Pickups listDropFoods;
};

class CMonsterDropManager : public CDropBaseManager {
 public:
  void StartDrop(TSVector pos, const DropList& goodslist, int radius);
  Pickups PutDown(TSVector pos, const DropList& goodslist);
};

class CLobbyDropManager : public CDropBaseManager {
 public:
  Pickups StartDrop(TSVector pos, const DropList& goodslist);
};
