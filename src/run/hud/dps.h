// The ranking of a team's players by the damage that they have done in this battle. Each device counts for itself.
// Since all compute the same battle, all show the same.
#pragma once

#include <string>
#include <vector>

#include "core/framework/module.h"
#include "platform/engine/children.h"
#include "ui/framework/panel.h"

class DPS_Moudle : public Module<DPS_Moudle> {
 public:
  struct Member {
    int64_t UID = 0;
    int hero = 0;
    std::string name;
    int64_t TotalHurt = 0;
  };
  struct ModuleData {
    std::vector<Member> members;  // the best one first. With the same damage, their order doesn't change
  };
  void Begin();  // a new battle
  void OnHit(int64_t uid, int damage);
};

class DPSItem : public Component {
 public:
  void Show(const DPS_Moudle::Member& member, std::size_t rank);  // rank: 0 for the best one

 private:
  Child<Image> ImgBg{this, "ImgBg"}, ImgHead{this, "ImgHead"}, ImgRank{this, "ImgRank"};  // ImgRank: a crown
  Child<Text> TxtRank{this, "TxtRank"}, TxtName{this, "TxtName"}, TxtDPS{this, "TxtDPS"};
  Child<Outline> outline{this, "TxtRank"};
};

class DPS_Panel : public CPanelBase {
  void OnOpen() override;
  void OnControlNotify(const Notification&) override { Show(); }
  void Show();
  Child<Text> TxtTotalDPS{this, "TxtTotalDPS"};
  ChildArray<DPSItem> DPSItems{this, "Rect/DPSItem", 4};
};
