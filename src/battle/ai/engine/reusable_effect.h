// Effects that a pattern or a tree shows again and again, above all marks on the floor that warn of a blow.
#pragma once

#include <string>
#include <utility>

#include "battle/forward.h"
#include "platform/fixed.h"
#include "platform/object.h"

// The size of the area in which a bullet hurts, by its row, divided by a number. Marks get their size from it. Without
// a size in the row: 1, and an error in the log.
FP AoeRange(int bulletID, float divisor = 1);

// One effect of an entity. The effect entity is created when it is first needed, and is disposed when the behaviour
// tree of its owner ends.
class ReusableEffect {
 public:
  // size: scales the effect along the ground
  ReusableEffect(::Entity& owner, int effectId, FP size = 1);  // effectId 0: shows nothing
  ReusableEffect(::Entity& owner, std::string path, FP size = 1) : owner(&owner), path(std::move(path)), size(size) {}
  // Shows the effect until Hide(). Further calls move it.
  void Show(TSVector position, Rotation rotation = Rotation::identity);
  void Hide();  // ends what Show() shows, but not ShowForMs()
  void ShowForMs(int ms, TSVector position, Rotation rotation = Rotation::identity);
  void SetLineSize(TSVector2 line);  // length and width, for effects that are a line
  PureEffectEntity* Effect();        // null: no effect, or the owner is gone

 private:
  ::Entity* const owner;  // also owns the tree that has this mark
  const std::string path;
  const FP size;
  Ref<PureEffectEntity> effect;
  bool shown = false;  // and stays until Hide()
};
