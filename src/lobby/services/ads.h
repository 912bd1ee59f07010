// Ads that one watches to the end for a reward.
#pragma once

#include <functional>

#include "lobby/requests.h"
#include "platform/text.h"

enum class QVAdTypeEnum { Reward = 1 };
enum class AdSituationEnum {  // what for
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
enum class AdPlayState { Suc, Fail };

struct RIZeRezeded {
  // false: none is loaded, and nobody will be called back
  static void LoadAd(QVAdTypeEnum type) { Requests::Make(Format("RIZeRezeded.LoadAd {0}", int(type))); }
  static bool ShowAd(const std::function<void(AdPlayState)>& callback, QVAdTypeEnum, AdSituationEnum situation) {
    Requests::Make(Format("RIZeRezeded.ShowAd {0}", int(situation)));
    callback(AdPlayState::Suc);  // as on every platform that has none
    return true;
  }
};
