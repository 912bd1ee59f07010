// What the shell asks of features and services outside this program's reach: it is kept for whoever wants to look.
// Each name is that of the class which will take the call.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/object.h"

class Node;
enum class ItemTipType;

struct Requests {                      // any thread: a crash is told from where it happens
  static void Make(std::string what);  // "Farm_Module.SendReqQueryFarmInfo"
  static std::vector<std::string> Take();
};

// Tells the open windows.
struct CUIFrame {
  static void SendNotification(const std::string& name) { Requests::Make("CUIFrame.SendNotification " + name); }
};

struct Login_Module {
  static inline std::atomic<int64_t> Uin = 0;  // of the account, 0 before the login
  static inline std::string OpenId;
  static inline int ZoneId = 0;
  static inline int serverDelay = 0;  // seconds by which the server's clock is ahead
};

// What the item tip window shows.
struct ItemTips_Module {
  struct Data {
    ItemTipType mType;
    int itemID;
    Weak<Node> mTarget;
    float offsetX, offsetY;
    std::string customName, customContent, addtionalContent;
  };
  static inline Data data{};
};

struct Login_Control {
  static inline bool IsLogined = false, IsReconnLogining = false;
};

struct Friend_Module {
  static inline bool IsShowTrue = false;  // not after a run has ended
};

struct Active_Moudle {
  static inline int RewardRadio = 1;                      // of the battle to come
  static double GetActiveResidueTime(int) { return -1; }  // seconds; there are no activities yet
};

struct FloatTipsManager {
  static void Destroy() { Requests::Make("FloatTipsManager.Destroy"); }
  static void Show(const std::string& text, const std::string&) { Requests::Make("FloatTipsManager.Show " + text); }
};

// Analytics.
struct VUDEVIzorazo {
  static void TrackLoadOver() { Requests::Make("VUDEVIzorazo.TrackLoadOver"); }
  static void TrackError(const std::string& event, const std::string& reason) {
    Requests::Make("VUDEVIzorazo.TrackError " + event + " " + reason);
  }
  static void TrackRoleUse(int hero) { Requests::Make("VUDEVIzorazo.TrackRoleUse " + std::to_string(hero)); }
  static void TrackDungeon(int map, bool won, bool team, int count) {
    Requests::Make("VUDEVIzorazo.TrackDungeon " + Run(map, won, team, count));
  }
  static void TrackWeaponUse(int map, bool won, bool team, int count, int weapon) {
    Requests::Make("VUDEVIzorazo.TrackWeaponUse " + Run(map, won, team, count) + " " + std::to_string(weapon));
  }
  static void TrackDungeonOutput(int item, int count) {
    Requests::Make("VUDEVIzorazo.TrackDungeonOutput " + std::to_string(item) + " " + std::to_string(count));
  }
  static std::string Run(int map, bool won, bool team, int count) {
    return std::to_string(map) + (won ? " won " : " lost ") + (team ? "team " : "alone ") + std::to_string(count);
  }
  static void OnQuitApp() { Requests::Make("VUDEVIzorazo.OnQuitApp"); }
};

struct SelkoVoiceSdk {
  static void SetCallBack() { Requests::Make("SelkoVoiceSdk.SetCallBack"); }
  static void InitVoiceSdk() { Requests::Make("SelkoVoiceSdk.InitVoiceSdk"); }
  static void LeaveChannelAll() { Requests::Make("SelkoVoiceSdk.LeaveChannelAll"); }
};
