// Small formulas for what is shown.
#pragma once

#include <string>

#include "platform/engine/node.h"
#include "platform/physics.h"

struct ViewUtils {
  static float getAngle(TSVector2 direction) { return HeadingOf(direction.x, direction.y).ToFloat(); }
  static float getAngle(TSVector direction) { return HeadingOf(direction.x, direction.z).ToFloat(); }
  static Vector3 CovertWorlPosToUIPos(const Node& parent,
                                      Vector3 position);  // inside a rectangle; (0, 0) without cameras
  // The heading of what bounces off a body: it flies there from so far along its way.
  static FP ExcuteReboundWall(const Physics& world, TSVector position, FP heading, const Body& wall, FP offset = 0);
  static FP ExcuteReboundWallRedLine(const Physics& world, TSVector position, FP heading, const Body& wall) {
    return ExcuteReboundWall(world, position, heading, wall);
  }

  // --- nothing here calls these
  static Vector3 World2Screen(Vector3 position);                        // through the main camera, in pixels
  static float GetBulletAngle(int index, int count, float totalAngle);  // of one of several in a fan
  static FP ExcuteReboundWallSkill(const Physics& world, TSVector position, FP heading, const Body& wall) {
    return ExcuteReboundWall(world, position, heading, wall, -3);
  }
  static std::string GetSecond3String(int64_t seconds);  // 01:02:05
  static std::string GetSecond2String(int seconds);      // 62:05
};
