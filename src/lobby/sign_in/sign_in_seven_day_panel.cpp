/*
 * Shows the seven sign-in days and sends a click on a day to the sign-in module. Each fill passes
 * the days 1 to 7 to their items, which read their state and reward from the module and keep no
 * copy. The day that can be claimed gets another background, a red dot and a glow. The glow loads
 * in the background, so its arrival is checked against the item's state at that moment.
 */
#include "config/tables.h"
#include "config/tables/effects.h"
#include "core/log/diagnostic.h"
#include "lobby/reward/reward_cells.h"
#include "lobby/sign_in/sign_in_seven_day_module.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/ui_helpers.h"
#include "view/marl_game_view_mgr.h"
#include "view/view_pools.h"

namespace {

SignIn_SevenDayModule& SignIn() { return SignIn_SevenDayModule::GetModule(); }

// If the picture is missing, the image keeps its old sprite. The result lets callers skip the
// steps that depend on the new one.
bool SetPicture(Image& image, const char* name) {  // false: there is no such picture
  const auto sprite = MarlGameViewMgr::GetSignInSevenDayIcon(name);
  if (!sprite) Diagnostic::Error("[七天签到] 动态获取图片背景失败 路径:{0}", name);  // "no such picture"
  if (sprite) image.sprite = sprite;
  return bool(sprite);
}

class SignIn_SevenDayItem : public Component {
 public:
  void RefreshTaskItem(int day);
  Child<CButtonVok> button{this};  // the whole item

 private:
  void PlayEffect(bool isOn);  // the glow of the day that can be claimed
  Child<Image> m_bgImg{this, "m_bgImg"}, m_itemImg{this, "m_itemImg"};
  Child<Node> m_redNode{this, "m_redNode"}, m_completeFlag{this, "m_completeFlag", "已领取"};  // a red dot; "claimed"
  Child<Text> m_itemNum{this, "m_itemNum"}, m_titleText{this, "m_titleText"}, m_descText{this, "m_descText"};
  // Tells whether the glow is wanted, not whether it can be seen: it is already true while the
  // effect loads.
  bool isGlowing = false;
  Weak<PoolLease> EffAdd;  // the glow, which loads in the background. null: none, or still loading
};

void SignIn_SevenDayItem::RefreshTaskItem(int day) {
  using enum SignIn_SevenDayModule::SignInStateType;
  const auto* const info = SignIn().GetTaskInfoByDay(day);
  // Hides the day while the state isn't known and when the table has no reward for it. Rewards[0]
  // below relies on this check.
  const bool isShown = info && !info->Rewards.empty();
  GetNode().SetActive(isShown);
  if (!isShown) return PlayEffect(false);
  const bool canClaim = info->TargetProgress == NoGetSignInReward;
  m_redNode->SetActive(canClaim);
  m_completeFlag->SetActive(info->TargetProgress == AlreadyGetReward);
  // Comes before the lookups that can end this method early, so a missing picture or reward can't
  // leave the glow of an earlier state.
  PlayEffect(canClaim);
  if (!SetPicture(*m_bgImg, canClaim ? "sign_bg_item_02" : "sign_bg_item_01")) return;
  // The item has room for one reward, so further rewards of the day don't appear here.
  const CommonRewardItemInfo& reward = info->Rewards[0];
  const auto display = GetRewardDisplay(reward);
  if (!display) {
    // "no such hero", "no such item"
    return Diagnostic::Error(reward.IsHero() ? "[七天签到]不存在的角色 id:{0}" : "[七天签到]不存在的道具 id:{0}",
                             reward.ItemId);
  }
  m_itemImg->sprite = display->icon;
  m_itemNum->text = display->number;
  m_titleText->text = Format("第{0}天", day);  // "Day 1"
  m_descText->text = display->name;
  constexpr Color orange{0.8f, 0.52f, 0.18f}, blue{0.38f, 0.67f, 0.86f};
  m_descText->color = canClaim ? orange : blue;
}

void SignIn_SevenDayItem::PlayEffect(bool isOn) {
  // The new value is stored before anything loads, because the callback below reads it. Fills that
  // don't change it end here, so they don't start another load.
  const bool wasOn = std::exchange(isGlowing, isOn);
  if (wasOn == isOn) return;
  if (!isOn) {
    // Not returned to its pool, which may have ended with an earlier town.
    if (EffAdd) EffAdd->GetNode().Destroy();
    return;
  }
  constexpr int glowEffect = 8100010;
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(glowEffect);
  if (!row) return;
  // The item may be gone before the effect arrives, so the callback holds it only weakly.
  MarlGameViewMgr::Get().EffectCache().GetAsync(std::string(row->sPath), [self = Weak(this)](Weak<PoolLease> effect) {
    if (!effect) return;
    // Switching the glow on, off and on again during a slow load starts two loads. The first
    // effect to arrive is kept, and the second finds EffAdd set and goes back to the pool.
    const bool isNeeded = self && self->isGlowing && !self->EffAdd;
    if (!isNeeded) {  // for example, the player has claimed the day meanwhile
      ViewPool::ReturnToPool(effect->GetNode());
      return;
    }
    self->EffAdd = effect;
    effect->GetNode().SetParent(&self->GetNode());
    effect->GetNode().local = {};
    // The component sits on the item, not on the glow, so it outlasts a destroyed glow and is
    // added only once.
    if (self->GetNode().Get<UISortingOrder>()) return;
    UISortingOrder& order = self->GetNode().Add<UISortingOrder>();  // puts the glow in front of the item
    order.sortingOrder = 13;
    order.Interactable = true;
  });
}

class SignIn_SevenDayPanel : public CPanelBase {
  void OnInitialize() override;
  void OnFill() override {
    // The index starts at 0 and the days at 1, so item 0 shows day 1 and item 6 shows day 7.
    for (std::size_t i = 0; i < m_tasks.size(); ++i) m_tasks[i].RefreshTaskItem(int(i) + 1);
  }

  ChildArray<SignIn_SevenDayItem> m_tasks{this, "m_tasks/day", SignIn_SevenDayModule::SignIn_MaxDayNum};
  // Decoration for the third and the seventh day.
  Child<Image> m_day3Sp{this, "m_day3Sp"}, m_day3RoleName{this, "m_day3RoleName"}, m_day7Sp{this, "m_day7Sp"},
      m_day7RoleName{this, "m_day7RoleName"}, m_day7RoleSp{this, "m_day7RoleSp"};
  Child<CButtonVok> m_bakcBtn{this, "m_bakcBtn", "返回"};
};

void SignIn_SevenDayPanel::OnInitialize() {
  m_bakcBtn->onClick = [] { App_Panel::Instance().CloseWindow(PanelType::WindowID_SignIn_SevenDay); };
  for (std::size_t i = 0; i < m_tasks.size(); ++i) {
    // Set once for each item, whatever its state: the module ignores days that can't be claimed
    // now.
    m_tasks[i].button->onClick = [day = int(i) + 1] { SignIn().ReqSevenDaySignTaskAward(day); };
  }
  const std::pair<Image*, const char*> pictures[] = {{m_day3Sp.Get(), "sign_text_03"},
                                                     {m_day3RoleName.Get(), "sign_text_02"},
                                                     {m_day7Sp.Get(), "sign_text_04"},
                                                     {m_day7RoleName.Get(), "sign_text_01"},
                                                     {m_day7RoleSp.Get(), "sign_img_role"}};
  for (const auto& [image, name] : pictures) {
    // The size is taken from the sprite, so it is set only if the new picture was found.
    if (SetPicture(*image, name)) image->SetNativeSize();
  }
}

}  // namespace

// NotifyWindows() in the module sends this notification after rebuilding the days.
void RegisterSignIn(Windows& windows) {
  windows.Add<SignIn_SevenDayPanel>("SignIn_SevenDayControl", "SignIn/SignIn_SevenDayPanel",
                                    {N::Mode_SignIn::SevenDay_RefreshPanel});
}
