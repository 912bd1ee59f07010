// The window in which the player chooses the three achievements that the town shows. Its first page has their three
// places. A press on one of them opens the second page, with the achievements that he can put there.
#include "lobby/achievement/achievement_module.h"
#include "lobby/achievement/achievement_tabs.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"
#include "view/marl_game_view_mgr.h"

using Notifications = N::Mode_Achievement;

// Lets the player assign achievements to numbered places, with one window that switches between
// two pages. CurrPos decides which page is visible, and CurrChooseAchie holds the selection until
// it is confirmed; OnFill draws both pages from these two and the module's data. A press on a list
// line comes back as a notification that sets the selection. Only Confirm sends a request to
// change the showcase, and every way back to the first page clears both fields.
static Achievement_Module::ModuleData& MuseumData() { return Achievement_Module::GetModule().GetModuleData(); }

namespace {

struct ShowcaseSlot : Component {  // one of the three places
  Child<Node> Empty{this, "Empty"};
  Child<CButtonVok> Button{this, "Empty/Button", "添加展示"}, Item{this, "Item"};  // "add one"
  Child<Text> Title{this, "Item/Text"};
  Child<Image> Icon{this, "Icon"};

  // A null row means an empty place. Icon is not a child of Item, so it has to be switched
  // separately.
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
  Child<CButtonVok> Btn{this};
  Child<Text> Name{this, "Name"}, GetTime{this, "GetTime"};
  Child<Image> Icon{this, "Icon"};
  Child<Node> PitchOn{this, "PitchOn"};                // it is selected
  Child<Node> ShowImage{this, "ShowImage", "展示中"};  // "in the showcase"
};

// old name: ShowAchie_Panel
class ShowcasePanel : public CPanelBase {
  Child<Node> ShowPage{this, "ShowPage"}, ChangePage{this, "ChangePage"};
  ChildArray<ShowcaseSlot> ShowItems{this, "ShowPage/ShowItems/item", Achievement_Module::showcaseSize};
  Child<CButtonVok> Btn_ClosePanel{this, "ShowPage/Btn_ClosePanel", "返回"};        // "back"
  Child<CButtonVok> Btn_SureChange{this, "ChangePage/Btn_SureChange", "确定"};      // "OK"
  Child<CButtonVok> Btn_CancelChange{this, "ChangePage/Btn_CancelChange", "取消"};  // "cancel"
  Child<CButtonVok> Btn_CloseChange{this, "ChangePage/Btn_CloseChange", "关闭"};    // "close"
  Child<AchievementTabs> BtnTags{this, "ChangePage/BtnTags"};
  Child<ScrollRect> list{this, "ChangePage/list"};
  Child<LayoutGroup> ShowGrid{this, "ChangePage/list/ShowGrid"};
  ChildList<AchievementPanel_Item> mItems{this, "ChangePage/list/ShowGrid/achievement"};
  int CurrPos = 0;          // the place that is being changed, from 1 on; 0: the first page is shown
  int CurrChooseAchie = 0;  // the selected achievement; 0: none

  void OnInitialize() override;
  void OnOpen() override { OpenFirstPage(); }
  void OpenFirstPage() {
    CurrPos = CurrChooseAchie = 0;
    FillLater();
  }
  // Places count from 1, because a CurrPos of 0 would show the first page. The selection and the
  // tab start afresh, so nothing carries over from the place edited before.
  void OpenChangePage(int place) {
    CurrPos = place;
    CurrChooseAchie = 0;
    BtnTags->Choose(AchievementTabs::all);
    FillLater();
  }
  void Confirm();
  void OnControlNotify(const Notification& notification) override {
    // Checks the type of the body before As<int>, so a notification of this name without an id
    // leaves the selection as it is.
    if (notification.Name == Notifications::Achievement_ShowChange && notification.Body.Is<int>())
      CurrChooseAchie = notification.Body.As<int>();
  }
  void OnFill() override;
};

void ShowcasePanel::OnInitialize() {
  Btn_ClosePanel->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_ShowAchie); };
  Btn_SureChange->onClick = [this] { Confirm(); };
  Btn_CancelChange->onClick = Btn_CloseChange->onClick = [this] { OpenFirstPage(); };
  BtnTags->onChosen = [this] { FillLater(); };
  for (int place = 1; place <= Achievement_Module::showcaseSize; ++place) {
    // Places start at 1 but the array at 0, so place 3 is ShowItems[2].
    const ShowcaseSlot& slot = ShowItems[std::size_t(place - 1)];
    // An empty place is pressed through Button, a filled one through Item, and both lead to the
    // same page. The lambda copies place, since the loop variable is gone when the press comes.
    slot.Button->onClick = slot.Item->onClick = [this, place] { OpenChangePage(place); };
  }
}

void ShowcasePanel::Confirm() {
  const auto shown = MuseumData().showList.find(CurrPos);
  // showList maps a place to an achievement id, and an empty place may have no entry, hence the
  // test against end(). If place 2 holds 7, confirming 7 there sends nothing, while confirming 9
  // sends (9, 2).
  const bool isAtThisPlace = shown != MuseumData().showList.end() && shown->second == CurrChooseAchie;
  if (CurrChooseAchie != 0 && !isAtThisPlace)
    Achievement_Module::GetModule().SendChangeShowreq(CurrChooseAchie, CurrPos);
  // Comes last because it sets CurrPos and CurrChooseAchie to 0, and the request needs both.
  OpenFirstPage();
}

void ShowcasePanel::OnFill() {
  ShowPage->SetActive(CurrPos == 0);
  ChangePage->SetActive(CurrPos != 0);
  for (int place = 1; place <= Achievement_Module::showcaseSize; ++place)
    ShowItems[std::size_t(place - 1)].Show(MuseumData().GetFromShowcase(place));

  auto candidates = MuseumData().GetShowable();
  std::erase_if(candidates,
                [this](const AchievementStruct& candidate) { return !BtnTags->Shows(*candidate.mAchiCfg); });
  const auto show = [this](AchievementPanel_Item& line, const AchievementStruct& candidate) {
    const int id = candidate.mAchiId;
    line.Name->text = candidate.mAchiCfg->sTitle;
    line.GetTime->text = Achievement_Module::StarTime(candidate.mAchiInfo->iGetTime) + "获取";  // "2021.03.07 achieved"
    line.Icon->sprite = MarlGameViewMgr::GetAchievementIcon(candidate.mAchiCfg->sIcon);
    // Marks an achievement that is in any of the places, not just the one being changed. It can
    // still be selected.
    line.ShowImage->SetActive(MuseumData().IsInShowcase(id));
    line.PitchOn->SetActive(id == CurrChooseAchie);
    // Captures the id by value, because candidates is local to OnFill and the press comes later.
    line.Btn->onClick = [id] { CUIFrame::SendNotification(Notifications::Achievement_ShowChange, id); };
  };
  mItems.Fill(candidates, KeyedBy(&AchievementStruct::mAchiId), show);
}

}  // namespace

void RegisterShowcase(Windows& windows) {
  windows.Add<ShowcasePanel>("ShowAchie_Control", "Achievement/ShowAchie_Panel",
                             {Notifications::Achievement_ActivateAchie, Notifications::Achievement_ShowChange,
                              Notifications::Achievement_ShowItem, Notifications::Achievement_GetHonorAward});
}
