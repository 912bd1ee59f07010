// Angles, places on the screen and texts for the views.
#pragma once

#include <string>

#include "platform/engine/node.h"
#include "platform/physics.h"

struct ViewUtils {
  // Headings in degrees: 0 is +z (up, in two dimensions), and 90 is +x.
  static float getAngle(TSVector2 direction) { return HeadingOf(direction.x, direction.y).ToFloat(); }
  static float getAngle(TSVector direction) { return HeadingOf(direction.x, direction.z).ToFloat(); }
  // The place in a rectangle of the UI that covers this place of the scene. (0, 0) if a camera is missing.
  static Vector3 CovertWorlPosToUIPos(const Node& parent, Vector3 position);

  // --- nothing here calls these
  static Vector3 World2Screen(Vector3 position);                        // pixels, as the main camera sees it
  static float GetBulletAngle(int index, int count, float totalAngle);  // in a fan of `count` bullets
  // The new heading of a thing that flies from `position` against the wall and bounces off. The search for the point of
  // impact begins `offset` ahead of the position; below 0: behind it.
  static FP ExcuteReboundWall(const Physics& world, TSVector position, FP heading, const Body& wall, FP offset = 0);
  static FP ExcuteReboundWallRedLine(const Physics& world, TSVector position, FP heading, const Body& wall) {
    return ExcuteReboundWall(world, position, heading, wall);
  }
  static FP ExcuteReboundWallSkill(const Physics& world, TSVector position, FP heading, const Body& wall) {
    return ExcuteReboundWall(world, position, heading, wall, -3);
  }
  static std::string GetSecond3String(int64_t seconds);  // 01:02:05
  static std::string GetSecond2String(int seconds);      // 62:05
};
