// The window in which the player chooses the three achievements that the town shows. One page has the three places, the
// other one the list of achievements for a place.
#include "lobby/achievement/achievement_module.h"
#include "lobby/achievement/achievement_tabs.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"
#include "view/marl_game_view_mgr.h"

using Notifications = N::Mode_Achievement;

static Achievement_Module::ModuleData& MuseumData() { return Achievement_Module::GetModule().GetModuleData(); }

namespace {

struct ShowcaseSlot : Component {  // one of the three places
  Child<Node> Empty{this, "Empty"};
  Child<CButtonVok> Button{this, "Empty/Button", "添加展示"}, Item{this, "Item"};
  Child<Text> Title{this, "Item/Text"};
  Child<Image> Icon{this, "Icon"};

  void Show(Row<TMuseum> achievement) {
    Empty->SetActive(!achievement);
    Item->GetNode().SetActive(bool(achievement));
    Icon->GetNode().SetActive(bool(achievement));
    if (!achievement) return;
    Title->text = achievement->sTitle;
    Icon->sprite = MarlGameViewMgr::GetAchievementIcon(achievement->sIcon);
  }
};

struct AchievementPanel_Item : Component {  // an achievement in the list
  Child<CButtonVok> Btn{this, ""};
  Child<Text> Name{this, "Name"}, GetTime{this, "GetTime"};
  Child<Image> Icon{this, "Icon"};
  Child<Node> PitchOn{this, "PitchOn"}, ShowImage{this, "ShowImage", "展示中"};
};

class ShowAchie_Panel : public CPanelBase {
  Child<Node> ShowPage{this, "ShowPage"}, ChangePage{this, "ChangePage"};
  ChildArray<ShowcaseSlot> ShowItems{this, "ShowPage/ShowItems/item", Achievement_Module::showcaseSize};
  Child<CButtonVok> Btn_ClosePanel{this, "ShowPage/Btn_ClosePanel", "返回"},
      Btn_SureChange{this, "ChangePage/Btn_SureChange", "确定"},
      Btn_CancelChange{this, "ChangePage/Btn_CancelChange", "取消"},
      Btn_CloseChange{this, "ChangePage/Btn_CloseChange", "关闭"};
  Child<AchievementTabs> BtnTags{this, "ChangePage/BtnTags"};
  Child<ScrollRect> list{this, "ChangePage/own:list"};
  Child<LayoutGroup> ShowGrid{this, "ChangePage/own:list/ShowGrid"};
  ChildList<AchievementPanel_Item> mItems{this, "ChangePage/own:list/ShowGrid/own:achievement"};
  int CurrPos = 0;          // the place that is being changed, from 1 on; 0: none, the first page is shown
  int CurrChooseAchie = 0;  // the selected achievement; 0: none

  void OnInitialize() override;
  void OnOpen() override { OpenChangePage(0); }
  void OpenChangePage(int place) {
    CurrPos = place;
    CurrChooseAchie = 0;
    if (place != 0) BtnTags->Choose(0);
    FillLater();
  }
  void Confirm();
  void OnControlNotify(const Notification& news) override {
    if (news.Name == Notifications::Achievement_ShowChange && news.Body.Is<int>())
      CurrChooseAchie = news.Body.As<int>();
  }
  void OnFill() override;
};

void ShowAchie_Panel::OnInitialize() {
  Btn_ClosePanel->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_ShowAchie); };
  Btn_SureChange->onClick = [this] { Confirm(); };
  Btn_CancelChange->onClick = Btn_CloseChange->onClick = [this] { OpenChangePage(0); };
  BtnTags->onChosen = [this] { FillLater(); };
  for (int i = 0; i < Achievement_Module::showcaseSize; ++i) {
    const ShowcaseSlot& place = ShowItems[std::size_t(i)];
    place.Button->onClick = place.Item->onClick = [this, i] { OpenChangePage(i + 1); };
  }
}

void ShowAchie_Panel::Confirm() {
  const auto shown = MuseumData().showList.find(CurrPos);
  const bool isThere = shown != MuseumData().showList.end() && shown->second == CurrChooseAchie;
  if (CurrChooseAchie != 0 && !isThere) Achievement_Module::GetModule().SendChangeShowreq(CurrChooseAchie, CurrPos);
  OpenChangePage(0);
}

void ShowAchie_Panel::OnFill() {
  ShowPage->SetActive(CurrPos == 0);
  ChangePage->SetActive(CurrPos != 0);
  const auto& showList = MuseumData().showList;
  for (int i = 0; i < Achievement_Module::showcaseSize; ++i) {
    const auto shown = showList.find(i + 1);
    ShowItems[std::size_t(i)].Show(shown == showList.end() ? nullptr
                                                           : CDTMgr::Instance().DT_Museum.GetItemByID(shown->second));
  }
  auto candidates = MuseumData().GetShowable();
  std::erase_if(candidates, [this](const AchievementStruct& one) { return !BtnTags->Shows(*one.mAchiCfg); });
  mItems.Fill(candidates, &AchievementStruct::mAchiId, [&](AchievementPanel_Item& line, const AchievementStruct& one) {
    line.Name->text = one.mAchiCfg->sTitle;
    line.GetTime->text = Achievement_Module::StarTime(one.mAchiInfo->iGetTime) + "获取";
    line.Icon->sprite = MarlGameViewMgr::GetAchievementIcon(one.mAchiCfg->sIcon);
    line.ShowImage->SetActive(MuseumData().IsInShowcase(one.mAchiId));
    line.PitchOn->SetActive(one.mAchiId == CurrChooseAchie);
    line.Btn->onClick = [id = one.mAchiId] { CUIFrame::SendNotification(Notifications::Achievement_ShowChange, id); };
  });
}

}  // namespace

void RegisterShowcase(Windows& windows) {
  windows.Add<ShowAchie_Panel>("ShowAchie_Control", "Achievement/ShowAchie_Panel",
                               {Notifications::Achievement_ActivateAchie, Notifications::Achievement_ShowChange,
                                Notifications::Achievement_ShowItem, Notifications::Achievement_GetHonorAward});
}
