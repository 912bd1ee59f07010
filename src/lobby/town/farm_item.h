// Harvested crops fly from their plot into the town's warehouse, and so do the items of the ranch: one picture for each
// piece. This is only an animation: the server has put the items into the warehouse already.
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/renderer.h"

struct TItem;

class HarvestFlight : public Component {
 public:
  void Init(const TItem& item, Vector3 from, Vector3 to);

 private:
  void Update() override;
  void Bounce(Vector3& position) const;  // the first 0.8 s
  void Fly(Vector3& position);           // afterwards, to targetPos
  Child<SpriteRenderer> sprite{this, "meshparent/sprite"};
  ChildArray<Node> Effects{this, "effectparent/quality", 5};  // a glow for each quality
  Vector3 targetPos;                                          // the warehouse
  Vector3 dir;                                                // a random direction, in which the piece bounces
  double bounceTimeLeft = 0.8;                                // s
  float flightTime = 0;  // s, but each rendered frame counts as a logic frame of 66 ms
};
using CGameObjFoodFarmItem = HarvestFlight;  // old name

void PlayFlyToWarehouse(Vector3 from, int item, int pieces);  // at most 30 pieces are in the air at once
