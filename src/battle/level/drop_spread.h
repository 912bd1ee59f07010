// Turns drops into pickups: all at once, or one after the other to free cells around the place.
#pragma once

#include <vector>

#include "battle/level/drop_chances.h"
#include "battle/level/vector2_int.h"
#include "battle/world/life_cycle.h"

using DropList = std::vector<Ref<BattleDropObject>>;
using Pickups = std::vector<Ref<BaseEntity>>;

// The drops of a world: those of a battle, or those of the town.
class CDropBaseManager : public IMgr {
 public:
  Pickups PlaceGoods(TSVector pos, const DropList& goodslist);  // all at once. They stay at this place
  const Pickups& GetAllDropFoods() const { return listDropFoods; }

 protected:
  Ref<BaseEntity> CreateGood(const BattleDropObject& good, TSVector pos);
  Pickups listDropFoods;  // also a few that were picked up since the last drop
};

class CMonsterDropManager : public CDropBaseManager {  // of a battle
 public:
  // The goods fly out one after the other, to free map cells within the radius. Weapons lie at the place at once.
  void StartDrop(TSVector pos, const DropList& goodslist, int radius);
  void FrameTick();
  void Dispose();  // removes all pickups, and forgets the goods that haven't flown out yet

 private:
  // Goods that drop together, such as those of a dead monster. Old names: GoodBaseCtrl, DeadGoodCtrl.
  struct SpreadingDrop : Object {
    TSVector DrawLandingPlace() const;

    DropList goods;
    TSVector pos;                       // from where they fly out
    Vector2Int centerCell;              // the map cell of this place
    std::vector<Vector2Int> freeCells;  // the free map cells around it
    std::size_t createdCount = 0;       // goods that have flown out
    int frame = 0;                      // since the start
  };
  std::vector<Ref<SpreadingDrop>> mList;
};

class CLobbyDropManager : public CDropBaseManager {  // of the town. Another old name: CLobbyDropGoodCtrl
 public:
  Pickups StartDrop(TSVector pos, const DropList& goodslist);  // as PlaceGoods(), and logs it
};
