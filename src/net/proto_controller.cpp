#include "net/proto_controller.h"

#include "net/qv_network.h"
#include "net/session.h"
#include "platform/extract_if.h"
#include "proto/enums.h"
#include "proto/shop.h"
#include "shell/app/game_boot.h"

// Also connects if nobody has done so yet, since the first window already sends a request. But not after an error:
// NetworkStateHandler has reconnected already, or asks the player.
static void SendOnMainThread(E_MSG_ID id, const TarsStruct& record) {
  NetWorkMgr* const server = NetWorkMgr::Instance();
  if (!server) return;
  const NetworkStateHandler* const state = NetWorkMgr::GetNetStateHandler();
  const QVNetwork* const network = QVNetwork::Instance();
  const bool hasConnection = NetWorkMgr::IsConnected() || (network && network->IsConnecting());
  if (!hasConnection && state && !state->IsReconnect) server->Reconnect();
  server->sendData(MsgEncoder::encodeRequest(record, id));
}

void ProtoController::sendMsg(E_MSG_ID id, Ref<TarsStruct> record) {
  if (!record) return;
  if (onSend) onSend(*record);
  if (CGameBoot::IsInMainThead())
    SendOnMainThread(id, *record);
  else
    CGameBoot::AddTaskInMainThread([=] { SendOnMainThread(id, *record); });
}

// --- requests and their replies

static constexpr double requestTimeout = 75;  // s. A slow server needs up to 60
// s. It is longer, because the player then presses again, and stands in a busy server's queue twice.
static constexpr double loginTimeout = 120;
static constexpr double longestPause = 180;  // s, before something is requested again

static bool IsEnterGame(E_MSG_ID id) { return id == E_MSG_ID::E_MSG_ID_ENTER_GAME; }
static bool IsLogin(E_MSG_ID id) {
  using enum E_MSG_ID;
  constexpr E_MSG_ID all[] = {E_MSG_ID_LOGIN_BY_NAME, E_MSG_ID_LOGIN_BY_PHONE, E_MSG_ID_REGISTRY_BY_NAME,
                              E_MSG_ID_REGISTRY_BY_TOURIST};
  return std::ranges::find(all, id) != std::end(all);
}

static bool IsServerBusy(int errorCode) {
  return errorCode == E_SVR_RET_TOO_OFTEN || errorCode == E_SVR_RET_LOGIN_OVERLOAD;
}

int ProtoController::CurrentConnection() {
  const QVNetwork* const network = QVNetwork::Instance();
  return network ? network->ConnectionNumber() : 0;
}

// False: the player is logged in, but hasn't entered the game on this connection yet. Until then, the server accepts no
// request but his entry.
bool ProtoController::CanSendRequests() {
  return !Login_Control::IsLogined || enteredConnection == CurrentConnection();
}

bool ProtoController::IsExclusiveRequestPending() {
  return std::ranges::find(pending, Sender::ExclusiveTurn, &TrackedRequest::sender) != pending.end();
}

// All requests that the callback makes have this sender.
void ProtoController::CallAs(Sender now, const char* boundary, const std::function<void()>& callback) {
  const Sender before = std::exchange(sender, now);
  try {
    callback();
  } catch (...) { ReportFailure(boundary); }
  sender = before;
}

void ProtoController::SendOrQueue(const Ref<TrackedRequest>& request) {
  if (!QVNetwork::Instance()) return sendMsg(request->id, request->request);  // no reply can ever come
  const bool isUrgent = request->sender == Sender::Refresh || request->sender == Sender::ExclusiveTurn ||
                        request->sender == Sender::Turn || IsEnterGame(request->id);
  const bool hasToWait = !queued.empty() || !CanSendRequests() || IsExclusiveRequestPending();
  if (hasToWait && !isUrgent)
    queued.push_back(request);
  else
    Send(request);
}

void ProtoController::SendReport(E_MSG_ID id, Ref<TarsStruct> record) {
  const auto report = Make<TrackedRequest>();
  report->id = id;
  report->request = std::move(record);
  SendOrQueue(report);
}

void ProtoController::QueueTurn(std::vector<Ref<TrackedRequest>>::iterator place, Sender sender,
                                std::function<void()> turn) {
  const auto request = Make<TrackedRequest>();
  request->turn = std::move(turn);
  request->turnsSender = sender;
  queued.insert(place, request);
}

void ProtoController::Send(const Ref<TrackedRequest>& request) {
  if (IsEnterGame(request->id)) enteredConnection = -1;  // also on the same connection: all others wait for this entry
  request->ageSeconds = 0;
  sendMsg(request->id, request->request);
  request->connectionNumber = CurrentConnection();  // sendMsg may have begun a new one
  if (request->callOwner) pending.push_back(request);
}

// Sends the queued requests in their order, up to the first one that has to wait.
//
// A part of the server may be silent, while the others reply. An exclusive turn also waits for the pending lists of
// this part, since they show whether it has done an earlier request. Otherwise a reward could be credited twice. But it
// doesn't wait for what SurvivesLoss(): after a fight, the server may forget one of many reports.
void ProtoController::SendQueued() {
  while (!queued.empty() && CanSendRequests() && !IsExclusiveRequestPending()) {
    const Ref first = queued.front();
    const bool canBeExclusive = std::ranges::all_of(pending, &TrackedRequest::SurvivesLoss);
    if (first->turnsSender == Sender::ExclusiveTurn && !canBeExclusive) return;
    queued.erase(queued.begin());
    // Only one turn in each frame, since it may queue itself again to wait for something.
    if (first->turn) return CallAs(first->turnsSender, "turn", first->turn);
    Send(first);
  }
}

bool ProtoController::IsPending(E_MSG_ID id, const TarsStruct& record) {
  return IsAnyRequest([&](const Ref<TrackedRequest>& request) {
    // A lost entry stays pending until the last messages of its connection have been handled. But the player has to
    // enter on the new connection.
    const bool isLostEntry = IsEnterGame(id) && request->connectionNumber != CurrentConnection();
    return request->id == id && !isLostEntry && request->request->Encoded() == record.Encoded();
  });
}

bool ProtoController::IsPending(E_MSG_ID id) {
  return IsAnyRequest([=](const Ref<TrackedRequest>& request) { return request->id == id; });
}

bool ProtoController::IsReplyExpected(bool (*isMatch)(E_MSG_ID id, const TarsStruct& request)) {
  constexpr double usualWait = 15;  // s
  const auto isLate = [=](const Ref<TrackedRequest>& request) { return request->ageSeconds > usualWait; };
  return NetWorkMgr::IsConnected() && CanSendRequests() && std::ranges::none_of(pending, isLate) &&
         IsAnyRequest([=](const Ref<TrackedRequest>& request) {
           return request->request && isMatch(request->id, *request->request);
         });
}

bool ProtoController::HandleReply(E_MSG_ID id, const Ref<TarsStruct>& reply) {
  const auto found = std::ranges::find(pending, id, &TrackedRequest::id);
  if (found == pending.end()) return false;
  const Ref request = *found;
  if (IsEnterGame(id) && reply) {
    const int errorCode = request->getErrorCode(*reply);
    // The server refuses an entry that was sent again, but may still work on the first one.
    if (IsServerBusy(errorCode) && request->repetitions > 0) {
      request->ageSeconds = request->repetitions = 0;  // the pauses begin anew
      return true;
    }
    if (errorCode == 0) OnEntered(request->connectionNumber);
  }
  End(request, reply);
  return true;
}

void ProtoController::OnEntered(int connection) {
  enteredConnection = connection;
  // The callback of the entry requests all lists. If one of them fails, its owner's pauses begin anew.
  ownersToRefresh.clear(), retries.clear();
  const auto kept = std::exchange(keptRequests, {});  // from before his last log-out
  if (Session::Uin == keptForPlayer) queued.insert(queued.begin(), kept.begin(), kept.end());
}

// Removes a request from its list, and calls its owner. Does nothing if it has ended already: the callback of another
// request may have logged the player out.
void ProtoController::End(const Ref<TrackedRequest>& request, Ref<TarsStruct> reply) {
  if (std::erase(pending, request) + std::erase(queued, request) == 0) return;
  const bool isPartOfRefresh = request->IsPartOfRefresh();
  const int errorCode = reply ? request->getErrorCode(*reply) : 0;
  const bool isHandledByOwner = request->onRefusal == OnRefusal::CallbackHandlesError;
  const bool isRetried = isPartOfRefresh && IsServerBusy(errorCode);  // then no owner gets the error code
  if (errorCode != 0 && (!isHandledByOwner || isRetried)) {
    // The player sees no error about a refresh, since he hasn't pressed anything. (He does if a window or a scene
    // requests the list.) Nor about what was sent again: the server may refuse it because it has done it already.
    if (!isPartOfRefresh && request->repetitions == 0) ProtoErrorTip::ShowTips(errorCode);
    reply = nullptr;
  }
  const Sender callbacksSender = IsEnterGame(request->id) ? Sender::Refresh
                                 : isPartOfRefresh        ? Sender::ListCallback
                                                          : Sender::Player;
  if (request->callOwner) CallAs(callbacksSender, NameOf(request->id), [&] { request->callOwner(reply); });
  if (!reply) PlanRefresh(*request);
}

static void AddOnce(std::vector<Handler<>>& owners, const Handler<>& refresh) {
  if (std::ranges::find(owners, refresh) == owners.end()) owners.push_back(refresh);
}

// Plans a call of the owner's Refresh() after a request without a good reply. If the request was part of a refresh
// itself, there is a pause before the next one. It grows with each round in which a list of this owner fails:
// otherwise, a server that 100,000 players come back to could be busy with refusals for ever.
void ProtoController::PlanRefresh(const TrackedRequest& failed) {
  const bool isLost = failed.connectionNumber < CurrentConnection();  // the next entry refreshes everything
  if (!failed.refresh || isLost) return;
  if (!failed.IsPartOfRefresh()) return AddOnce(ownersToRefresh, *failed.refresh);
  auto retry = std::ranges::find(retries, *failed.refresh, &Retry::refresh);
  if (retry == retries.end()) retry = retries.insert(retry, {*failed.refresh});
  const bool hasPauseBegun = retry->secondsLeft > 0;  // with another list of this owner
  if (!hasPauseBegun) retry->secondsLeft = retry->pause = std::clamp(retry->pause * 1.25, 15.0, longestPause);
}

void ProtoController::RefreshOwners(double seconds) {
  if (!CanSendRequests() || IsExclusiveRequestPending()) return;
  for (const auto& refresh : std::exchange(ownersToRefresh, {})) CallAs(Sender::Refresh, "refresh", refresh);
  // The pauses only pass while no list is pending, and Refresh() follows in the next frame. Otherwise, some list of a
  // silent part of the server would always be pending, and no exclusive turn would come.
  if (std::ranges::any_of(pending, &TrackedRequest::IsPartOfRefresh)) return;
  std::erase_if(retries, [](const Retry& retry) { return retry.secondsLeft <= 0; });  // all their lists have come
  for (Retry& retry : retries) {
    retry.secondsLeft -= seconds;
    if (retry.secondsLeft <= 0) AddOnce(ownersToRefresh, retry.refresh);
  }
}

// True for what the player has done and can't do again: kills, tasks, the end of a run, and an ad for the merchant's
// new goods. (Without an ad, they may have a price.) There is a limit, because the request itself may be what makes the
// server close the connection.
//
// Don't add requests that bring the player items. Exclusive turns don't wait for the requests in this list, so such
// items could be taken for a reward that hasn't come, and the reward would be lost.
bool ProtoController::TrackedRequest::SurvivesLoss() const {
  using enum E_MSG_ID;
  constexpr E_MSG_ID deeds[] = {E_MSG_ID_REPORT_ACHI, E_MSG_ID_REPORT_TASK_PROGRESS, E_MSG_ID_SINGLE_PLAY_FINISH};
  const auto* const newGoods = dynamic_cast<const TMsgReqHHZStoreRefresh*>(request.Get());
  const bool isUnique = std::ranges::find(deeds, id) != std::end(deeds) || (newGoods && newGoods->bAdFree);
  constexpr int maxRepetitions = 2;
  return isUnique && repetitions <= maxRepetitions;
}

void ProtoController::EndLostRequests(int connection) {
  const auto isLost = [=](const auto& request) { return request->connectionNumber < connection; };
  // What SurvivesLoss() is queued again. If the server has got it, and only the reply was lost, it counts twice, in the
  // player's favour.
  for (const auto& request : pending) {
    if (isLost(request)) ++request->repetitions;
  }
  const auto survivors =
      ExtractIf(pending, [=](const auto& request) { return isLost(request) && request->SurvivesLoss(); });
  queued.insert(queued.begin(), survivors.begin(), survivors.end());

  auto all = pending;
  all.insert(all.end(), queued.begin(), queued.end());
  for (const auto& request : all) {
    if (isLost(request) && !request->SurvivesLoss()) End(request, nullptr);
  }
}

void ProtoController::EndSession() {
  auto kept = ExtractIf(queued, [](const auto& request) { return request->SurvivesLoss(); });
  pending.clear(), queued.clear(), ownersToRefresh.clear(), retries.clear();
  if (kept.empty()) return;  // keeps those of the last log-out: the login window also ends sessions
  keptRequests = std::move(kept);
  keptForPlayer = Session::Uin;
}

void ProtoController::ClearRequests() {
  EndSession();
  keptRequests.clear();
}

void ProtoController::Update(double seconds, double silentSeconds) {
  for (const auto& request : pending) {
    request->ageSeconds += seconds;
    if (IsEnterGame(request->id)) WaitForEntry(*request, seconds, silentSeconds);
  }
  for (const auto& request : std::vector(pending)) {  // a copy, since the callbacks may change the list
    const double timeout = IsLogin(request->id) ? loginTimeout : requestTimeout;
    if (request->ageSeconds > timeout && !IsEnterGame(request->id)) End(request, nullptr);
  }
  RefreshOwners(seconds);
  SendQueued();
}

// Sends an entry again, since the server may have lost it. But a full server may put each new one at the end of its
// queue, so the pauses grow. And if nothing has come from the server since the last entry, it may not have read that
// one yet. Then no other follows.
void ProtoController::WaitForEntry(TrackedRequest& entry, double seconds, double silentSeconds) {
  constexpr double tipInterval = 50;  // s, after which the player reads again that the server is busy
  const double age = entry.ageSeconds;
  if (int(age / tipInterval) > int((age - seconds) / tipInterval)) ProtoErrorTip::ShowTips(E_SVR_RET_LOGIN_OVERLOAD);
  const double pause = std::min(requestTimeout * (1 + entry.repetitions), longestPause);
  if (age < pause || silentSeconds >= age) return;
  entry.ageSeconds = 0;
  ++entry.repetitions;
  sendMsg(entry.id, entry.request);
}
