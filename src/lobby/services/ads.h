// Rewarded ads: the player watches an ad, and gets something for it. All windows that offer ads use RIZeRezeded. It
// keeps an ad loaded, shows it, requests the tickets that the player gets for each ad, and calls the window's callback
// at the end.
//
// If the lobby server can't be reached at the end of an ad, the callback waits until the player has entered the game
// again. By then the window, the run or the town may be gone. So a callback must not use them: it gives the reward by
// ids, and takes its data from modules.
//
// A window needs no protection against further presses. From ShowAd() until the ad ends, and while a callback waits for
// the server, the mask window blocks all buttons, for at most 15 s. The next ad isn't shown before the server has
// replied to everything that the last one paid for, or 15 s have passed. Main thread.
#pragma once

#include <functional>
#include <string>

#include "platform/engine/node.h"

enum class QVAdTypeEnum { Splash, Reward, Interstitial, Banner, FixedNative, ExpressNative, Feed };  // as the plugin
enum class AdPlayState { Suc, Fail };
enum class AdSituationEnum {  // what the player watches the ad for; only analytics use it
  Farm,
  Pasture,
  DIQIFreeRefresh,  // new goods in the shop of Diqi, the merchant
  DIQIFreeBuy,      // an item of that shop
  Item,
  Skill,
  SignDaily,
  AloneRevive,
  Shop,
  RewardTask,
  GameOver,
  SkillSelect,
  Achievement,
  Default
};

class RIZeRezeded {  // the rewarded ads
 public:
  using PlayCallback = std::function<void(AdPlayState)>;
  static void LoadAd(QVAdTypeEnum adType);  // windows that offer an ad call it when they open
  // Returns true if the callback will be called. False: no ad is loaded, or the reward of the last one hasn't come yet.
  // Then the player sees a tip, and may try again. On devices without ads, the callback gets Suc at once. showsTickets:
  // opens a window with the tickets. Otherwise the caller shows them, together with his own reward.
  static bool ShowAd(PlayCallback adPlayCb, QVAdTypeEnum adType, AdSituationEnum situation, bool showsTickets = false);
  // Calls `claim`, which requests something that can be had for an ad. ShowAd() refuses the next ad until the server
  // has replied, but for 15 s at most. Otherwise the player might watch it for something that he already gets.
  static void ClaimReward(const std::function<void()>& claim);
  static void ObtainAd(QVAdTypeEnum adType, const std::string& sAdID);
  static void ReleaseAd(QVAdTypeEnum adType);
  static void TryResend();       // after each entry into the game: calls the callback that waits for it
  static void ClearCallbacks();  // drops all callbacks, since the player has logged out

 private:
  friend class QVSDKCallback;
  static bool IsLoaded();
  static void OnAdLoaded();
  static void OnAdPlay(QVAdTypeEnum adType);
  static void OnAdClick(QVAdTypeEnum adType);
  static void OnAdReward();
  static void OnAdClose();
  static void OnAdPlayFail() { OnAdClose(); }
  static void HoldCallback(PlayCallback& holder, PlayCallback callback);
  static PlayCallback ReleaseCallback(PlayCallback& holder);  // returns the callback, if any, and empties the holder
  static void ReportSuccess(const PlayCallback& callback);    // the player has watched the ad to its end

  static inline double loadedUntil = 0;   // s, by Time::RealNow(): the loaded ad can be shown until then. 0: none
  static inline PlayCallback AdPlayCb;    // of the ad that is shown; empty: none, or its reward has come
  static inline PlayCallback NeedResend;  // of an ad that has ended while the server was out of reach; empty: none
  static inline AdSituationEnum AdSituation = AdSituationEnum::Default;  // of the ad that is shown
};

// Gets the messages of the ad plugin. It sends them to the node with the name "QVSDKCallback".
class QVSDKCallback : public Component {
  void Awake() override { RIZeRezeded::loadedUntil = 0; }  // the plugin starts, too
  void OnMessage(std::string_view name, std::string_view text) override;
  static void OnAdResult(std::string_view json);
};
