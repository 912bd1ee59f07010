#include "platform/engine/widgets.h"

Vector2 Rectangle::Size() const {
  const Node* const outer = GetNode().Parent();
  const Rectangle* const around = outer ? outer->Get<Rectangle>() : nullptr;
  return (around ? around->Size() : Vector2()) * (anchorMax - anchorMin) + sizeDelta;
}
