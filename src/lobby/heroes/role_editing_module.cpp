#include "lobby/heroes/role_editing_module.h"

#include <algorithm>

#include "battle/world/battle_context.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "core/log/diagnostic.h"
#include "lobby/services/analytics.h"
#include "lobby/team/team_up_module.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "net/proto_controller.h"
#include "proto/enums.h"
#include "shell/app/scene_state.h"
#include "shell/events/battle.h"
#include "shell/post.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"

using enum E_MSG_ID;

void RoleEditing_Module::ClearData() {
  Module::ClearData();
  CDT_Character_Char::RemovedRoleID = 0;  // the list of all heroes leaves out none
  Select(nullptr);
}

// --- the player's heroes

const TCliRoleInfo* RoleEditing_Module::Find(int hero) {
  const auto& heroes = GetModuleData().rolesInfo;
  const auto found = std::ranges::find(heroes, hero, &TCliRoleInfo::iRoleID);
  return found == heroes.end() ? nullptr : found->Get();
}

bool RoleEditing_Module::IsSelected(int hero) {
  const auto& selected = GetModuleData().currSelectRole;
  return selected && selected->iRoleID == hero;
}

bool RoleEditing_Module::CanSwitchHero() {
  const bool inTeam = TeamUp_Module::GetModule().IsInTeam();
  if (inTeam) FloatTipsManager::Show("组队状态下不可切换角色");  // "you can't change your hero in a team"
  return !inTeam;
}

// False, and an error in the log, if the server sends a hero that the tables don't have, or an impossible number of
// stars.
static bool IsValid(const Ref<TCliRoleInfo>& hero) {
  if (!hero) return false;
  constexpr int heroType = 1;  // the table also has monsters, people and animals
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(hero->iRoleID);
  const bool isHero = row && row->iTypeID == heroType;
  if (isHero && hero->nLvl >= 0 && hero->nLvl <= RoleEditing_Module::ROLE_MAX_LEVEL) return true;
  Diagnostic::Error("[RoleEditing_Module] no hero {0} of {1} stars", hero->iRoleID, hero->nLvl);
  return false;
}

void RoleEditing_Module::AddRoleInfo(Ref<TCliRoleInfo> newInfo) {
  auto& heroes = GetModuleData().rolesInfo;
  const auto oldInfo = std::ranges::find(heroes, newInfo->iRoleID, &TCliRoleInfo::iRoleID);
  if (oldInfo != heroes.end())
    *oldInfo = std::move(newInfo);
  else
    heroes.push_back(std::move(newInfo));
}

void RoleEditing_Module::AddRoleInfo(int newInfoId) {
  if (Find(newInfoId)) return;
  const auto hero = Make<TCliRoleInfo>();
  hero->iRoleID = newInfoId;
  if (IsValid(hero)) AddRoleInfo(hero);
}

// --- the selected hero

// Passes the hero on to the next battle and to the town. Null: they get the hero and stars of a new BattleContext.
void RoleEditing_Module::Select(Ref<TCliRoleInfo> hero) {
  const BattleContext defaults;
  const int id = hero ? hero->iRoleID : defaults.iRoleID, stars = hero ? hero->nLvl : defaults.nLvl;
  GetModuleData().currSelectRole = std::move(hero);
  MLEvent_ChangeRoleInfo change;
  BattleContext::Publish([&](BattleContext& context) {
    change.ChangeID = context.iRoleID != id;
    change.LevelUp = context.nLvl != stars;
    context.iRoleID = id;
    context.nLvl = stars;
  });
  if ((!change.ChangeID && !change.LevelUp) || !CGameBootState::IsLobbyState()) return;
  X2LBridge::Post(change);
  WeaponPlatform_Module::GetModule().OnHeroChange();
}

void RoleEditing_Module::UpdateCurrSelectRole() {
  const auto& data = GetModuleData();
  if (!data.currSelectRole) return;
  const auto owned = std::ranges::find(data.rolesInfo, data.currSelectRole->iRoleID, &TCliRoleInfo::iRoleID);
  if (owned != data.rolesInfo.end()) Select(*owned);
}

// --- stars and what they add

// Reads an entry of sStrengthen, such as "1;3": the first star has the row 3 of DT_Character_Strength. There,
// sStrengthenAttribute is for example "HPMax + 50". A star with several changes counts as a star, but the town shows
// none of them. Throws if the cell has errors, or the table lacks the row.
static UpgradeData ReadStep(std::string_view cell) {
  const auto numbers = CDTMgr::SpliteStrToInt(cell, ';');
  if (numbers.size() != 2) throw Failure("a step has a number and a strengthening");
  const auto row = CDTMgr::Instance().DT_Character_Strength.GetItemByID(numbers[1]);
  UpgradeData step{.index = numbers[0], .desc = std::string(row->sStrengthenDes)};
  if (std::string attribute(row->sStrengthenAttribute); !attribute.empty()) {
    std::erase(attribute, ' ');
    const auto parts = Split(attribute, '+');
    const bool isSingleChange = parts.size() == 2;
    if (isSingleChange) {
      step.param = parts[0];
      step.value = ParseInt(parts[1]).value_or(0);
      // Battles know two of the attributes by another name, too.
      if (step.param == "MPValueMax") step.param = "MPMax";
      if (step.param == "CritRate%") step.param = "CritMax", step.value *= 100;
    }
  }
  for (const CellItem& cost : CellItems(row->sUpClassGold)) {
    step.costType.push_back(cost.id);
    step.costNum.push_back(cost.count);
  }
  return step;
}

// The steps of all heroes, by hero id. A step that can't be read is left out, and reported.
static std::map<int, std::vector<UpgradeData>> ReadSteps() {
  std::map<int, std::vector<UpgradeData>> stepsByHero;
  for (const auto& hero : CDTMgr::Instance().DT_Character_Char.GetAllHeros()) {
    auto& steps = stepsByHero[hero->iID];
    for (const std::string& cell : CDTMgr::SpliteStrToString(hero->sStrengthen, '|')) {
      try {
        steps.push_back(ReadStep(cell));
      } catch (...) { ReportFailure(Format("hero {0}, step {1}", hero->iID, cell).c_str()); }
    }
  }
  return stepsByHero;
}

Additional_Attributes RoleEditing_Module::GetStarBonuses(int hero, int stars) {
  Additional_Attributes sums;
  for (const UpgradeData& step : GetModuleData().upgradeDatas[hero]) {
    if (step.index > stars) continue;
    if (step.param == "HPMax") sums.addHP += step.value;
    if (step.param == "MPMax") sums.addMP += step.value;
    if (step.param == "ShieldMax") sums.addShield += step.value;
    if (step.param == "CritMax") sums.addCrit += step.value;
  }
  return sums;
}

void RoleEditing_Module::UpdateUpgraded_Attributes(int id) {
  if (const TCliRoleInfo* const hero = Find(id))
    GetModuleData().additionalAttributes[id] = GetStarBonuses(id, hero->nLvl);
}

// --- requests and their replies

// Sends a request that contains nothing but a hero's id.
template <class Request, class Reply>
static void SendHeroRequest(E_MSG_ID id, int hero,
                            void (RoleEditing_Module::*onReply)(const Request&, const Ref<Reply>&)) {
  const auto request = Make<Request>();
  request->iRoleID = hero;
  ProtoController::SendUnlessPending(id, request, &RoleEditing_Module::GetModule(), onReply);
}

void RoleEditing_Module::SendGetAllRoleReq() {
  ProtoController::SendRequest(E_MSG_ID_GET_ALL_ROLE, Make<TMsgReqGetAllRole>(), this, &RoleEditing_Module::OnAllRoles);
}

void RoleEditing_Module::OnAllRoles(const TMsgReqGetAllRole&, const Ref<TMsgResGetAllRole>& reply) {
  if (!reply) return;
  auto& data = GetModuleData();
  data.rolesInfo = reply->vecCliRoleInfo;
  data.isUpgradeUnclear = false;
  std::erase_if(data.rolesInfo, [](const auto& hero) { return !IsValid(hero); });

  // The player never sees the first hero that he didn't choose.
  const auto unchosen = std::ranges::find_if(firstHeroes, [&](int hero) { return !Find(hero); });
  if (unchosen != std::end(firstHeroes)) CDT_Character_Char::RemovedRoleID = *unchosen;

  data.upgradeDatas = ReadSteps();  // each time, because an update may have changed the tables
  const int selectedId = reply->iCurrentRoleID != 0 ? reply->iCurrentRoleID : firstHeroes[0];  // 0: none selected
  const auto selected = std::ranges::find(data.rolesInfo, selectedId, &TCliRoleInfo::iRoleID);
  Select(selected != data.rolesInfo.end() ? *selected : nullptr);
  for (const auto& owned : data.rolesInfo) UpdateUpgraded_Attributes(owned->iRoleID);
  CUIFrame::SendNotification(N::Mode_Role::UpdateData);
}

void RoleEditing_Module::SendGetRoleInfoReq(int hero) {
  SendHeroRequest(E_MSG_ID_GET_ROLE_INFO, hero, &RoleEditing_Module::OnRoleInfo);
}
void RoleEditing_Module::OnRoleInfo(const TMsgReqGetRoleInfo&, const Ref<TMsgResGetRoleInfo>& reply) {
  if (reply && IsValid(reply->stCliRoleInfo)) AddRoleInfo(reply->stCliRoleInfo);
}

void RoleEditing_Module::SendSelectRoleReq(int hero) {
  SendHeroRequest(E_MSG_ID_SELECT_ROLE, hero, &RoleEditing_Module::OnSelected);
}
void RoleEditing_Module::OnSelected(const TMsgReqSelectRole&, const Ref<TMsgResSelectRole>& reply) {
  if (!reply || !IsValid(reply->stCliRoleInfo)) return;
  Select(reply->stCliRoleInfo);
  CUIFrame::SendNotification(N::Mode_Role::ChangedRole);
}

void RoleEditing_Module::SendUnlockRoleReq(int hero) {
  SendHeroRequest(E_MSG_ID_UNLOCK_ROLE, hero, &RoleEditing_Module::OnUnlocked);
}
void RoleEditing_Module::OnUnlocked(const TMsgReqUnlockRole&, const Ref<TMsgResUnlockRole>& reply) {
  if (!reply || !IsValid(reply->stCliRoleInfo)) return;
  AddRoleInfo(reply->stCliRoleInfo);
  Select(reply->stCliRoleInfo);
  CUIFrame::SendNotification(N::Mode_Role::UnlockRole, reply->stCliRoleInfo);
}

void RoleEditing_Module::SendUpgradeRoleReq(int hero, int upgradelvl) {
  if (GetModuleData().isUpgradeUnclear) {  // the player could buy one star more than he sees
    if (!ProtoController::IsPending(E_MSG_ID_GET_ALL_ROLE)) SendGetAllRoleReq();  // the last list was refused, too
    return;
  }
  const auto request = Make<TMsgReqUpgradeRole>();
  request->iRoleID = hero;
  request->iUpgradeLvl = upgradelvl;
  ProtoController::SendUnlessPending(E_MSG_ID_UPGRADE_ROLE, request, this, &RoleEditing_Module::OnUpgraded);
}
void RoleEditing_Module::OnUpgraded(const TMsgReqUpgradeRole&, const Ref<TMsgResUpgradeRole>& reply) {
  if (!reply) GetModuleData().isUpgradeUnclear = true;
  if (!reply || !IsValid(reply->stCliRoleInfo)) return;
  AddRoleInfo(reply->stCliRoleInfo);
  UpdateCurrSelectRole();
  UpdateUpgraded_Attributes(reply->stCliRoleInfo->iRoleID);
  CUIFrame::SendNotification(N::Mode_Role::RoleUpgrade, reply->stCliRoleInfo);
}

// --- the first hero

static Ref<TMsgReqSelectRoleNewBie> FirstHeroRequest(int hero) {
  const auto request = Make<TMsgReqSelectRoleNewBie>();
  request->iRoleID = hero;
  return request;
}
bool RoleEditing_Module::IsFirstHeroPending(int hero) {
  return ProtoController::IsPending(E_MSG_ID_SELECT_ROLE_NEWBIE, *FirstHeroRequest(hero));
}
void RoleEditing_Module::SendSelectRoleNewbieReq(int hero) {
  ProtoController::SendUnlessPending(E_MSG_ID_SELECT_ROLE_NEWBIE, FirstHeroRequest(hero), this,
                                     &RoleEditing_Module::OnFirstHeroChosen, OnRefusal::CallbackHandlesError);
}
void RoleEditing_Module::OnFirstHeroChosen(const TMsgReqSelectRoleNewBie&, const Ref<TMsgResSelectRoleNewBie>& reply) {
  if (reply && reply->iRet == E_SVR_RET_ROLE_EXIST) {
    // The player has a first hero already, because the reply to an earlier choice was lost. He goes on with that hero.
    return ProtoController::SendRequest(E_MSG_ID_GET_ALL_ROLE, Make<TMsgReqGetAllRole>(), this,
                                        &RoleEditing_Module::OnFirstHeroExists);
  }
  if (reply && reply->iRet != E_SVR_RET_SUCCESS) {
    ProtoErrorTip::ShowTips(reply->iRet);
    return VUDEVIzorazo::TrackError("create_Role_Failed", ProtoErrorTip::GetErrorText(reply->iRet));  // analytics
  }
  if (!reply || !IsValid(reply->stCliRoleInfo)) return;
  const int hero = reply->stCliRoleInfo->iRoleID;
  Select(reply->stCliRoleInfo);
  if (hero == firstHeroes[0]) CDT_Character_Char::RemovedRoleID = firstHeroes[1];
  if (hero == firstHeroes[1]) CDT_Character_Char::RemovedRoleID = firstHeroes[0];
  SendGetAllRoleReq();
  CUIFrame::SendNotification(N::Mode_LoginGuide::EnterGuide);
  VUDEVIzorazo::TrackCreateRole(hero);
}
void RoleEditing_Module::OnFirstHeroExists(const TMsgReqGetAllRole& request, const Ref<TMsgResGetAllRole>& reply) {
  if (!reply) return;
  OnAllRoles(request, reply);
  CUIFrame::SendNotification(N::Mode_LoginGuide::EnterGuide);
}
