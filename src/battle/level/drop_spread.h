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
  enum class Landing {
    FliesOut,  // glides to a random place nearby
    StaysHere  // lies where it is created
  };
  void StartDrop(TSVector dropPos, DropList goods, int radius, std::function<void()> atEnd);
  void FrameTick();  // creates the next good when its time has come
  Ref<BaseEntity> CreateGood(const BattleDropObject& dropObj, TSVector dropPos, Landing landing);
  void Dispose() { bStart = false; }

 protected:
  // The free map cells within the radius. Also gives the map cell of the center.
  virtual std::vector<Vector2Int> GetGoldsList(TSVector /*center*/, int /*radius*/, Vector2Int& /*centerCell*/) {
    return {};
  }
  virtual class CDropBaseManager* DropBaseManager() { return nullptr; }  // null: nobody lists the pickups
  virtual TSVector GetRandomEndPosition() { return pos; }                // where a good that flies out lands

  TSVector pos;                       // where the goods drop
  Vector2Int GoldsCenter;             // its map cell
  std::vector<Vector2Int> Goldslist;  // the free map cells around it

 private:
  std::function<void()> callback;  // is called after the last good
  bool bStart = false;             // goods are left
  int currentFrame = 0;            // since the start
  std::size_t currentindex = 0;    // of the next good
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
  Pickups listDropFoods;                 // also a few that were picked up since the last drop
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
