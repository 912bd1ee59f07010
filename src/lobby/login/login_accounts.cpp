#include "lobby/login/login_accounts.h"

#include <algorithm>

#include "core/config/save_local_data.h"
#include "core/time/time_util.h"
#include "lobby/login/login_input.h"
#include "lobby/login/login_module.h"
#include "platform/text.h"

// The keys in the encrypted store. Those of an account end in its place in the list: "dorn_vok_login_pwd0".
struct LoginAccountString {
  static constexpr const char *sLogin_account_number = "dorn_vok_account_number",
                              *sLogin_account = "dorn_vok_login_account", *sLogin_pwd = "dorn_vok_login_pwd",
                              *sLogin_time = "dorn_vok_login_time",
                              *sLogin_IsPhoneNumber = "dorn_vok_login_isphonenumber",
                              *sLogin_zone_id = "dorn_vok_zone_id";
};
using Key = LoginAccountString;

void LoginAccounts::ClearData() {
  accounts.clear();
  _ZoneListInfoRsp = nullptr;
  Login_Module::ZoneId = 0;
  verifiedUin = 0;
  newAccounts.clear();
}

// The number of places in the store that may hold an account. If the stored number is damaged, all places count, so
// that no account is lost.
static int CountPlaces() {
  constexpr int allPlaces = 1000;
  if (!SaveLocalData::HasKey(Key::sLogin_account_number)) return 0;
  const int stored = ParseInt(SaveLocalData::GetString(Key::sLogin_account_number, "")).value_or(allPlaces);
  const bool isDamaged = stored < 0 || stored > allPlaces;
  return isDamaged ? allPlaces : stored;
}

std::span<const LoginAccountInfo> LoginAccounts::GetRecent() const {
  constexpr std::size_t maxCount = 10;
  return std::span(accounts).first(std::min(accounts.size(), maxCount));
}

const LoginAccountInfo* LoginAccounts::FindAccountInfo(const std::string& account) const {
  const auto found = std::ranges::find(accounts, account, &LoginAccountInfo::sAccount);
  return found == accounts.end() ? nullptr : &*found;
}

void LoginAccounts::AppendAccountInfo(const LoginAccountInfo& account) {
  const auto existing = std::ranges::find(accounts, account.sAccount, &LoginAccountInfo::sAccount);
  if (existing == accounts.end())
    accounts.push_back(account);
  else
    *existing = account;
}

const LoginAccountInfo* LoginAccounts::FindLastGuestAccount() const {
  const auto found = std::ranges::find_if_not(accounts, LoginInput::IsInputPhone, &LoginAccountInfo::sAccount);
  return found == accounts.end() ? nullptr : &*found;
}

void LoginAccounts::OnBindPhone(const std::string& account, const std::string& phone, const std::string& password) {
  const auto existing = std::ranges::find(accounts, account, &LoginAccountInfo::sAccount);
  const bool exists = existing != accounts.end();
  LoginAccountInfo& phoneAccount = exists ? *existing : accounts.emplace_back();
  phoneAccount.sAccount = phone;
  phoneAccount.sPassword = password;
  phoneAccount.isPhone = true;
  phoneAccount.nLastLoginTime = TimeUtil::GetTimestampByDataTime(DateTime::Now());
  if (exists) {
    auto& data = Login_Module::GetModule().GetModuleData();
    data._sPhoneNumber = phone;
    data._sPhonePwd = password;
    data._isPhoneNumber = true;
  }
  PutFirst(phone);
}

// The list isn't sorted by nLastLoginTime, because the device's clock may have been set back.
void LoginAccounts::PutFirst(const std::string& account) {
  std::stable_partition(accounts.begin(), accounts.end(),
                        [&](const LoginAccountInfo& info) { return info.sAccount == account; });
}

void LoginAccounts::WriteAccountToLocal() {
  SaveLocalData::SetInt(Key::sLogin_account_number, int(accounts.size()));
  for (std::size_t i = 0; i < accounts.size(); ++i) {
    const LoginAccountInfo& account = accounts[i];
    const std::string index = std::to_string(i);
    SaveLocalData::SetString(Key::sLogin_account + index, account.sAccount);
    SaveLocalData::SetString(Key::sLogin_pwd + index, account.sPassword);
    SaveLocalData::SetLong(Key::sLogin_time + index, account.nLastLoginTime);
    SaveLocalData::SetInt(Key::sLogin_IsPhoneNumber + index, account.isPhone);
    SaveLocalData::SetInt(Key::sLogin_zone_id + index, account.zoneID);
  }
  SaveLocalData::Save();
}

void LoginAccounts::DeleteAccount(const std::string& account) {
  const auto deletedCount =
      std::erase_if(accounts, [&](const LoginAccountInfo& info) { return info.sAccount == account; });
  if (deletedCount == 0) return;
  for (int i = 0, places = CountPlaces(); i < places; ++i) {
    for (const char* const key : {Key::sLogin_account, Key::sLogin_pwd, Key::sLogin_time, Key::sLogin_IsPhoneNumber})
      SaveLocalData::DeleteKey(key + std::to_string(i));
  }
  WriteAccountToLocal();
}

int LoginAccounts::GetZone(const std::string& account) const {
  const LoginAccountInfo* const info = FindAccountInfo(account);
  return info ? info->zoneID : 0;
}

void LoginAccounts::StoreZone(const std::string& account, int zone) {
  const auto existing = std::ranges::find(accounts, account, &LoginAccountInfo::sAccount);
  if (existing == accounts.end() || existing->zoneID == zone) return;
  existing->zoneID = zone;
  WriteAccountToLocal();
}

// Skips damaged accounts. If the store's key has changed, names contain U+FFFD, since the decrypted bytes are no text.
// Clients up to 1.0.5 have stored the zone that was the newest at the login, or 0, and not the player's own one.
void LoginAccounts::ReadAccountFromLocal() {
  for (int i = 0, places = CountPlaces(); i < places; ++i) {
    const std::string index = std::to_string(i);
    LoginAccountInfo account;
    account.sAccount = SaveLocalData::GetString(Key::sLogin_account + index, "");
    if (account.sAccount.empty() || account.sAccount.find("\uFFFD") != std::string::npos) continue;
    account.sPassword = SaveLocalData::GetString(Key::sLogin_pwd + index, "");
    account.nLastLoginTime = SaveLocalData::GetLong(Key::sLogin_time + index, 0);
    account.isPhone = SaveLocalData::GetInt(Key::sLogin_IsPhoneNumber + index, 0) == 1;
    account.zoneID = SaveLocalData::GetInt(Key::sLogin_zone_id + index, 0);
    AppendAccountInfo(account);
  }
}
