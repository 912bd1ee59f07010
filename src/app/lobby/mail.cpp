// The mails of the lobby server's accounts. Items may be attached to them.
#include "app/lobby/mail.h"

#include <algorithm>

#include "lobby/global_timer.h"

using enum E_MSG_ID;

// Keeps the mails of each account and lets the player list, read, claim and delete them.
// SendMail() appends a mail to the account's Mails and writes id and time into the record that it
// was given, so each mail needs a record of its own. The handlers change these stored records, so
// a new status shows in the next list. Expired mails stay stored: they are left out of lists and
// can't be read or claimed, but they can be deleted. lastId only goes up, so a deleted mail's id
// isn't given out again.
void SendMail(LobbyAccount& account, const Ref<TMailData>& mail) {
  Mails& mails = account.GetData<Mails>();
  mail->iMailId = ++mails.lastId;
  mail->iSendTime = int(GlobalTimer::GetGlobalTimeStamp());
  mails.all.push_back(mail);
}

// An iExpireTime of 0 means that the mail doesn't expire. Otherwise the moment itself already
// counts as expired: with 1000, the mail is valid at 999 and expired at 1000.
static bool IsExpired(const TMailData& mail) {
  return mail.iExpireTime > 0 && mail.iExpireTime <= GlobalTimer::GetGlobalTimeStamp();
}

// Also finds expired mails, so a caller that cares has to ask IsExpired() itself.
static Ref<TMailData> Find(LobbyClient& client, int id) {  // null: there is none
  const auto& mails = client.Account().GetData<Mails>().all;
  const auto found = std::ranges::find(mails, id, [](const auto& mail) { return mail->iMailId; });
  return found == mails.end() ? nullptr : *found;
}

static void OnList(LobbyClient& client, const TMsgReqGetMailList& request) {
  const auto reply = Make<TMsgResGetMailList>();
  // A copy of the list, because the next steps drop and reverse entries, while the stored list
  // must keep its order.
  auto mails = client.Account().GetData<Mails>().all;
  // Dropped before the paging, so that expired mails leave no gaps in a page and don't count in
  // iTotalCnt.
  std::erase_if(mails, [](const auto& mail) { return IsExpired(*mail); });
  std::ranges::reverse(mails);  // the newest first
  // Pages count from 1, and smaller numbers mean the first page. Page 2 with 10 mails a page
  // starts at index 10 and ends before 20. A page past the end is empty.
  const int first = (std::max(request.iPageId, 1) - 1) * request.iPageSize;
  for (int i = first; i < int(mails.size()) && i < first + request.iPageSize; ++i)
    reply->vecMailList.push_back(mails[std::size_t(i)]);
  reply->iMailType = request.iMailType;
  reply->iPageId = request.iPageId;
  reply->iPageSize = request.iPageSize;
  reply->iTotalCnt = int(mails.size());
  client.SendReply(E_MSG_ID_GET_MAIL_LIST, reply);
}

static void OnRead(LobbyClient& client, const TMsgReqReadMail& request) {
  const Ref<TMailData> mail = Find(client, request.iMailId);
  if (!mail) return client.Refuse(E_MSG_ID_READ_MAIL, E_SVR_RET_MAIL_NOT_EXIST);
  if (IsExpired(*mail)) return client.Refuse(E_MSG_ID_READ_MAIL, E_SVR_RET_MAIL_HAS_OVER);
  // Claimed mails are refused here too. If they were set to read, CanBeClaimed() would accept them
  // again and the items could be had twice.
  if (mail->iStatus != E_MAIL_STATUS_NORMAL) return client.Refuse(E_MSG_ID_READ_MAIL, E_SVR_RET_MAIL_DUPLICATE_READ);
  mail->iStatus = E_MAIL_STATUS_READ;
  const auto reply = Make<TMsgResReadMail>();
  reply->iMailId = mail->iMailId;
  reply->iMailType = mail->iMailType;
  client.SendReply(E_MSG_ID_READ_MAIL, reply);
}

// --- attached items

static bool CanBeClaimed(const TMailData& mail) {
  // A mail needn't be read first: unread ones can be claimed too.
  return !mail.vecAccessoryData.empty() && mail.iStatus != E_MAIL_STATUS_AWARD;
}

// Gives the items of all these mails, or of none: after a reply, the client counts all of them as claimed. rewards:
// receives the list for the reply. Returns 0, or an error code.
static int Claim(LobbyClient& client, const Records<TMailData>& mails, Records<TItemInfo>& rewards) {
  // The items of all mails are collected first, so that a single Give() decides about them
  // together.
  std::vector<LobbyServer::Item> items;
  for (const auto& mail : mails) {
    for (const auto& item : mail->vecAccessoryData) {
      items.push_back({item->iItemId, item->iItemCount});
      rewards.push_back(item);
    }
  }
  // rewards is already filled at this point, so a caller must drop its reply after an error, as
  // both callers do.
  if (const int refusal = client.server.Give(client.Account(), items)) return refusal;
  for (const auto& mail : mails) mail->iStatus = E_MAIL_STATUS_AWARD;
  return 0;
}

static void OnClaim(LobbyClient& client, const TMsgReqGetMailAccessory& request) {
  const Ref<TMailData> mail = Find(client, request.iMailId);
  if (!mail) return client.Refuse(E_MSG_ID_GET_MAILACCESSORY, E_SVR_RET_MAIL_NOT_EXIST);
  if (IsExpired(*mail)) return client.Refuse(E_MSG_ID_GET_MAILACCESSORY, E_SVR_RET_MAIL_HAS_OVER);
  // A mail without items gets the same error code as one that was claimed before.
  if (!CanBeClaimed(*mail)) return client.Refuse(E_MSG_ID_GET_MAILACCESSORY, E_SVR_RET_MAIL_DUPLICATE_ACCESSORY);
  const auto reply = Make<TMsgResGetMailAccessory>();
  reply->iMailId = mail->iMailId;
  reply->iMailType = mail->iMailType;
  if (const int refusal = Claim(client, {mail}, reply->reptRewards))
    return client.Refuse(E_MSG_ID_GET_MAILACCESSORY, refusal);
  client.SendReply(E_MSG_ID_GET_MAILACCESSORY, reply);
}

static void OnClaimAll(LobbyClient& client, const TMsgReqBatchGetMailAccessory& request) {
  const auto reply = Make<TMsgResBatchGetMailAccessory>();
  reply->iMailType = request.iMailType;
  auto mails = client.Account().GetData<Mails>().all;
  // Filters a copy of the list. Its entries still refer to the stored mails, so Claim() marks the
  // real ones.
  std::erase_if(mails, [](const auto& mail) { return IsExpired(*mail) || !CanBeClaimed(*mail); });
  if (const int refusal = Claim(client, mails, reply->vecRewards))
    return client.Refuse(E_MSG_ID_BATGET_MAILACCESSORY, refusal);
  for (const auto& mail : mails) reply->vecGetAccessoryMailId.push_back(mail->iMailId);
  client.SendReply(E_MSG_ID_BATGET_MAILACCESSORY, reply);
}

// --- deleting

static bool Delete(LobbyClient& client, int id) {
  // For an unknown id, Find() returns null. No stored mail is null, so nothing is erased and the
  // result is false.
  return std::erase(client.Account().GetData<Mails>().all, Find(client, id)) > 0;
}

static void OnDelete(LobbyClient& client, const TMsgReqDelMail& request) {
  if (!Delete(client, request.iMailId)) return client.Refuse(E_MSG_ID_DEL_MAIL, E_SVR_RET_MAIL_NOT_EXIST);
  const auto reply = Make<TMsgResDelMail>();
  reply->iMailId = request.iMailId;
  client.SendReply(E_MSG_ID_DEL_MAIL, reply);
}

static void OnDeleteSome(LobbyClient& client, const TMsgReqBatDelMail& request) {
  const auto reply = Make<TMsgResBatDelMail>();
  for (const int id : request.vecMailId) {
    // Unknown ids are skipped without an error, and so is the second of two equal ids, since its
    // mail is gone by then. The reply names just the mails that were really deleted.
    if (Delete(client, id)) reply->vecMailId.push_back(id);
  }
  client.SendReply(E_MSG_ID_BATDEL_MAIL, reply);
}

void RegisterMail(LobbyServer& server) {
  server.On(E_MSG_ID_GET_MAIL_LIST, OnList);
  server.On(E_MSG_ID_READ_MAIL, OnRead);
  server.On(E_MSG_ID_GET_MAILACCESSORY, OnClaim);
  server.On(E_MSG_ID_BATGET_MAILACCESSORY, OnClaimAll);
  server.On(E_MSG_ID_DEL_MAIL, OnDelete);
  server.On(E_MSG_ID_BATDEL_MAIL, OnDeleteSome);
}
