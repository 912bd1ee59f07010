// Base of the components that use counted objects (IRefCounter), such as shared assets.
#pragma once

#include "core/framework/pools.h"
#include "platform/engine/node.h"

class QVBehaviour : public Component {
 public:
  ReleaseList AutoReleaseList;  // released when the component is destroyed

 protected:
  void OnDestroy() override { AutoReleaseList.Dispose(); }
};
