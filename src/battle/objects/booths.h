#pragma once

#include <vector>

#include "battle/level/drop_spread.h"
#include "battle/world/base_entity.h"

class SalesBooth : public BaseEntity {  // goods lie on it. A hero who buys something uses the goods, not the booth
 protected:
  void OnBindPhysics(int id) override;
};
using CRoomObjGoodEntity10702 = SalesBooth;  // old name

// The booths in front of a seller.
class BoothRow {
 public:
  void Build(const BaseEntity& seller, const std::vector<FP>& places);  // 0: in the middle; 1: 2.5 m to its right
  void Remove();
  std::size_t Count() const { return booths.size(); }
  Ref<BaseEntity> LayGoods(std::size_t booth, const DropList& goods) const;  // returns the first pickup; null: none
  // A player who is alone can have the thing on the leftmost booth for watching an ad.
  bool IsForAd(std::size_t booth) const;

 private:
  std::vector<Ref<BaseEntity>> booths;
};
