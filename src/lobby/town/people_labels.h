// The labels over the town's people: the mark of their task, their name with the bar of their favour, and their speech.
#pragma once

#include "ui/widgets/favour_bar.h"
#include "view/hud/event_name.h"
#include "view/hud/hp_slider.h"

class NpcHintView : public Component {  // the mark of a person's task. It faces the camera
 public:
  void SetTarget(Node* target) { Target = target; }
  void SetNpcID(int npcID);      // reads how high the mark is above this person
  void SetHintState(int state);  // an NPCHintState. None changes nothing: the caller hides the mark

 private:
  void LateUpdate() override;
  ChildArray<Node> ViewArr{this, "state", 3};  // for the states NotReceive, NotFinish and FinishNotCommit
  Weak<Node> Target;                           // the person
  Vector3 UpOffset;                            // from the person's feet to the mark
};

// The health bar of a person, with a picture of the thing that he wants. The game doesn't use this class.
class NPCHPSlider : public HpSlider {
 public:
  // --- nothing here calls these
  void SetHintImage(const std::string& path, bool isGray);

 private:
  void Awake() override { defaultMat = HintImg->material; }
  Vector3 GetUpOffset() const override;
  Child<Image> HintImg{this, "HintImg"};
  Ref<Material> defaultMat;
};

class PersonNameLabel : public ObjectNameLabel {  // a person's name, level and favour
 public:
  void Init(const std::string& name, BaseEntityView& view) override;
  // How much the person likes the player: a level, and the favour that counts towards the next level.
  void SetData(int npc, int level = 0, int favour = 0) { bar->Show(npc, level, favour); }

 private:
  Child<FavourBar> bar{this};
};
using CRoomObjNpcView = PersonNameLabel;  // old name

class SpeechBubble : public ObjectTipsLabel {  // a speech bubble. A long line scrolls through it
 public:
  static constexpr int maxCharacters = 12;  // that fit into the bubble without scrolling
  void Say(const std::string& line, BaseEntityView& view);

 private:
  void LateUpdate() override;
  bool isScrolling = false;
};
using CRoomNpcEventTips = SpeechBubble;  // old name
