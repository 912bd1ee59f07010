// What the shell asks of features and services outside this program's reach: it is kept for whoever wants to look.
// Each name is that of the class which will take the call.
#pragma once

#include <string>
#include <vector>

struct Requests {
  static void Make(std::string what);        // "Farm_Module.SendReqQueryFarmInfo"
  static std::vector<std::string> Take();    // main thread, like Make
};

// Analytics.
struct VUDEVIzorazo {
  static void TrackLoadOver() { Requests::Make("VUDEVIzorazo.TrackLoadOver"); }
  static void TrackError(const std::string& event, const std::string& reason) { Requests::Make("VUDEVIzorazo.TrackError " + event + " " + reason); }
  static void OnQuitApp() { Requests::Make("VUDEVIzorazo.OnQuitApp"); }
};

struct SelkoVoiceSdk {
  static void SetCallBack() { Requests::Make("SelkoVoiceSdk.SetCallBack"); }
  static void InitVoiceSdk() { Requests::Make("SelkoVoiceSdk.InitVoiceSdk"); }
  static void LeaveChannelAll() { Requests::Make("SelkoVoiceSdk.LeaveChannelAll"); }
};
