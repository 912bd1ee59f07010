#include "lobby/heroes/role_editing_panel.h"

#include <algorithm>

#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "core/framework/resource_mgr.h"
#include "lobby/bag/coins_module.h"
#include "lobby/hero_upgrade/upgrade_module.h"
#include "lobby/heroes/role_editing_module.h"
#include "lobby/heroes/role_select_ui_ctrl.h"
#include "lobby/item_tips/item_tips_module.h"
#include "shell/app/common_function.h"
#include "shell/events/battle.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/framework/windows.h"
#include "ui/texts/float_tips.h"
#include "view/marl_game_view_mgr.h"

static RoleEditing_Module& Roster() { return RoleEditing_Module::GetModule(); }
static bool IsSelectedHeroKnown() { return bool(Roster().GetModuleData().currSelectRole); }
static int SelectedHero() {
  const auto& selected = Roster().GetModuleData().currSelectRole;
  return selected ? selected->iRoleID : RoleEditing_Module::firstHeroes[0];
}

// --- both windows

void HeroPanel::OnInitialize() {
  constexpr float degreesPerUnit = 1;
  modelCtrl->viewType = ModelViewType::ShowByRenderTexture;
  rotation = RoleSelect_UICtrl::InitRoleModel(*modelCtrl, roleRotation.Get(), degreesPerUnit);
  btnClose->onClick = [this] { App_Panel::Instance().CloseWindow(window); };
  UseGridLayout(roleSelectionTogGroup->GetNode());
}

void HeroPanel::OnOpen() {
  coinCount->text = "0";  // gold only exists during a run
  ChangeRole(SelectedHero());
}

std::vector<Row<TCharacter_Char>> HeroPanel::Heroes() { return CDTMgr::Instance().DT_Character_Char.GetAllHeros(); }

Row<TCharacter_Char> HeroPanel::ShownHero() const {
  const auto heroes = Heroes();
  const auto found = std::ranges::find(heroes, roleid, &TCharacter_Char::iID);
  return found == heroes.end() ? nullptr : *found;
}

void HeroPanel::ChangeRole(int hero) {
  roleid = hero;
  FillLater();
  if (const auto row = ShownHero()) ShowModel(*row);
}

void HeroPanel::UpdateRoleModel(int model, int weapon) {
  RoleSelect_UICtrl::UpdateRoleModel(*modelCtrl, Format("ModelPrefab/Hero/entity{0}", model), weapon, "Idle");
}

void HeroPanel::UpdateRoleTitle(const TCharacter_Char& hero) {
  roleName->text = hero.sName;
  roleTitle->text = hero.sTitle;
}

// --- the window of the town

void RoleEditing_Panel::OnOpen() {
  if (UIModelMgr* const models = UIModelMgr::Instance()) models->SetCameraActive(true, this);
  disableClickBG->SetEnabled(false);
  HeroPanel::OnOpen();
  originRoleID = IsSelectedHeroKnown() ? roleid : notKnown;
}

// If the player has selected another hero, the new hero walks into the town now.
void RoleEditing_Panel::OnClose() {
  if (originRoleID != notKnown && SelectedHero() != originRoleID) {
    const MLEvent_EntityBirth birth{.isHost = true, .isShow = true};
    CUIFrame::SendNotification(N::Mode_Role::ShowBirth, birth);
  }
  modelCtrl->Reset();
  if (UIModelMgr* const models = UIModelMgr::Instance()) {
    models->HideAllModels();
    models->SetCameraActive(false, this);
  }
}

static int WeaponOf(const TCharacter_Char& hero) {  // stars may replace the hero's first weapon
  const TCliRoleInfo* const owned = Roster().Find(hero.iID);
  return CommonFunction::GetStrengthenWeaponID(hero.iID, owned ? owned->nLvl : 0, hero.iWeaponID);
}

void RoleEditing_Panel::ShowModel(const TCharacter_Char& hero) {
  modelCtrl->bResetModelEuler = true;  // each hero is seen from the front at first
  UpdateRoleModel(hero.iID, WeaponOf(hero));
}

void RoleEditing_Panel::OnFill() {
  const auto& balances = Player_Module::GetModule().GetModuleData();
  TextLumoCount->text = std::to_string(balances.LumoBean);
  txtCoinCount->text = std::to_string(balances.AdTicket);
  FillList([](const TCharacter_Char& hero) { return hero.iID; });
  const auto hero = ShownHero();
  if (!hero) return;
  const TCliRoleInfo* const owned = Roster().Find(roleid);
  const int stars = owned ? owned->nLvl : 0;
  UpdateRoleTitle(*hero);
  transRoleLvl->UpdateLevel(stars);
  basicAttriPanel->UpdateUI(HeroAttributes(*hero, stars));
  UpdateNextStar(*hero, stars);
  if (const auto skill = SkillsOf(hero->sSkills)[0]) skillPanel->UpdateSkill(*skill, skill->iSkillIcon);
  UpdateAwaken(*hero, stars);
  UpdateButton(*hero, owned);
}

// The next star's text is shown for each hero, but its number at the attribute's bar only for the selected hero.
void RoleEditing_Panel::UpdateNextStar(const TCharacter_Char& hero, int stars) {
  const auto& steps = Roster().GetModuleData().upgradeDatas[hero.iID];
  const auto found = std::ranges::find(steps, stars + 1, &UpgradeData::index);
  const UpgradeData next = found == steps.end() ? UpgradeData() : *found;
  nextStarAttribute = next.param;
  upgradeText->text = next.desc;
  basicAttriPanel->ShowUpgrade(Roster().IsSelected(hero.iID) ? nextStarAttribute : "", next.value);
}

// Shows the skills that awake with the fifth and the seventh star.
void RoleEditing_Panel::UpdateAwaken(const TCharacter_Char& hero, int stars) {
  struct Awakening {
    Row<TSkill_skill> skill;
    int unlockLvl = 0;  // stars; 0: not found yet
  };
  const auto& tables = CDTMgr::Instance();
  Awakening first, second;
  for (const auto& step : CellEntries(hero.sStrengthen, 2)) {  // "number of stars;id in DT_Character_Strength"
    const auto row = tables.DT_Character_Strength.GetItemByID(step[1]);
    if (!row) continue;
    const auto setIfFirst = [&](Awakening& awakening, int skill, int unlockLvl) {
      const bool isSkill = skill > 1;  // 0 and 1: the step has none
      if (awakening.unlockLvl == 0 && isSkill) awakening = {tables.DT_Skill_Skill.GetItemByID(skill), unlockLvl};
    };
    // Despite their names, these two columns have ids of skills.
    setIfFirst(first, row->iStrengthenSkillIcon, RoleEditing_Module::AWAKEN1ST_UNLOCK_LVL);
    setIfFirst(second, row->iAwakenSkillIcon, RoleEditing_Module::AWAKEN2ND_UNLOCK_LVL);
  }
  std::vector<Awakening> shown;
  for (const Awakening& awakening : {first, second}) {
    if (awakening.skill) shown.push_back(awakening);
  }
  awakenPref.Fill(shown, KeyedBy(&Awakening::unlockLvl), [&](AwakeningSkillCell& cell, const Awakening& awakening) {
    cell.UpdateUI(*awakening.skill, stars < awakening.unlockLvl, awakening.unlockLvl);
  });
}

void AwakeningSkillCell::UpdateUI(const TSkill_skill& skill, bool islocked, int unlockLvl) {
  skillIcon->sprite = MarlGameViewMgr::GetSkillIcon(skill.iSkillIcon);
  lockIcon->SetActive(islocked);
  longPressBtn->longPressTime = 0.6f;  // s
  longPressBtn->onLongPressing = [=, this, id = skill.iSkillID] {
    // The tip of a skill in the right half of the list opens to the left.
    const auto* const list = GetNode().Parent()->Get<Rectangle>();
    ItemTips_Module::GetModule().GetModuleData().isReverse = list && GetNode().local.position.x > list->Size().x / 2;
    std::string condition;
    if (islocked) condition = Format("<color=#31A0F9>解锁条件：升级到{0}星</color>", unlockLvl);  // "with {0} stars"
    constexpr float offsetX = 75;
    const float offsetY = islocked ? 30 : 15;  // the condition needs one more line
    ItemTips_Module::ShowItemTipInternal(id, &GetNode(), offsetX, offsetY, ItemTipType::Skill, condition);
  };
  longPressBtn->onLongPressUp = [] {
    if (App_Panel::Instance().IsWindowOpened(PanelType::WindowID_ItemTip))
      App_Panel::Instance().CloseWindow(PanelType::WindowID_ItemTip);
  };
}

// --- the button: selects an owned hero, upgrades the selected one, or unlocks another

void RoleEditing_Panel::UpdateButton(const TCharacter_Char& hero, const TCliRoleInfo* owned) {
  const bool isSelected = owned && Roster().IsSelected(hero.iID);
  switchBtn_locked->SetActive(!owned);
  switchBtn_unlocked->SetActive(owned && !isSelected);
  switchBtn_upgrade->SetActive(isSelected);
  const bool hasAllStars = isSelected && owned->nLvl >= RoleEditing_Module::ROLE_MAX_LEVEL;
  btn_switchRole->GetNode().SetActive(!hasAllStars);
  const int id = hero.iID;
  if (!owned) {
    btn_switchRole->onClick = UpdateUnlockCondition(hero);
  } else if (isSelected) {
    btn_switchRole->onClick = [id] {
      UpgradeMoudle::GetModule().GetModuleData().RoleId = id;
      App_Panel::Instance().ShowWindow(PanelType::WindowID_RoleUpgrade);
    };
  } else {
    btn_switchRole->onClick = [id] { Roster().SendSelectRoleReq(id); };
  }
}

std::function<void()> RoleEditing_Panel::UpdateUnlockCondition(const TCharacter_Char& hero) {
  // sCondi is "kind;item;count", such as "1;10;300": 300 of the item 10. For TopUp, the last number is the price in
  // yuan.
  enum Kind { Item = 1, TopUp, AdShop, SignIn };  // TopUp: real money
  const auto condition = CellNumbers(hero.sCondi, ';');
  const bool hasCondition = condition.size() == 3;
  const int kind = hasCondition ? condition[0] : 0;
  txt_unlock_Count->text = std::to_string(hasCondition ? condition[2] : 0);
  ObjUnlockCost->SetActive(kind == Item);
  TxtUnlockCondi->alignment = kind == Item ? TextAnchor::MiddleLeft : TextAnchor::MiddleCenter;
  const auto openInstead = [this](PanelType other) {
    return [this, other] {
      App_Panel::Instance().CloseWindow(window);
      App_Panel::Instance().ShowWindow(other);
    };
  };
  switch (kind) {
    case Item: {
      const auto item = CDTMgr::Instance().DT_Item.GetItemByID(condition[1]);
      ImgItemCost->sprite = item ? MarlGameViewMgr::GetItemIcon(item->sIcon) : nullptr;
      TxtUnlockCondi->text = "解锁";  // "unlock"
      return [id = hero.iID] { Roster().SendUnlockRoleReq(id); };
    }
    case TopUp:
      TxtUnlockCondi->text = Format("解锁  ¥{0}", condition[2]);  // "unlock for ¥{0}"
      return [] { FloatTipsManager::Show("充值暂未开放"); };      // "you can't pay with money yet"
    case AdShop:
      TxtUnlockCondi->text = "广告商店获得";  // "in the ad shop"
      return openInstead(PanelType::WindowID_AdShop);
    case SignIn:
      TxtUnlockCondi->text = "七日签到获得";  // "from the seven-day sign-in"
      return openInstead(PanelType::WindowID_SignIn_SevenDay);
    default: TxtUnlockCondi->text = ""; return {};
  }
}

// --- notifications

void RoleEditing_Panel::OnControlNotify(const Notification& notification) {
  if (notification.Name == N::Mode_Role::ChangedRole) ChangeRole(SelectedHero());
  if (originRoleID == notKnown && IsSelectedHeroKnown()) {  // the first list of heroes has come
    originRoleID = SelectedHero();
    // Until now, the window has shown the game's first hero as the player's own. Now it changes to his own one, unless
    // he has pressed another hero meanwhile. It also changes if he can't see that hero any more: see `firstHeroes`.
    const bool hasPressedAnother = roleid != RoleEditing_Module::firstHeroes[0];
    if (!hasPressedAnother || !ShownHero()) ChangeRole(originRoleID);
  }
  if (notification.Name != N::Mode_Role::RoleUpgrade) return;
  const auto* const hero = notification.Body.Entity<TCliRoleInfo>();
  if (!hero || hero->iRoleID != roleid) return;
  if (const auto row = ShownHero()) modelCtrl->SetModelWeapon(WeaponOf(*row));
  modelCtrl->SetRoleAnimationQueue({"Victory", "Idle"});
  if (starUpRoutine) starUpRoutine->Stop();
  starUpRoutine = Run(PlayStarUp(hero->nLvl));
}

// stars: how many the hero has now. Until the last effect begins, the player can't press anything.
Routine RoleEditing_Panel::PlayStarUp(int stars) {
  if (stars < 1) co_return;
  // Has to be the first step: OnFill() soon changes nextStarAttribute to that of the following star.
  SliderItem* const raisedBar = basicAttriPanel->FindBar(nextStarAttribute);
  Image& star = transRoleLvl->Star(stars);
  PlayEffect("LevelUp", *modelBase, {70, 200, 0}, 1);
  if (stars == RoleEditing_Module::ROLE_MAX_LEVEL) PlayEffect("Star_Fit", *star.GetNode().Parent(), {}, 1);
  disableClickBG->SetEnabled(true);
  co_await Seconds(0.6);
  PlayEffect("StarUp", star.GetNode(), {}, 1);
  co_await Seconds(1);
  if (raisedBar) PlayEffect("AttributeUp", raisedBar->GetNode(), {-408, -195, 0}, 1.4);
  disableClickBG->SetEnabled(false);
}

void RoleEditing_Panel::PlayEffect(const char* name, Node& parent, Vector3 position, double seconds) {
  const Node* const original = ResourceMgr::LoadGameObj(Format("Effect/Prefab/Main/Strong/{0}", name));
  if (!original) return;
  Node& effect = original->Clone(&parent);
  effect.local = {.position = position};
  CallLater(name, seconds, [effect = Ref(&effect)] { effect->Destroy(); });  // also if the window has been closed
}

// --- the simple window

// This window shows the same model and icon for all heroes.
static constexpr int modelOfAllHeroes = 1001, weaponOfAllHeroes = 90001;

void RoleSelect_Panel::ShowModel(const TCharacter_Char&) { UpdateRoleModel(modelOfAllHeroes, weaponOfAllHeroes); }

void RoleSelect_Panel::OnFill() {
  FillList([](const TCharacter_Char&) { return modelOfAllHeroes; });
  const auto hero = ShownHero();
  if (!hero) return;
  UpdateRoleTitle(*hero);
  constexpr int noStars = 0, critUnit = 10;  // with this unit, the critical rate looks ten times as high
  basicAttriPanel->UpdateUI(HeroAttributes(*hero, noStars), critUnit);
  RoleSelect_UICtrl::UpdateSkill(hero->sSkills, *skillPanel);
  RoleSelect_UICtrl::UpdateWeapon(hero->iWeaponID, *weaponTitle, *weaponContent, *weaponIcon);
  const bool isOwned = Roster().Find(roleid) != nullptr;
  RoleSelect_UICtrl::UpdateButton(*btn_switchRole, isOwned, roleid);
}

void RoleSelect_Panel::OnControlNotify(const Notification& notification) {
  if (notification.Name == N::Mode_Role::ChangedRole) App_Panel::Instance().CloseWindow(window);
}

void RegisterHeroes(Windows& windows) {
  using Role = N::Mode_Role;
  using Balance = N::Player_Data;
  windows.Add<RoleEditing_Panel>("RoleEditing_Control", "RoleEditing/RoleEditing_Panel",
                                 {Role::UpdateData, Role::UnlockRole, Role::ChangedRole, Role::RoleUpgrade,
                                  Balance::LumoCoinChange, Balance::LumoBeanChange, Balance::AdTicketChange});
  windows.Add<RoleSelect_Panel>("RoleSelect_Control", "RoleSelect/RoleSelect_Panel",
                                {Role::UpdateData, Role::UnlockRole, Role::ChangedRole});
}
