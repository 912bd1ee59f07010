// The window of a workshop. One page shows the formulas of its level and of the next level, and the next level's price.
// The other page lists all formulas, which the player can unlock and use.
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/town.h"
#include "core/log/diagnostic.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/warehouse/ws_item.h"
#include "lobby/workshop/workshop_module.h"
#include "resources/resource_manager.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"
#include "view/marl_game_view_mgr.h"

namespace {

using Formulas = std::vector<Row<TFormula>>;

WorkShop_Module& Shops() { return WorkShop_Module::GetModule(); }

// Returns a copy of the table's list. A level without formulas gives an empty list instead of
// null, so callers can test empty() or pass the result on without a check.
Formulas FormulasOf(E_WORKSHOP_TYPE type, int level) {
  const auto* const formulas = CDT_Formula::Instance().GetFormulas(FormulaFactoryType(type), level);
  return formulas ? *formulas : Formulas();
}

// Shows a price such as "1;2;50|2;30202;5". Returns true if the player can pay all that is shown.
bool ShowCost(ChildArray<WS_Item>& cells, std::string_view cost, bool isTopLevel) {
  // Cost number i goes into cell number i. With the example above, cells 0 and 1 are shown and the
  // other cells are hidden.
  const auto costs = CellItems(cost);
  bool canPay = true;
  for (std::size_t i = 0; i < cells.size(); ++i) {
    const bool isUsed = i < costs.size();
    cells[i].GetNode().SetActive(isUsed);
    // The loop goes on after an item that the player can't pay, because the remaining cells still
    // have to be filled. Hidden cells aren't updated and have no say in the result.
    if (isUsed && !cells[i].UpdateSelfWithItemStr(costs[i], isTopLevel)) canPay = false;
  }
  return canPay;
}

// The tables write a line break as "\n", with a backslash and an n.
std::string WithLineBreaks(std::string text) {
  // Each round replaces one pair of characters and searches again from the start. The new line
  // break contains no backslash, so every round leaves one backslash fewer and the loop ends.
  for (std::size_t at; (at = text.find("\\n")) != text.npos;) text.replace(at, 2, "\n");
  return text;
}

void ShowItem(Image& frame, Image& icon, const TItem& item) {
  MarlGameViewMgr::SetQualityFrame(&frame, item.iQuality);
  icon.sprite = MarlGameViewMgr::GetItemIcon(item.sIcon);
}

}  // namespace

struct WS_Section : Component {  // the formulas of one level. Its height grows with them
  Child<LayoutGroup> layout{this};
  Child<ContentSizeFitter> size{this};
};

// --- the level

struct WS_FormulaItem_Small : Component {
  void Show(const TFormula& formula) {
    // The formula's iID is also the id of the item that it makes. If the item is missing, the
    // function returns before it draws, and the icon keeps the pictures that it had.
    const auto item = CDTMgr::Instance().DT_Item.GetItemByID(formula.iID);
    // "the item's data are wrong"
    if (!item) return Diagnostic::Error("[工坊等级界面展示的配方解锁图标] 道具配置错误 id:{0}", formula.iID);
    ShowItem(*Img_Bg, *Img_Icon, *item);
  }
  Child<Image> Img_Bg{this, "Img_Bg"}, Img_Icon{this, "Img_Icon"};
};

struct WS_LevelSection : WS_Section {
  void Show(E_WORKSHOP_TYPE type, int level) {
    // The level page also asks for the level after the current one, which may not exist. Without a
    // row in the workshop table the list stays empty, and the section hides itself.
    const bool hasLevel = bool(CDTMgr::Instance().DT_Workshop.GetItemByID(type, level));
    const Formulas formulas = hasLevel ? FormulasOf(type, level) : Formulas();
    GetNode().SetActive(!formulas.empty());
    // One or two icons are centred. From three on they start at the left.
    Items->childAlignment = formulas.size() < 3 ? TextAnchor::UpperCenter : TextAnchor::UpperLeft;
    FormulaItemPrefab.Fill(formulas, KeyedBy(&TFormula::iID), &WS_FormulaItem_Small::Show);
  }
  Child<LayoutGroup> Items{this, "Items"};
  Child<ContentSizeFitter> itemsSize{this, "Items"};
  ChildList<WS_FormulaItem_Small> FormulaItemPrefab{this, "Items/FormulaItemPrefab"};
};

struct WS_LevelPage : Component {
  // Everything here follows from two table rows: the row of the current level and the row of the
  // next one. A missing row of the current level is logged, but the page is still filled, with an
  // empty title.
  void UpdateSelfUI(E_WORKSHOP_TYPE type) {
    const int level = Shops().GetWorkShopLv(type);
    const auto& table = CDTMgr::Instance().DT_Workshop;
    const auto row = table.GetItemByID(type, level), next = table.GetItemByID(type, level + 1);
    // "no such row"
    if (!row) Diagnostic::Error("[WS_LevelPage]找不到对应的配置 type:{0} level:{1}", int(type), level);
    Txt_Title->text = row ? row->sDes : "";
    // The index is compared with the type itself, so the pictures have to stand in the order of
    // E_WORKSHOP_TYPE.
    for (int i = 0; i < int(Obj_Bg.size()); ++i) Obj_Bg[std::size_t(i)].GetNode().SetActive(i == type);
    // At the highest level, the items of its own price show "∞/∞".
    const bool isTopLevel = !next;
    // A row holds the price of reaching its own level. At level 3 the page shows the price in row
    // 4, and the button asks for level 4. If there is no row 4, it shows the price in row 3 again.
    const auto pricedLevel = isTopLevel ? row : next;
    const bool canPay = ShowCost(UpgradeCostItems, pricedLevel ? pricedLevel->sUpgradeCost : "", isTopLevel);
    // While a reply is still to come, the button is disabled even if the player can pay. Otherwise
    // a second click could send another request based on the old level.
    Btn_Upgrade->SetEnable(canPay && !Shops().IsBusy());
    Btn_Upgrade->GetNode().SetActive(bool(next));
    // The handler keeps copies of type and level from this fill. It has to be set again on each
    // fill, or it would ask for an outdated level after an upgrade.
    Btn_Upgrade->onClick = [=] { Shops().SendWorkshopUpLevelReq(type, level + 1); };
    Obj_CurrentFormula->Show(type, level);
    Obj_NextFormula->Show(type, level + 1);
  }
  Child<ScrollRect> Scroll{this, "Scroll"};

 private:
  Child<Text> Txt_Title{this, "Txt_Title"};
  ChildArray<Image> Obj_Bg{this, "Obj_Bg/Bg", E_WORKSHOP_TYPE_MAX};
  ChildArray<WS_Item> UpgradeCostItems{this, "Obj_UpgradeCostItems/WS_Item", 4};
  Child<LayoutGroup> Obj_FormulaContent{this, "Scroll/Obj_FormulaContent"};
  Child<WS_LevelSection> Obj_CurrentFormula{this, "Scroll/Obj_FormulaContent/Obj_CurrentFormula"},
      Obj_NextFormula{this, "Scroll/Obj_FormulaContent/Obj_NextFormula"};
  Child<CButtonVok> Btn_Upgrade{this, "Btn_Upgrade", "升级"};
};

// --- the formulas

struct WS_FormulaItem_Big : Component {
  void Show(const TFormula& formula, eFormulaState state, bool isChosen) {
    // The click only sends the id, and the window picks it up in OnControlNotify. The id is copied
    // because the handler runs long after this call, when the reference to the formula may no
    // longer be valid.
    Btn_Self->onClick = [id = formula.iID] { CUIFrame::SendNotification(N::Mode_WorkShop::WS_ClickedFormaItem, id); };
    Obj_Choosed->SetActive(isChosen);
    const auto item = CDTMgr::Instance().DT_Item.GetItemByID(formula.iID);
    // "the item's data are wrong"
    if (!item) return Diagnostic::Error("[工坊制作界面展示的配方图标] 道具配置错误 id:{0}", formula.iID);
    ShowItem(*Img_Bg, *Img_Icon, *item);
    Txt_ItemName->text = item->sName;
    // The mask covers each formula that isn't unlocked yet, and the lock on it tells whether the
    // player could unlock it now. For an unlocked formula the lock's picture is set too, but it
    // stays hidden with the mask.
    Img_Mask->GetNode().SetActive(state != eFormulaState::eUnLocked);
    const bool canUnlock = state == eFormulaState::eCanUnlock;
    Image_Lock->sprite =
        ResourceManager::Load<Sprite>(canUnlock ? "Images/Common/icon_lock_02" : "Images/Common/icon_lock_01");
  }

 private:
  Child<CButtonVok> Btn_Self{this};
  Child<Image> Img_Bg{this, "Img_Bg"}, Img_Icon{this, "Img_Icon"}, Img_Mask{this, "Img_Mask"},
      Image_Lock{this, "Img_Mask/Image_Lock"};
  Child<Text> Txt_ItemName{this, "Txt_ItemName"};
  Child<Node> Obj_Choosed{this, "Obj_Choosed"};
};

struct WS_FormulaListItem : WS_Section {
  Child<Text> Txt_Title{this, "Txt_Title"};
  Child<LayoutGroup> Obj_Items{this, "Obj_Items"};
  Child<ContentSizeFitter> itemsSize{this, "Obj_Items"};
  ChildList<WS_FormulaItem_Big> Prefab_FormulaItem{this, "Obj_Items/Prefab_FormulaItem"};
};

struct WS_MakePage : Component {
  // Fills two nested lists: a section for each level, and in it an icon for each formula of that
  // level. If chosen is 0, no icon is marked.
  void UpdateSelfUI(E_WORKSHOP_TYPE type, int chosen) {
    std::vector<Row<TWorkshop>> levels = CDTMgr::Instance().DT_Workshop.GetAllItems(type);
    // Levels without formulas are dropped, as they would show a title with nothing below it. This
    // changes only the local list, not the table.
    std::erase_if(levels, [&](const auto& level) { return FormulasOf(type, level->iLevel).empty(); });
    const auto showLevel = [&](WS_FormulaListItem& section, const TWorkshop& level) {
      section.Txt_Title->text = level.sDes;
      // Fill passes just the icon and its formula. This function adds the state and the mark,
      // which depend on the workshop and on the window.
      const auto showFormula = [&](WS_FormulaItem_Big& icon, const TFormula& formula) {
        icon.Show(formula, Shops().StateOf(type, formula), formula.iID == chosen);
      };
      section.Prefab_FormulaItem.Fill(FormulasOf(type, level.iLevel), KeyedBy(&TFormula::iID), showFormula);
    };
    Prefab_FormulaListItem.Fill(levels, KeyedBy(&TWorkshop::iLevel), showLevel);
  }
  Child<ScrollRect> Scroll{this, "Scroll"};

 private:
  Child<LayoutGroup> Obj_FormulaParent{this, "Scroll/Obj_FormulaParent"};
  ChildList<WS_FormulaListItem> Prefab_FormulaListItem{this, "Scroll/Obj_FormulaParent/Prefab_FormulaListItem"};
};

class WS_FormulaDetailsPage : public Component {
 public:
  void UpdateSelfUI(E_WORKSHOP_TYPE type, int id);

 private:
  void ShowConditions(const TFormula& formula);
  Child<Text> Txt_Title{this, "Txt_Title"}, Txt_ItemDesc{this, "Txt_ItemDesc"};
  ChildArray<WS_Item> MakeCostItems{this, "Obj_MakeCostItems/WS_Item", 4};
  Child<Node> Obj_UnlockCondition{this, "Obj_UnlockCondition"};
  ChildArray<Text> Text_conditions{this, "Obj_UnlockCondition/Text_conditions", 4},
      Text_conditions_progress{this, "Obj_UnlockCondition/Text_conditions_progress", 4};
  Child<CButtonVok> Btn_Make{this, "Btn_Make"};
  Child<Text> Txt_Make{this, "Btn_Make/Text"};
};

// The id names both a formula and the item that it makes, and both rows must exist. If one is
// missing, the function returns before it changes anything, so the page keeps its previous
// contents.
void WS_FormulaDetailsPage::UpdateSelfUI(E_WORKSHOP_TYPE type, int id) {
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(id);
  const auto formula = CDT_Formula::Instance().GetItemByID(id);
  // "no details of this formula"
  if (!item) return Diagnostic::Error("WS_FormulaDetailsPage--获取不到id为{0}的配方详情", id);
  // "no such formula"
  if (!formula) return Diagnostic::Error("[WS_FormulaDetailsPage]无法得到正确的配方 MakeFormula{0}", id);
  Txt_Title->text = item->sName;
  Txt_ItemDesc->text = WithLineBreaks(std::string(item->sDec));

  // The state is read once and decides between the button and the list of conditions: a locked
  // formula shows the conditions, and the other two states show the button.
  const eFormulaState state = Shops().StateOf(type, *formula);
  const bool isLocked = state == eFormulaState::eLocked, isUnlocked = state == eFormulaState::eUnLocked;
  constexpr bool isTopLevel = false;  // a formula always has a price
  const bool canPay = ShowCost(MakeCostItems, Shops().PriceOf(type, *formula), isTopLevel);
  Btn_Make->SetEnable(canPay && !Shops().IsBusy());
  Btn_Make->GetNode().SetActive(!isLocked);
  // The own price is checked first: such a weapon is unlocked too, and would otherwise get the
  // text for making.
  Txt_Make->text = Shops().HasOwnPrice(type, *formula) ? "购买" : isUnlocked ? "制作" : "解锁";  // buy, make, unlock
  // The last argument is true for a formula that can be unlocked and false for one that is
  // unlocked already. It is fixed at this fill, so the request matches the text that the button
  // shows.
  Btn_Make->onClick = [=] { Shops().SendWorkshopMergerReq(type, id, !isUnlocked); };
  Obj_UnlockCondition->SetActive(isLocked);
  if (isLocked) ShowConditions(*formula);
}

void WS_FormulaDetailsPage::ShowConditions(const TFormula& formula) {
  const auto conditions = Shops().ConditionsOf(formula);
  for (std::size_t i = 0; i < Text_conditions.size(); ++i) {
    Text &text = Text_conditions[i], &progress = Text_conditions_progress[i];
    const bool isUsed = i < conditions.size() && conditions[i].level >= 1;  // level 0 needs nothing
    for (Text* const line : {&text, &progress}) line->GetNode().SetActive(isUsed);
    if (!isUsed) continue;
    const MakeCondition& condition = conditions[i];
    // A condition's id can mean a person or a workshop. This check has to come before the cast to
    // E_WORKSHOP_TYPE, which makes sense only for a workshop.
    if (NPCTask_Module::IsNPC(condition.id)) {
      const auto npc = CDTMgr::Instance().DT_NPC.GetItemByID(condition.id);
      // "{0} likes you at level {1}"
      text.text = Format("{0}好感度达到{1}级", npc ? npc->sRoleName : std::string_view(), condition.level);
    } else {
      // "{0} has level {1}"
      text.text = Format("{0}等级达到{1}级", WorkShop_Module::NameOf(E_WORKSHOP_TYPE(condition.id)), condition.level);
    }
    // A current level of 2 with 3 needed gives "(2/3)" in the colour for missing. Both 3 and 4
    // count as met.
    progress.text = Format("({0}/{1})", condition.current, condition.level);
    constexpr Color met{0.25f, 0.75f, 0.5f}, missing{0.32f, 0.49f, 0.58f};
    text.color = progress.color = condition.IsMet() ? met : missing;
  }
}

// --- the window

class WorkShop_Panel : public CPanelBase {
  enum Page { Level, Make };
  struct Tab : Component {
    void Show(bool isChosen) {
      constexpr Color chosen{0.65f, 0.3f, 0.09f}, other{0.26f, 0.44f, 0.53f};
      Maskjing->SetActive(isChosen);
      Label->color = isChosen ? chosen : other;
    }
    Child<CButtonVok> Btn{this};
    Child<Text> Label{this, "Text"};
    Child<Node> Maskjing{this, "Maskjing"};
  };

  void OnInitialize() override {
    Btn_PanelMask->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_WorkShopPanel); };
    Btn_LevelPage->Btn->onClick = [this] { ShowPage(Level); };
    Btn_MakePage->Btn->onClick = [this] { ShowPage(Make); };
    Btn_MakePage->Label->text = "配方";  // "formulas"
  }
  void OnOpen() override {
    // The type is read only on opening. The window stays with this workshop until it is opened
    // again, even if CurrentType changes meanwhile.
    type = Shops().GetModuleData().CurrentType;
    Btn_LevelPage->Label->text = WorkShop_Module::NameOf(type);
    page = Make;  // so that ShowPage(Level) resets the page
    ShowPage(Level);
  }
  void ShowPage(Page wanted) {
    // Stores the wanted page and compares the previous one with it. A click on the tab that is
    // already open therefore changes nothing and keeps the marked formula.
    if (std::exchange(page, wanted) == wanted) return;
    markedFormula = shownFormula = 0;
    // Both pages start from the same scroll position after a switch. The position where the player
    // left a page isn't kept.
    if (page == Level) {
      Panel_LevelPage->Scroll->Set({0, 1});
    } else {
      Panel_MakePage->Scroll->Set({0, 1});
    }
    FillLater();
  }
  // Only the two fields change here, and OnFill draws from them. A click moves the mark and the
  // details together. An item whose formula was newly unlocked moves only the mark, so the details
  // that the player is reading stay open.
  void OnControlNotify(const Notification& notification) override {
    if (notification.Name == N::Mode_WorkShop::WS_ClickedFormaItem)
      markedFormula = shownFormula = notification.Body.As<int>();
    // An item has arrived. -1: its formula was unlocked before, so the mark stays.
    if (notification.Name == N::Mode_WorkShop::WS_WorkshopMerger && notification.Body.As<int>() != -1)
      markedFormula = notification.Body.As<int>();
  }
  void OnFill() override {
    Btn_LevelPage->Show(page == Level);
    Btn_MakePage->Show(page == Make);
    Panel_LevelPage->GetNode().SetActive(page == Level);
    Panel_MakePage->GetNode().SetActive(page == Make);
    Panel_FormulaDetailsPage->GetNode().SetActive(page == Make && shownFormula != 0);
    // The formulas page and the details are hidden now, so they aren't filled. They get current
    // data when the player switches to them, because ShowPage asks for a new fill.
    if (page == Level) return Panel_LevelPage->UpdateSelfUI(type);
    Panel_MakePage->UpdateSelfUI(type, markedFormula);
    if (shownFormula != 0) Panel_FormulaDetailsPage->UpdateSelfUI(type, shownFormula);
  }

  Child<CButtonVok> Btn_PanelMask{this, "Btn_PanelMask"};
  Child<Tab> Btn_LevelPage{this, "Btn_LevelPage"}, Btn_MakePage{this, "Btn_MakePage"};
  Child<WS_LevelPage> Panel_LevelPage{this, "Panel_LevelPage"};
  Child<WS_MakePage> Panel_MakePage{this, "Panel_MakePage"};
  Child<WS_FormulaDetailsPage> Panel_FormulaDetailsPage{this, "Panel_FormulaDetailsPage"};
  E_WORKSHOP_TYPE type{};
  Page page = Level;
  int markedFormula = 0;  // the formula that is marked in the list; 0: none
  int shownFormula = 0;   // the formula whose details are shown; 0: none
};

void RegisterWorkShop(Windows& windows) {
  using M = N::Mode_WorkShop;
  // These events change what OnFill reads: levels and formulas, the chosen formula, and the items
  // and coins that decide whether a price can be paid. A new source of data for the window needs
  // its event in this list.
  windows.Add<WorkShop_Panel>(
      "WorkShop_Control", "WorkShop/WorkShop_Panel",
      {M::WS_GetWorkshopInfo, M::WS_ClickedFormaItem, M::WS_UpgradeWorkShop, M::WS_WorkshopMerger,
       N::Mode_WareHouse::WareHouse_ChangeItem, N::Player_Data::LumoCoinChange});
}
