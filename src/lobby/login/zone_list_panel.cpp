#include "lobby/login/zone_list_panel.h"

#include "lobby/login/login_module.h"

void ZoneList_Panel::OnCreate() {
  OptionObjPool->SetActive(false);
  btn_Back->onClick = [this] { OnBtnBackClick(); };
}

void ZoneList_Panel::Move(int groupID, Node& parent) {
  const auto group = _ZoneDic.find(groupID);
  if (group == _ZoneDic.end()) return;
  for (const auto& option : group->second) {
    if (option) option->GetNode().SetParent(&parent);
  }
}

// Without a choice of his own he gets the newest zone, unless he has played in one.
void ZoneList_Panel::OnBtnBackClick() {
  auto& data = Login_Module::GetModule().GetModuleData();
  const auto& zones = LoginAccounts::GetModule()._ZoneListInfoRsp;
  if (bIsSelectZone) {
    data._zoneID = currZoneID;
  } else if (zones && zones->iLastZone < 1) {
    data._zoneID = zones->iNewestZone;
  }
  Back();
}
