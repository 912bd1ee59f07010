// What is told to the makers' analytics, each event always in the same words. It also brings up the ad plugin, which
// comes with them. Any thread may track.
#pragma once

#include <string>

#include "platform/date_time.h"
#include "platform/engine/node.h"
#include "platform/services/services.h"

enum class QVChannel { eDefault, eFenwold };  // the second one has no ads

enum class QVTrackUITypeEnum {
  Rangeland = 1,
  Farm,
  WareHouse,
  RewardTask,
  WorkShopCook,
  WorkShopWeapon,
  WorkShopProp,
  Shop,
  Achievement,
  Trophy,
  Friend,
  Battle,
  Tumeimei,
  Razeze,
  Pangda,
  Musi,
  Xiaofei,
  Diqi
};
enum class ReviveType { Ad, LumoCoin, TeamMate };
enum class QVAdTypeEnum;
enum class EBattleGuideStep;

class VUDEVIzorazo : public Component {
 public:
  static VUDEVIzorazo* Instance() { return instance.Get(); }
  QVChannel Channel = QVChannel::eDefault;  // of the build
  static inline std::string ADID_VIDEO;     // the placement of rewarded ads, a setting of whoever runs them

  // --- ads. Nothing happens on a channel without them
  static void ObtainAd(int iAdType, const std::string& sAdID);
  static void LoadAd(int iAdType);
  static bool ShowAd(int iAdType);  // false: nothing will be shown
  static void ReleaseAd(int iAdType);
  static bool IsChannelHasAd();

  // --- analytics. Nothing is told in the editor and on the Windows player
  using Properties = Analytics::Properties;
  static void Track(const std::string& event, Properties properties, const std::string& appId = "");
  static void LoginAnalytics(const std::string& account, const std::string& appId);
  static void LogoutAnalytics();
  static void TrackRegistTime(DateTime time);
  static std::string GetAndroiIMEI();  // the device, as analytics know it
  static void FlushTrack(const std::string& appId = "");

  static void TrackError(const std::string& event, const std::string& reason);
  static void TrackLoadOver();
  static void TrackCreateRole(int hero);
  static void TrackEnterMain();
  static void TrackAd(const std::string& event, QVAdTypeEnum type, const std::string& situation);
  static void TrackGuide(EBattleGuideStep step);
  static void TrackUIClick(QVTrackUITypeEnum where);
  static void TrackRoleUse(int hero);
  static void TrackRevive(ReviveType way);
  static void TrackDeath(const std::string& hero);
  static void TrackDungeon(int map, bool won, bool team, int members);
  static void TrackWeaponUse(int map, bool won, bool team, int members, int weapon);
  static void TrackDungeonOutput(int item, int count);
  static void OnQuitApp();

 private:
  void Awake() override;
  void Start() override;
  static bool AskPlugin(const std::function<void(AdPlugin& ads)>& call);  // false: there is none, or it has failed
  static void Tell(const std::function<void(Analytics& analytics)>& call);

  static inline Weak<VUDEVIzorazo> instance;
  static inline std::atomic<QVChannel> channel = QVChannel::eDefault;
  static inline bool SDKInited = false;  // the game's start was told, and its end not yet
  static inline int64_t GameStartTime = 0;
};
