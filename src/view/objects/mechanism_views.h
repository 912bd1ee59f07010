// The hazards of themed rooms. The logic asks for effects by the names of their nodes.
#pragma once

#include <string>
#include <vector>

#include "platform/engine/children.h"
#include "view/base_entity_view.h"
#include "view/battle_watch.h"

class MechanismEntityView : public BaseEntityView {
 public:
  // With a duration (s) it is switched off again by itself. Asked for again meanwhile, it keeps its end.
  void PlayEffect(const std::string& path, bool active, float duration);

 protected:
  void Update() override;

 private:
  struct PlayEffectData {
    Weak<Node> GameObj;
    float TimeLeft;  // s of the battle: what warns must not end before what it warns of
  };
  void CountDown();
  std::vector<PlayEffectData> playEffectDatas;  // the next to end first
  BattleWatch watch;
};

class MechanismEarthCoreView : public MechanismEntityView {  // a tile, whose effect comes a moment later
  void Awake() override { EffObj->SetActive(false); }
  void OnEnable() override;
  void OnDisable() override;
  Child<Node> EffObj{this, "EffObj"};
};
