// The window of an offer: watch an ad, or pay, or take a smaller reward. Closing the window declines the offer.
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/services/ads.h"
#include "ui/framework/windows.h"
#include "ui/widgets/button_vok.h"
#include "view/marl_game_view_mgr.h"

namespace {

class AdPopPanel : public CPanelBase {
  void OnInitialize() override;
  void OnOpen() override { RIZeRezeded::LoadAd(QVAdTypeEnum::Reward); }
  void OnFill() override;
  void OnClose() override { AdPopMoudle::GetModule().AnswerOffer(OptStatusEnum::ClickBack); }
  bool ShowReward(const AdPopMoudle::Offer& offer);

  Child<Text> Text_Tips{this, "Text_Tips"}, Text_Count{this, "Text_Count"};
  Child<Node> Content{this, "Content"};
  Child<Text> Text_Content{this, "Content/Text_Content"};
  Child<Image> Img_Icon{this, "Content/Img_Icon"};
  Child<CButtonVok> Btn_Back{this, "Btn_Back", "返回"}, Btn_Opt1{this, "Btn_Opt1", "领取"},
      Btn_Opt2{this, "Btn_Opt2", ""}, Btn_Ad{this, "Btn_Ad", "观看广告"};
};

void AdPopPanel::OnInitialize() {
  const auto answers = [](OptStatusEnum answer) { return [answer] { AdPopMoudle::GetModule().AnswerOffer(answer); }; };
  Btn_Back->onClick = answers(OptStatusEnum::ClickBack);
  Btn_Opt1->onClick = Btn_Opt2->onClick = answers(OptStatusEnum::NormalOpt);
  Btn_Ad->onClick = [] { AdPopMoudle::GetModule().WatchAd(); };
}

void AdPopPanel::OnFill() {
  using enum ShowTypeEnum;
  AdPopMoudle& ads = AdPopMoudle::GetModule();
  const auto& offer = ads.GetModuleData().offer;
  const ShowTypeEnum kind = offer.ShowType;
  const bool isLimited = ads.GetModuleData().AdMaxCountDict.contains(kind);
  Text_Count->text = isLimited ? ads.GetAdCountInfo(kind) : "";

  struct Other {  // what the player can do without an ad
    ShowTypeEnum kind;
    const char *button, *content;
  };
  constexpr Other others[] = {
      {Fram, "收割", "一键收割双倍奖励"}, {Pasture, "收获", "一键收获双倍奖励"}, {SignDaily, "领取", "双倍每日奖励"}};
  const Other* other = nullptr;
  for (const Other& one : others) {
    if (one.kind == kind) other = &one;
  }
  Btn_Opt1->GetNode().SetActive(other);
  if (other) SetLabel(Btn_Opt1->GetNode(), other->button);
  // The second button has a price, which is paid in place of the ad.
  Btn_Opt2->GetNode().SetActive(kind == DIQIFreeRefresh || kind == DIQIFreeBuy);
  const auto sale = CDTMgr::Instance().DT_SaleItem.GetDataById(offer.Sale);
  SetLabel(Btn_Opt2->GetNode(), std::to_string(sale ? sale->iSaleMoney : offer.Count));
  Content->SetActive(kind != DIQIFreeRefresh);
  if (other) Text_Content->text = other->content;
  const bool hasReward = kind == DIQIFreeBuy || kind == Item || kind == SKill;
  Img_Icon->GetNode().SetActive(hasReward);
  if (hasReward && !ShowReward(offer)) return;
  Text_Tips->text = kind == DIQIFreeRefresh ? "看电视免费刷新" : "看电视免费获得";
}

bool AdPopPanel::ShowReward(const AdPopMoudle::Offer& offer) {
  const auto missing = [&](const char* what) {
    if (offer.ID != 0) Diagnostic::Error(what, offer.ID);  // 0: the window was opened without an offer
    return false;
  };
  if (offer.ShowType == ShowTypeEnum::SKill) {
    const auto skill = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(offer.ID);
    if (!skill) return missing("ID = {0} 的技能不存在");
    Text_Content->text = Format("<color=#FFFFFF>{0}</color>", skill->sSkillName);
    Img_Icon->sprite = MarlGameViewMgr::GetSkillIcon(skill->iSkillIcon);
    return true;
  }
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(offer.ID);
  if (!item) return missing("ID = {0} 的物品不存在");
  Text_Content->text = Format("{0}<color=#4E708C>x{1}</color>",
                              MarlGameViewMgr::ItemNameFormat(item->sName, item->iQuality), offer.Count);
  Img_Icon->sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
  return true;
}

}  // namespace

void RegisterAdOffers(Windows& windows) { windows.Add<AdPopPanel>("AdPopControl", "AdPop/AdPopPanel"); }
