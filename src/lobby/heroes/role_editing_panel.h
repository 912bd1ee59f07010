// Two windows in which the player looks at heroes and selects one. The town opens RoleEditing_Panel, where heroes can
// also be unlocked and upgraded. Nothing here opens RoleSelect_Panel, a simpler one.
#pragma once

#include <optional>

#include "config/tables/characters.h"
#include "lobby/heroes/hero_widgets.h"
#include "proto/forward.h"
#include "ui/framework/panel.h"
#include "ui/framework/window_table.h"
#include "ui/widgets/button_vok.h"
#include "ui/widgets/long_press.h"
#include "ui/widgets/ui_helpers.h"
#include "view/role_model_ctrl.h"

class HeroPanel : public CPanelBase {  // what both windows have in common
 protected:
  explicit HeroPanel(PanelType window) : window(window) {}
  void OnInitialize() override;
  void OnOpen() override;     // shows the selected hero
  void ChangeRole(int hero);  // shows this hero, but doesn't select him
  void UpdateRoleModel(int model, int weapon);
  void UpdateRoleTitle(const TCharacter_Char& hero);
  Row<TCharacter_Char> ShownHero() const;  // the row of `roleid`; null: the player doesn't get to see this hero
  // Lists all heroes. `getIcon` gets a hero's row and returns the id of his icon.
  template <class GetIcon>
  void FillList(GetIcon getIcon) {
    const auto showHero = [&](HeroListEntry& line, const TCharacter_Char& hero) {
      line.UpdateUI(hero, getIcon(hero), hero.iID == roleid, *roleSelectionTogGroup,
                    [this](int id) { ChangeRole(id); });
    };
    roleSelectPref.Fill(Heroes(), KeyedBy(&TCharacter_Char::iID), showHero);
  }

  const PanelType window;  // the id of this window
  int roleid = 0;          // the hero that the window shows
  Child<Text> coinCount{this, "coinCount"}, roleName{this, "roleName"}, roleTitle{this, "roleTitle"};
  Child<RoleModelCtrl> modelCtrl{this, "modelCtrl"};
  Child<HeroStars> transRoleLvl{this, "transRoleLvl"};
  Child<AttributeBars> basicAttriPanel{this, "basicAttriPanel"};
  Child<HeroSkill> skillPanel{this, "skillPanel"};
  Child<CButtonVok> btn_switchRole{this, "btn_switchRole"};

 private:
  virtual void ShowModel(const TCharacter_Char& hero) = 0;
  static std::vector<Row<TCharacter_Char>> Heroes();
  Subscription rotation;
  Child<RoleRotation> roleRotation{this, "roleRotation"};
  Child<ToggleGroup> roleSelectionTogGroup{this, "roleSelectionParent"};
  ChildList<HeroListEntry> roleSelectPref{this, "roleSelectionParent/roleSelectPref"};
  Child<CButtonVok> btnClose{this, "btnClose", "返回"};
};

class AwakeningSkillCell : public Component {  // a skill that awakes with the stars. A long press shows a tip
 public:
  void UpdateUI(const TSkill_skill& skill, bool islocked, int unlockLvl);  // unlockLvl: stars

 private:
  Child<CLongPressBtn> longPressBtn{this};
  Child<Image> skillIcon{this, "SkillIcon"};
  Child<Node> lockIcon{this, "Locked"};
};
using AwakenGridData = AwakeningSkillCell;  // old name

class RoleEditing_Panel : public HeroPanel {
 public:
  RoleEditing_Panel() : HeroPanel(PanelType::WindowID_RoleEditing) {}

 private:
  void OnOpen() override;
  void OnFill() override;
  void OnClose() override;
  void OnControlNotify(const Notification& notification) override;
  void ShowModel(const TCharacter_Char& hero) override;
  void UpdateNextStar(const TCharacter_Char& hero, int stars);
  void UpdateAwaken(const TCharacter_Char& hero, int stars);
  void UpdateButton(const TCharacter_Char& hero, const TCliRoleInfo* owned);
  // Shows how the player can get this hero, and returns what a press on the button does for it.
  std::function<void()> UpdateUnlockCondition(const TCharacter_Char& hero);
  Routine PlayStarUp(int stars);  // the effects of a new star
  void PlayEffect(const char* name, Node& parent, Vector3 position, double seconds);

  static constexpr int notKnown = 0;
  int originRoleID = notKnown;                       // the selected hero when the window opened
  std::string nextStarAttribute;                     // the attribute that the next star raises
  Ref<RunningRoutine> starUpRoutine;                 // runs PlayStarUp()
  Child<Text> txtCoinCount{this, "txtCoinCount"};    // despite its name, the player's ad tickets
  Child<Text> TextLumoCount{this, "TextLumoCount"};  // his beans
  Child<Text> upgradeText{this, "upgradeText"};      // what the next star brings
  ChildList<AwakeningSkillCell> awakenPref{this, "AwakenPanel/Content/awakenPref"};
  Child<Node> switchBtn_unlocked{this, "btn_switchRole/Unlocked", "选择"},
      switchBtn_upgrade{this, "btn_switchRole/Upgrade", "升级"}, switchBtn_locked{this, "btn_switchRole/Locked"};
  Child<Text> TxtUnlockCondi{this, "btn_switchRole/Locked/TxtUnlockCondi"};
  Child<Node> ObjUnlockCost{this, "btn_switchRole/Locked/Cost"};
  Child<Text> txt_unlock_Count{this, "btn_switchRole/Locked/Cost/Count"};
  Child<Image> ImgItemCost{this, "btn_switchRole/Locked/Cost/Icon"};
  Child<Node> modelBase{this, "modelCtrl/parent/Base"};
  Child<RaycastImage> disableClickBG{this, "disableClickBG"};  // covers the window during the effects of a new star
};

class RoleSelect_Panel : public HeroPanel {
 public:
  RoleSelect_Panel() : HeroPanel(PanelType::WindowID_RoleSelect) {}

 private:
  void OnFill() override;
  void OnControlNotify(const Notification& notification) override;
  void ShowModel(const TCharacter_Char& hero) override;
  Child<Node> switchBtn_unlocked{this, "btn_switchRole/Unlocked", "选择"},
      switchBtn_locked{this, "btn_switchRole/Locked", "解锁"};
  Child<Image> weaponIcon{this, "weaponPanel/WeaponIcon"};
  Child<Text> weaponTitle{this, "weaponPanel/Desc/Title"}, weaponContent{this, "weaponPanel/Desc/Content"};
};
