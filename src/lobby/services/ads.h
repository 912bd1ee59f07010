// The one place where the game asks for a rewarded ad. It keeps one loaded, claims the tickets that each brings, tells
// whoever showed it how it ended, and holds what was earned while the lobby server could not be reached until it is
// there again. By then a window, a run or the town may have gone: pay by ids, from what modules know. Main thread.
//
// Whoever offers one need not care about further presses: nothing else can be pressed until it covers the screen, nor
// while what was earned is held, for 15 s each at most. And there is no other one before the server has answered what
// the last one has paid for.
#pragma once

#include <functional>
#include <string>

#include "platform/engine/node.h"

enum class QVAdTypeEnum { Splash, Reward, Interstitial, Banner, FixedNative, ExpressNative, Feed };  // as the plugin
enum class AdPlayState { Suc, Fail };
enum class AdSituationEnum {  // why the player watches it
  Farm,
  Pasture,
  DIQIFreeRefresh,
  DIQIFreeBuy,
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

class RIZeRezeded {
 public:
  using PlayCallback = std::function<void(AdPlayState)>;
  static void LoadAd(QVAdTypeEnum adType);  // a window that offers one asks when it opens
  // Answers whether the callback will come: without a loaded ad the player is told, and may try again. Where there are
  // no ads, it succeeds at once. Its tickets are shown by themselves, or together with what else it has brought.
  static bool ShowAd(PlayCallback adPlayCb, QVAdTypeEnum adType, AdSituationEnum situation, bool showsTickets = false);
  // Asks the server for what an ad has paid for, or for what could have been had for one: the next one waits for the
  // answer, or he would watch it for nothing.
  static void Claim(const std::function<void()>& claim);
  static void ObtainAd(QVAdTypeEnum adType, const std::string& sAdID);
  static void ReleaseAd(QVAdTypeEnum adType);
  static void TryResend();  // the server is there again
  static void Forget();     // the player has gone, and what he earned with him

 private:
  friend class QVSDKCallback;
  enum class LoadState { NotStart, Loading, Loaded };
  static void OnAdLoaded() { CurState = LoadState::Loaded; }
  static void OnAdLoadFail();
  static void OnAdPlay(QVAdTypeEnum adType);
  static void OnAdClick(QVAdTypeEnum adType);
  static void OnAdReward();
  static void OnAdClose();
  static void OnAdPlayFail() { OnAdClose(); }
  static void Keep(PlayCallback& place, PlayCallback callback);
  static PlayCallback Take(PlayCallback& place);
  static void Report(const PlayCallback& callback);

  static inline LoadState CurState = LoadState::NotStart;
  static inline PlayCallback AdPlayCb;    // of the ad that is shown
  static inline PlayCallback NeedResend;  // earned, and the server does not know
  static inline AdSituationEnum AdSituation = AdSituationEnum::Default;
};

// Hears the plugin, on the scene object of its name.
class QVSDKCallback : public Component {
  void Awake() override { RIZeRezeded::CurState = RIZeRezeded::LoadState::NotStart; }  // the plugin begins, too
  void OnMessage(std::string_view name, std::string_view text) override;
  static void OnAdResult(std::string_view json);
};
