#include "lobby/item_tips/item_tips_module.h"

#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

static void OpenTipWindow() {
  if (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_ItemTip))
    CUIFrame::SendNotification(N::Mode_ItemTip::ReOpenUI);
  else
    App_Panel::Instance().ShowWindow(PanelType::WindowID_ItemTip);
}

void ItemTips_Module::ShowItemTipInternal(int itemId, Weak<Node> target, float offsetX, float offsetY, ItemTipType type,
                                          std::string addtionalContent) {
  auto& data = GetModule().GetModuleData();
  data = {type, itemId, target, offsetX, offsetY, "", "", std::move(addtionalContent), data.isReverse};
  OpenTipWindow();
}

void ItemTips_Module::ShowItemTipCustom(Weak<Node> target, float offsetX, float offsetY, std::string name,
                                        std::string content, ItemTipType type) {
  auto& data = GetModule().GetModuleData();
  data.mType = type;
  data.mTarget = target;
  data.offsetX = offsetX;
  data.offsetY = offsetY;
  data.customName = std::move(name);
  data.customContent = std::move(content);
  OpenTipWindow();
}
