// The framework's base of components that count on shared assets.
#pragma once

#include "core/framework/pools.h"
#include "platform/engine/node.h"

class QVBehaviour : public Component {
 public:
  ReleaseList AutoReleaseList;  // released when this is destroyed

 protected:
  void OnDestroy() override { AutoReleaseList.Dispose(); }
};
