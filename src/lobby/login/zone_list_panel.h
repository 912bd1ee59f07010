// A part of the login window where the player picks a zone of the server. It shows the groups of zones, and the zones
// of the selected group. Nothing fills or opens it.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "lobby/login/account_panels.h"

class ZoneList_Panel : public AccountPart {
 public:
  struct ZoneGroupOption : Component {
    Child<Toggle> toggle{this};
    Child<Text> _txtZoneName{this, "Background/ZoneName"};
    int groupID = 0;
    std::function<void(int groupID)> SelectCallback, DeselectCallback;  // may be empty

   private:
    void Awake() override;
  };
  struct ZoneOption : Component {
    Child<Toggle> toggle{this};
    Child<Text> _txtZoneName{this, "Background/ZoneName"}, _txtZoneTag{this, "Background/ZoneTag/Text"};
    Child<Image> _imgZoneStatus{this, "Background/ZoneStatus"}, _imgZoneTag{this, "Background/ZoneTag"};
    int zoneID = 0;
    std::function<void()> SelectCallback;

   private:
    void Awake() override;
  };

  void OnLanguageChange() override;

  std::map<int, std::vector<Weak<ZoneOption>>> _ZoneDic;  // by the group's id
  int currZoneID = 0;                                     // picked by the player, if bIsSelectZone is set
  bool bIsSelectZone = false;

  // --- nothing here calls these
  // Options are reused: Despawn… keeps them, hidden, for the next Spawn… A new group is visible at once. A new zone
  // stays hidden until its group is selected.
  ZoneGroupOption& SpawnGroupOption() { return Spawn(*_ZoneGroupPref, _ZoneGroupQueue, *transZoneGroupList); }
  ZoneOption& SpawnZoneOption() { return Spawn(*_ZonePref, _ZoneQueue, *OptionObjPool); }
  void DespawnZoneGroup(ZoneGroupOption& option) { Despawn(option, _ZoneGroupQueue); }
  void DespawnZone(ZoneOption& option) { Despawn(option, _ZoneQueue); }
  void ZoneGroupSelect(int groupID) { MoveZones(groupID, *transZoneList); }
  void ZoneGroupDeselect(int groupID) { MoveZones(groupID, *OptionObjPool); }

 private:
  void OnCreate() override;
  void OnBtnBackClick();
  // Takes an option out of the pool. If the pool is empty, it copies the prototype.
  template <class Option>
  Option& Spawn(Option& prototype, std::vector<Weak<Option>>& pool, Node& parent) {
    while (!pool.empty() && !pool.back()) pool.pop_back();  // options that were destroyed
    if (pool.empty()) return prototype.GetNode().Clone(&parent).template Require<Option>();
    Option& option = *pool.back();
    pool.pop_back();
    option.GetNode().SetParent(&parent);
    return option;
  }
  template <class Option>
  void Despawn(Option& option, std::vector<Weak<Option>>& pool) {
    option.GetNode().SetParent(&*OptionObjPool);
    pool.push_back(&option);
  }
  void MoveZones(int groupID, Node& parent);  // puts the zones of this group below `parent`

  Child<Button> btn_Back{this, "btn_Back", "返回"};
  Child<Node> transZoneGroupList{this, "transZoneGroupList"}, transZoneList{this, "transZoneList"},
      OptionObjPool{this, "OptionObjPool"};  // hidden
  Child<ZoneGroupOption> _ZoneGroupPref{this, "OptionObjPool/ZoneGroup"};
  Child<ZoneOption> _ZonePref{this, "OptionObjPool/Zone"};
  Child<Text> IconNormal{this, "bg/IconExample/IconNormal/Text"}, IconCrowded{this, "bg/IconExample/IconCrowded/Text"},
      IconMantain{this, "bg/IconExample/IconMantain/Text"}, IconNewZone{this, "bg/IconExample/IconNewZone/Text"},
      IconHotZone{this, "bg/IconExample/IconHotZone/Text"}, IconRecomand{this, "bg/IconExample/IconRecomand/Text"};
  // The pools of unused options.
  std::vector<Weak<ZoneGroupOption>> _ZoneGroupQueue;
  std::vector<Weak<ZoneOption>> _ZoneQueue;
};
