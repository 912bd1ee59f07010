// What is harvested flies into the warehouse of the town: a picture for each piece, with nothing behind it in the
// battle's world.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"

struct TItem;

class CGameObjFoodFarmItem : public Component {
 public:
  void Init(const TItem& item, Vector3 from, Vector3 to);

 private:
  void Update() override;
  void Bounce(Vector3& position) const;
  void Absorbing(Vector3& position);
  Child<SpriteRenderer> sprite{this, "meshparent/sprite"};
  Cells<Node> Effects{this, "effectparent/quality", 5};
  Vector3 targetPos, dir;
  double delayTime = 0.8;  // s that it still bounces
  float flightTime = 0;    // s
};

void FlyIntoWarehouse(Vector3 from, int item, int pieces);  // no more than 30 are in the air at once
