// Hangs over a creature of the pastures: its name while the hero is at it, and what it says.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "view/hud/object_label.h"

class EcoMonsterUICtrl : public ObjectLabel {
 public:
  EcoMonsterUICtrl() : ObjectLabel(60) {}
  void Init(BaseEntityView& view, int creature);
  void SetUI(int iOprate, bool bShow);  // see AIBehaviorTree_EcoMonster::Operation
  void ShowTalk(float duration, const std::string& line);
  void HideTalk() { transTalk->GetNode().SetActive(false); }

  // What somebody says, by a cell of "line;weight|…". Entries with more or fewer numbers don't count.
  static std::vector<std::string> GetDialog(std::string_view cell);

 private:
  void OnDisable() override { CancelCalls("talk"); }
  void SayOneOf(const std::vector<std::string>& lines, bool bShow, float duration);

  Child<Image> transName{this, "transName"}, transTalk{this, "transTalk"};
  Child<Text> TxtMonsterName{this, "transName/TxtMonsterName"}, TxtFeedTalk{this, "transTalk/TxtFeedTalk"};
  std::vector<std::string> FeedingSucTalks, FeedingFailTalks, WalkingTalks;
};
