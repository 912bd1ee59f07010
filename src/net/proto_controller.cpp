#include "net/proto_controller.h"

#include "config/data_table_mgr.h"
#include "net/qv_network.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "ui/texts/float_tips.h"

static void Send(E_MSG_ID id, const TarsStruct& record) {
  NetWorkMgr* const server = NetWorkMgr::Instance();
  if (!server) return;
  const NetworkStateHandler* const state = NetWorkMgr::GetNetStateHandler();
  if (!NetWorkMgr::IsConnected() && state && !state->IsReconnect) server->Reconnect();
  server->sendData(MsgEncoder::encodeRequest(record, id));
}

void ProtoController::sendMsg(E_MSG_ID id, Ref<TarsStruct> record) {
  if (!record) return;
  if (onSend) onSend(*record);
  if (CGameBoot::IsInMainThead())
    Send(id, *record);
  else
    CGameBoot::AddTaskInMainThread([=] { Send(id, *record); });
}

std::string ProtoErrorTip::GetErrorText(int code) {
  const std::string text = DataTableMgr::Instance().GetCommonTextById(ECommonText(code));
  return text.empty() ? Format("{0}错误码未配置", code) : text;
}

void ProtoErrorTip::ShowTips(int code) { FloatTipsManager::Show(GetErrorText(code)); }
