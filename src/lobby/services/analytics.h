// Sends events to the analytics service. Each kind of event has its function here, so that its names and properties are
// always the same. This class also starts the ad plugin and passes calls to it. Any thread may track events.
#pragma once

#include <string>

#include "platform/date_time.h"
#include "platform/engine/node.h"
#include "platform/services/services.h"

enum class QVChannel { eDefault, eFenwold };  // how the game is distributed; eFenwold has no ads

enum class QVTrackUITypeEnum {  // what the player has pressed in the town. The last six are people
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

class VUDEVIzorazo : public Component {  // the analytics, and the access to the ad plugin
 public:
  static VUDEVIzorazo* Instance() { return instance.Get(); }
  QVChannel Channel = QVChannel::eDefault;  // of the build
  static inline std::string ADID_VIDEO;     // the ad service's id for rewarded ads; the host sets it

  // --- ads, for RIZeRezeded (ads.h). iAdType is a QVAdTypeEnum. Nothing happens on a channel without ads
  static void ObtainAd(int iAdType, const std::string& sAdID);
  static void LoadAd(int iAdType);
  static bool ShowAd(int iAdType);  // false: nothing will be shown
  static void ReleaseAd(int iAdType);
  static bool IsChannelHasAd();  // only Android has ads

  // --- analytics. Nothing is sent from the editor, nor on Windows. appId: an application of the service; empty: the
  // game
  using Properties = Analytics::Properties;
  static void Track(const std::string& event, Properties properties, const std::string& appId = "");
  static void LoginAnalytics(const std::string& account, const std::string& appId);
  static void LogoutAnalytics();
  static void TrackRegistTime(DateTime time);
  static std::string GetAndroiIMEI();  // not the IMEI, but the id that the analytics service gives to the device
  static void FlushTrack(const std::string& appId = "");

  static void TrackError(const std::string& event, const std::string& reason);
  static void TrackLoadOver();  // the client has started
  static void TrackCreateRole(int hero);
  static void TrackEnterMain();  // the player has come into the town after his login
  static void TrackAd(const std::string& event, QVAdTypeEnum type, const std::string& situation);
  static void TrackGuide(EBattleGuideStep step);
  static void TrackUIClick(QVTrackUITypeEnum target);
  static void TrackRoleUse(int hero);
  static void TrackRevive(ReviveType type);
  static void TrackDeath(const std::string& hero);

  // --- at the end of a run: its result, the hero's weapon, and each item that the player has brought home
  static void TrackDungeon(int map, bool isWon, bool isTeam, int memberCount);
  static void TrackWeaponUse(int map, bool isWon, bool isTeam, int memberCount, int weapon);
  static void TrackDungeonOutput(int item, int count);
  static void OnQuitApp();

 private:
  void Awake() override;
  void Start() override;
  static bool CallPlugin(const std::function<void(AdPlugin& ads)>& call);  // false: there is no plugin, or it threw
  static void CallAnalytics(const std::function<void(Analytics& analytics)>& call);

  static inline Weak<VUDEVIzorazo> instance;
  static inline std::atomic<QVChannel> channel = QVChannel::eDefault;  // a copy of Channel, for any thread
  static inline bool SDKInited = false;     // the event "game_start" was sent, and "game_end" wasn't yet
  static inline int64_t GameStartTime = 0;  // monotonic ns
};
