// Puts into the scene what lies in a bundle, over many frames. The bundle closes afterwards:
//   loader->Run(loader->LoadLevel("scenes_cave", "Cave"));
// Main thread.
#pragma once

#include <string>

#include "core/framework/qv_behaviour.h"

class BaseLoader : public QVBehaviour {
 public:
  Routine Load(std::string bundlePath, std::string assetName);  // a copy of an object, which is found by its path
  // In place of the current scene, or beside it. The bundle opens in a later frame, or at once.
  Routine LoadLevel(std::string bundlePath, std::string sceneName, bool additive = false, bool asynchronous = true);

 protected:
  virtual Routine PrapareLevelload() { co_return; }  // what has to end before
};
