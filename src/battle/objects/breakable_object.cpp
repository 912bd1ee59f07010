/*
 * Gives a breakable object its hits and its solid body when its physics are bound.
 */
#include "battle/objects/breakable_object.h"

#include <algorithm>

#include "battle/world/physics_objects.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "core/log/diagnostic.h"
#include "shell/app/layers.h"

void BreakableObject::OnBindPhysics(int id) {
  good_cfg = CDTMgr::Instance().DT_Goods_Goods.GetItemByID(IDType);
  if (good_cfg) {
    // At least 1, as 0 means broken and such a box would ignore hits.
    hitsLeft = std::max(good_cfg->iBlood, 1);
  } else {
    Diagnostic::Error("CRoomObjGoodEntityBase GetItemByID Error {0}", IDType);
  }
  CreateKinematicBox(id, {1, 5, 1});
  Body()->SetLayer(CLayerMgr::Stone);
}
