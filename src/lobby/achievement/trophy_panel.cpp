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

Ref<Sprite> IconOf(int cup) { return MarlGameViewMgr::GetTrophyIcon(Format("icon_honor_{0:D2}", cup)); }
Ref<Material> IconMaterial(bool isOwned) { return isOwned ? nullptr : CButtonVok::GrayMaterial(); }

Ref<TCupInfo> FindOwnedCup(int cup) {  // null: the player doesn't have it
  const auto& owned = Museum().GetModuleData().CupInfoList;
  const auto found = std::ranges::find(owned, cup, [](const auto& one) { return one->iCupID; });
  return found == owned.end() ? nullptr : *found;
}

// --- bonuses

// Adds up the bonuses of several trophies, by their kinds.
class Bonuses {
 public:
  void Add(std::string_view text);         // a cell such as "Speed% + 5"
  std::vector<std::string> Lines() const;  // texts for the player, without kinds that have no text

 private:
  std::vector<std::pair<std::string, int>> totals;  // in the order in which they were added
};

void Bonuses::Add(std::string_view text) {
  const auto words = Split(text, ' ');
  const auto number = words.size() > 2 ? ParseInt(words[2]) : std::nullopt;
  if (!number) return;
  auto total = std::ranges::find(totals, words[0], [](const auto& one) { return std::string_view(one.first); });
  if (total == totals.end()) total = totals.emplace(totals.end(), words[0], 0);
  total->second += words[1] == "-" ? -*number : *number;
}

std::vector<std::string> Bonuses::Lines() const {
  // Two kinds have the same text, as the game has it.
  static const std::map<std::string, const char*> labels = {
      {"Speed%", "移速增加"}, {"GrowSpeed%", "农作物生长速度加快"}, {"FruitNum", "农作物生长速度加快"}};
  std::vector<std::string> lines;
  for (const auto& [key, total] : totals) {
    const auto label = labels.find(key);
    if (label == labels.end()) continue;
    lines.push_back(Format("{0}{1}{2}{3}", label->second, total < 0 ? "-" : "+", std::abs(total),
                           key.find('%') == std::string::npos ? "" : "%"));
  }
  return lines;
}

std::vector<std::string> AllBonuses() {
  Bonuses all;
  for (const auto& cup : Museum().GetModuleData().CupInfoList) {
    if (const auto row = CDTMgr::Instance().DT_Cup.GetItemByID(cup->iCupID)) all.Add(row->sValue);
  }
  return all.Lines();
}

using BonusLines = ChildArray<Text>;
void Show(const BonusLines& lines, const std::vector<std::string>& texts, Color color, const char* ending = "") {
  for (std::size_t i = 0; i < lines.size(); ++i) {
    lines[i].text = i < texts.size() ? texts[i] + ending : "";
    lines[i].color = color;
  }
}

// --- the window

struct TrophyPanel_Item : Component {  // a trophy in the list
  Child<CButtonVok> SelfBtn{this, ""};
  Child<Image> Icon{this, "Icon"};
  Child<Text> Name{this, "Name"};
  Child<Node> UnActive{this, "UnActive"}, Actived{this, "Actived"}, RedPoint{this, "RedPoint"};
  Child<Text> Time{this, "Actived/Time"}, Condition{this, "UnActive/Condition"},
      NumberValue{this, "UnActive/NumberValue"};

  void Show(const TCup& cup) {
    const Ref<TCupInfo> owned = FindOwnedCup(cup.iID);
    Name->text = cup.sTitle;
    Icon->sprite = IconOf(cup.iID);
    Icon->material = IconMaterial(bool(owned));
    Actived->SetActive(bool(owned));
    UnActive->SetActive(!owned);
    RedPoint->SetActive(Museum().CanActivateCup(cup));
    if (owned) Time->text = Achievement_Module::StarTime(owned->iGetTime) + "获得";
    Condition->text = Format("荣耀值达成{0}获得", cup.iHonorValue);
    NumberValue->text = Format("{0}/{1}", Museum().GetModuleData().HonorValue, cup.iHonorValue);
  }
};

class TrophyPanel_Panel : public CPanelBase {
  Child<Image> Bg{this, "Bg"};
  Child<CButtonVok> BackBtn{this, "BackBtn", "返回"};
  Child<ScrollRect> list{this, "own:list"};
  Child<LayoutGroup> content{this, "own:list/own:content"};
  ChildList<TrophyPanel_Item> mItems{this, "own:list/own:content/own:trophy"};

  Child<RaycastImage> Details{this, "Details"};
  Child<Text> DetailsName{this, "Details/DetailsName"}, DetailsCondition{this, "Details/DetailsCondition"};
  Child<Image> DetailsIcon{this, "Details/DetailsIcon"}, DetailsTrophiesSit{this, "Details/DetailsTrophiesSit"};
  BonusLines Details_AdditionValue{this, "Details/Details_AdditionValue/line", 3};
  Child<CButtonVok> BtnDetailsUpgrade{this, "Details/BtnDetailsUpgrade", "激活"},
      BtnDetailsConfirm{this, "Details/BtnDetailsConfirm", "确定"},
      BtnDetailsClose{this, "Details/BtnDetailsClose", "关闭"};

  Child<RaycastImage> UpAnimation{this, "UpAnimation"};
  Child<Image> UpPanel_oldIcon{this, "UpAnimation/UpPanel_oldIcon"},
      UpPanel_newIcon{this, "UpAnimation/UpPanel_newIcon"};
  BonusLines Up_AdditionValue{this, "UpAnimation/Up_AdditionValue/line", 3};
  Child<CButtonVok> BtnCloseUpAnimation{this, "UpAnimation/BtnCloseUpAnimation", "收下"};
  int CurrID = 0;  // the trophy with the details; 0: none

  void OnInitialize() override;
  void OnOpen() override {
    ShowDetails(0);
    UpAnimation->GetNode().SetActive(false);
  }
  void OnControlNotify(const Notification& news) override {
    if (news.Name == N::Mode_Achievement::Achievement_ActivateCup) PlayUpgradeAnimation();
  }
  void ShowDetails(int cup) {
    CurrID = cup;
    FillLater();
  }
  void OnFill() override;
  void FillDetails(const TCup& cup);
  void PlayUpgradeAnimation();
};

void TrophyPanel_Panel::OnInitialize() {
  BackBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_TrophyPanel); };
  BtnDetailsConfirm->onClick = BtnDetailsClose->onClick = [this] { ShowDetails(0); };
  BtnDetailsUpgrade->onClick = [this] {
    Museum().SendActivateCupReq(CurrID);
    ShowDetails(0);
  };
  BtnCloseUpAnimation->onClick = [this] { UpAnimation->GetNode().SetActive(false); };
}

void TrophyPanel_Panel::OnFill() {
  mItems.Fill(CDTMgr::Instance().DT_Cup.GetAllItems(), &TCup::iID, [this](TrophyPanel_Item& line, const TCup& cup) {
    line.Show(cup);
    line.SelfBtn->onClick = [this, id = cup.iID] { ShowDetails(id); };
  });
  const auto cup = CurrID == 0 ? nullptr : CDTMgr::Instance().DT_Cup.GetItemByID(CurrID);
  Details->GetNode().SetActive(bool(cup));
  Bg->SetEnabled(!cup);
  if (cup) FillDetails(*cup);
}

// For a trophy that the player has, the details show the bonuses of all his trophies together.
void TrophyPanel_Panel::FillDetails(const TCup& cup) {
  constexpr Color blue{0.3f, 0.45f, 0.55f}, gray{0.5f, 0.5f, 0.5f};
  const Ref<TCupInfo> owned = FindOwnedCup(cup.iID);
  const bool canUpgrade = Museum().CanActivateCup(cup);
  DetailsName->text = cup.sTitle;
  DetailsIcon->sprite = IconOf(cup.iID);
  DetailsIcon->material = DetailsTrophiesSit->material = IconMaterial(bool(owned));
  BtnDetailsUpgrade->GetNode().SetActive(canUpgrade);
  BtnDetailsConfirm->GetNode().SetActive(!canUpgrade);
  DetailsCondition->color = owned ? blue : gray;
  if (owned) {
    DetailsCondition->text = Achievement_Module::StarTime(owned->iGetTime) + "获得";
    return Show(Details_AdditionValue, AllBonuses(), blue, "(已获得)");
  }
  DetailsCondition->text = Format("荣耀值达成{0}获得({1}/{0})", cup.iHonorValue, Museum().GetModuleData().HonorValue);
  Bonuses own;
  own.Add(cup.sValue);
  Show(Details_AdditionValue, own.Lines(), gray);
}

void TrophyPanel_Panel::PlayUpgradeAnimation() {
  const int highest = Museum().GetMaxActivedAchiId();
  UpAnimation->GetNode().SetActive(true);
  UpPanel_newIcon->sprite = IconOf(highest);
  UpPanel_oldIcon->sprite = IconOf(highest - 1);
  Show(Up_AdditionValue, AllBonuses(), {});
}

}  // namespace

void RegisterTrophies(Windows& windows) {
  using Notifications = N::Mode_Achievement;
  windows.Add<TrophyPanel_Panel>("TrophyPanel_Control", "TrophyPanel/TrophyPanel_Panel",
                                 {Notifications::Achievement_ActivateAchie, Notifications::Achievement_ActivateCup,
                                  Notifications::Achievement_GetHonorAward});
}
