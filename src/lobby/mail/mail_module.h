// The player's mails, as the lobby server last sent them. Reads, claims and deletes them. To claim a mail is to take
// the items that came with it.
#pragma once

#include <set>

#include "core/framework/module.h"
#include "lobby/reward/common_reward_module.h"
#include "platform/engine/routine.h"
#include "proto/enums.h"
#include "proto/mail.h"

class Mail_Module : public Module<Mail_Module> {
 public:
  struct ModuleData {
    Records<TMailData> MailDatas;
    std::set<int> MailReadItemList;         // mails that are being read: the server hasn't replied yet
    std::set<int> MailAlreayHandAwardList;  // despite its name: mails that are being claimed
    // All mails were claimed together. Until the next list, each counts as claimed, whatever its iStatus.
    bool areAllClaimed = false;
    bool bHasAvailableReward = false;  // there are unread or unclaimed mails. Shows the red point in the town
  };

  void Refresh() { SendGetMailListReq(); }
  void SendGetMailListReq();
  void SendReadMailReq(int mailID, int mailType);
  void SendGetMailAccessoryReq(int mailID, int mailType);  // claims the mail
  void SendBatchGetMailAccessoryReq(int mailType);         // claims all mails of this type
  void SendDelMailReq(int deleteMailID, int type);
  void SendBatDelMailReq(const std::vector<int>& deleteMailIDs, const std::vector<int>& types);  // a type for each mail
  bool Delete(const std::set<int>& mails);  // false: mails with unclaimed items were kept
  Routine RefreshPeriodically();            // runs while the player is in the town

  const Records<TMailData>& GetAllMailInfo() { return GetModuleData().MailDatas; }
  TMailData* Find(int mailID);                    // null: not in the list
  E_MAIL_STATUS StatusOf(const TMailData& mail);  // use this, not iStatus: see areAllClaimed
  bool HasUnclaimedItems(const TMailData& mail);

  // --- nothing here calls these
  int GetMailTotalCount() { return int(GetAllMailInfo().size()); }

 private:
  void OnList(const TMsgReqGetMailList&, const Ref<TMsgResGetMailList>& reply);
  void OnRead(const TMsgReqReadMail& request, const Ref<TMsgResReadMail>& reply);
  void OnClaimed(const TMsgReqGetMailAccessory& request, const Ref<TMsgResGetMailAccessory>& reply);
  void OnAllClaimed(const TMsgReqBatchGetMailAccessory&, const Ref<TMsgResBatchGetMailAccessory>& reply);
  void OnDeleted(const TMsgReqDelMail&, const Ref<TMsgResDelMail>& reply);
  void OnSomeDeleted(const TMsgReqBatDelMail&, const Ref<TMsgResBatDelMail>& reply);
  void UpdateRedPoint();  // on the button in the town
};
