// The views of what stands and lies in rooms.
#pragma once

#include "view/base_entity_view.h"

class CGameObjFoodView : public BaseEntityView {
 public:
  CGameObjFoodView() { AutoDeleteView = true; }
};
