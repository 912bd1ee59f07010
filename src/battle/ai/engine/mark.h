// Marks on the floor and other effects that a pattern or a tree shows now and then.
#pragma once

#include <string>
#include <utility>

#include "battle/forward.h"
#include "platform/fixed.h"
#include "platform/object.h"

// How wide the hurt of a bullet's row is, divided by a number; 1 and an error record for a row that does not say.
FP AoeRange(int bulletID, float divisor = 1);

// Its effect is made when it is first needed, and ends with the tree.
class Mark {
 public:
  Mark(::Entity& owner, int effectId, FP size = 1);  // 0: none
  Mark(::Entity& owner, std::string path, FP size = 1) : owner(&owner), path(std::move(path)), size(size) {}
  void Show(TSVector position, int ms = 0, Rotation rotation = Rotation::identity);  // 0: until it is hidden
  void Show(TSVector position, Rotation rotation) { Show(position, 0, rotation); }   // until it is hidden
  void Hide();
  void Stretch(TSVector2 line);  // length and width of one that is a line
  PureEffectEntity* Effect();    // none where the world has none

 private:
  ::Entity* const owner;  // of the tree, too
  const std::string path;
  const FP size;  // along the ground
  Ref<PureEffectEntity> effect;
  bool shown = false;  // until it is hidden
};
