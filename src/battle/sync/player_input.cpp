#include "battle/sync/player_input.h"

void JoyData::Revert() {
  direction = -direction;
  angle = (angle + 180) % 360;
}

void JoyData::UpdateDirectionByAngle(float value) {
  angle = FP::FromFloat(value);
  direction.x = Sin(angle);
  direction.z = Cos(angle);
}
