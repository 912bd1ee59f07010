// The window of the trophies. The player gets them one after the other, for enough honour, and each adds bonuses.
#include "config/tables.h"
#include "config/tables/town.h"
#include "lobby/achievement/achievement_module.h"
#include "platform/text.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/ui_helpers.h"
#include "view/marl_game_view_mgr.h"

static Achievement_Module& Museum() { return Achievement_Module::GetModule(); }

namespace {

Ref<Sprite> TrophyIcon(int cup) { return MarlGameViewMgr::GetTrophyIcon(Format("icon_honor_{0:D2}", cup)); }
Ref<Material> IconMaterial(bool isOwned) { return isOwned ? nullptr : CButtonVok::GrayMaterial(); }

Ref<TCupInfo> FindOwnedCup(int cup) {  // null: the player doesn't have it
  const auto& owned = Museum().GetModuleData().CupInfoList;
  const auto found = std::ranges::find(owned, cup, [](const auto& info) { return info->iCupID; });
  return found == owned.end() ? nullptr : *found;
}

// --- bonuses

// Adds up the bonuses of several trophies, by their kinds.
class Bonuses {
 public:
  void Add(std::string_view cell);         // TCup::sValue, such as "Speed% + 5"
  std::vector<std::string> Lines() const;  // such as "移速增加+5%" (speed). Kinds without a text are left out

 private:
  std::vector<std::pair<std::string, int>> totals;  // by kind, in the order in which the kinds were added
};

void Bonuses::Add(std::string_view cell) {
  const auto words = Split(cell, ' ');
  if (words.size() < 3) return;
  const std::string_view kind = words[0], sign = words[1];
  const auto number = ParseInt(words[2]);
  if (!number) return;
  auto total = std::ranges::find(totals, kind, [](const auto& entry) { return std::string_view(entry.first); });
  if (total == totals.end()) total = totals.emplace(totals.end(), kind, 0);
  total->second += sign == "-" ? -*number : *number;
}

std::vector<std::string> Bonuses::Lines() const {
  // The texts mean speed, faster growth of crops, and more fruits.
  static const std::map<std::string, const char*> labels = {
      {"Speed%", "移速增加"}, {"GrowSpeed%", "农作物生长速度加快"}, {"FruitNum", "农作物果实增加"}};
  std::vector<std::string> lines;
  for (const auto& [kind, total] : totals) {
    const auto label = labels.find(kind);
    if (label == labels.end()) continue;
    const char* const sign = total < 0 ? "-" : "+";
    const char* const unit = kind.find('%') != std::string::npos ? "%" : "";
    lines.push_back(Format("{0}{1}{2}{3}", label->second, sign, std::abs(total), unit));
  }
  return lines;
}

std::vector<std::string> OwnedBonusLines() {  // the bonuses of all trophies that the player has
  Bonuses bonuses;
  for (const auto& cup : Museum().GetModuleData().CupInfoList) {
    if (const auto row = CDTMgr::Instance().DT_Cup.GetItemByID(cup->iCupID)) bonuses.Add(row->sValue);
  }
  return bonuses.Lines();
}

using BonusLines = ChildArray<Text>;
void ShowBonuses(const BonusLines& lines, const std::vector<std::string>& texts, Color color, const char* ending = "") {
  for (std::size_t i = 0; i < lines.size(); ++i) {
    lines[i].text = i < texts.size() ? texts[i] + ending : "";
    lines[i].color = color;
  }
}

// --- the window

struct TrophyPanel_Item : Component {  // a trophy in the list
  Child<CButtonVok> SelfBtn{this};
  Child<Image> Icon{this, "Icon"};
  Child<Text> Name{this, "Name"};
  Child<Node> UnActive{this, "UnActive"}, Actived{this, "Actived"};  // for a trophy to come; for an owned one
  Child<Node> RedPoint{this, "RedPoint"};                            // the player can take it now
  Child<Text> Time{this, "Actived/Time"}, Condition{this, "UnActive/Condition"},
      NumberValue{this, "UnActive/NumberValue"};

  void Show(const TCup& cup) {
    const Ref<TCupInfo> owned = FindOwnedCup(cup.iID);
    Name->text = cup.sTitle;
    Icon->sprite = TrophyIcon(cup.iID);
    Icon->material = IconMaterial(bool(owned));
    Actived->SetActive(bool(owned));
    UnActive->SetActive(!owned);
    RedPoint->SetActive(Museum().CanActivateCup(cup));
    if (owned) Time->text = Achievement_Module::StarTime(owned->iGetTime) + "获得";  // "2021.03.07 achieved"
    Condition->text = Format("荣耀值达成{0}获得", cup.iHonorValue);                  // "for {0} honour"
    NumberValue->text = Format("{0}/{1}", Museum().GetModuleData().HonorValue, cup.iHonorValue);
  }
};

class TrophyPanel_Panel : public CPanelBase {
  Child<Image> Bg{this, "Bg"};
  Child<CButtonVok> BackBtn{this, "BackBtn", "返回"};  // "back"
  Child<ScrollRect> list{this, "list"};
  Child<LayoutGroup> content{this, "list/content"};
  ChildList<TrophyPanel_Item> mItems{this, "list/content/trophy"};

  // --- the details of a trophy, over the list
  Child<RaycastImage> Details{this, "Details"};
  Child<Text> DetailsName{this, "Details/DetailsName"}, DetailsCondition{this, "Details/DetailsCondition"};
  Child<Image> DetailsIcon{this, "Details/DetailsIcon"};
  Child<Image> DetailsTrophiesSit{this, "Details/DetailsTrophiesSit"};  // the pedestal
  BonusLines Details_AdditionValue{this, "Details/Details_AdditionValue/line", 3};
  Child<CButtonVok> BtnDetailsUpgrade{this, "Details/BtnDetailsUpgrade", "激活"};  // "activate": takes the trophy
  Child<CButtonVok> BtnDetailsConfirm{this, "Details/BtnDetailsConfirm", "确定"};  // "OK"
  Child<CButtonVok> BtnDetailsClose{this, "Details/BtnDetailsClose", "关闭"};      // "close"
  int CurrID = 0;  // the trophy with the details; 0: none

  // --- what a trophy brings that the player has just taken
  Child<RaycastImage> UpAnimation{this, "UpAnimation"};
  Child<Image> UpPanel_oldIcon{this, "UpAnimation/UpPanel_oldIcon"},
      UpPanel_newIcon{this, "UpAnimation/UpPanel_newIcon"};
  BonusLines Up_AdditionValue{this, "UpAnimation/Up_AdditionValue/line", 3};
  Child<CButtonVok> BtnCloseUpAnimation{this, "UpAnimation/BtnCloseUpAnimation", "收下"};  // "accept"

  void OnInitialize() override;
  void OnOpen() override {
    CloseDetails();
    UpAnimation->GetNode().SetActive(false);
  }
  void OnControlNotify(const Notification& notification) override {
    if (notification.Name == N::Mode_Achievement::Achievement_ActivateCup) PlayUpgradeAnimation();
  }
  void ShowDetails(int cup) {
    CurrID = cup;
    FillLater();
  }
  void CloseDetails() { ShowDetails(0); }
  void OnFill() override;
  void FillDetails(const TCup& cup);
  void PlayUpgradeAnimation();
};

void TrophyPanel_Panel::OnInitialize() {
  BackBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_TrophyPanel); };
  BtnDetailsConfirm->onClick = BtnDetailsClose->onClick = [this] { CloseDetails(); };
  BtnDetailsUpgrade->onClick = [this] {
    Museum().SendActivateCupReq(CurrID);
    CloseDetails();
  };
  BtnCloseUpAnimation->onClick = [this] { UpAnimation->GetNode().SetActive(false); };
}

void TrophyPanel_Panel::OnFill() {
  const auto cups = CDTMgr::Instance().DT_Cup.GetAllItems();
  mItems.Fill(cups, KeyedBy(&TCup::iID), [this](TrophyPanel_Item& line, const TCup& cup) {
    line.Show(cup);
    line.SelfBtn->onClick = [this, id = cup.iID] { ShowDetails(id); };
  });
  const auto detailedCup = CurrID == 0 ? nullptr : CDTMgr::Instance().DT_Cup.GetItemByID(CurrID);
  Details->GetNode().SetActive(bool(detailedCup));
  Bg->SetEnabled(!detailedCup);
  if (detailedCup) FillDetails(*detailedCup);
}

// For a trophy that the player has, the details show the bonuses of all his trophies together.
void TrophyPanel_Panel::FillDetails(const TCup& cup) {
  constexpr Color blue{0.3f, 0.45f, 0.55f}, gray{0.5f, 0.5f, 0.5f};
  const Ref<TCupInfo> owned = FindOwnedCup(cup.iID);
  const bool canUpgrade = Museum().CanActivateCup(cup);
  DetailsName->text = cup.sTitle;
  DetailsIcon->sprite = TrophyIcon(cup.iID);
  DetailsIcon->material = DetailsTrophiesSit->material = IconMaterial(bool(owned));
  BtnDetailsUpgrade->GetNode().SetActive(canUpgrade);
  BtnDetailsConfirm->GetNode().SetActive(!canUpgrade);
  DetailsCondition->color = owned ? blue : gray;
  if (owned) {
    DetailsCondition->text = Achievement_Module::StarTime(owned->iGetTime) + "获得";  // "2021.03.07 achieved"
    return ShowBonuses(Details_AdditionValue, OwnedBonusLines(), blue, "(已获得)");   // "(achieved)"
  }
  // "for {0} honour ({1}/{0})"
  DetailsCondition->text = Format("荣耀值达成{0}获得({1}/{0})", cup.iHonorValue, Museum().GetModuleData().HonorValue);
  Bonuses bonuses;
  bonuses.Add(cup.sValue);
  ShowBonuses(Details_AdditionValue, bonuses.Lines(), gray);
}

void TrophyPanel_Panel::PlayUpgradeAnimation() {
  const int highest = Museum().GetMaxActivedAchiId();
  UpAnimation->GetNode().SetActive(true);
  UpPanel_newIcon->sprite = TrophyIcon(highest);
  UpPanel_oldIcon->sprite = TrophyIcon(highest - 1);
  constexpr Color white;
  ShowBonuses(Up_AdditionValue, OwnedBonusLines(), white);
}

}  // namespace

void RegisterTrophies(Windows& windows) {
  using Notifications = N::Mode_Achievement;
  windows.Add<TrophyPanel_Panel>("TrophyPanel_Control", "TrophyPanel/TrophyPanel_Panel",
                                 {Notifications::Achievement_ActivateAchie, Notifications::Achievement_ActivateCup,
                                  Notifications::Achievement_GetHonorAward});
}
