// The header is in shell/events, because the main core sends inputs to the logic core. This source is here, because
// only the battle has a Serializer.
#include "shell/events/player_input.h"

#include "battle/sync/serializer.h"

void PlayerInput::Serialize(Serializer& writer) const {
  writer.Write(mousePos);
  writer.Write(inputDir);
  writer.Write(isInputFire);
  writer.Write(int32_t(skillId));
  writer.Write(isLongPress);
  writer.Write(int32_t(touchState));
}
void PlayerInput::Deserialize(Deserializer& reader) {
  mousePos = reader.ReadTSVector2();
  inputDir = reader.ReadTSVector2();
  isInputFire = reader.ReadBoolean();
  skillId = reader.ReadInt32();
  isLongPress = reader.ReadBoolean();
  touchState = reader.ReadInt32();
}

// --- sticks

void JoyData::Revert() {  // turns the stick to the other side
  direction = -direction;
  angle = (angle + 180) % 360;
}

void JoyData::UpdateDirectionByAngle(float value) {
  angle = FP::FromFloat(value);
  direction.x = Sin(angle);
  direction.z = Cos(angle);
}
