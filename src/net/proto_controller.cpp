#include "net/proto_controller.h"

#include <cmath>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "net/heartbeat_mgr.h"
#include "net/qv_network.h"
#include "net/session.h"
#include "platform/text.h"
#include "proto/account.h"
#include "shell/app/game_boot.h"

static void WantConnection() {
  const NetworkStateHandler* const state = NetWorkMgr::GetNetStateHandler();
  const QVNetwork* const network = QVNetwork::Instance();
  const bool underWay = NetWorkMgr::IsConnected() || (network && network->IsConnecting());
  if (!underWay && state && !state->IsReconnect) NetWorkMgr::Instance()->Reconnect();
}

static void Send(E_MSG_ID id, const TarsStruct& record) {
  NetWorkMgr* const server = NetWorkMgr::Instance();
  if (!server) return;
  WantConnection();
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

static constexpr double patience = 15, longest = 75, longestLogin = 60, longestEntry = 120;  // s

static bool IsEntry(E_MSG_ID id) { return id == E_MSG_ID::E_MSG_ID_ENTER_GAME; }
static bool IsLogin(E_MSG_ID id) {
  using enum E_MSG_ID;
  constexpr E_MSG_ID all[] = {E_MSG_ID_LOGIN_BY_NAME, E_MSG_ID_LOGIN_BY_PHONE, E_MSG_ID_REGISTRY_BY_NAME,
                              E_MSG_ID_REGISTRY_BY_TOURIST};
  return std::ranges::find(all, id) != std::end(all);
}
static bool IsAboutAccount(E_MSG_ID id) { return IsLogin(id) || IsEntry(id); }

bool ProtoController::IsAccountAsked() { return std::ranges::any_of(questions, IsAboutAccount, &Question::id); }

// What was asked on a connection that has ended stays open while there is something to hear of it.
static bool IsCurrent(int connection) { return connection == QVNetwork::Instance()->Connections(); }

// After a loss the server knows nobody until he has entered the game again.
bool ProtoController::IsKnown() { return !Login_Control::IsLogined || IsCurrent(entered); }

bool ProtoController::IsLoginLost() {
  return std::ranges::any_of(questions, [](const auto& question) {
    return IsAboutAccount(question->id) && IsCurrent(question->connection) &&
           question->age > (IsEntry(question->id) ? longestEntry : longestLogin);
  });
}

Handler<> ProtoController::SayHello() { return {HeartbeatMgr::getInstance(), &HeartbeatMgr::sendPack}; }

void ProtoController::Ask(Ref<Question> question) {
  const QVNetwork* const network = QVNetwork::Instance();
  if (!network) return sendMsg(question->id, question->request);  // nobody will ever answer
  WantConnection();                                               // though this may have to wait for a login
  question->connection = network->Connections();
  question->isLook = asksAnew;
  question->isAlone = asksAlone;
  question->age = ageOfDoubt;
  if (asksAnew) lists.insert(question->id);
  const bool waitsForNone = IsAboutAccount(question->id) || question->id == E_MSG_ID::E_MSG_ID_HELLO;
  if (asksAnew || asksAlone || waitsForNone) return question->GoOut();
  held.push_back(std::move(question));
  SendHeld();
}

void ProtoController::Tell(E_MSG_ID id, Ref<TarsStruct> record) { Ask(Make<Report>(id, std::move(record))); }

void ProtoController::Question::GoOut() {
  if (IsEntry(id)) entered = -1;  // also on a connection that he has entered on before
  sendMsg(id, request);
  connection = QVNetwork::Instance()->Connections();  // it may be the first to want one
  questions.emplace_back(this);
}

void ProtoController::Alone(std::function<void()> then) {
  WantConnection();
  const auto turn = Make<Turn>(std::move(then));
  if (const QVNetwork* const network = QVNetwork::Instance()) turn->connection = network->Connections();
  held.insert(asksAnew ? held.begin() : held.end(), turn);  // after a login: before what he has pressed since
  if (!asksAnew) SendHeld();
}

void ProtoController::Turn::GoOut() {
  asksAlone = true;
  try {
    then();
  } catch (...) { ReportFailure("alone"); }
  asksAlone = false;
}

void ProtoController::SendHeld(bool allIsHeard) {
  if (held.empty() || !IsKnown()) return;
  const auto isInTheWay = [](const Ref<Question>& question) {
    return !question->isSpare && (question->isAlone || dynamic_cast<Turn*>(held.front().Get()));
  };
  while (!held.empty() && std::ranges::none_of(questions, isInTheWay)) {
    const Ref next = held.front();
    if (!allIsHeard && NetWorkMgr::IsConnected() && dynamic_cast<Turn*>(next.Get())) return;
    held.erase(held.begin());
    next->GoOut();
  }
}

bool ProtoController::IsAsked(E_MSG_ID id, const TarsStruct& request) {
  const auto isSame = [&](const Ref<Question>& question) {
    return question->id == id && !question->isSpare && (!IsEntry(id) || IsCurrent(question->connection)) &&
           question->request->Encoded() == request.Encoded();
  };
  return !asksAnew && (std::ranges::any_of(questions, isSame) || std::ranges::any_of(held, isSame));
}

bool ProtoController::IsAsked(E_MSG_ID id) {
  const auto isSame = [&](const Ref<Question>& question) { return question->id == id && !question->isSpare; };
  return std::ranges::any_of(questions, isSame) || std::ranges::any_of(held, isSame);
}

bool ProtoController::IsAwaited(bool (*isMeant)(E_MSG_ID id, const TarsStruct& request)) {
  if (!NetWorkMgr::IsConnected() || !IsKnown()) return false;
  const auto isDue = [=](const Ref<Question>& question) {
    return question->request && !question->isDoubted && isMeant(question->id, *question->request);
  };
  return std::ranges::any_of(questions, isDue) ||
         (std::ranges::none_of(questions, &Question::isDoubted) && std::ranges::any_of(held, isDue));
}

// Once: the answer to another one may have been a log-out.
void ProtoController::End(const Ref<Question>& question, const Ref<TarsStruct>& reply) {
  if (std::erase(questions, question) + std::erase(held, question) == 0) return;
  try {
    // What was refused may have been done before, and he would see it for ever.
    if (!question->Answer(reply) && !question->isLook && IsKnown()) Look(question->askAnew, question->age);
  } catch (...) { ReportFailure(NameOf(question->id)); }
}

// What is asked to find out about another one is as old as that one: no chain of lists goes on for ever.
void ProtoController::Look(const ::Handler<>& askAnew, double age) {
  asksAnew = true;
  ageOfDoubt = age;
  try {
    askAnew();
  } catch (...) { ReportFailure("ask anew"); }
  asksAnew = false;
  ageOfDoubt = 0;
}

bool ProtoController::Answer(E_MSG_ID id, const Ref<TarsStruct>& reply) {
  const auto asked = std::ranges::find_if(
      questions, [&](const Ref<Question>& question) { return question->id == id && !question->isUnreadable; });
  if (asked == questions.end()) return false;
  const Ref question = *asked;
  if (!reply && IsAboutAccount(id)) {
    End(question, nullptr);
    return true;
  }
  if (!reply) {
    question->isUnreadable = true;
    if (!question->isLook) question->waited = patience;  // a list that is always damaged is asked for once in a while
    return true;
  }
  // Either this answer is late, or the first one never came. Then all later ones would be one behind.
  for (auto later = asked + 1; (question->isDoubted || question->isSpare) && later != questions.end(); ++later) {
    (*later)->isSpare |= (*later)->id == id && lists.contains(id);
  }
  for (const auto& older : std::vector(questions.begin(), asked)) {
    if (older->isDoubted && older->askAnew == question->askAnew) End(older, nullptr);
  }
  const auto* const entry = dynamic_cast<const TMsgResEnterGame*>(reply.Get());
  if (entry && entry->iRet == 0) entered = question->connection;
  asksAnew = IsEntry(id);  // what is held would change what the first lists are compared with
  End(question, reply);
  asksAnew = false;
  SendHeld();
  // After a login this is the last of the first queries: the connection holds.
  if (NetworkStateHandler* const state = NetWorkMgr::GetNetStateHandler(); state && !IsWaiting())
    state->ReconnectCount = 0;
  return true;
}

// What he has done without a connection is told once he is back: nobody does it again.
static bool IsDeed(E_MSG_ID id) {
  using enum E_MSG_ID;
  return id == E_MSG_ID_REPORT_ACHI || id == E_MSG_ID_REPORT_TASK_PROGRESS || id == E_MSG_ID_SINGLE_PLAY_FINISH;
}

void ProtoController::LoseQuestions(int connection) {
  for (const auto* const list : {&questions, &held}) {
    const auto isLost = [=](const Ref<Question>& question) {
      return question->connection < connection && (list != &held || !IsDeed(question->id));
    };
    for (auto lost = std::ranges::find_if(*list, isLost); lost != list->end();
         lost = std::ranges::find_if(*list, isLost))
      End(Ref(*lost), nullptr);
  }
  SendHeld();
}

void ProtoController::Pass(double seconds) {
  SendHeld(true);
  for (const auto& question : std::vector(questions)) {
    question->waited += seconds;
    question->age += seconds;
    if (IsEntry(question->id) && std::fmod(question->age, patience) < seconds)
      sendMsg(question->id, question->request);  // each 15 s; the first answer counts
    if (question->age > longest && !IsAboutAccount(question->id)) End(question, nullptr);
  }
  const auto isLate = [](const Ref<Question>& question) {
    return question->waited > patience && !question->isSpare && !IsAboutAccount(question->id);
  };
  for (auto late = std::ranges::find_if(questions, isLate); late != questions.end();
       late = std::ranges::find_if(questions, isLate)) {
    const ::Handler<> askAnew = (*late)->askAnew;
    for (const auto& question : questions) {
      if (question->askAnew != askAnew) continue;
      question->isDoubted |= isLate(question);
      question->waited = 0;
    }
    const std::vector before = questions;
    Look(askAnew, (*late)->age);
    if (questions.size() > before.size()) continue;
    for (const auto& question : before) {  // nothing of it is shown: there is nothing to find out
      if (question->isDoubted && question->askAnew == askAnew) End(question, nullptr);
    }
  }
}

std::string ProtoErrorTip::GetErrorText(int code) {
  const std::string text = CommonText(ECommonText(code));
  return text.empty() ? Format("{0}错误码未配置", code) : text;
}

void ProtoErrorTip::ShowTips(int code) {
  if (ToPlayer::Tell) ToPlayer::Tell(GetErrorText(code));
}
