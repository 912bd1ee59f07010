#include "lobby/services/ads.h"

#include <nlohmann/json.hpp>
#include <utility>

#include "core/log/diagnostic.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/reward/game_over_module.h"
#include "lobby/services/analytics.h"
#include "lobby/shop/shop_module.h"
#include "net/proto_controller.h"
#include "net/qv_network.h"
#include "platform/engine/engine.h"
#include "platform/failure.h"
#include "proto/enums.h"
#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"

// RIZeRezeded loads and shows the ads. VUDEVIzorazo calls the ad plugin, and reports to the analytics.

// The name of the situation in the events for the analytics.
static const char* Label(AdSituationEnum situation) {
  constexpr const char* labels[] = {"农场一键收割双倍奖励",  // Farm, and so on
                                    "农场收割双倍奖励",
                                    "蒂奇商店免费刷新",
                                    "蒂奇商店免费购买",
                                    "免费获取物品",
                                    "免费获取技能",
                                    "每日签到双倍奖励",
                                    "看广告复活",
                                    "广告商店",
                                    "悬赏任务",
                                    "游戏结束",
                                    "技能选择",
                                    "成就",
                                    "默认"};
  return labels[int(situation)];
}

bool RIZeRezeded::IsLoaded() { return Time::RealNow() < loadedUntil; }

void RIZeRezeded::LoadAd(QVAdTypeEnum adType) {
  if (IsLoaded() || !VUDEVIzorazo::Instance() || !VUDEVIzorazo::IsChannelHasAd()) return;
  VUDEVIzorazo::LoadAd(int(adType));
}

// A callback that throws must not keep the player from the tickets, nor from the next ad.
static void CallBack(const RIZeRezeded::PlayCallback& callback, AdPlayState result) {
  try {
    callback(result);
  } catch (...) { ReportFailure("end of an ad"); }
}

static constexpr double timeout = 15;  // s, for a plugin or a server that doesn't react
// ShowAd() refuses another ad while the last one hasn't ended, and while the server hasn't replied to all requests, but
// only until these times (by Time::RealNow()).
static double showingUntil = 0, claimingUntil = 0;

void RIZeRezeded::ClaimReward(const std::function<void()>& claim) {
  claimingUntil = Time::RealNow() + timeout;
  claim();
}

// Adds the ad's tickets to the callback. The window at the end of a run lists them if the ad began in the same run.
static RIZeRezeded::PlayCallback WithTickets(RIZeRezeded::PlayCallback callback, bool showsTickets) {
  return [callback = std::move(callback), showsTickets, run = GameOver_Module::runNumber](AdPlayState result) {
    if (result != AdPlayState::Suc) return CallBack(callback, result);
    // After ClaimReward(), the next ad waits for the replies to all requests, also to the one for the tickets.
    RIZeRezeded::ClaimReward([&] { CallBack(callback, result); });
    Shop_Module::GetModule().SendBuyAdTicketByWatchAdReq(showsTickets);
    const bool isSameRun = GameOver_Module::runNumber == run;
    if (isSameRun) GameOver_Module::Count += adTickets.ItemCount;  // ad tickets of this run
  };
}

bool RIZeRezeded::ShowAd(PlayCallback adPlayCb, QVAdTypeEnum adType, AdSituationEnum situation, bool showsTickets) {
  if (!VUDEVIzorazo::Instance()) return false;
  const bool isClaiming = Time::RealNow() < claimingUntil && ProtoController::HasPendingRequests();
  const bool isShowing = Time::RealNow() < showingUntil && AdPlayCb;  // another ad would replace its callback
  if (NeedResend || isClaiming || isShowing) {
    FloatTipsManager::Show("奖励领取中，请稍候");  // "Your reward is on its way. Please wait a moment"
    return false;
  }
  adPlayCb = WithTickets(std::move(adPlayCb), showsTickets);
  if (!VUDEVIzorazo::IsChannelHasAd()) {  // a device without ads gives the reward at once
    adPlayCb(AdPlayState::Suc);
    return true;
  }
  AdSituation = situation;
  const bool wasLoaded = IsLoaded();
  loadedUntil = 0;  // each ad can be shown only once
  if (!wasLoaded) {
    FloatTipsManager::Show("广告加载失败");  // "The ad couldn't be loaded"
    VUDEVIzorazo::TrackAd("ad_show_failed", adType, Label(situation));
    LoadAd(QVAdTypeEnum::Reward);
    return false;
  }
  HoldCallback(AdPlayCb, std::move(adPlayCb));
  showingUntil = Time::RealNow() + timeout;
  if (!VUDEVIzorazo::ShowAd(int(adType))) OnAdPlayFail();
  return true;
}

void RIZeRezeded::ObtainAd(QVAdTypeEnum adType, const std::string& sAdID) {
  VUDEVIzorazo::ObtainAd(int(adType), sAdID);
}
void RIZeRezeded::ReleaseAd(QVAdTypeEnum adType) { VUDEVIzorazo::ReleaseAd(int(adType)); }

// --- the reports of the ad plugin

void RIZeRezeded::OnAdLoaded() {
  constexpr double duration = 30 * 60;  // s. The plugin drops an ad after an hour
  loadedUntil = Time::RealNow() + duration;
}
void RIZeRezeded::OnAdPlay(QVAdTypeEnum adType) { VUDEVIzorazo::TrackAd("ad_show", adType, Label(AdSituation)); }
void RIZeRezeded::OnAdClick(QVAdTypeEnum adType) { VUDEVIzorazo::TrackAd("ad_click", adType, Label(AdSituation)); }

void RIZeRezeded::ReportSuccess(const PlayCallback& callback) {
  Achievement_Module::SendAchiValuereq(EN_ACHI_TYPE_SEE_AD_COUNT, 1);
  callback(AdPlayState::Suc);
}

// Holds a callback until the ad ends or the server can be reached. Meanwhile the mask window blocks all buttons: the
// player could undo what he watches the ad for.
void RIZeRezeded::HoldCallback(PlayCallback& holder, PlayCallback callback) {
  holder = std::move(callback);
  App_Panel::Instance().ShowWindow(PanelType::WindowID_Mask);
}
RIZeRezeded::PlayCallback RIZeRezeded::ReleaseCallback(PlayCallback& holder) {
  if (holder) App_Panel::Instance().CloseWindow(PanelType::WindowID_Mask);
  return std::exchange(holder, nullptr);
}

void RIZeRezeded::OnAdReward() {
  if (const PlayCallback callback = ReleaseCallback(AdPlayCb)) {
    if (NetWorkMgr::IsConnected())
      ReportSuccess(callback);
    else
      HoldCallback(NeedResend, callback);
  }
  LoadAd(QVAdTypeEnum::Reward);
}

// If the player has watched the ad to its end, OnAdReward() came before, and AdPlayCb is empty. The next ad may be
// loaded already, but the plugin can drop it when this one closes.
void RIZeRezeded::OnAdClose() {
  if (const PlayCallback callback = ReleaseCallback(AdPlayCb)) callback(AdPlayState::Fail);
  loadedUntil = 0;
  LoadAd(QVAdTypeEnum::Reward);
}

void RIZeRezeded::TryResend() {
  if (const PlayCallback callback = ReleaseCallback(NeedResend)) ReportSuccess(callback);
}

void RIZeRezeded::ClearCallbacks() {
  AdPlayCb = NeedResend = nullptr;
  claimingUntil = 0;
}

void QVSDKCallback::OnMessage(std::string_view name, std::string_view text) {
  if (name == "OnAdResult") OnAdResult(text);
}

// json: {"ResultType":"4","AdType":1}. ResultType is a text, and AdType a QVAdTypeEnum. Other fields aren't used.
void QVSDKCallback::OnAdResult(std::string_view json) {
  if (json.empty()) return Diagnostic::Error("[QVSDKCallback] ParseJsonData jsonStr is empty");
  constexpr bool throwsErrors = false;
  const auto report = nlohmann::json::parse(json, nullptr, throwsErrors);
  const auto resultField = report.is_object() ? report.find("ResultType") : report.end();
  if (resultField == report.end() || !resultField->is_string()) return Diagnostic::Error("[QVSDKCallback] no answer");
  const std::string& result = resultField->get_ref<const std::string&>();

  const auto typeField = report.find("AdType");
  const int type = typeField != report.end() && typeField->is_number_integer() ? typeField->get<int>() : -1;
  const bool isKnownType = type >= int(QVAdTypeEnum::Splash) && type <= int(QVAdTypeEnum::Feed);
  const auto adType = isKnownType ? QVAdTypeEnum(type) : QVAdTypeEnum::Reward;
  if (result == "1") RIZeRezeded::OnAdPlay(adType);
  if (result == "2") RIZeRezeded::OnAdClick(adType);
  if (result == "3") RIZeRezeded::OnAdClose();
  if (result == "4") RIZeRezeded::OnAdReward();
  if (result == "5") RIZeRezeded::OnAdLoaded();
  // "6": no ad could be loaded. The next window that offers one tries again
  if (result == "7") RIZeRezeded::OnAdPlayFail();
}
