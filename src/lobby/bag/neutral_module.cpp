#include "lobby/bag/neutral_module.h"

#include "ui/framework/ui_frame.h"

// Notes what the hero stands next to. kind: a field such as ModuleData::person. id: 0 if there is nothing of this kind.
void Neutral_Module::SetNearby(int ModuleData::*kind, int id) {
  const bool hasChanged = std::exchange(GetModuleData().*kind, id) != id;
  if (hasChanged) CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);  // updates the shortcut bar's buttons
}
