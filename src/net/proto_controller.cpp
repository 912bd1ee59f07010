#include "net/proto_controller.h"

#include "config/data_table_mgr.h"
#include "net/heartbeat_mgr.h"
#include "net/qv_network.h"
#include "platform/text.h"
#include "shell/app/game_boot.h"
#include "ui/texts/float_tips.h"

static void Send(E_MSG_ID id, const TarsStruct& record) {
  NetWorkMgr* const server = NetWorkMgr::Instance();
  if (!server) return;
  const NetworkStateHandler* const state = NetWorkMgr::GetNetStateHandler();
  const QVNetwork* const network = QVNetwork::Instance();
  const bool underWay = NetWorkMgr::IsConnected() || (network && network->IsConnecting());
  if (!underWay && state && !state->IsReconnect) server->Reconnect();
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

// --- questions

// These only tell how things are, and nobody would ask for them before the next town, which would stay empty so long.
static bool IsLook(E_MSG_ID id) {
  using enum E_MSG_ID;
  constexpr E_MSG_ID looks[] = {E_MSG_ID_GET_ALL_ROLE,
                                E_MSG_ID_QUERY_CURRENT_ROOM,
                                E_MSG_ID_QUERY_CNT,
                                E_MSG_ID_QUERY_FARM_INFO,
                                E_MSG_ID_QUERY_PASTURE_INFO,
                                E_MSG_ID_QUERY_MUSEUM,
                                E_MSG_ID_GET_WORKSHOP_INFO,
                                E_MSG_ID_QUERY_WEAPON_INFO,
                                E_MSG_ID_GET_FRIEND_LIST,
                                E_MSG_ID_GET_TASK_INFO,
                                E_MSG_ID_QUEYR_ALL_NPC_BASE_INFO,
                                E_MSG_ID_HHZ_STORE,
                                E_MSG_ID_GET_TUMEIMEI_NPC_INFO,
                                E_MSG_ID_STORE_QUERY,
                                E_MSG_ID_GET_BAG_LIST,
                                E_MSG_ID_SIGN_PANEL,
                                E_MSG_ID_GET_ACTIVITY_LIST};
  return std::ranges::find(looks, id) != std::end(looks);
}

void ProtoController::Ask(Ref<Question> question) {
  sendMsg(question->id, question->request);
  ++question->times;
  question->waited = 0;
  const QVNetwork* const network = QVNetwork::Instance();
  if (!network) return;  // nobody will ever answer
  question->connection = network->Connections();
  questions.push_back(std::move(question));
}

Handler<> ProtoController::SayHello() { return {HeartbeatMgr::getInstance(), &HeartbeatMgr::sendPack}; }

bool ProtoController::IsAsked(E_MSG_ID id, const TarsStruct& request) {
  return std::ranges::any_of(questions, [&](const Ref<Question>& question) {
    return question->id == id && question->request->Encoded() == request.Encoded();
  });
}

bool ProtoController::Answer(E_MSG_ID id, const Ref<TarsStruct>& reply) {
  const auto oldest = std::ranges::find(questions, id, [](const Ref<Question>& question) { return question->id; });
  if (oldest == questions.end()) return false;
  const Ref question = *oldest;
  questions.erase(oldest);  // first: the answer may lead to the next question

  constexpr int patience = 7;  // the last time comes after the longest silence that a connection lives through
  const QVNetwork* const network = QVNetwork::Instance();
  const bool lives = network && network->IsConnected() && question->connection == network->Connections();
  if (!reply && lives && question->times < patience && IsLook(id)) {  // with a new connection all is asked anew
    Ask(question);
    return true;
  }
  try {
    question->Answer(reply);
  } catch (...) { ReportFailure(NameOf(id)); }
  return true;
}

void ProtoController::LoseQuestions(int connection) {
  while (!questions.empty() && questions.front()->connection < connection) Answer(questions.front()->id, nullptr);
}

void ProtoController::LoseUnanswered(double seconds) {
  constexpr double patience = 15;
  for (const auto& question : questions) question->waited += seconds;
  const auto isLost = [](const Ref<Question>& question) { return question->waited > patience; };
  for (auto lost = std::ranges::find_if(questions, isLost); lost != questions.end();
       lost = std::ranges::find_if(questions, isLost))
    Answer((*lost)->id, nullptr);  // who was asked first of that number has waited longest
}

std::string ProtoErrorTip::GetErrorText(int code) {
  const std::string text = DataTableMgr::Instance().GetCommonTextById(ECommonText(code));
  return text.empty() ? Format("{0}错误码未配置", code) : text;
}

void ProtoErrorTip::ShowTips(int code) { FloatTipsManager::Show(GetErrorText(code)); }
