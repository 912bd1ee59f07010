#include "lobby/friend/friend_module.h"

#include <algorithm>

#include "lobby/login/login_module.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "platform/text.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"

using enum E_MSG_ID;
using Notifications = N::Mode_Friend;

// A request that contains nothing but a player's account.
template <class Request>
static Ref<Request> RequestFor(const Ref<TFriendAccountID>& player) {
  const auto request = Make<Request>();
  request->stFriendID = player;
  return request;
}

Ref<TFriendAccountID> Friend_Module::StrangerAccountOf(const TSimpleProfile& player) {
  const auto account = Make<TFriendAccountID>();
  account->uUin = player.uUin;
  account->iZoneID = player.iZoneID;
  return account;
}

Ref<TFriendAccountID> Friend_Module::AccountOf(const TSimpleProfile& friendProfile) {
  const auto account = StrangerAccountOf(friendProfile);
  account->eOpenPlatType = friendProfile.eOpenPlatType;
  return account;
}

// --- friends

// If the connection was lost while a later page was pending, OnFriends() has begun a pause. This ends the pause, and
// all pages are requested again at once. But the server may close each connection at a request for a later page, and
// the player couldn't play. So after three such requests in a row that have brought no friends, the pause stays.
void Friend_Module::OnLogin() {
  constexpr int maxUselessRequests = 3;
  auto& data = GetModuleData();
  if (data.uselessRequests < maxUselessRequests) data.nextPagesTime = 0;
  Refresh();
}

void Friend_Module::Refresh() {
  SendGetFriendListReq();
  SendGetApplyListReq();
}

void Friend_Module::SendGetFriendListReq() {
  ProtoController::SendRequest(E_MSG_ID_GET_FRIEND_LIST, Make<TMsgReqGetFriendList>(), this, &Friend_Module::OnFriends);
}

void Friend_Module::RequestNextFriends() {
  const auto request = Make<TMsgReqGetFriendList>();
  request->nBeginPage = int16_t(GetModuleData().pageCount + 1);
  ProtoController::SendUnlessPending(E_MSG_ID_GET_FRIEND_LIST, request, this, &Friend_Module::OnFriends,
                                     OnRefusal::CallbackHandlesError);
}

// Adds the profiles of players who aren't in the list yet.
static void AddMissing(Records<TSimpleProfile>& list, const Records<TSimpleProfile>& players) {
  for (const auto& player : players) {
    if (std::ranges::find(list, player->uUin, &TSimpleProfile::uUin) == list.end()) list.push_back(player);
  }
}

void Friend_Module::OnFriends(const TMsgReqGetFriendList& request, const Ref<TMsgResGetFriendList>& reply) {
  auto& data = GetModuleData();
  const int page = request.nBeginPage;
  const bool isLost = !reply || reply->iRet != 0;
  if (page == 1 && isLost) return;
  if (page == 1) data.friendsOfPages.clear(), data.pageCount = 0;
  if (page != data.pageCount + 1) return;  // the list has begun anew since this request

  ++data.pageCount;
  const std::size_t countBefore = data.friendsOfPages.size();
  if (!isLost) AddMissing(data.friendsOfPages, reply->vecFriendList);
  // A server may only know requests for the first page: it refuses or ignores others, or sends the same friends again.
  // Then it must not get such requests again and again.
  constexpr double pause = 60;  // s
  const bool isUseless = page > 1 && data.friendsOfPages.size() == countBefore;
  if (isUseless) data.nextPagesTime = Time::RealNow() + pause;
  if (page > 1) data.uselessRequests = isUseless ? data.uselessRequests + 1 : 0;

  // Until the last page has come, the friends of the former list stay: they may be on another page. A later page
  // without new friends counts as the last one, but not if the request was refused or got no reply.
  const bool isComplete = isUseless ? !isLost : page >= reply->nMaxPage;
  const auto formerList = std::exchange(data.friendList, data.friendsOfPages);
  if (!isComplete) AddMissing(data.friendList, formerList);
  SortFriendList();
  if (!isComplete && Time::RealNow() >= data.nextPagesTime) return RequestNextFriends();
  CUIFrame::SendNotification(Notifications::Friend_GetFriendList);
}

// First those in a battle, then those who are online, and then the others: the highest EClientStatus comes first.
void Friend_Module::SortFriendList() {
  std::ranges::stable_sort(GetModuleData().friendList, std::greater(), &TSimpleProfile::iState);
}

TSimpleProfile* Friend_Module::GetFriendDataByUin(int64_t uin) {
  const auto& friends = GetModuleData().friendList;
  const auto found = std::ranges::find(friends, uin, &TSimpleProfile::uUin);
  return found == friends.end() ? nullptr : found->Get();
}

void Friend_Module::SendGetFriendProfileReq(const Ref<TFriendAccountID>& player) {
  ProtoController::SendRequest(E_MSG_ID_GET_FRIEND_PROFILE, RequestFor<TMsgReqGetFriendProfile>(player), this,
                               &Friend_Module::OnProfile);
}

void Friend_Module::SendDeleteFriendReq(int64_t id) {
  const TSimpleProfile* const profile = GetFriendDataByUin(id);
  if (!profile) return;
  ProtoController::SendUnlessPending(E_MSG_ID_DELETE_FRIEND, RequestFor<TMsgReqDeleteFriend>(AccountOf(*profile)), this,
                                     &Friend_Module::OnDeleted);
}

void Friend_Module::OnDeleted(const TMsgReqDeleteFriend& request, const Ref<TMsgResDeleteFriend>& reply) {
  if (!reply) return;
  const int64_t deletedId = request.stFriendID->uUin;
  std::erase_if(GetModuleData().friendList, [&](const auto& profile) { return profile->uUin == deletedId; });
  SendGetFriendListReq();
}

// --- becoming friends

static Ref<TFriendAccountID> AccountWithoutZone(int64_t uin) {
  const auto player = Make<TFriendAccountID>();
  player->uUin = uin;
  player->iZoneID = 0;  // unknown
  return player;
}

bool Friend_Module::Search(const std::string& typed) {
  const auto id = ParseLong(typed);
  if (!id || *id == Login_Module::Uin) return false;
  SendFindUserByUinReq(AccountWithoutZone(*id));
  return true;
}

void Friend_Module::SendFindUserByUinReq(const Ref<TFriendAccountID>& player) {
  ProtoController::SendUnlessPending(E_MSG_ID_FIND_USER_BY_UIN, RequestFor<TMsgReqFindUserByUin>(player), this,
                                     &Friend_Module::OnFound);
}

void Friend_Module::OnFound(const TMsgReqFindUserByUin&, const Ref<TMsgResFindUserByUin>& reply) {
  if (!reply || !reply->stSimpleProfile) return;
  GetModuleData().FindFriendData = reply;
  CUIFrame::SendNotification(Notifications::Friend_FindFriend);
}

bool Friend_Module::IsFoundPlayerFriend() {
  constexpr int friends = 1;  // other values: no friends
  const auto& found = GetModuleData().FindFriendData;
  return found && found->relationship == friends;
}

void Friend_Module::SendApplyForFriendReq(const Ref<TFriendAccountID>& player) {
  ProtoController::SendUnlessPending(E_MSG_ID_APPLY_FOR_FRIEND, RequestFor<TMsgReqApplyForFriend>(player), this,
                                     &Friend_Module::OnApplied);
}

void Friend_Module::ApplyWithoutZone(int64_t uin) {
  const auto request = RequestFor<TMsgReqFindUserByUin>(AccountWithoutZone(uin));
  ProtoController::SendUnlessPending(E_MSG_ID_FIND_USER_BY_UIN, request, this, &Friend_Module::OnZoneFound,
                                     OnRefusal::CallbackHandlesError);
}

// If the server refuses the search, the application names zone 1. Many servers have no other one.
void Friend_Module::OnZoneFound(const TMsgReqFindUserByUin& request, const Ref<TMsgResFindUserByUin>& reply) {
  if (!reply) return;
  const auto player = Make<TFriendAccountID>();
  player->uUin = request.stFriendID->uUin;
  if (reply->iRet == 0 && reply->stSimpleProfile) player->iZoneID = reply->stSimpleProfile->iZoneID;
  SendApplyForFriendReq(player);
}

void Friend_Module::OnApplied(const TMsgReqApplyForFriend&, const Ref<TMsgResApplyForFriend>& reply) {
  if (reply) FloatTipsManager::Show("已发送请求");                     // "request sent"
  CUIFrame::SendNotification(Notifications::Friend_ClickedAddFriend);  // also after a refusal: ends the search
}

void Friend_Module::SendGetApplyListReq() {
  ProtoController::SendRequest(E_MSG_ID_GET_APPLY_LIST, Make<TMsgReqGetApplyList>(), this,
                               &Friend_Module::OnApplicants);
}

// The server doesn't tell the client about new applicants. So the client requests their list when the player opens
// their tab. The server may refuse that if the window has requested the same list a moment ago.
void Friend_Module::RefreshApplicants() {
  ProtoController::SendRequest(E_MSG_ID_GET_APPLY_LIST, Make<TMsgReqGetApplyList>(), this, &Friend_Module::OnApplicants,
                               OnRefusal::CallbackHandlesError);
}

// The player has accepted or refused this applicant, but the server hasn't replied yet.
static bool IsAnswerPending(const Ref<TSimpleProfile>& applicant) {
  const auto account = Friend_Module::StrangerAccountOf(*applicant);
  return ProtoController::IsPending(E_MSG_ID_AGREE_FOR_FRIEND, *RequestFor<TMsgReqAgreeForFriend>(account)) ||
         ProtoController::IsPending(E_MSG_ID_REFUSE_FOR_RRIEND, *RequestFor<TMsgReqRefuseForFriend>(account));
}

void Friend_Module::OnApplicants(const TMsgReqGetApplyList&, const Ref<TMsgResGetApplyList>& reply) {
  if (!reply || reply->iRet != 0) return;
  GetModuleData().applyList = reply->vecApplyList;
  // The server may have sent this list before the player's answer arrived there.
  std::erase_if(GetModuleData().applyList, IsAnswerPending);
  CUIFrame::SendNotification(Notifications::Friend_GetApplyList);
}

void Friend_Module::SendAgreeForFriendReq(const Ref<TFriendAccountID>& player) {
  ProtoController::SendUnlessPending(E_MSG_ID_AGREE_FOR_FRIEND, RequestFor<TMsgReqAgreeForFriend>(player), this,
                                     &Friend_Module::OnAgreed);
  RemoveApplicant(player->uUin);
}

void Friend_Module::OnAgreed(const TMsgReqAgreeForFriend&, const Ref<TMsgResAgreeForFriend>& reply) {
  if (reply) Refresh();
}

void Friend_Module::SendRefuseForFriendReq(const Ref<TFriendAccountID>& player) {
  ProtoController::SendUnlessPending(E_MSG_ID_REFUSE_FOR_RRIEND, RequestFor<TMsgReqRefuseForFriend>(player), this,
                                     &Friend_Module::OnRefused);
  RemoveApplicant(player->uUin);
}

void Friend_Module::OnRefused(const TMsgReqRefuseForFriend&, const Ref<TMsgResRefuseForFriend>& reply) {
  if (reply) SendGetApplyListReq();
}

// Removes the applicant before the server has replied. If the server refuses the answer, the next list has him again.
void Friend_Module::RemoveApplicant(int64_t uin) {
  std::erase_if(GetModuleData().applyList, [&](const auto& applicant) { return applicant->uUin == uin; });
  CUIFrame::SendNotification(Notifications::Friend_GetApplyList);
}

// --- playing together

void Friend_Module::SendInviteFriendPVPReq(const Ref<TMsgReqInviteFriendPVP>& invitation) {
  ProtoController::SendRequest(E_MSG_ID_INVITE_FRIEND_PVP, invitation, this, &Friend_Module::OnInvited);
}

void Friend_Module::OnInvited(const TMsgReqInviteFriendPVP&, const Ref<TMsgResInviteFriendPVP>& reply) {
  if (reply) FloatTipsManager::Show("已发送请求");  // "request sent"
}
