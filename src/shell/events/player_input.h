// What a player does with his controls in a logic frame.
#pragma once

#include <string>

#include "platform/fixed.h"

class Serializer;
class Deserializer;

// What a finger does on a button.
enum class InputUIEventType { None, Click, Scroll, PressDown, PressUp, LongPress, BeginDrag, Drag, EndDrag };

struct PlayerInput {
  TSVector2 mousePos;
  TSVector2 inputDir;        // each part in [-1, 1]; x is the world's x, y its z
  bool isInputFire = false;  // the fire button was pressed in this frame
  int skillId = 0;           // the action button that was pressed, by its index in SkillBtns; 0: none
  bool isLongPress = false;
  int touchState = 0;  // an InputUIEventType: what the finger does on the fire button

  bool operator==(const PlayerInput&) const = default;
  void Reset() { *this = {}; }
  bool IsPressedDown() const { return touchState == int(InputUIEventType::PressDown); }
  bool IsMove() const { return inputDir != TSVector2{}; }
  void Serialize(Serializer& writer) const;  // as a command of the development battle server
  void Deserialize(Deserializer& reader);
};

// The state of a stick on the screen. Monsters move by such a state, too: their AI sets it.
struct JoyData {
  std::string name;  // "MoveJoy" or "AttackJoy"
  TSVector direction, _moveDirection;
  FP angle, length;
  int type = 0;
  std::string action;

  TSVector MoveDirection() const { return _moveDirection == TSVector::zero ? direction : _moveDirection; }

  // --- nothing here calls these
  void Revert();
  void UpdateDirectionByAngle(float angle);
};
