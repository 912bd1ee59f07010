// The ranch's window. One page moves fodder from the warehouse into the ranch's store, the other one buys the next
// level.
#include <algorithm>

#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "lobby/ranch/animal_manager.h"
#include "lobby/ranch/rangeland_module.h"
#include "lobby/warehouse/ware_house_module.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "ui/windows/questions.h"
#include "view/marl_game_view_mgr.h"

namespace {

void Close() { App_Panel::Instance().CloseWindow(PanelType::WindowID_RangelandPanel); }

// --- fodder

constexpr int fodderItem = 21002;
int GetFodderInWarehouse() { return WareHouse_Module::GetModule().GetModuleData().GetItemCount(fodderItem); }

class Rangeland_FeedPage : public Component {
 public:
  void UpdateSelf();

 private:
  void Awake() override;
  void SetAmount(int count);
  Child<Image> m_quality{this, "m_quality"};                   // the frame around the fodder's icon
  Child<Text> Txt_FoodNum{this, "Txt_FoodNum"};                // how much fodder is in the warehouse
  Child<InputField> Txt_FeedNum{this, "Txt_FeedNum", "数量"};  // how much the player moves: CurrentNum
  Child<CButtonVok> Btn_Add{this, "Btn_Add", "+"}, Btn_Reduce{this, "Btn_Reduce", "-"},
      Btn_Sure{this, "Btn_Sure", "确定"}, Btn_Close{this, "Btn_Close", "关闭"};
  int CurrentNum = 0;
};

void Rangeland_FeedPage::Awake() {
  Btn_Add->onClick = [this] { SetAmount(CurrentNum + 1); };
  Btn_Reduce->onClick = [this] { SetAmount(CurrentNum - 1); };
  Txt_FeedNum->onEndEdit = [this](const std::string& text) { SetAmount(ParseInt(text).value_or(0)); };
  Btn_Close->onClick = Close;
  Btn_Sure->onClick = [this] {
    if (CurrentNum > 0) Rangeland_Module::GetModule().SendPastureAddFodderReq(CurrentNum);
    Close();
  };
}

void Rangeland_FeedPage::SetAmount(int count) {
  CurrentNum = std::clamp(count, 0, std::max(GetFodderInWarehouse(), 0));
  Txt_FeedNum->Set(std::to_string(CurrentNum));
}

void Rangeland_FeedPage::UpdateSelf() {
  SetAmount(0);
  Txt_FoodNum->text = std::to_string(GetFodderInWarehouse());
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(fodderItem);
  if (!item) return Diagnostic::Error("【牧场】 无法得到正确的道具图标 id:{0}", fodderItem);  // "no icon of the item"
  MarlGameViewMgr::SetQualityFrame(m_quality.Get(), item->iQuality);
}

// --- the next level

class Rangeland_UpgradePage : public Component {
 public:
  // Asks the player whether he buys the next level, and returns the question's number. If nextLevel is null, the ranch
  // has its highest level: then the page says so, and this returns 0.
  int UpdateSelf(const TPasture* nextLevel);

 private:
  void Awake() override { Btn_Sure->onClick = Close; }
  Child<Node> Obj_FullLevel{this, "Obj_FullLevel"};
  Child<Text> notice{this, "Obj_FullLevel/Text", "牧场已达最高等级"};  // "The ranch has its highest level"
  Child<CButtonVok> Btn_Sure{this, "Btn_Sure", "确定"};
};

int Rangeland_UpgradePage::UpdateSelf(const TPasture* nextLevel) {
  Obj_FullLevel->SetActive(!nextLevel);
  if (!nextLevel) return 0;
  Rangeland_Module& ranch = Rangeland_Module::GetModule();
  const auto accept = [&ranch, shownLevel = ranch.GetModuleData().usLevel] {
    // If the ranch got another level while the question was open, the player has accepted the wrong price.
    if (ranch.GetModuleData().usLevel == shownLevel) ranch.SendPastureUpReq();
    Close();
  };
  return ShowPriceQuestion("扩展牧场需要消耗", nextLevel->sUpgradeCost, accept, Close);  // "Enlarging the ranch costs"
}

// --- the window

class Rangeland_Panel : public CPanelBase {
  void OnOpen() override;
  void OnClose() override { App_Panel::Instance().RemoveQuestion(std::exchange(questionId, 0)); }
  void OnShowAgain() override {  // the player may want the other page now
    OnClose();
    OnOpen();
  }
  Child<Image> Bg{this, "Bg"};
  Child<CButtonVok> Btn_PanelMask{this, "Btn_PanelMask"};
  Child<Rangeland_FeedPage> Panel_FeedPage{this, "Panel_FeedPage"};
  Child<Rangeland_UpgradePage> Panel_UpgradePage{this, "Panel_UpgradePage"};
  int questionId = 0;  // the price question, which is removed with the window; 0: none
};

void Rangeland_Panel::OnOpen() {
  const auto& data = Rangeland_Module::GetModule().GetModuleData();
  const bool isFeedPage = data.CurrentType == E_RANGELAND_FEED;
  const auto nextLevel = isFeedPage ? nullptr : CDTMgr::Instance().DT_Pasture.GetItemByID(data.usLevel + 1);
  Bg->SetEnabled(!nextLevel);  // off while the price question is open
  Panel_FeedPage->GetNode().SetActive(isFeedPage);
  Panel_UpgradePage->GetNode().SetActive(!isFeedPage);
  if (isFeedPage)
    Panel_FeedPage->UpdateSelf();
  else
    questionId = Panel_UpgradePage->UpdateSelf(nextLevel ? &*nextLevel : nullptr);
}

}  // namespace

void RegisterRanch(Windows& windows) {
  windows.Add<Rangeland_Panel>("Rangeland_Control", "Rangeland/Rangeland_Panel");
  RegisterRanchTemplates();
  RegisterDroppingLabel();
}
