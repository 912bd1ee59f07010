// Effects that a pattern or a tree shows again and again. Most of them mark a place on the floor where a strike comes.
#pragma once

#include <string>
#include <utility>

#include "battle/forward.h"
#include "platform/fixed.h"
#include "platform/object.h"

// Effects that many monsters show, by their ids.
inline constexpr int strikeMarkEffect = 4000163;  // on the floor, where a strike will come
inline constexpr int arrivalEffect = 4000176;     // where a monster appears
inline constexpr int growthEffect = 4000310;      // a monster has become larger

// The size of the area in which a bullet hurts, divided by a number. Marks get their size from this, so that players
// see where they are safe. If the bullet's row has no size: 1, and an error in the log.
FP AoeRange(int bulletID, float divisor = 1);

inline constexpr FP strikeMarkRadius = 1.5_fp;  // m, of strikeMarkEffect at its own size
// Many marks have the size of the range in this bullet's row. The bullet itself is the Burner's pull, and hurts nobody.
inline constexpr int usualMarkBullet = 1500050501;
// The size at which strikeMarkEffect covers the area in which this bullet hurts.
inline FP StrikeMarkSize(int bullet) { return AoeRange(bullet, strikeMarkRadius.ToFloat()); }

// One effect of an entity. It is created when it is first shown, and disposed when the owner's behaviour tree ends.
class ReusableEffect {
 public:
  // size: scales the effect along the ground. effectId 0: shows nothing.
  ReusableEffect(::Entity& owner, int effectId, FP size = 1);
  ReusableEffect(::Entity& owner, std::string path, FP size = 1) : owner(&owner), path(std::move(path)), size(size) {}
  // Shows the effect until Hide(). Further calls move it.
  void Show(TSVector position, Rotation rotation = Rotation::identity);
  void Hide();  // ends what Show() shows, but not ShowForMs()
  void ShowForMs(int ms, TSVector position, Rotation rotation = Rotation::identity);
  void SetLineSize(TSVector2 lengthAndWidth);  // for effects that are a line. To be called in each frame
  PureEffectEntity* Effect();                  // creates it if necessary. Null: no effect, or the owner is dead

 private:
  ::Entity* const owner;  // also owns the tree with this effect
  const std::string path;
  const FP size;
  Ref<PureEffectEntity> effect;
  bool isShown = false;  // by Show(), until Hide()
};
