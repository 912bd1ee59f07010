// The museum's windows: the list of achievements, the awards for honour, the details of an achievement, its reward, and
// the hint that one can be claimed.
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/achievement/achievement_tabs.h"
#include "lobby/login/login_module.h"
#include "lobby/reward/reward_cells.h"
#include "lobby/services/ads.h"
#include "platform/engine/renderer.h"
#include "platform/text.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"
#include "view/marl_game_view_mgr.h"

using Notifications = N::Mode_Achievement;

static Achievement_Module& Museum() { return Achievement_Module::GetModule(); }
// During a visit this is the friend's museum, so what the windows read through it is the friend's
// too. Code that must act on the player's own museum goes through OwnMuseum().
static Achievement_Module::ModuleData& MuseumData() { return Museum().GetModuleData(); }
static void CloseWindow(PanelType window) { App_Panel::Instance().CloseWindow(window); }

// --- categories

void AchievementTabs::Awake() {
  row->axis = LayoutAxis::Horizontal;
  for (std::size_t i = 0; i < tabs.size(); ++i) {
    // The position of a tab is the category it stands for, and the handler keeps its own copy of
    // it, since clicks come long after the loop.
    tabs[i].button->onClick = [this, i] { Choose(int(i)); };
    tabs[i].GetNode().SetActive(i == all);  // the others appear below, if the tables have their category
  }
  tabs[all].label->text = "全部";  // "all"
  for (const TAchiType& category : CDTMgr::Instance().DT_AchiType.GetAllBy()) {
    // The ID serves as an index into the tabs, so one without a tab must be dropped here. With 6
    // tabs, IDs 1 to 5 get a label; 0 would overwrite the first tab, and 6 would reach past the
    // end.
    if (category.iTypeID < 1 || category.iTypeID >= int(tabs.size())) continue;
    Tab& tab = tabs[std::size_t(category.iTypeID)];
    tab.label->text = category.sTypeName;
    tab.GetNode().SetActive(true);
  }
}

// Stores the choice, repaints the tabs, then calls onChosen. The choice must be stored first, so
// that the callback already works with the new category. Without a callback, only the look
// changes.
void AchievementTabs::Choose(int category) {
  chosen = category;
  for (std::size_t i = 0; i < tabs.size(); ++i) {
    constexpr Color selected{0.2f, 0.6f, 0.9f}, other;
    const bool isChosen = int(i) == category;
    tabs[i].mark->SetEnabled(isChosen);
    tabs[i].label->color = isChosen ? selected : other;
  }
  if (onChosen) onChosen();
}

namespace {

// An icon looks dark until the player has claimed its achievement.
Color IconColor(const AchievementStruct& achievement) {
  constexpr Color normal, shadow{0, 0, 0, 0.5f};
  return achievement.IsActivated() ? normal : shadow;
}

// --- awards for honour

struct HonorReward : Component {  // one item of an award
  Child<Image> Icon{this, "Icon"};
  Child<Text> Number{this, "Number"};
};

// A row has three looks. Claimed: the badge replaces the button. Reached: the button says "claim".
// Not reached: the button stays, grey. With 80 honour, an unclaimed award for 100 is of the third
// kind.
struct Achievement_AwardItem : Component {  // an award in the list
  Child<Text> textReachCondition{this, "textReachCondition"};
  Child<CButtonVok> btnGetAward{this, "btnGetAward"};
  Child<Text> label{this, "btnGetAward/Text"};
  Child<Node> haveGotAward{this, "haveGotAward", "已领取"};  // "claimed"
  ChildArray<HonorReward> AwardItems{this, "AwardItems/item", 4};

  void Show(const THonorValue& award) {
    const bool isClaimed = MuseumData().IsClaimed(award), isReached = MuseumData().IsReached(award);
    textReachCondition->text = Format("荣耀值达成<color=orange>{0}</color>点", award.iHonorValue);  // "for {0} honour"
    haveGotAward->SetActive(isClaimed);
    btnGetAward->GetNode().SetActive(!isClaimed);
    label->text = isReached ? "领取" : "未达成";  // "claim", "not reached"
    // Without enough honour, the grey button still works: the server's refusal then tells why.
    btnGetAward->SetEnabledLook(isReached && !Museum().IsBeingClaimed(award.iID));
    // The click comes after Show has returned, so the handler keeps the ID and not the reference
    // to the award.
    btnGetAward->onClick = [id = award.iID] { Museum().SendGetHonorAwardReq(id); };
    const Rewards rewards = RewardsOf(award.sReward);
    // The loop runs over the cells and not over the rewards: for 2 rewards, the last 2 of the 4
    // cells are hidden, which also clears what an earlier fill left there. Rewards after the
    // fourth are not shown. A reward without display data hides its own cell and leaves a gap.
    for (std::size_t i = 0; i < AwardItems.size(); ++i) {
      const auto display = i < rewards.size() ? GetRewardDisplay(rewards[i]) : std::nullopt;
      AwardItems[i].GetNode().SetActive(bool(display));
      if (!display) continue;
      AwardItems[i].Icon->sprite = display->icon;
      AwardItems[i].Number->text = std::to_string(rewards[i].ItemCount);
    }
  }
};

// old name: AwardAchie_Panel
class HonourAwardsPanel : public CPanelBase {  // the list of all awards
  Child<ScrollRect> list{this, "list"};
  Child<LayoutGroup> content{this, "list/content"};
  ChildList<Achievement_AwardItem> awards{this, "list/content/award"};
  Child<CButtonVok> BackBtn{this, "BackBtn", "返回"};

  void OnInitialize() override {
    BackBtn->onClick = [] { CloseWindow(PanelType::WindowID_AwardAchie); };
  }
  void OnFill() override {
    // The module sets the order: claimable awards first, then those not reached, then the claimed
    // ones. A claimed award therefore moves down at the next fill.
    awards.Fill(MuseumData().GetSortedAwards(), KeyedBy(&THonorValue::iID), &Achievement_AwardItem::Show);
  }
};

// --- all achievements

struct Achievement_Item : Component {  // an achievement in the list
  Child<CButtonVok> Btn{this};
  Child<Image> background{this}, Icon{this, "Icon"};
  Child<Text> Name{this, "Name"};
  Child<Node> TimeObj{this, "TimeObj"}, HomObj{this, "HomObj"};  // if the achievement is claimed; if not
  Child<Node> Dot{this, "Dot"};                                  // the player can claim it
  Child<Text> GetTime{this, "TimeObj/GetTime"};
  Child<Text> Condition{this, "HomObj/Condition"}, Schedule{this, "HomObj/Schedule"};  // Schedule: the progress

  // The achievement must have its row of the tables, as mAchiCfg is used unchecked.
  // Achievement_Panel::OnFill leaves out those without one.
  void Show(const AchievementStruct& achievement) {
    const TMuseum& row = *achievement.mAchiCfg;
    const bool isClaimed = achievement.IsActivated();
    Name->text = row.sTitle;
    background->sprite = MarlGameViewMgr::GetGrayIsWhite("Grid_white");
    Icon->sprite = MarlGameViewMgr::GetAchievementIcon(row.sIcon);
    Icon->color = IconColor(achievement);
    Dot->SetActive(achievement.CanGet);
    TimeObj->SetActive(isClaimed);
    HomObj->SetActive(!isClaimed);
    // This is also set for an unclaimed achievement, whose time is not above 0, but TimeObj is
    // hidden then and the text is not seen.
    GetTime->text = Achievement_Module::StarTime(achievement.mAchiInfo->iGetTime) + "获取";  // "2021.03.07 achieved"
    Condition->text = row.sDes;
    const int goal = row.iConditionValue;
    // A claimable achievement shows its goal as its progress, so a count beyond the goal doesn't
    // appear: with a goal of 10, progress 4 gives (4/10), and a claimable one with 13 gives
    // (10/10).
    Schedule->text = Format("({0}/{1})", achievement.CanGet ? goal : achievement.mAchiInfo->iProgress, goal);
    // ShowWindow carries no ID, so the notification brings it. The details window keeps it as
    // CurrItemId and looks the achievement up again when it fills.
    Btn->onClick = [id = achievement.mAchiId] {
      App_Panel::Instance().ShowWindow(PanelType::WindowID_DesPanelAchieve);
      CUIFrame::SendNotification(Notifications::Achievement_DesPanel, id);
    };
  }
};

// The main window joins two things: the next award for honour with its two claim buttons, and the
// list of achievements, filtered by the chosen tab. Both are rebuilt from the module's data in
// OnFill, and the buttons only send requests.
class Achievement_Panel : public CPanelBase {
  Child<Text> PlayerName{this, "PlayerName"}, PlayerID{this, "PlayerID"}, HonorValue{this, "HonorValue"};
  // --- the next award for honour
  Child<Text> AwardText{this, "AwardText"};
  Child<RewardCells> AwardObj{this, "AwardObj"};
  Child<CButtonVok> GetAwardBtn{this, "GetAwardBtn", "领取奖励"};              // "claim the award"
  Child<CButtonVok> GetAwardDoubleBtn{this, "GetAwardDoubleBtn", "双倍领取"};  // "claim it twice", for an ad
  // --- other windows
  Child<CButtonVok> AwardListBtn{this, "AwardListBtn", "荣耀奖励"};  // "awards for honour"
  Child<CButtonVok> ShowBtn{this, "ShowBtn", "成就展示"};            // "showcase"
  Child<CButtonVok> BackBtn{this, "BackBtn", "返回"};                // "back"
  // --- the list
  Child<AchievementTabs> BtnObj{this, "BtnObj"};
  Child<ScrollRect> list{this, "list"};
  Child<LayoutGroup> content{this, "list/content"};
  ChildList<Achievement_Item> mItems{this, "list/content/achievement"};

  void OnInitialize() override;
  void OnOpen() override {
    // Each opening starts with the full list. Through onChosen, which OnInitialize must have set
    // before, this also asks for a fill.
    BtnObj->Choose(AchievementTabs::all);
    // Asks for the ad when the window opens, ahead of a click on the double button.
    RIZeRezeded::LoadAd(QVAdTypeEnum::Reward);  // RIZeRezeded: the ads
  }
  void OnFill() override;
  static Row<THonorValue> ClaimableAward() {  // the next award; null: the player can't claim it now
    const auto award = MuseumData().NextAward();
    // The null check must come first, as the other two use the row. A requested award counts as
    // not claimable until its reply comes, which keeps a second click from sending the request
    // again.
    return award && MuseumData().IsReached(*award) && !Museum().IsBeingClaimed(award->iID) ? award : nullptr;
  }
};

void Achievement_Panel::OnInitialize() {
  BackBtn->onClick = [] { CloseWindow(PanelType::WindowID_AchievementPanel); };
  AwardListBtn->onClick = [] { App_Panel::Instance().ShowWindow(PanelType::WindowID_AwardAchie); };
  ShowBtn->onClick = [] { App_Panel::Instance().ShowWindow(PanelType::WindowID_ShowAchie); };
  // A tab doesn't touch the list itself: it asks for a fill, and OnFill then asks the tabs which
  // achievements belong to the choice.
  BtnObj->onChosen = [this] { FillLater(); };
  // The award is looked up at the click and not remembered from the last fill, since a claim may
  // have started in between. The grey look alone doesn't stop a click; the null result does, and
  // nothing is sent.
  GetAwardBtn->onClick = [] {
    if (const auto award = ClaimableAward()) Museum().SendGetHonorAwardReq(award->iID);
  };
  GetAwardDoubleBtn->onClick = [] {
    const auto award = ClaimableAward();
    if (!award) return;
    // The callback keeps the award for which the player started the ad. Looking up the next award
    // after the ad could give a different one.
    ClaimAfterAd(AdSituationEnum::Achievement, [award] {
      constexpr bool hasWatchedAd = true;
      // The award may have been claimed while the ad ran, so this is checked again. It asks the
      // player's own museum, because MuseumData() itself would answer for the friend during a
      // visit.
      if (!MuseumData().OwnMuseum().IsClaimed(*award)) Museum().SendGetHonorAwardReq(award->iID, hasWatchedAd);
    });
  };
}

void Achievement_Panel::OnFill() {
  // Texts here understand tags such as <color>, so a name that contains one must be escaped to
  // appear as it was typed.
  PlayerName->text = EscapeTags(Login_Module::GetModule().PlayerName());
  PlayerID->text = Format("ID:{0}", Login_Module::Uin.load());
  std::vector<AchievementStruct> shown;
  // Keeps the module's order, so the latest claimed achievements come first and the claimable ones
  // follow. The row is checked before Shows, which needs it.
  for (const AchievementStruct& achievement : MuseumData().totalAchiList) {
    if (achievement.mAchiCfg && BtnObj->Shows(*achievement.mAchiCfg)) shown.push_back(achievement);
  }
  mItems.Fill(shown, KeyedBy(&AchievementStruct::mAchiId), &Achievement_Item::Show);

  HonorValue->text = std::to_string(MuseumData().HonorValue);
  // Null means that every award is claimed. Then the button says so and turns grey, and the double
  // button disappears.
  const auto nextAward = MuseumData().NextAward();
  SetLabel(GetAwardBtn->GetNode(), nextAward ? "领取奖励" : "已领取");  // "claim the award", "claimed"
  GetAwardBtn->SetEnabledLook(bool(ClaimableAward()));
  GetAwardDoubleBtn->GetNode().SetActive(bool(ClaimableAward()));
  const auto allAwards = CDTMgr::Instance().DT_HonorValue.GetAllItems();
  // With an empty table there is nothing to fall back on, and size() - 1 below would wrap around
  // to a huge index.
  if (allAwards.empty()) return;
  // Once all awards are claimed, the table's last one stays on display: with awards for 100, 200
  // and 300, the text remains that for 300.
  const THonorValue& award = nextAward ? *nextAward : allAwards[allAwards.size() - 1];
  AwardText->text = Format("达到{0}点奖励", award.iHonorValue);               // "award for {0} honour"
  AwardObj->Show(RewardsOf(award.sReward), "[成就]没有找到正确的道具配置 ");  // for the log: "the tables lack item …"
}

// --- one achievement

// old name: DesPanelAchie_Panel
class AchievementDetailsPanel : public CPanelBase {  // the details, from which the player claims the achievement
  Child<Text> ParticularsName{this, "ParticularsName"};
  Child<Text> TimeIsValue{this, "TimeIsValue"};                            // when it was claimed, or else its condition
  Child<Image> Trophy{this, "Trophy"}, TrophiesSit{this, "TrophiesSit"};   // the icon, its pedestal
  Child<Node> Acquire{this, "Acquire"}, IsNoAcquire{this, "IsNoAcquire"};  // claimable; not claimable
  Child<CButtonVok> Upgrade{this, "Acquire/Upgrade", "激活"}, Confirm{this, "Confirm", "确定"};  // "activate", "OK"
  ChildArray<Text> AdditionValue{this, "AdditionValue/line", 4};                                 // the reward's items
  // Stays 0 until the first notification, and later keeps the last ID, so a fill without a new
  // notification shows the same achievement.
  int CurrItemId = 0;                                                                            // the achievement

  void OnInitialize() override {
    Confirm->onClick = [] { CloseWindow(PanelType::WindowID_DesPanelAchieve); };
    Upgrade->onClick = [this] {
      // The window closes without waiting for the reply. The button lies under Acquire, which
      // OnFill shows only for a claimable achievement.
      Museum().SendActivateAchiReq(CurrItemId);
      CloseWindow(PanelType::WindowID_DesPanelAchieve);
    };
  }
  void OnControlNotify(const Notification& notification) override {
    // The type is checked before As<int>() reads the body; another notification or another type of
    // body leaves the ID as it was.
    if (notification.Name == Notifications::Achievement_DesPanel && notification.Body.Is<int>())
      CurrItemId = notification.Body.As<int>();
  }
  void OnFill() override;
};

void AchievementDetailsPanel::OnFill() {
  // The lines are emptied before the early return and before the loop, which may fill only some of
  // them. Otherwise the reward of the achievement seen before would remain.
  for (std::size_t i = 0; i < AdditionValue.size(); ++i) AdditionValue[i].text = "";
  const AchievementStruct* const achievement = MuseumData().Find(CurrItemId);
  const bool canClaim = achievement && achievement->CanGet;
  // Set before the early return, so that an unknown achievement offers no claim button.
  Acquire->SetActive(canClaim);
  IsNoAcquire->SetActive(!canClaim);
  if (!achievement || !achievement->mAchiCfg) return;
  const TMuseum& row = *achievement->mAchiCfg;
  const TAchiInfo& info = *achievement->mAchiInfo;
  ParticularsName->text = row.sTitle;
  Trophy->sprite = MarlGameViewMgr::GetAchievementIcon(row.sIcon);
  Trophy->color = TrophiesSit->color = IconColor(*achievement);
  TimeIsValue->text = achievement->IsActivated()
                          ? Achievement_Module::StarTime(info.iGetTime) + "获得"  // "2021.03.07 achieved"
                          : Format("{0}({1}/{2})", row.sDes, info.iProgress, row.iConditionValue);
  const Rewards rewards = RewardsOf(row.sReward);
  // The shorter of the two lengths is the limit: 2 rewards fill 2 lines, and 6 rewards fill 4. A
  // reward without display data leaves its line empty.
  for (std::size_t i = 0; i < std::min(rewards.size(), AdditionValue.size()); ++i) {
    if (const auto display = GetRewardDisplay(rewards[i]))
      AdditionValue[i].text = Format("{0}:{1}", display->name, rewards[i].ItemCount);
  }
}

// old name: ActivateAchie_Panel
class ClaimedRewardPanel : public CPanelBase {  // the reward of an achievement that was just claimed
  Child<Image> Icon{this, "Icon"};
  Child<RewardCells> PropTransform{this, "PropTransform"};
  Child<CButtonVok> BackBtn{this, "BackBtn", "返回"};

  void OnInitialize() override {
    BackBtn->onClick = [] { CloseWindow(PanelType::WindowID_ActivateAchieve); };
  }
  void OnFill() override {
    // Without a row in the tables, the icon keeps its former picture, but the reward below is
    // still shown.
    if (const auto row = CDTMgr::Instance().DT_Museum.GetItemByID(MuseumData().activateAchiID))
      Icon->sprite = MarlGameViewMgr::GetAchievementIcon(row->sIcon);
    const char* const missing = "[激活奖励弹窗]没有找到正确的道具配置 ";  // for the log: "the tables lack item …"
    // Takes the reward recorded with the claim, and not the one that the tables promise for the
    // achievement.
    PropTransform->Show(RewardsOf(MuseumData().activateAchiItemList), missing);
  }
};

class HonourHin_Panel : public CPanelBase {  // nothing opens this window. It shows an empty list of rewards
  Child<RewardCells> PropTransform{this, "PropTransform"};
  Child<CButtonVok> BakcBtn{this, "BakcBtn", "返回"};

  void OnInitialize() override {
    BakcBtn->onClick = [] { CloseWindow(PanelType::WindowID_HonourHin_Panel); };
  }
  void OnFill() override { PropTransform->Show({}, ""); }
};

// --- hints that an achievement can be claimed, also during a fight

class AchieveHint_Panel : public CPanelBase {
  Child<Text> Name{this, "Name"};
  Child<Image> Icon{this, "Icon"};

  // The queue belongs to the module and not to the window, so hints that are still waiting outlast
  // a closed window.
  static AchieveHint_Module::ModuleData& Hints() { return AchieveHint_Module::GetModule().GetModuleData(); }
  // A hint can appear during a fight, where it must not catch the pointer meant for what lies
  // beneath it.
  void OnInitBefore() override { letsPointerThrough = true; }
  void OnOpen() override { Run(showAchiTips()); }
  // This also runs if the window closes before the queue is empty. The flag must fall then too,
  // while the remaining hints wait for ShowQueued().
  void OnClose() override { Hints().achiHitPanelIsOpen = false; }

  // Shows the queued hints one by one and then closes the window. With achievements 7 and 9
  // queued, each has its 3 seconds, so the window stays for about 6. The queue is held by
  // reference, so a hint added during a wait is shown in the same run.
  Routine showAchiTips() {
    auto& hints = Hints().needShowList;
    do {
      while (!hints.empty()) {
        // During loading, the hint stays in the queue and the check is repeated each frame.
        if (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_Loading)) {  // it would cover the hint
          co_await NextFrame();
          continue;
        }
        const auto achievement = CDTMgr::Instance().DT_Museum.GetItemByID(hints.front());
        // Removed before the row is checked, or an achievement missing from the tables would keep
        // the loop at the same entry without a pause. It also means that a hint cut off by the
        // window's closing isn't repeated.
        hints.erase(hints.begin());
        if (!achievement) continue;
        Name->text = achievement->sTitle;
        Icon->sprite = MarlGameViewMgr::GetAchievementIcon(achievement->sIcon);
        co_await Seconds(3);
      }
      // A hint may also arrive during this frame, which is why the queue is checked once more
      // before closing.
      co_await NextFrame();  // without a hint, the window would close while it opens
    } while (!hints.empty());
    CloseWindow(PanelType::WindowID_AchievementHint);
  }
};

}  // namespace

void RegisterAchievement(Windows& windows) {
  Assets::AddTemplate<MeshRenderer>("MainMap/Prefab/Trophy/");  // the models of the trophies
  // Both lists name the same two notifications, since claiming an achievement or an award can
  // change what either of them shows.
  windows.Add<Achievement_Panel>("Achievement_Control", "Achievement/Achievement_Panel",
                                 {Notifications::Achievement_ActivateAchie, Notifications::Achievement_GetHonorAward});
  windows.Add<HonourAwardsPanel>("AwardAchie_Control", "Achievement/AwardAchie_Panel",
                                 {Notifications::Achievement_ActivateAchie, Notifications::Achievement_GetHonorAward});
  // The details window depends on this notification: it is the only source of CurrItemId.
  windows.Add<AchievementDetailsPanel>("DesPanelAchie_Control", "Achievement/DesPanelAchieve_Panel",
                                       {Notifications::Achievement_DesPanel});
  windows.Add<ClaimedRewardPanel>("ActivateAchie_Control", "Achievement/ActivateAchieve_Panel");
  windows.Add<AchieveHint_Panel>("AchieveHint_Control", "Achievement/AchieveHint_Panel");
  windows.Add<HonourHin_Panel>("HonourHin_Control", "Achievement/HonourHin_Panel");
}
