#include "lobby/mail/mail_module.h"

#include <algorithm>

#include "net/proto_controller.h"
#include "proto/bag.h"
#include "ui/framework/ui_frame.h"

using enum E_MSG_ID;

TMailData* Mail_Module::Find(int mailID) {
  const auto& mails = GetModuleData().MailDatas;
  const auto found = std::ranges::find(mails, mailID, &TMailData::iMailId);
  return found == mails.end() ? nullptr : found->Get();
}

E_MAIL_STATUS Mail_Module::StatusOf(const TMailData& mail) {
  return GetModuleData().areAllClaimed ? E_MAIL_STATUS_AWARD : E_MAIL_STATUS(mail.iStatus);
}

bool Mail_Module::HasUnclaimedItems(const TMailData& mail) {
  return !mail.vecAccessoryData.empty() && StatusOf(mail) != E_MAIL_STATUS_AWARD;
}

// Each unread mail counts as a reward here, also if it came without items.
void Mail_Module::UpdateRedPoint() {
  const auto isNew = [this](const auto& mail) {
    return StatusOf(*mail) == E_MAIL_STATUS_NORMAL || HasUnclaimedItems(*mail);
  };
  GetModuleData().bHasAvailableReward = std::ranges::any_of(GetModuleData().MailDatas, isNew);
  CUIFrame::SendNotification(N::LobbyUI::UpdateMailRedPoint);
}

// --- the list

// For sorting: first the unread mails, then those that were read, then the claimed ones; in each group, the latest mail
// first. A mail that is read or claimed keeps its place until the next list.
static std::pair<int, int64_t> SortKeyOf(const Ref<TMailData>& mail) {
  return {mail->iStatus, -int64_t(mail->iSendTime)};
}

void Mail_Module::SendGetMailListReq() {
  const auto request = Make<TMsgReqGetMailList>();
  request->iMailType = E_MAIL_TYPE_SYS_MAIL;
  request->iPageId = 1;
  request->iPageSize = 100;  // mails
  ProtoController::SendRequest(E_MSG_ID_GET_MAIL_LIST, request, this, &Mail_Module::OnList,
                               OnRefusal::CallbackHandlesError);
}

Routine Mail_Module::RefreshPeriodically() {
  constexpr double pause = 30;  // s
  for (;;) {
    // While the player stands in the server's queue, requests wait for his entry. One of these is enough.
    if (!ProtoController::IsPending(E_MSG_ID_GET_MAIL_LIST)) SendGetMailListReq();
    co_await Seconds(pause);
  }
}

void Mail_Module::OnList(const TMsgReqGetMailList&, const Ref<TMsgResGetMailList>& reply) {
  if (!reply || reply->iRet != 0) return;  // shows no error: the client requests this list every 30 s by itself
  auto& data = GetModuleData();
  data.MailDatas = reply->vecMailList;
  // Some servers also list the mails that the player has deleted.
  std::erase_if(data.MailDatas, [](const auto& mail) { return mail->iStatus == E_MAIL_STATUS_DEL; });
  data.areAllClaimed = false;
  std::ranges::stable_sort(data.MailDatas, {}, SortKeyOf);
  UpdateRedPoint();
  CUIFrame::SendNotification(N::Mail::mail_List, reply);
}

// --- reading

void Mail_Module::SendReadMailReq(int mailID, int mailType) {
  const auto request = Make<TMsgReqReadMail>();
  request->iMailId = mailID;
  request->iMailType = uint8_t(mailType);
  GetModuleData().MailReadItemList.insert(mailID);
  ProtoController::SendUnlessPending(E_MSG_ID_READ_MAIL, request, this, &Mail_Module::OnRead,
                                     OnRefusal::CallbackHandlesError);
}

void Mail_Module::OnRead(const TMsgReqReadMail& request, const Ref<TMsgResReadMail>& reply) {
  GetModuleData().MailReadItemList.erase(request.iMailId);
  if (!reply) return;
  // The server refuses if the mail was read already, perhaps on another device. Then it counts as read, too.
  TMailData* const mail = Find(request.iMailId);
  if (mail && mail->iStatus == E_MAIL_STATUS_NORMAL) mail->iStatus = E_MAIL_STATUS_READ;
  UpdateRedPoint();
  CUIFrame::SendNotification(N::Mail::ReadMail, reply);
}

// --- claiming

void Mail_Module::SendGetMailAccessoryReq(int mailID, int mailType) {
  const auto request = Make<TMsgReqGetMailAccessory>();
  request->iMailId = mailID;
  request->iMailType = mailType;
  GetModuleData().MailAlreayHandAwardList.insert(mailID);  // the claims that are pending
  ProtoController::SendUnlessPending(E_MSG_ID_GET_MAILACCESSORY, request, this, &Mail_Module::OnClaimed);
}

void Mail_Module::OnClaimed(const TMsgReqGetMailAccessory& request, const Ref<TMsgResGetMailAccessory>& reply) {
  GetModuleData().MailAlreayHandAwardList.erase(request.iMailId);
  if (!reply) return CUIFrame::SendNotification(N::Mail::getMailAccessory);  // the window shows the button again
  if (TMailData* const mail = Find(reply->iMailId)) mail->iStatus = E_MAIL_STATUS_AWARD;
  UpdateRedPoint();
  if (reply->reptRewards.empty()) return;
  CommonReward_Module::ShowWindow(RewardsOf(reply->reptRewards));
  CUIFrame::SendNotification(N::Mail::getMailAccessory, reply);
}

void Mail_Module::SendBatchGetMailAccessoryReq(int mailType) {
  const auto request = Make<TMsgReqBatchGetMailAccessory>();
  request->iMailType = mailType;
  for (const auto& mail : GetAllMailInfo()) GetModuleData().MailAlreayHandAwardList.insert(mail->iMailId);
  ProtoController::SendUnlessPending(E_MSG_ID_BATGET_MAILACCESSORY, request, this, &Mail_Module::OnAllClaimed);
}

void Mail_Module::OnAllClaimed(const TMsgReqBatchGetMailAccessory&, const Ref<TMsgResBatchGetMailAccessory>& reply) {
  GetModuleData().MailAlreayHandAwardList.clear();
  if (!reply) return CUIFrame::SendNotification(N::Mail::getMailAccessory);  // the window shows the button again
  if (reply->vecRewards.empty()) return;
  GetModuleData().areAllClaimed = true;
  UpdateRedPoint();
  CUIFrame::SendNotification(N::Mail::quick_GetMailAccessory, reply);
  CommonReward_Module::ShowWindow(RewardsOf(reply->vecRewards));
}

// --- deleting

bool Mail_Module::Delete(const std::set<int>& mails) {
  std::vector<int> ids, types;
  bool areAllDeleted = true;
  for (const int id : mails) {
    const TMailData* const mail = Find(id);
    if (!mail) continue;
    if (HasUnclaimedItems(*mail)) {
      areAllDeleted = false;
      continue;
    }
    ids.push_back(id);
    types.push_back(mail->iMailType);
  }
  if (ids.size() == 1)
    SendDelMailReq(ids[0], types[0]);
  else
    SendBatDelMailReq(ids, types);
  return areAllDeleted;
}

void Mail_Module::SendDelMailReq(int deleteMailID, int type) {
  const auto request = Make<TMsgReqDelMail>();
  request->iMailId = deleteMailID;
  request->iMailType = type;
  ProtoController::SendUnlessPending(E_MSG_ID_DEL_MAIL, request, this, &Mail_Module::OnDeleted);
}

void Mail_Module::OnDeleted(const TMsgReqDelMail&, const Ref<TMsgResDelMail>& reply) {
  if (!reply) return;  // refused, or no reply: the mail stays
  std::erase_if(GetModuleData().MailDatas, [&](const auto& mail) { return mail->iMailId == reply->iMailId; });
  UpdateRedPoint();
  CUIFrame::SendNotification(N::Mail::delMail, reply);
}

void Mail_Module::SendBatDelMailReq(const std::vector<int>& deleteMailIDs, const std::vector<int>& types) {
  if (deleteMailIDs.empty()) return;
  const auto request = Make<TMsgReqBatDelMail>();
  request->vecMailId = deleteMailIDs;
  request->vecMailType = types;
  ProtoController::SendUnlessPending(E_MSG_ID_BATDEL_MAIL, request, this, &Mail_Module::OnSomeDeleted);
}

void Mail_Module::OnSomeDeleted(const TMsgReqBatDelMail&, const Ref<TMsgResBatDelMail>& reply) {
  if (!reply) return;
  std::erase_if(GetModuleData().MailDatas, [&](const auto& mail) {
    return std::ranges::find(reply->vecMailId, mail->iMailId) != reply->vecMailId.end();
  });
  UpdateRedPoint();
  CUIFrame::SendNotification(N::Mail::batDelMail, reply);
}
