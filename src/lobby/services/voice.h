#pragma once

#include "lobby/requests.h"

struct SelkoVoiceSdk {
  static void SetCallBack() { Requests::Make("SelkoVoiceSdk.SetCallBack"); }
  static void InitVoiceSdk() { Requests::Make("SelkoVoiceSdk.InitVoiceSdk"); }
  static void LeaveChannelAll() { Requests::Make("SelkoVoiceSdk.LeaveChannelAll"); }
};
