// The accounts that have been used on this device, and the server's list of zones. Both stay when the player logs out.
// The accounts are stored with their passwords, in the encrypted store and nowhere else.
#pragma once

#include <cstdint>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "core/framework/module.h"
#include "proto/zone.h"

struct LoginAccountInfo {
  bool isPhone = false;
  int zoneID = 0;              // where the player plays; 0: the server hasn't told it yet, or he is new
  int64_t nLastLoginTime = 0;  // Unix seconds
  std::string sAccount, sPassword;
};

class LoginAccounts : public Module<LoginAccounts> {
 public:
  const std::vector<LoginAccountInfo>& All() const { return accounts; }  // the last used account comes first
  std::span<const LoginAccountInfo> GetRecent() const;      // the first ten, for the list in the login window
  void AppendAccountInfo(const LoginAccountInfo& account);  // replaces an account with the same name
  void PutFirst(const std::string& account);                // call it when the player has used this account
  void DeleteAccount(const std::string& account);           // also deletes it from the store
  const LoginAccountInfo* FindAccountInfo(const std::string& account) const;  // null: it isn't in the list
  int GetZone(const std::string& account) const;                              // 0: unknown
  void StoreZone(const std::string& account, int zone);  // does nothing if the account isn't in the list
  void WriteAccountToLocal();
  void ReadAccountFromLocal();

  Ref<TMsgResQueryZoneList> _ZoneListInfoRsp;  // null until the server has sent it
  int64_t verifiedUin = 0;  // the player who has proved his real name since the client was started; 0: none
  // The names of accounts that haven't played in any zone yet, as their registration or the server's list has shown.
  std::set<std::string> newAccounts;

  // --- nothing here calls these
  const LoginAccountInfo* FindLastGuestAccount() const;  // the last used account whose name is no phone number
  // From now on the player logs in with his phone number. The store doesn't change before that login.
  void OnBindPhone(const std::string& account, const std::string& phone, const std::string& password);

 private:
  bool KeepsDataAtLogout() const override { return true; }
  void ClearData() override;
  std::vector<LoginAccountInfo> accounts;
};
