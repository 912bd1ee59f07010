// The zones of the server, by their groups. A part of the login window that begins hidden; nobody fills it yet.
#pragma once

#include <map>
#include <vector>

#include "lobby/login/account_panels.h"

class ZoneList_Panel : public AccountPart {
 public:
  struct ZoneGroupOption : Component {
    Child<Toggle> toggle{this, ""};
    Child<Text> _txtZoneName{this, "Background/ZoneName"};
    int groupID = 0;
  };
  struct ZoneOption : Component {
    Child<Toggle> toggle{this, ""};
    Child<Text> _txtZoneName{this, "Background/ZoneName"}, _txtZoneTag{this, "Background/ZoneTag/Text"};
    Child<Image> _imgZoneStatus{this, "Background/ZoneStatus"}, _imgZoneTag{this, "Background/ZoneTag"};
    int zoneID = 0;
  };

  ZoneGroupOption& SpawnGroupOption() { return Spawn(*_ZoneGroupPref, _ZoneGroupQueue); }
  ZoneOption& SpawnZoneOption() { return Spawn(*_ZonePref, _ZoneQueue); }
  void DespawnZoneGroup(ZoneGroupOption& option) { Despawn(option, _ZoneGroupQueue); }
  void DespawnZone(ZoneOption& option) { Despawn(option, _ZoneQueue); }
  void ZoneGroupSelect(int groupID) { Move(groupID, *transZoneList); }
  void ZoneGroupDeselect(int groupID) { Move(groupID, *OptionObjPool); }

  std::map<int, std::vector<Weak<ZoneOption>>> _ZoneDic;  // by group
  int currZoneID = 0;
  bool bIsSelectZone = false;

 private:
  void OnCreate() override;
  void OnBtnBackClick();
  template <class Option>
  Option& Spawn(Option& model, std::vector<Weak<Option>>& pool) {
    while (!pool.empty() && !pool.back()) pool.pop_back();
    if (pool.empty()) return model.GetNode().Clone(&*transZoneList).template Require<Option>();
    Option& option = *pool.back();
    pool.pop_back();
    return option;
  }
  template <class Option>
  void Despawn(Option& option, std::vector<Weak<Option>>& pool) {
    option.GetNode().SetParent(&*OptionObjPool);
    pool.push_back(&option);
  }
  void Move(int groupID, Node& parent);

  Child<Button> btn_Back{this, "btn_Back", "返回"};
  Child<Node> transZoneGroupList{this, "transZoneGroupList"}, transZoneList{this, "transZoneList"},
      OptionObjPool{this, "OptionObjPool"};
  Child<ZoneGroupOption> _ZoneGroupPref{this, "OptionObjPool/ZoneGroup"};
  Child<ZoneOption> _ZonePref{this, "OptionObjPool/Zone"};
  std::vector<Weak<ZoneGroupOption>> _ZoneGroupQueue;
  std::vector<Weak<ZoneOption>> _ZoneQueue;
};
