// Loads an object or a whole scene from a bundle, over several frames. The bundle closes afterwards:
//   loader->Run(loader->LoadLevel("scenes_cave", "Cave"));
// Main thread.
#pragma once

#include <string>

#include "core/framework/qv_behaviour.h"

class BaseLoader : public QVBehaviour {
 public:
  Routine Load(std::string bundlePath, std::string assetName);  // adds a copy of an object to the current scene
  // additive: keeps the current scene, too. asynchronous: opens the bundle in a later frame.
  Routine LoadLevel(std::string bundlePath, std::string sceneName, bool additive = false, bool asynchronous = true);

 protected:
  virtual Routine PrapareLevelload() { co_return; }  // runs before a scene is loaded
};
