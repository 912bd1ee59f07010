// What is left of two older protocols. None of it is ever sent. The windows of login and update work with these
// records, and a few of the numbers live on in the game's data.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

// clang-format off
namespace RouterClient {

enum E_LANGUAGE_TYPE : int32_t { china, usa, korea, japan, thailand, taiwan, vietnam, singapore, cambodia, malaysia };
enum E_LOGIN_TYPE : int32_t { E_LOGIN_TYPE_VERIFY_PLAT, E_LOGIN_TYPE_PHONE_NUMBER, E_LOGIN_TYPE_USERNAME, E_LOGIN_TYPE_QUICK };

}  // namespace RouterClient

namespace GameClient {

enum E_DEVICE_QUALITY_TYPE : int32_t { E_DEVICE_QUALITY_NORMAL, E_DEVICE_QUALITY_HIGHT };
enum E_SERVER_ITEM_TYPE : int32_t {          // of an event's effect. It is not the enumeration of the same name in enums.h
  E_SERVER_ITEM_TYPE_BASE_INFO = 1, E_SERVER_ITEM_TYPE_BASE_ITEM, E_SERVER_ITEM_TYPE_EQUIPMENT,
  E_SERVER_ITEM_TYPE_TIMER_ITEM, E_SERVER_ITEM_TYPE_PACKAGE, E_SERVER_ITEM_TYPE_NATURAL, E_SERVER_ITEM_TYPE_SOLDIER,
  E_SERVER_ITEM_TYPE_HERO, E_SERVER_ITEM_TYPE_SKIN, E_SERVER_ITEM_TYPE_SKILL, E_SERVER_ITEM_TYPE_BUFF,
  E_SERVER_ITEM_TYPE_PROP, E_SERVER_ITEM_TYPE_PROTRAIT, E_SERVER_ITEM_TYPE_TASK, E_SERVER_ITEM_TYPE_SPECAIL_EFFECT,
  E_SERVER_ITEM_TYPE_MEDAL_PRIVILEGE, E_SERVER_ITEM_TYPE_HIDE = 100
};
enum EN_EVENT_TYPE : int32_t {               // of a room
  EN_EVENT_TYPE_ANGEL = 1, EN_EVENT_TYPE_TURN, EN_EVENT_TYPE_DEMON, EN_EVENT_TYPE_TASK, EN_EVENT_TYPE_BODY
};

struct TItemInfo { int32_t iItemId = 0, iItemCount = 0, iItemType = 0; int64_t iExpiredTime = 0; };
struct TBFileData { std::string sFileName, sCRC; };
struct TBFileUpdateReq {
  RouterClient::E_LANGUAGE_TYPE eLang{};
  std::vector<TBFileData> reptFileData;
  std::string sChannelID, sSubChannel;
  E_DEVICE_QUALITY_TYPE eDeviceQuality{};
  std::string sClientVersion;
};
struct TPkgVerConfigReq {
  std::string sCltVersion, sChannelID, sSubChannel;
  RouterClient::E_LANGUAGE_TYPE eLang{};
  std::string sOpenID;
};
struct TPkgVerConfigRsp {
  int32_t iResult = 0, iUpdateFlag = 0;      // E_CLIENT_VERSION_UPDATE_TYPE
  int32_t iClientPkgSize = 0;                // bytes; 0: there is no file to download, only a page
  std::string sUpdateURL, sClientPkgCRC, sPkgUpdateInfo, sNewestCltVersion, sUpdateURLBak;
};
struct TFindAccountReq { std::string sPhoneNumber; int32_t iAreaCode = 0; };
struct TGetFlagConfReq {};
enum EN_FLAG_TYPE : int32_t { EN_FLAG_TYPE_AUTH = 1, EN_FLAG_TYPE_AD };
struct TFlagItem { EN_FLAG_TYPE eFlag = EN_FLAG_TYPE_AUTH; std::string sValue; };
struct TGetFlagConfRsp { int32_t iRet = 0; std::vector<TFlagItem> repFlagItemList; };
struct TQueryUserBaseInfoRsp { int32_t iRet = 0; };
struct TDataPointReportReq { int32_t iID = 0, iStageLevel = 0, iEventType = 0, iSkillID = 0, iCurrHP = 0, iGameResult = 0; };
struct TChannelADInfo { int32_t iAdType = 0; std::string sAdID, sChannelID; };
struct TChannelADRsp { std::vector<TChannelADInfo> reptADInfo; };

}  // namespace GameClient
// clang-format on
