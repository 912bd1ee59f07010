/*
 * Hands the game's calls to two outside services, the ad plugin and the analytics. Ad calls go
 * through CallPlugin(), which needs the live component; events go through Track(), which adds the
 * common properties, and then through CallAnalytics(). Both helpers run the call before they
 * return. Awake() has to come first, since it sets the instance and the channel that later calls
 * read. Start() then opens the session, and OnQuitApp() closes it.
 */
#include "lobby/services/analytics.h"

#include <utility>

#include "battle/world/battle_context.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "core/config/platform_choose.h"
#include "lobby/services/ads.h"
#include "lobby/services/service_log.h"
#include "platform/clock.h"
#include "platform/date_time.h"

using Properties = VUDEVIzorazo::Properties;

// --- start and end

void VUDEVIzorazo::Awake() {
  // Set before the return below, so that it also holds on a channel without ads.
  HeadlessServices::onCall = ServiceLog::Add;
  instance = this;
  channel = Channel;
  if (channel != QVChannel::eDefault) return;
  constexpr const char* receiver = "QVSDKCallback";  // the node that gets the reports of the ad plugin
  Node::Create("QVSDK", &GetNode());
  // This node has to exist before Init() passes its name to the plugin, or a report could find no
  // receiver.
  Node::Create(receiver, &GetNode()).Add<QVSDKCallback>();
  Services::Try([] { Services::ads->Init(receiver); });
  // Needs `instance` from above: without it, CallPlugin() does nothing.
  ObtainAd(int(QVAdTypeEnum::Reward), ADID_VIDEO);
}

// Any value but eDefault gives "eFenwold", so a further channel needs its own name here.
static std::string ChannelName(QVChannel channel) { return channel == QVChannel::eDefault ? "eDefault" : "eFenwold"; }

void VUDEVIzorazo::Start() {
  GameStartTime = Clock::Get().MonotonicNs();
  Track("game_start", {});
  Track("Loading_funnel", {{"sdk", 1}});
  CallAnalytics([](Analytics& analytics) {
    analytics.SetUserOnce({{"channel", ChannelName(channel)}});
    analytics.SetUserOnce({{"is_shared", false}});
    analytics.SetUser({{"last_game_start_time", DateTime::Now().ToString("yyyy-MM-dd HH:mm:ss")}});
    analytics.EnableAutoTrack();
  });
  // Set even where CallAnalytics() sends nothing.
  SDKInited = true;
}

void VUDEVIzorazo::OnQuitApp() {
  // Before Start(), or on a second call, this returns at once, so one start gives at most one
  // "game_end".
  if (!std::exchange(SDKInited, false)) return;
  // For example, 90 s are 90'000'000'000 ns, which gives 90000.
  Track("game_end", {{"online_time", (Clock::Get().MonotonicNs() - GameStartTime) / 1'000'000}});  // ms
  // Comes after the last event, so that the flush includes it.
  FlushTrack();
}

// --- ads

bool VUDEVIzorazo::IsChannelHasAd() { return PlatformChoose::IsAndroidPlatform(); }

// The instance is checked before its channel is read. True means only that the plugin took the
// call without an exception; what becomes of the ad is reported later, through QVSDKCallback.
bool VUDEVIzorazo::CallPlugin(const std::function<void(AdPlugin&)>& call) {
  return instance && instance->Channel == QVChannel::eDefault && Services::Try([&] { call(*Services::ads); });
}
void VUDEVIzorazo::ObtainAd(int iAdType, const std::string& sAdID) {
  CallPlugin([&](AdPlugin& ads) { ads.ObtainAd(iAdType, sAdID); });
}
void VUDEVIzorazo::LoadAd(int iAdType) {
  CallPlugin([=](AdPlugin& ads) { ads.LoadAd(iAdType); });
}
// On false, RIZeRezeded::ShowAd() ends the ad as failed at once instead of waiting for a report.
bool VUDEVIzorazo::ShowAd(int iAdType) {
  return CallPlugin([=](AdPlugin& ads) { ads.ShowAd(iAdType); });
}
void VUDEVIzorazo::ReleaseAd(int iAdType) {
  CallPlugin([=](AdPlugin& ads) { ads.ReleaseAd(iAdType); });
}

// --- analytics

void VUDEVIzorazo::CallAnalytics(const std::function<void(Analytics&)>& call) {
  if (PlatformChoose::IsEditorPlatform() || PlatformChoose::IsWinPlatform()) return;
  Services::Try([&] { call(*Services::analytics); });
}

// `properties` is a copy, so the caller's own stay unchanged. The three common keys replace any of
// the same name. This reads the atomic `channel` and not the component, because events may come
// from any thread.
void VUDEVIzorazo::Track(const std::string& event, Properties properties, const std::string& appId) {
  CallAnalytics([&](Analytics& analytics) {
    properties["channel"] = ChannelName(channel);
    properties["platform"] = PlatformChoose::WhichPlatform();
    properties["device_id"] = analytics.DeviceId();
    analytics.Track(event, properties, appId);
  });
}

void VUDEVIzorazo::LoginAnalytics(const std::string& account, const std::string& appId) {
  CallAnalytics([&](Analytics& analytics) { analytics.Login(account, appId); });
}
void VUDEVIzorazo::LogoutAnalytics() { CallAnalytics(std::mem_fn(&Analytics::Logout)); }
void VUDEVIzorazo::TrackRegistTime(DateTime time) {
  CallAnalytics([=](Analytics& analytics) {
    analytics.SetUserOnce({{"registered_time", time.ToString("yyyy-MM-dd HH:mm:ss")}});
  });
}
// Stays empty where CallAnalytics() skips the call, as in the editor.
std::string VUDEVIzorazo::GetAndroiIMEI() {
  std::string id;
  CallAnalytics([&](Analytics& analytics) { id = analytics.DeviceId(); });
  return id;
}
void VUDEVIzorazo::FlushTrack(const std::string& appId) {
  CallAnalytics([&](Analytics& analytics) { analytics.Flush(appId); });
}

void VUDEVIzorazo::TrackError(const std::string& event, const std::string& reason) {
  Track(event, {{"reason", reason}});
}
void VUDEVIzorazo::TrackLoadOver() { Track("Loading_funnel", {{"loading", 1}}); }
void VUDEVIzorazo::TrackCreateRole(int hero) { Track("Loading_funnel", {{"roles", hero}}); }
void VUDEVIzorazo::TrackEnterMain() { Track("Loading_funnel", {{"Main_interface", 1}}); }

// The names follow the order of QVAdTypeEnum: Reward is 1 and gives names[1]. OnAdResult() turns
// unknown types into Reward, which keeps the index in range.
void VUDEVIzorazo::TrackAd(const std::string& event, QVAdTypeEnum type, const std::string& situation) {
  constexpr const char* names[] = {"Splash",      "Reward",        "Interstitial", "Banner",
                                   "FixedNative", "ExpressNative", "Feed"};
  Track(event, {{"ad_type", names[int(type)]}, {"ad_situation", situation}});
}

void VUDEVIzorazo::TrackGuide(EBattleGuideStep step) {
  const auto name = [&] {
    switch (step) {
      case EBattleGuideStep::EGuide_ControlJoyStick: return "EGuide_ControlJoyStick";
      case EBattleGuideStep::EGuide_Aattack: return "EGuide_Aattack";
      case EBattleGuideStep::EGuide_Skill: return "EGuide_Skill";
      case EBattleGuideStep::EGuide_Finish: return "EGuide_Finish";
      case EBattleGuideStep::EGuide_PickAxe: return "EGuide_PickAxe";
    }
    // A step without a case is still tracked, by its number and with an empty description.
    return "";
  };
  Track("guide", {{"guide_id", int(step)}, {"guide_desc", name()}});
}

// A new enum value needs its name at the matching place: Shop is 8, so its name is names[7].
void VUDEVIzorazo::TrackUIClick(QVTrackUITypeEnum target) {
  // The Chinese names of the enum's values, from ranch and farm to the people of the town.
  constexpr const char* names[] = {"牧场",       "农场",   "仓库", "悬赏公告", "食物制造台", "武器制造台",
                                   "工具制造台", "商店",   "成就", "图腾",     "好友",       "副本入口",
                                   "兔美美",     "旅行者", "胖哒", "慕斯",     "墨家小飞",   "黑胡子蒂奇"};
  Track("ui_click", {{"ui_name", names[int(target) - 1]}});  // the enum begins with 1
}

void VUDEVIzorazo::TrackRoleUse(int hero) {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(hero);
  // A hero that the table doesn't have is reported by his id, as text, so the property keeps one
  // type.
  Track("Role_use", {{"Role_type", row ? std::string(row->sName) : std::to_string(hero)}});
}

void VUDEVIzorazo::TrackRevive(ReviveType type) {
  constexpr const char* names[] = {"看广告复活", "卢莫豆复活", "队友救助"};  // see ReviveType
  Track("resurrection", {{"resurrection_type", names[int(type)]}});
}

void VUDEVIzorazo::TrackDeath(const std::string& hero) { Track("death", {{"death_type", hero}}); }

// Shared by both events of a run, so that their values agree. A lost run in a team of 3 gives
// result 2 and team 3; alone, the team is 0, whatever memberCount says.
static Properties DungeonProperties(int map, bool isWon, bool isTeam, int memberCount) {
  return {{"Dungeon_id", map}, {"Dungeon_result", isWon ? 1 : 2}, {"Dungeon_Team_up", isTeam ? memberCount : 0}};
}
void VUDEVIzorazo::TrackDungeon(int map, bool isWon, bool isTeam, int memberCount) {
  Track("Dungeon", DungeonProperties(map, isWon, isTeam, memberCount));
}
void VUDEVIzorazo::TrackWeaponUse(int map, bool isWon, bool isTeam, int memberCount, int weapon) {
  Properties properties = DungeonProperties(map, isWon, isTeam, memberCount);
  properties["weapon_id"] = weapon;
  Track("Dungeon_weapon_use", std::move(properties));
}
void VUDEVIzorazo::TrackDungeonOutput(int item, int count) {
  Track("Dungeon_output", {{"item_id", item}, {"item_get_amount", count}});
}
