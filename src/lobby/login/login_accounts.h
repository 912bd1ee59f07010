// The accounts that have played on this device, the last one first, and the zones that they can play in. Whoever logs
// out leaves them to the next one. Accounts lie in the encrypted store, with their passwords, and nowhere else.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "core/framework/module.h"
#include "proto/zone.h"

struct LoginAccountInfo {
  bool isPhone = false;
  int zoneID = 0;
  int64_t nLastLoginTime = 0;  // Unix seconds
  std::string sAccount, sPassword;
};

class LoginAccounts : public Module<LoginAccounts> {
 public:
  const std::vector<LoginAccountInfo>& All() const { return accounts; }
  std::span<const LoginAccountInfo> Offered() const;        // to whoever logs in
  void AppendAccountInfo(const LoginAccountInfo& account);  // or renews the one of that name
  void PutFirst(const std::string& account);                // whoever came last
  void DeleteAccount(const std::string& account);           // from the store, too
  void WriteAccountToLocal();
  void ReadAccountFromLocal();

  Ref<TMsgResQueryZoneList> _ZoneListInfoRsp;
  int64_t verifiedUin = 0;  // who has shown in this run who he is; it says nothing about the next player

  // --- nothing here calls these
  const LoginAccountInfo* FindAccountInfo(const std::string& account) const;
  const LoginAccountInfo* FindLastGuestAccount() const;  // the last one that is no phone number
  void OnBindPhone(const std::string& account, const std::string& phone, const std::string& password);

 private:
  bool StaysAtLogOut() const override { return true; }
  void Forget() override;
  std::vector<LoginAccountInfo> accounts;
};
