/*
 * Turns a connection error into a new attempt or a question to the player, and tells the listeners
 * when an attempt starts and when the client is connected. The automatic way and the question's
 * buttons meet in HandleReconnect(), but only the buttons reset the error count first.
 */
#include "net/network_state_handler.h"

#include <algorithm>

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "net/game_udp_client.h"
#include "net/qv_network.h"
#include "shell/app/scene_state.h"

bool NetworkStateHandler::IsInTeamBattle() { return CGameBootState::IsBattleState() && !GameUdpClient::IsLost(); }

void NetworkStateHandler::NotifyState(EConnectState state) {
  if (state == EConnectState::ERROR) NotifyError();
  if (state == EConnectState::EConnected) NotifyConnectSuc();
}

void NetworkStateHandler::NotifyError() {
  if (IsInTeamBattle()) return HandleReconnect();  // a question would cover the fight
  if (EnableReconnect) {
    // Errors 1 to 3 return here. The fourth makes the count 4 and goes on to the question.
    if (++ReconnectCount < MAX_RECONN_COUNT) return HandleReconnect();
  } else if (QVNetwork* const network = QVNetwork::Instance()) {
    network->Close();
  }
  // The window may outlive this object, so the buttons hold it weakly.
  const auto retry = [self = Weak(this)] {  // for both buttons: the game can't go on without the server
    if (self) self->ReConnect();
  };
  if (PlayerDialogs::RemoveQuestion) PlayerDialogs::RemoveQuestion(questionId);
  if (PlayerDialogs::ShowQuestion)
    questionId = PlayerDialogs::ShowQuestion(CommonText(ECommonText::eText_EquipTips),
                                             CommonText(ECommonText::eText_networkFailed), retry, retry);
}

// The connection was closed on purpose, so nobody needs to answer the question any more.
NetworkStateHandler::~NetworkStateHandler() {
  if (PlayerDialogs::RemoveQuestion) PlayerDialogs::RemoveQuestion(questionId);
}

void NetworkStateHandler::HandleReconnect() {
  // While this is set, ProtoController doesn't begin a connection of its own for a request.
  IsReconnect = true;
  if (PlayerDialogs::RemoveQuestion) PlayerDialogs::RemoveQuestion(questionId);  // if the player hasn't answered
  NotifyReplayStart();
  if (QVNetwork* const network = QVNetwork::Instance()) network->RequestConnect();
}

void NetworkStateHandler::AddListener(IReconnection* listener) {
  const Weak added(listener);
  if (std::ranges::find(listReconner, added) == listReconner.end()) listReconner.push_back(added);
}
void NetworkStateHandler::RemoveListener(IReconnection* listener) { std::erase(listReconner, Weak(listener)); }

void NetworkStateHandler::Notify(void (IReconnection::*call)()) {
  // A copy, since a listener may add or remove others while it is called. Those destroyed
  // meanwhile give null and are skipped.
  for (const auto& listener : std::vector(listReconner)) {
    if (IReconnection* const reconnection = listener.Get()) (reconnection->*call)();
  }
}
