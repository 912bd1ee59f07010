// Records of two older protocols. Nothing here encodes or sends them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// clang-format off
namespace RouterClient {
enum E_LANGUAGE_TYPE : int32_t { china, usa, korea, japan, thailand, taiwan, vietnam, singapore, cambodia, malaysia };
}  // namespace RouterClient

// The login and the update of the application use these as plain structs.
namespace GameClient {

// --- the newest version of the application
struct TPkgVerConfigReq {
  std::string sCltVersion;                   // of this client
  std::string sChannelID, sSubChannel;       // the store from which it came; "*": any
  RouterClient::E_LANGUAGE_TYPE eLang{};
  std::string sOpenID;                       // of the account
};
struct TPkgVerConfigRsp {
  int32_t iResult = 0;
  int32_t iUpdateFlag = 0;                   // an E_CLIENT_VERSION_UPDATE_TYPE
  int32_t iClientPkgSize = 0;                // bytes; 0: sUpdateURL is a web page, not a file
  std::string sUpdateURL, sClientPkgCRC;     // where the new version is, and the checksum of its file
  std::string sPkgUpdateInfo;                // tells the player what is new
  std::string sNewestCltVersion, sUpdateURLBak;
};

// --- features that can be switched off: AUTH, the check of the player's real name, and AD
enum EN_FLAG_TYPE : int32_t { EN_FLAG_TYPE_AUTH = 1, EN_FLAG_TYPE_AD };
struct TFlagItem { EN_FLAG_TYPE eFlag = EN_FLAG_TYPE_AUTH; std::string sValue; };
struct TGetFlagConfRsp { int32_t iRet = 0; std::vector<TFlagItem> repFlagItemList; };

// --- the ids of ads for each distribution channel
struct TChannelADInfo { int32_t iAdType = 0; std::string sAdID, sChannelID; };
struct TChannelADRsp { std::vector<TChannelADInfo> reptADInfo; };

struct TQueryUserBaseInfoRsp { int32_t iRet = 0; };

}  // namespace GameClient

// --- nothing here uses these. Some fields of the records are unknown

namespace RouterClient {

enum E_LOGIN_TYPE : int32_t {
  E_LOGIN_TYPE_VERIFY_PLAT, E_LOGIN_TYPE_PHONE_NUMBER, E_LOGIN_TYPE_USERNAME, E_LOGIN_TYPE_QUICK
};
enum E_MSG_TYPE : int32_t { E_MSG_TYPE_REQUEST, E_MSG_TYPE_RESPONSE, E_MSG_TYPE_NOTIFY };
enum E_SVR_SUB_MSG_ID : int32_t { E_SVR_SUB_MSG_ID_INVALID, E_SVR_SUB_MSG_ID_CLIENT_DATA = 101 };
enum EN_NotifyType : int32_t { NotifyType_System = 1, NotifyType_Privilege_Card = 17 };

using Bytes = std::optional<std::string>;

// --- envelopes
struct TCSPackage {
  int32_t eOpenPlatType = 0, eOSType = 0;
  int64_t uUin = 0;
  std::string sOpenID, sClientVer;
  int32_t iFlag = 0;
  Bytes sSig;
  int32_t iMsgID = 0;
  E_MSG_TYPE eMsgType{};
  Bytes sMsgBody;
  int32_t iRouterKey = 0;
  std::string sFuncVersion;
  int32_t iZoneID = 0;
  bool bLumoGame = false;
  int32_t eLang = 0;
};
struct TSCPackage { int32_t iFlag = 0, iMsgID = 0; E_MSG_TYPE eMsgType{}; Bytes sMsgBody; };
struct TCSCComPackage { int32_t iSubMsgID = 0; Bytes sSubMsgBody; };
struct TCSDynamicPackage { std::string sMsgName; Bytes sSubMsgBody; };

// --- login
struct THelloReq { int32_t iSeq = 0; int64_t lRTT = 0, lEchoMS = 0; };
struct THelloRsp { int32_t iRet = 0, iSeq = 0; int64_t lSvrTime = 0, lRTT = 0, lEchoMS = 0; };
struct TAccountID {
  int64_t uUin = 0;
  int32_t eOpenPlatType = 0, eOSType = 0;
  std::string sOpenID;
  int32_t iZoneID = 0;
};
struct TGetRSAPublicKeyRsp { int32_t iRet = 0; std::string sPublicKey; int32_t iKeyFlag = 0; };
struct TGetSigReq { int32_t iKeyFlag = 0; Bytes sSecretKeyCipher; };
struct TGetSigRsp { int32_t iRet = 0; Bytes sSecretKeyCipher; std::string sSig; };
struct TSigInfo { std::string sProtoSecretKey, sOpenID; int32_t iTimestamp = 0, iValidTime = 0; };

// --- notifications
struct TDataNotifyItem {
  int32_t iItemID = 0, iItemCnt = 0;
  std::string sUinqID;
  int32_t iTotalCnt = 0;
  std::string sData;
  int64_t iExpiredTime = 0;
  int32_t iProgress = 0;
};
struct TTaskDesireData { int32_t ID = 0, iTimes = 0; };
struct TTaskCommonData {
  int32_t ID = 0, iTaskState = 0, iTargetProcess = 0;
  std::vector<TTaskDesireData> reptDesireData;
  std::vector<int32_t> reptAlreadyGetRecord;
};
struct TTaskNotify { int32_t iTaskType = 0; std::vector<TTaskCommonData> reptTaskData; };
struct TDataNotifyGroup {
  EN_NotifyType eNotifyType = NotifyType_System;
  std::vector<TDataNotifyItem> reptDataItem;
  std::vector<TTaskNotify> reptTaskNotify;
};
struct TDataNotify { std::vector<TDataNotifyGroup> reptDataGroup; };

}  // namespace RouterClient

namespace GameClient {

enum E_DEVICE_QUALITY_TYPE : int32_t { E_DEVICE_QUALITY_NORMAL, E_DEVICE_QUALITY_HIGHT };
enum E_SERVER_ITEM_TYPE : int32_t {          // in the effects of events. enums.h has another one with this name
  E_SERVER_ITEM_TYPE_BASE_INFO = 1, E_SERVER_ITEM_TYPE_BASE_ITEM, E_SERVER_ITEM_TYPE_EQUIPMENT,
  E_SERVER_ITEM_TYPE_TIMER_ITEM, E_SERVER_ITEM_TYPE_PACKAGE, E_SERVER_ITEM_TYPE_NATURAL, E_SERVER_ITEM_TYPE_SOLDIER,
  E_SERVER_ITEM_TYPE_HERO, E_SERVER_ITEM_TYPE_SKIN, E_SERVER_ITEM_TYPE_SKILL, E_SERVER_ITEM_TYPE_BUFF,
  E_SERVER_ITEM_TYPE_PROP, E_SERVER_ITEM_TYPE_PROTRAIT, E_SERVER_ITEM_TYPE_TASK, E_SERVER_ITEM_TYPE_SPECAIL_EFFECT,
  E_SERVER_ITEM_TYPE_MEDAL_PRIVILEGE, E_SERVER_ITEM_TYPE_HIDE = 100
};
enum EN_EVENT_TYPE : int32_t {               // what happens in a room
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
struct TFindAccountReq { std::string sPhoneNumber; int32_t iAreaCode = 0; };
struct TGetFlagConfReq {};
struct TDataPointReportReq {
  int32_t iID = 0, iStageLevel = 0, iEventType = 0, iSkillID = 0, iCurrHP = 0, iGameResult = 0;
};

// --- records of which only these fields are known
enum EN_REVIVE_TYPE : int32_t { EN_REVIVE_TYPE_AD = 1 };
enum EN_BOX_TYPE : int32_t { EN_BOX_TYPE_SILVER = 1 };
enum E_FEED_BACK_TYPE : int32_t { E_FEED_BACK_TYPE_BUG = 1 };
struct TBattleReviveReq { EN_REVIVE_TYPE eType = EN_REVIVE_TYPE_AD; };
struct TBoxItem { EN_BOX_TYPE eBoxType = EN_BOX_TYPE_SILVER; };
struct TOpenBoxReq { EN_BOX_TYPE eBoxType = EN_BOX_TYPE_SILVER; };
struct TOpenBoxRsp { EN_BOX_TYPE eBoxType = EN_BOX_TYPE_SILVER; };
struct TModifyFeedbackReq { E_FEED_BACK_TYPE eFeedBackType = E_FEED_BACK_TYPE_BUG; };
struct TBuySaleItemReq { int32_t iBuyNum = 1; };
struct TCancelEquipmentReq { int32_t iRoleID = 1; };
struct TGetHeroInfoReq { int32_t iRoleID = 1; };
struct TSaleEquipmentReq { int32_t iRoleID = 1; };
struct TSaleEquipmentBatchReq { int32_t iRoleID = 1; };
struct TSetEquipmentReq { int32_t iRoleID = 1; };
struct TUpgradeEquipmentReq { int32_t iRoleID = 1, iUpgradeLvl = 1; };
struct TChooseEventOptionReq { int32_t iChooseOption = -1; };
struct TRequestRandomEventRsp { int32_t iChooseOption = -1; };
struct TGetTaskInfoRsp { std::vector<RouterClient::TTaskCommonData> vecChangedTaskData; };
struct TRefreshWeeklyTaskRsp { std::optional<RouterClient::TTaskCommonData> stNewTaskData; };

}  // namespace GameClient
// clang-format on
