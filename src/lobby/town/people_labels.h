// What hangs over the people of the town: a mark for their task, how much they like the player, and what they say.
#pragma once

#include "ui/widgets/favour_bar.h"
#include "view/hud/event_name.h"
#include "view/hud/hp_slider.h"

class NpcHintView : public Component {  // turns to the camera
 public:
  void SetTarget(Node* target) { Target = target; }
  void SetNpcID(int npcID);
  void SetHintState(int state);  // from 1 on

 private:
  void LateUpdate() override;
  Cells<Node> ViewArr{this, "state", 3};
  Weak<Node> Target;
  Vector3 UpOffset;
};

class NPCHPSlider : public HpSlider {  // with a picture of what he wants
 public:
  // --- nothing here calls these
  void SetHintImage(const std::string& path, bool gray);

 private:
  void Awake() override { defaultMat = HintImg->material; }
  Vector3 GetUpOffset() const override;
  Child<Image> HintImg{this, "HintImg"};
  Ref<Material> defaultMat;
};

class CRoomObjNpcView : public CRoomObjEventName {
 public:
  void Init(const std::string& name, BaseEntityView& view) override;
  void SetData(int npc, int level = 0, int favour = 0) { bar->Show(npc, level, favour); }

 private:
  Child<FavourBar> bar{this, ""};
};

class CRoomNpcEventTips : public CRoomObjEventTips {  // a long line runs through
 public:
  void Say(const std::string& line, BaseEntityView& view);

 private:
  void LateUpdate() override;
  bool runs = false;
};
