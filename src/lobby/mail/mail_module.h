// The player's mails, as the lobby server last sent them, and what he does with them.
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
    std::set<int> MailReadItemList, MailAlreayHandAwardList;  // asked to be read or claimed, without an answer yet
    bool areAllClaimed = false;                               // until the next list says which really are
    bool bHasAvailableReward = false;                         // the red point: some are new
  };

  void Refresh() { SendGetMailListReq(); }
  void SendGetMailListReq();
  void SendReadMailReq(int mailID, int mailType);
  void SendGetMailAccessoryReq(int mailID, int mailType);  // claims what came with it
  void SendBatchGetMailAccessoryReq(int mailType);
  void SendDelMailReq(int deleteMailID, int type);
  void SendBatDelMailReq(const std::vector<int>& deleteMailIDs, const std::vector<int>& types);  // one type for each
  bool Delete(const std::set<int>& mails);  // false: some stay, for what is still in them
  Routine AskNowAndThen();                  // for the town, as long as he is there

  const Records<TMailData>& GetAllMailInfo() { return GetModuleData().MailDatas; }
  TMailData* Find(int mailID);  // null: it has gone
  E_MAIL_STATUS StatusOf(const TMailData& mail);

  // --- nothing here calls these
  int GetMailTotalCount() { return int(GetAllMailInfo().size()); }

 private:
  void OnList(const TMsgReqGetMailList&, const Ref<TMsgResGetMailList>& answer);
  void OnRead(const TMsgReqReadMail& request, const Ref<TMsgResReadMail>& answer);
  void OnClaimed(const TMsgReqGetMailAccessory& request, const Ref<TMsgResGetMailAccessory>& answer);
  void OnAllClaimed(const TMsgReqBatchGetMailAccessory&, const Ref<TMsgResBatchGetMailAccessory>& answer);
  void OnDeleted(const TMsgReqDelMail&, const Ref<TMsgResDelMail>& answer);
  void OnSomeDeleted(const TMsgReqBatDelMail&, const Ref<TMsgResBatDelMail>& answer);
  void LightRedPoint();
};
