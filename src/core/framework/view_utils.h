// Small formulas for what is shown.
#pragma once

#include <string>

#include "platform/engine/node.h"
#include "platform/fixed.h"

struct ViewUtils {
  static float getAngle(TSVector2 direction) { return HeadingOf(direction.x, direction.y).ToFloat(); }
  static float getAngle(TSVector direction) { return HeadingOf(direction.x, direction.z).ToFloat(); }
  static Vector3 World2Screen(Vector3 position);  // through the main camera, in pixels
  static Vector3 CovertWorlPosToUIPos(const Node& parent,
                                      Vector3 position);                // inside a rectangle; (0, 0) without cameras
  static float GetBulletAngle(int index, int count, float totalAngle);  // of one of several in a fan
  static std::string GetSecond3String(int64_t seconds);                 // 01:02:05
  static std::string GetSecond2String(int seconds);                     // 62:05
};
