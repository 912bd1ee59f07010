#include "lobby/bag/neutral_module.h"

#include "ui/framework/ui_frame.h"

void Neutral_Module::SetNearby(int ModuleData::*kind, int id) {
  if (std::exchange(GetModuleData().*kind, id) != id) CUIFrame::SendNotification(N::Mode_BagItem::UpdateDataDes);
}
