#include "net/proto_controller.h"

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "net/heartbeat_mgr.h"
#include "net/qv_network.h"
#include "net/session.h"
#include "platform/extract_if.h"
#include "platform/text.h"
#include "proto/account.h"
#include "proto/enums.h"
#include "proto/shop.h"
#include "shell/app/game_boot.h"

// Connects if nobody has done so yet, since the first window already sends a request. After an error, this does
// nothing: NetworkStateHandler has reconnected already, or asks the player.
static void ConnectIfNeeded() {
  const NetworkStateHandler* const state = NetWorkMgr::GetNetStateHandler();
  const QVNetwork* const network = QVNetwork::Instance();
  const bool hasConnection = NetWorkMgr::IsConnected() || (network && network->IsConnecting());
  if (!hasConnection && state && !state->IsReconnect) NetWorkMgr::Instance()->Reconnect();
}

static void Send(E_MSG_ID id, const TarsStruct& record) {
  NetWorkMgr* const server = NetWorkMgr::Instance();
  if (!server) return;
  ConnectIfNeeded();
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

// --- requests and their replies

// Seconds until a request ends without a reply. SendRequest() tells what happens after loginTimeout.
static constexpr double requestTimeout = 75, loginTimeout = 120;

// s, until an entry into the game is sent again. Later pauses are longer.
static constexpr double firstEntryPause = 30;

static bool IsEnterGame(E_MSG_ID id) { return id == E_MSG_ID::E_MSG_ID_ENTER_GAME; }
static bool IsLogin(E_MSG_ID id) {
  using enum E_MSG_ID;
  constexpr E_MSG_ID all[] = {E_MSG_ID_LOGIN_BY_NAME, E_MSG_ID_LOGIN_BY_PHONE, E_MSG_ID_REGISTRY_BY_NAME,
                              E_MSG_ID_REGISTRY_BY_TOURIST};
  return std::ranges::find(all, id) != std::end(all);
}
// The requests without which nobody gets into the game. E_MSG_ID_RES_DOWNLOAD comes before the login window.
static bool IsAccountRequest(E_MSG_ID id) {
  return IsLogin(id) || IsEnterGame(id) || id == E_MSG_ID::E_MSG_ID_RES_DOWNLOAD;
}

bool ProtoController::IsGettingIn() {
  return std::ranges::any_of(pending, [](const auto& request) { return IsAccountRequest(request->id); });
}

// False: this connection has ended. But its requests stay pending until all messages that came from there have been
// handled, since their replies may be among them.
static bool IsCurrentConnection(int connection) { return connection == QVNetwork::Instance()->ConnectionNumber(); }

// False: the player was logged in, the connection is new, and he hasn't entered the game on it yet. Until then, the
// server accepts nothing but logins and hellos.
bool ProtoController::CanSendRequests() { return !Login_Control::IsLogined || IsCurrentConnection(enteredConnection); }

Handler<> ProtoController::GetHelloHandler() { return {HeartbeatMgr::getInstance(), &HeartbeatMgr::sendPack}; }

void ProtoController::SendOrQueue(Ref<TrackedRequest> request) {
  const QVNetwork* const network = QVNetwork::Instance();
  if (!network) return sendMsg(request->id, request->request);  // no reply can ever come
  ConnectIfNeeded();                                            // also if the request is queued until a login
  request->connectionNumber = network->ConnectionNumber();
  request->isRefresh = isRefreshing;
  request->isExclusive = isInExclusiveTurn;
  request->ageSeconds = refreshAgeSeconds;
  if (isRefreshing) refreshIds.insert(request->id);
  const bool isNeverQueued = IsAccountRequest(request->id) || request->id == E_MSG_ID::E_MSG_ID_HELLO;
  if (isRefreshing || isInExclusiveTurn || isNeverQueued) return request->Send();
  queued.push_back(std::move(request));
  SendQueued();
}

void ProtoController::SendReport(E_MSG_ID id, Ref<TarsStruct> record) {
  SendOrQueue(Make<Report>(id, std::move(record)));
}

void ProtoController::TrackedRequest::Send() {
  sentSecondsAgo = 0;
  // A player who is logged in may enter the game again on the same connection. Until that has succeeded, his other
  // requests are queued.
  if (IsEnterGame(id)) enteredConnection = -1;
  // If the player presses again, the new login also gets the late replies to the earlier ones.
  if (IsLogin(id)) {
    const auto isLogin = [](const auto& request) { return IsLogin(request->id); };
    for (const auto& last : ExtractIf(pending, isLogin)) repetitions += last->repetitions + 1;
  }
  sendMsg(id, request);
  connectionNumber = QVNetwork::Instance()->ConnectionNumber();  // sendMsg may have begun a new one
  pending.emplace_back(this);
}

void ProtoController::RunExclusively(std::function<void()> turn) {
  ConnectIfNeeded();
  const auto request = Make<ExclusiveTurn>(std::move(turn));
  if (const QVNetwork* const network = QVNetwork::Instance()) request->connectionNumber = network->ConnectionNumber();
  // The turns of a refresh come before what the player has pressed since the connection was lost.
  queued.insert(isRefreshing ? queued.begin() : queued.end(), request);
  if (!isRefreshing) SendQueued();
}

void ProtoController::ExclusiveTurn::Send() {
  isInExclusiveTurn = true;
  try {
    turn();
  } catch (...) { ReportFailure("alone"); }
  isInExclusiveTurn = false;
}

// Sends the queued requests in their order, up to the first one that has to wait. An exclusive turn waits until nothing
// is pending, and until all received messages have been handled: they could still change what the turn looks at.
void ProtoController::SendQueued(ReceivedMessages messages) {
  if (queued.empty() || !CanSendRequests()) return;
  while (!queued.empty()) {
    const Ref first = queued.front();
    const bool isTurn = dynamic_cast<ExclusiveTurn*>(first.Get()) != nullptr;
    // A turn waits for all pending requests, and a request only for exclusive ones. Nothing waits for a redundant one.
    const auto blocksFirst = [=](const Ref<TrackedRequest>& request) {
      return !request->isRedundant && (request->isExclusive || isTurn);
    };
    if (std::ranges::any_of(pending, blocksFirst)) return;
    if (isTurn && messages == ReceivedMessages::MayBeWaiting && NetWorkMgr::IsConnected()) return;
    queued.erase(queued.begin());
    first->Send();
  }
}

// In a refresh this is always false, so that the request is sent again: if an equal one is pending, perhaps its reply
// was lost.
bool ProtoController::IsPending(E_MSG_ID id, const TarsStruct& record) {
  const auto isSame = [&](const Ref<TrackedRequest>& request) {
    return request->id == id && !request->isRedundant &&
           (!IsEnterGame(id) || IsCurrentConnection(request->connectionNumber)) &&
           request->request->Encoded() == record.Encoded();
  };
  return !isRefreshing && (std::ranges::any_of(pending, isSame) || std::ranges::any_of(queued, isSame));
}

bool ProtoController::IsPending(E_MSG_ID id) {
  const auto isSame = [&](const Ref<TrackedRequest>& request) { return request->id == id && !request->isRedundant; };
  return std::ranges::any_of(pending, isSame) || std::ranges::any_of(queued, isSame);
}

bool ProtoController::IsReplyExpected(bool (*isMatch)(E_MSG_ID id, const TarsStruct& request)) {
  if (!NetWorkMgr::IsConnected() || !CanSendRequests()) return false;
  const auto isExpected = [=](const Ref<TrackedRequest>& request) {
    return request->request && !request->isOverdue && isMatch(request->id, *request->request);
  };
  return std::ranges::any_of(pending, isExpected) ||
         (std::ranges::none_of(pending, &TrackedRequest::isOverdue) && std::ranges::any_of(queued, isExpected));
}

// Removes a request from its list and calls its owner. Does nothing if the request has ended already: the callback of
// another request may have logged the player out.
void ProtoController::End(const Ref<TrackedRequest>& request, const Ref<TarsStruct>& reply) {
  if (std::erase(pending, request) + std::erase(queued, request) == 0) return;
  try {
    const bool isRefused = !request->CallOwner(reply);
    // The server also refuses what it has done already, for example if the first reply was lost. A refresh shows that.
    if (isRefused && !request->isRefresh && CanSendRequests()) CallRefresh(request->refresh, request->ageSeconds);
  } catch (...) { ReportFailure(NameOf(request->id)); }
}

// Calls an owner's Refresh(), because a request was refused or is overdue. The new requests take over the age of that
// request, and so they time out with it. Otherwise, a server that never replies would cause endless refreshes. Those of
// a planned refresh begin with an age of 15 s.
void ProtoController::CallRefresh(const ::Handler<>& refresh, double age) {
  isRefreshing = true;
  refreshAgeSeconds = age;
  try {
    refresh();
  } catch (...) { ReportFailure("ask anew"); }
  isRefreshing = false;
  refreshAgeSeconds = 0;
}

// A busy server has refused a list. If the client didn't request it again, the player would have no heroes, for
// example, until his next login. The first pause is 15 s, and each further one is a quarter longer, up to 3 minutes.
// Otherwise, a server that 100,000 players come back to could be busy with refusals for ever.
void ProtoController::PlanRefresh(const ::Handler<>& refresh) {
  if (plannedRefreshes.empty()) secondsToRefresh = refreshPause = std::clamp(refreshPause * 1.25, 15.0, 180.0);
  std::erase(plannedRefreshes, refresh);
  plannedRefreshes.push_back(refresh);
}

void ProtoController::CallPlannedRefreshes(double seconds) {
  secondsToRefresh -= seconds;
  if (secondsToRefresh < -60) refreshPause = 0;  // the server has refused no list for a minute
  if (secondsToRefresh > 0 || !CanSendRequests()) return;
  for (const auto& refresh : std::exchange(plannedRefreshes, {})) CallRefresh(refresh, 0);
}

void ProtoController::HandleUnreadableReply(const Ref<TrackedRequest>& request) {
  if (IsAccountRequest(request->id)) return End(request, nullptr);  // such a request never becomes overdue
  request->isUnreadable = true;
  // It becomes overdue in the next frame. But a refresh waits as long as without a reply, or a list that is always
  // damaged would be requested in each frame.
  if (!request->isRefresh) request->waitedSeconds = requestTimeout;
}

// A slow server would get each request several times, and become even slower. So a late reply doubles the time until
// requests are overdue. Replies to hellos don't count: they may be quick while all others are late.
void ProtoController::AdaptToServer(E_MSG_ID repliedId) {
  if (repliedId == E_MSG_ID::E_MSG_ID_HELLO) return;
  // If several requests with this id are pending, the reply may belong to any of them. If it follows the newest one at
  // once, it belongs to that one, and the others were lost. A quick reply restores the usual time.
  const auto isSameId = [=](const Ref<TrackedRequest>& request) { return request->id == repliedId; };
  const double sinceOldest = (*std::ranges::find_if(pending, isSameId))->sentSecondsAgo;
  const double sinceNewest = (*std::find_if(pending.rbegin(), pending.rend(), isSameId))->sentSecondsAgo;
  constexpr double atOnce = 2, quick = usualOverdueAfter / 2;  // s
  if (sinceOldest > overdueAfter && sinceNewest > atOnce && overdueAfter * 2 < requestTimeout) overdueAfter *= 2;
  if (sinceOldest < quick) overdueAfter = usualOverdueAfter;  // not after 14 s: the next reply may take 16 s again
}

bool ProtoController::HandleReply(E_MSG_ID id, const Ref<TarsStruct>& reply) {
  const auto found = std::ranges::find_if(
      pending, [&](const Ref<TrackedRequest>& request) { return request->id == id && !request->isUnreadable; });
  if (found == pending.end()) return false;
  const Ref request = *found;
  if (!reply) {
    HandleUnreadableReply(request);
    return true;
  }
  const int errorCode = request->ErrorCode(*reply);
  const bool isServerBusy = errorCode == E_SVR_RET_TOO_OFTEN || errorCode == E_SVR_RET_LOGIN_OVERLOAD;
  if (isServerBusy && request->repetitions > 0 && IsAccountRequest(id)) {  // but may still work on the first request
    --request->repetitions;
    if (IsLogin(id)) request->CallOwner(reply);  // the player reads why, and may press again
    // The server may also have lost the first entry, and then the player stands in no queue. So that he is in soon
    // after the server has recovered, the next entry follows in 60 s, as after the first repetition. Meanwhile,
    // WaitForEntry() tells him that the server is busy.
    if (IsEnterGame(id) && errorCode == E_SVR_RET_LOGIN_OVERLOAD)
      request->ageSeconds = request->repeatedAtAge = firstEntryPause;
    return true;
  }
  const bool isRefusedList = isServerBusy && request->isRefresh && !IsAccountRequest(id);
  if (isRefusedList) PlanRefresh(request->refresh);
  AdaptToServer(id);
  // After an overdue request, nobody knows whether this is its late reply or the reply to a later request for the same
  // list. So the later ones become redundant: they take a reply if one comes, but nothing waits for it.
  if ((request->isOverdue || request->isRedundant) && refreshIds.contains(id)) {
    for (auto later = found + 1; later != pending.end(); ++later) (*later)->isRedundant |= (*later)->id == id;
  }
  // The server replies to the requests of one owner in their order. So if an older one is overdue, its reply was lost.
  for (const auto& older : std::vector(pending.begin(), found)) {
    if (older->isOverdue && older->refresh == request->refresh) End(older, nullptr);
  }
  if (IsEnterGame(id) && errorCode == 0) {
    enteredConnection = request->connectionNumber;
    plannedRefreshes.clear();  // the callback requests all lists
    const auto reports = std::exchange(unsentReports, {});
    if (Session::Uin == reportingPlayer) queued.insert(queued.begin(), reports.begin(), reports.end());
  }
  // After an entry into the game, the callback requests all lists. These requests go first: the queued ones could
  // change what the lists tell.
  isRefreshing = IsEnterGame(id);
  End(request, isRefusedList ? nullptr : reply);  // null: the player reads no error, since he hasn't pressed anything
  isRefreshing = false;
  SendQueued();
  // The server has replied to everything, so the connection works. The next error counts as the first again.
  if (NetworkStateHandler* const state = NetWorkMgr::GetNetStateHandler(); state && !HasPendingRequests())
    state->ReconnectCount = state->vainWaits = 0;
  return true;
}

// Reports of what the player has done, and the merchant's new goods for an ad. He can't do it again, so they survive a
// lost connection: queued ones stay queued, and pending ones are sent again. Without an ad, new goods may have a price.
static constexpr auto SurvivesLoss = [](const auto& request) {
  using enum E_MSG_ID;
  constexpr E_MSG_ID reports[] = {E_MSG_ID_REPORT_ACHI, E_MSG_ID_REPORT_TASK_PROGRESS, E_MSG_ID_SINGLE_PLAY_FINISH};
  const auto* const newGoods = dynamic_cast<const TMsgReqHHZStoreRefresh*>(request->request.Get());
  return std::ranges::find(reports, request->id) != std::end(reports) || (newGoods && newGoods->bAdFree);
};

// There is a limit, because the report itself may be what makes the server close the connection.
bool ProtoController::TrackedRequest::IsRepeatedAfterLoss() const {
  constexpr int maxRepetitions = 2;
  const bool hasArrived = isUnreadable;  // its reply came
  return SurvivesLoss(this) && !hasArrived && repetitions < maxRepetitions;
}

void ProtoController::EndSession() {
  auto reports = ExtractIf(queued, SurvivesLoss);
  pending.clear();
  queued.clear();
  plannedRefreshes.clear();
  if (reports.empty()) return;  // keeps those of the last log-out: the login window also ends sessions
  unsentReports = std::move(reports);
  reportingPlayer = Session::Uin;
}

void ProtoController::EndLostRequests(int connection) {
  const auto isLost = [=](const Ref<TrackedRequest>& request) { return request->connectionNumber < connection; };
  const auto isLostInQueue = [=](const Ref<TrackedRequest>& request) {
    return isLost(request) && !SurvivesLoss(request);
  };
  const auto endEach = [](const std::vector<Ref<TrackedRequest>>& list, auto isEnding) {
    while (true) {  // each callback may change the list, so the search begins anew
      const auto lost = std::ranges::find_if(list, isEnding);
      if (lost == list.end()) break;
      End(Ref(*lost), nullptr);
    }
  };

  // Pending reports are sent again. A connection is silent for some seconds before its loss is noticed, and what was
  // sent meanwhile hasn't arrived. If only the replies were lost, these reports count more than once, in the player's
  // favour.
  const auto unconfirmed =
      ExtractIf(pending, [&](const auto& request) { return isLost(request) && request->IsRepeatedAfterLoss(); });
  for (const auto& report : unconfirmed) {
    ++report->repetitions;
    report->isOverdue = false;
    report->waitedSeconds = report->ageSeconds = 0;
  }
  queued.insert(queued.begin(), unconfirmed.begin(), unconfirmed.end());

  endEach(pending, isLost);
  endEach(queued, isLostInQueue);
  SendQueued();
}

void ProtoController::AdvanceTimeouts(double seconds, double silentSeconds) {
  SendQueued(ReceivedMessages::AreAllHandled);
  for (const auto& request : std::vector(pending)) {
    request->waitedSeconds += seconds;
    request->ageSeconds += seconds;
    request->sentSecondsAgo += seconds;
    const double timeout = IsAccountRequest(request->id) ? loginTimeout : requestTimeout;
    const bool isLate = request->ageSeconds > timeout, wasLate = request->ageSeconds - seconds > timeout;
    if (IsEnterGame(request->id))
      WaitForEntry(*request, seconds, silentSeconds);
    else if (isLate && !IsLogin(request->id))
      End(request, nullptr);
    else if (isLate && !wasLate)
      request->CallOwner(nullptr);  // the player may press again, but a late reply to his login still counts
  }
  CallPlannedRefreshes(seconds);
  RefreshOverdue();
}

// The server may have lost the entry, so it is sent again. But a full server may put each new one at the end of its
// queue, so the pauses grow. And a server that has sent nothing since the last one hasn't come to that one yet.
void ProtoController::WaitForEntry(TrackedRequest& entry, double seconds, double silentSeconds) {
  constexpr double longestPause = 180, tipInterval = 50;  // s
  const double age = entry.ageSeconds, sinceSent = age - entry.repeatedAtAge;
  if (int(age / tipInterval) > int((age - seconds) / tipInterval)) ProtoErrorTip::ShowTips(E_SVR_RET_LOGIN_OVERLOAD);
  if (sinceSent < std::min(firstEntryPause + entry.repeatedAtAge, longestPause) || silentSeconds >= sinceSent) return;
  entry.repeatedAtAge = age;
  ++entry.repetitions;
  sendMsg(entry.id, entry.request);
}

// Refreshes the owners of all requests that have become overdue, each owner once.
void ProtoController::RefreshOverdue() {
  const auto isLate = [](const Ref<TrackedRequest>& request) {
    // Each refresh of its owner begins waitedSeconds anew. Without this limit, a request could end before it is
    // overdue, and then no list would tell what has become of it.
    constexpr double longestWait = 60;  // s
    const bool isForgotten = request->sentSecondsAgo > longestWait && !request->isOverdue;
    return (request->waitedSeconds > overdueAfter || isForgotten) && !request->isRedundant &&
           !IsAccountRequest(request->id);
  };
  while (true) {
    const auto late = std::ranges::find_if(pending, isLate);
    if (late == pending.end()) return;
    const ::Handler<> refresh = (*late)->refresh;
    const double age = (*late)->ageSeconds;
    for (const auto& request : pending) {
      if (request->refresh != refresh) continue;
      request->isOverdue |= isLate(request);
      request->waitedSeconds = 0;
    }
    const std::vector before = pending;
    CallRefresh(refresh, age);
    if (pending.size() > before.size()) continue;
    // Refresh() has requested nothing, so no later reply could show that the overdue requests have lost theirs.
    for (const auto& request : before) {
      if (request->isOverdue && request->refresh == refresh) End(request, nullptr);
    }
  }
}

std::string ProtoErrorTip::GetErrorText(int code) {
  const std::string text = CommonText(ECommonText(code));
  return text.empty() ? Format("{0}错误码未配置", code) : text;  // "there is no text for the error code"
}

void ProtoErrorTip::ShowTips(int code) {
  if (PlayerDialogs::ShowTip) PlayerDialogs::ShowTip(GetErrorText(code));
}
