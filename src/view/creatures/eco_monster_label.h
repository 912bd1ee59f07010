// The label above an animal of the pastures: its name while the hero is near, or the words that it says.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "view/hud/object_label.h"

class EcoMonsterUICtrl : public ObjectLabel {
 public:
  EcoMonsterUICtrl() : ObjectLabel(60) {}
  void Init(BaseEntityView& view, int creature);           // creature: the config id of the animal
  void SetUI(int iOprate, bool bShow);                     // iOprate: a PastureAnimalTree::HeadLabel
  void ShowTalk(float duration, const std::string& line);  // duration: s
  void HideTalk() { transTalk->GetNode().SetActive(false); }

  // The lines that a cell lists by their ids and weights: "1103;1|1104;1" are the lines 1103 and 1104. The weights
  // aren't used. Entries with more or fewer than two numbers are skipped.
  static std::vector<std::string> GetDialog(std::string_view cell);

 private:
  void OnDisable() override { CancelCalls("talk"); }
  void ShowRandomTalk(const std::vector<std::string>& lines, bool bShow, float duration);

  Child<Image> transName{this, "transName"}, transTalk{this, "transTalk"};
  Child<Text> TxtMonsterName{this, "transName/TxtMonsterName"}, TxtFeedTalk{this, "transTalk/TxtFeedTalk"};
  std::vector<std::string> FeedingSucTalks, FeedingFailTalks, WalkingTalks;
};
