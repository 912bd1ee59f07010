// The window of an offer: watch an ad, or pay, or take a smaller reward. The player declines it by closing the window.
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
  void OnOpen() override { RIZeRezeded::LoadAd(QVAdTypeEnum::Reward); }  // RIZeRezeded: the ads
  void OnFill() override;
  void OnClose() override { AdPopMoudle::GetModule().AnswerOffer(OptStatusEnum::ClickBack); }
  bool ShowReward(const AdPopMoudle::Offer& offer);  // false: the tables don't have it

  Child<Text> Text_Tips{this, "Text_Tips"}, Text_Count{this, "Text_Count"};
  Child<Node> Content{this, "Content"};
  Child<Text> Text_Content{this, "Content/Text_Content"};
  Child<Image> Img_Icon{this, "Content/Img_Icon"};
  Child<CButtonVok> Btn_Back{this, "Btn_Back", "返回"};  // "back"
  Child<CButtonVok> Btn_Opt1{this, "Btn_Opt1", "领取"};  // takes a smaller reward
  Child<CButtonVok> Btn_Opt2{this, "Btn_Opt2", ""};      // pays the price that is written on it
  Child<CButtonVok> Btn_Ad{this, "Btn_Ad", "观看广告"};  // "watch the ad"
};

void AdPopPanel::OnInitialize() {
  Btn_Back->onClick = [] { AdPopMoudle::GetModule().AnswerOffer(OptStatusEnum::ClickBack); };
  Btn_Opt1->onClick = Btn_Opt2->onClick = [] { AdPopMoudle::GetModule().AnswerOffer(OptStatusEnum::NormalOpt); };
  Btn_Ad->onClick = [] { AdPopMoudle::GetModule().WatchAd(); };
}

void AdPopPanel::OnFill() {
  using enum ShowTypeEnum;
  AdPopMoudle& ads = AdPopMoudle::GetModule();
  const auto& offer = ads.GetModuleData().offer;
  const ShowTypeEnum kind = offer.ShowType;

  // --- how many ads are left today
  const bool isLimited = ads.GetModuleData().AdMaxCountDict.contains(kind);
  Text_Count->text = isLimited ? ads.GetAdCountInfo(kind) : "";

  // --- the button for a smaller reward, without an ad
  struct SmallerReward {
    ShowTypeEnum kind;
    const char* button;
    const char* rewardForAd;
  };
  constexpr SmallerReward smallerRewards[] = {
      {Fram, "收割", "一键收割双倍奖励"},     // "harvest"; "harvest everything, twice as much"
      {Pasture, "收获", "一键收获双倍奖励"},  // the same, with animals
      {SignDaily, "领取", "双倍每日奖励"}};   // "claim"; "twice the award of the day"
  const auto* const smaller = std::ranges::find(smallerRewards, kind, &SmallerReward::kind);
  const bool hasSmaller = smaller != std::end(smallerRewards);
  Btn_Opt1->GetNode().SetActive(hasSmaller);
  if (hasSmaller) SetLabel(Btn_Opt1->GetNode(), smaller->button);

  // --- the button that pays the merchant (Diqi), for new goods or for an item
  Btn_Opt2->GetNode().SetActive(kind == DIQIFreeRefresh || kind == DIQIFreeBuy);
  const auto sale = CDTMgr::Instance().DT_SaleItem.GetDataById(offer.Sale);
  const int price = sale ? sale->iSaleMoney : offer.Count;  // Count is the price of new goods (DIQIFreeRefresh)
  SetLabel(Btn_Opt2->GetNode(), std::to_string(price));

  // --- what the ad brings
  Content->SetActive(kind != DIQIFreeRefresh);
  if (hasSmaller) Text_Content->text = smaller->rewardForAd;
  const bool isSingleThing = kind == DIQIFreeBuy || kind == Item || kind == SKill;
  Img_Icon->GetNode().SetActive(isSingleThing);
  if (isSingleThing && !ShowReward(offer)) return;
  // "watch TV: new goods for free", "watch TV, and get it for free"
  Text_Tips->text = kind == DIQIFreeRefresh ? "看电视免费刷新" : "看电视免费获得";
}

bool AdPopPanel::ShowReward(const AdPopMoudle::Offer& offer) {
  const auto logMissing = [&](const char* text) {
    if (offer.ID != 0) Diagnostic::Error(text, offer.ID);  // 0: the window was opened without an offer
  };
  if (offer.ShowType == ShowTypeEnum::SKill) {
    const auto skill = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(offer.ID);
    if (!skill) {
      logMissing("ID = {0} 的技能不存在");  // "no such skill"
      return false;
    }
    Text_Content->text = Format("<color=#FFFFFF>{0}</color>", skill->sSkillName);
    Img_Icon->sprite = MarlGameViewMgr::GetSkillIcon(skill->iSkillIcon);
    return true;
  }
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(offer.ID);
  if (!item) {
    logMissing("ID = {0} 的物品不存在");  // "no such item"
    return false;
  }
  Text_Content->text = Format("{0}<color=#4E708C>x{1}</color>",
                              MarlGameViewMgr::ItemNameFormat(item->sName, item->iQuality), offer.Count);
  Img_Icon->sprite = MarlGameViewMgr::GetItemIcon(item->sIcon);
  return true;
}

}  // namespace

void RegisterAdOffers(Windows& windows) { windows.Add<AdPopPanel>("AdPopControl", "AdPop/AdPopPanel"); }
