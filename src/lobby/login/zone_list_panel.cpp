/*
 * Handles the part of the login window where a zone is picked. Toggles report to callbacks,
 * MoveZones() shows or hides a group's zones by changing their parent, and the back button stores
 * the resulting zone in Login_Module's data.
 */
#include "lobby/login/zone_list_panel.h"

#include "config/common_text.h"
#include "config/data_table_mgr.h"
#include "lobby/login/login_module.h"
#include "lobby/login/login_panel.h"

using enum ECommonText;

void ZoneList_Panel::ZoneGroupOption::Awake() {
  toggle->onValueChanged = [this](bool on) {
    // Calls a copy, so the callback may replace itself while it runs.
    if (const auto callback = on ? SelectCallback : DeselectCallback) callback(groupID);
  };
}
void ZoneList_Panel::ZoneOption::Awake() {
  toggle->onValueChanged = [this](bool) {
    if (const auto callback = SelectCallback) callback();
  };
}

void ZoneList_Panel::OnCreate() {
  OptionObjPool->SetActive(false);
  btn_Back->onClick = [this] { OnBtnBackClick(); };
}

void ZoneList_Panel::MoveZones(int groupID, Node& parent) {
  const auto group = _ZoneDic.find(groupID);
  if (group == _ZoneDic.end()) return;
  for (const auto& option : group->second) {
    if (option) option->GetNode().SetParent(&parent);
  }
}

void ZoneList_Panel::OnBtnBackClick() {
  auto& data = Login_Module::GetModule().GetModuleData();
  const auto& zones = LoginAccounts::GetModule()._ZoneListInfoRsp;
  const bool isNewPlayer = zones && zones->iLastZone < 1;  // he hasn't played in any zone yet
  // The player's own pick comes first. Without one, an iLastZone of 0 leads to iNewestZone, while
  // an iLastZone of 3 leaves _zoneID as it was.
  if (bIsSelectZone)
    data._zoneID = currZoneID;
  else if (isNewPlayer)
    data._zoneID = zones->iNewestZone;
  Back();
  Window().ShowSplash(true);
}

void ZoneList_Panel::OnLanguageChange() {
  for (const auto& [label, text] : {std::pair(&IconNormal, eText_1700174),
                                    {&IconCrowded, eText_1700175},
                                    {&IconMantain, eText_1700176},
                                    {&IconNewZone, eText_NewZone},
                                    {&IconHotZone, eText_HotZone},
                                    {&IconRecomand, eText_RecommandZone}})
    (*label)->text = CommonText(text);
}
