// Loads what bundles hold. Comes up with the client, and finds the bundles of the package. Main thread.
#pragma once

#include "core/framework/qv_behaviour.h"
#include "platform/services/services.h"

class AssetService : public QVBehaviour {
 public:
  Routine Initialize();  // from its end on the others find it among the services
};
using IAssetService = AssetService;
