// The views of bullets.
#pragma once

#include "view/base_entity_view.h"

class BulletBaseView : public BaseEntityView {
 public:
  BulletBaseView() { AutoDeleteView = true; }
};
class BulletSubLaserView : public BulletBaseView {};
