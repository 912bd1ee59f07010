#include "lobby/bag/neutral_module.h"

#include "ui/framework/ui_frame.h"

void Neutral_Module::SetNearby(int ModuleData::*kind, int id) {
  const bool hasChanged = std::exchange(GetModuleData().*kind, id) != id;
  if (hasChanged) CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);  // updates the shortcut bar's buttons
}
