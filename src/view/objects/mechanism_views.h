// The views of the hazards in themed rooms. The logic switches their effects on and off by the names of their nodes.
#pragma once

#include <string>
#include <vector>

#include "platform/engine/children.h"
#include "view/base_entity_view.h"
#include "view/battle_watch.h"

class ThemeHazardView : public BaseEntityView {
 public:
  // Switches an effect on or off. path: the name of its node. duration: s, after which it is switched off again; 0 or
  // below: it stays. A second call for a running effect doesn't prolong it.
  void PlayEffect(const std::string& path, bool active, float duration);

 protected:
  void Update() override;

 private:
  struct RunningEffect {  // old name: PlayEffectData
    Weak<Node> node;
    float timeLeft;  // s of the battle, so that a warning doesn't end in a pause, before its danger comes
  };
  void CountDown();
  std::vector<RunningEffect> runningEffects;  // those that end by themselves. The first one ends next
  BattleStopwatch watch;
};
using MechanismEntityView = ThemeHazardView;  // old name

class BurningTileView : public ThemeHazardView {  // a tile whose effect appears 0.1 s after the tile
  void Awake() override { EffObj->SetActive(false); }
  void OnEnable() override;
  void OnDisable() override;
  Child<Node> EffObj{this, "EffObj"};
};
using MechanismEarthCoreView = BurningTileView;  // old name
