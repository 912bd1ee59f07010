/*
 * Carries out the debug tool's request for items, and writes the recorded frames of a team battle
 * to a text file. The item request is answered later through a callback, which shows the server's
 * error. For the file, the records are read from Battle_Module and turned into one line each;
 * TextOf() formats a single player's input for both kinds of record.
 */
#include "run/gm/gm_tool_module.h"

#include <filesystem>
#include <fstream>

#include "battle/world/battle_context.h"
#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "core/config/frame_application.h"
#include "core/log/diagnostic.h"
#include "lobby/login/login_module.h"
#include "lobby/team/battle_module.h"
#include "net/proto_controller.h"
#include "platform/date_time.h"
#include "platform/text.h"
#include "proto/counts.h"
#include "proto/enums.h"
#include "proto/frame_sync.h"
#include "ui/texts/float_tips.h"

bool GMTool_Module::GetHackAttack() { return BattleContext::Get().mHackAttack; }

bool GMTool_Module::SendAddItemToWarehouse(int item, int count) {
  // True only means that the request was sent. Whether the server added the item is known when
  // GMParseAddItemToWarehouse() gets the reply.
  if (!Login_Control::IsLogined) {
    FloatTipsManager::Show(CommonText(ECommonText::eText_1700187));  // "log in first"
    return false;
  }
  const auto request = Make<TGMAddItemReq>();
  request->iItemID = item;
  request->iItemCount = count;
  // The last argument leaves refusals to the callback, which is why that shows the error tip
  // itself.
  ProtoController::SendRequest(E_MSG_ID::E_MSG_ID_ADD_ITEM_COUNT, request, &GetModule(),
                               &GMTool_Module::GMParseAddItemToWarehouse, OnRefusal::CallbackHandlesError);
  return true;
}

void GMTool_Module::GMParseAddItemToWarehouse(const TGMAddItemReq&, const Ref<TGMAddItemRsp>& rsp) {
  // Without a reply there is no code to report, so this ends silently. Otherwise the code is
  // logged even on success, which is 0.
  if (!rsp) return;
  Diagnostic::Log("【GM工具】收到增加装备响应：{0}", rsp->iRet);  // "reply received"
  if (rsp->iRet != 0) ProtoErrorTip::ShowTips(rsp->iRet);
}

// --- the frames of a team's battle, as text

static std::string TextOf(const TFrameOnePlayerInput& input, const char* separator) {
  // Empty objects replace missing parts of the record, so an input without data or action still
  // gives a complete line with default values.
  const TPlayerInputData noData;
  const TPlayerInputData& data = input.PlayerInput ? *input.PlayerInput : noData;
  const TPlayerInputAction noAction;
  const TPlayerInputAction& action = data.playerInputAction ? *data.playerInputAction : noAction;
  const auto flag = [](bool value) { return value ? "True" : "False"; };
  std::string text = Format(
      "ClientFrameID:{0}, IsMiss :{1}, PlayerId:{2},mPosX:{3}, mPosY :{4}, dirX:{5}, dirY: {6}, fire : {7}, skill : "
      "{8}, longPress : {9},touch : {10}",
      input.FrameID, flag(input.IsMiss), input.PlayerId, action.mousePosX, action.mousePosY, action.inputDirX,
      action.inputDirY, flag(action.isInputFire), int(action.skillId), flag(action.isLongPress),
      int(action.touchState));
  // Added even if none of the optional parts follow. Sent inputs pass an empty text, received ones
  // a tab, which keeps several inputs on one line apart.
  text += separator;
  // These parts appear only if the record has them, so the number of fields differs between lines.
  if (const auto& item = data.oprateItems) text += Format(",itemID :{0},ItemNum:{1}", item->nItemID, item->nItemCount);
  if (const auto& skill = data.oprateSkills) text += Format(",SkillID :{0}", skill->nSkillID);
  if (const auto& buff = data.oprateBuffs) text += Format(",BuffID :{0}", buff->nBuffId);
  if (const auto& attribute = data.oprateAttrs) text += Format(",Attr :{0}", attribute->PropName);
  return text;
}

static std::string SentInputs() {
  std::string text;
  for (const auto& sent : Battle_Module::GetModule().allClientSendInputDatas)
    text += sent.time + "," + TextOf(*sent.record, "") + Format(",#seed#:{0}\n", sent.Seed);
  return text;
}

static std::string ReceivedFrames() {
  std::string text;
  for (const auto& received : Battle_Module::GetModule().allServerNotifySyncDatas) {
    text += received.time + ",";
    // A record can hold several groups, and all go on the same line. A group without inputs still
    // leaves its frame number.
    for (const auto& group : received.record->OneGroupFrameData) {
      text += Format("SvrFrame:{0},", group->FrameID);
      for (const auto& input : group->FrameData) text += TextOf(*input, "\t");
    }
    text += Format(",#seed#:{0}\n", received.Seed);
  }
  return text;
}

bool GMTool_Module::SaveSyncDataToFile(SyncData which) {
  const bool isSent = which == SyncData::SentInputs;
  const std::string text = isSent ? SentInputs() : ReceivedFrames();
  // Each record adds at least its seed and a line break, so an empty text means that there are no
  // records. The check comes before the folder is created, so nothing is left on the disk.
  if (text.empty()) {
    Diagnostic::Log("帧数据为空，不写入文件！");  // "no frames, so no file is written"
    return false;
  }
  // The time is read once, so folder and file name agree even at midnight. For example, 9:07:02 on
  // 5 March 2024 gives "FrameData/2024-03-05/Client_9-07-02.txt". A second save of the same kind
  // within that second replaces the first.
  const DateTime now = DateTime::Now();
  const std::string folder = FrameApplication::StoragePath() + "FrameData/" + now.ToString("yyyy-MM-dd");
  const std::string prefix = isSent ? "Client_" : "Server_";
  const std::string path = folder + "/" + prefix + now.ToString("H-mm-ss") + ".txt";
  std::error_code failure;
  // With the error code, a failure throws no exception. It isn't examined here, since without the
  // folder the file can't be opened and the check below reports it.
  std::filesystem::create_directories(folder, failure);
  std::ofstream file(path, std::ios::binary | std::ios::trunc);
  // Writing to a file that didn't open fails too, so this one check covers both. The flush pushes
  // buffered text out first; otherwise an error such as a full disk could surface only when the
  // file closes, unnoticed.
  if (!file.write(text.data(), std::streamsize(text.size())).flush()) {
    Diagnostic::Error("cannot write {0}", path);
    return false;
  }
  Diagnostic::Log("帧数据写入文件：{0}，成功!", path);  // "frames written to the file"
  return true;
}
