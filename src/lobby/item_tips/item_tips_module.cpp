/*
 * Writes a request for a tip into the module's data, then makes the tip window show it. The data
 * must be complete before the window is opened or notified, because the window reads it when it
 * fills. There is only one set, so a new request replaces the last.
 */
#include "lobby/item_tips/item_tips_module.h"

#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"

// Shows the tip that the module has now, also if the window still shows an earlier one.
static void OpenTipWindow() {
  // An open window may have hidden its box after a press. The notification clears that state.
  if (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_ItemTip))
    CUIFrame::SendNotification(N::Mode_ItemTip::ReOpenUI);
  else
    App_Panel::Instance().ShowWindow(PanelType::WindowID_ItemTip);
}

void ItemTips_Module::ShowItemTipInternal(int itemId, Weak<Node> target, float offsetX, float offsetY, ItemTipType type,
                                          std::string addtionalContent) {
  auto& data = GetModule().GetModuleData();
  // Replaces every field, so no text of an earlier tip stays behind. Only isReverse is carried
  // over, since the caller sets it beforehand.
  data = {.mType = type,
          .itemID = itemId,
          .mTarget = target,
          .offsetX = offsetX,
          .offsetY = offsetY,
          .customName = "",
          .customContent = "",
          .addtionalContent = std::move(addtionalContent),
          .isReverse = data.isReverse};
  OpenTipWindow();
}

void ItemTips_Module::ShowItemTipCustom(Weak<Node> target, float offsetX, float offsetY, std::string name,
                                        std::string content, ItemTipType type) {
  auto& data = GetModule().GetModuleData();
  // Here itemID keeps its old value, which a tip of type Custom doesn't read.
  data.mType = type;
  data.mTarget = target;
  data.offsetX = offsetX;
  data.offsetY = offsetY;
  data.customName = std::move(name);
  data.customContent = std::move(content);
  data.addtionalContent.clear();
  OpenTipWindow();
}
