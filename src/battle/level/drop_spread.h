// Turns drops into pickups: all at once, or one after the other to free cells around the place.
#pragma once

#include <functional>
#include <vector>

#include "battle/level/drop_chances.h"
#include "battle/level/vector2_int.h"
#include "battle/world/life_cycle.h"

using DropList = std::vector<Ref<BattleDropObject>>;
using Pickups = std::vector<Ref<BaseEntity>>;

// The goods that drop together, such as those of a dead monster.
class GoodBaseCtrl : public Object {
 public:
  void StartDrop(TSVector dropPos, DropList goods, int radius, std::function<void()> atEnd);
  void FrameTick();  // creates the next one
  // fliesOut: the pickup glides to a random place nearby. False: it lies at dropPos.
  Ref<BaseEntity> CreateGood(const BattleDropObject& dropObj, TSVector dropPos, bool fliesOut);
  void Dispose() { bStart = false; }

 protected:
  virtual std::vector<Vector2Int> GetGoldsList(TSVector, int, Vector2Int&) { return {}; }
  virtual class CDropBaseManager* DropBaseManager() { return nullptr; }
  virtual TSVector GetRandomEndPosition() { return pos; }

  std::vector<Vector2Int> Goldslist;  // free map cells around the place
  Vector2Int GoldsCenter;             // the map cell of the place
  TSVector pos;                       // the place

 private:
  std::function<void()> callback;
  bool bStart = false;           // goods are left
  int currentFrame = 0;          // since the start
  std::size_t currentindex = 0;  // of the next good
  DropList goodslist;
};

// All drops of a battle, or of the town.
class CDropBaseManager : public IMgr {
 public:
  virtual void AddDropEntity(Ref<BaseEntity> ent);
  const Pickups& GetAllDropFoods() const { return listDropFoods; }
  void FrameTick();
  void Dispose();

 protected:
  void StartDrop(Ref<GoodBaseCtrl> ctrl, TSVector pos, DropList goodslist, int radius);

 private:
  std::vector<Ref<GoodBaseCtrl>> mList;  // drops with goods left
  Pickups listDropFoods;                 // what was created, and isn't picked up yet
};

class CMonsterDropManager : public CDropBaseManager {
 public:
  void StartDrop(TSVector pos, const DropList& goodslist, int radius);  // one after the other, but weapons at once
  Pickups PlaceGoods(TSVector pos, const DropList& goodslist);          // all at once
};

class CLobbyDropManager : public CDropBaseManager {
 public:
  Pickups StartDrop(TSVector pos, const DropList& goodslist);
};
