// The view of a hero: the own one, or a friend's.
//
// The view doesn't follow the hero himself, but PreviewPos, a position that only this view has. In a team battle, the
// logic waits for the slowest device. But the own hero's PreviewPos moves with the stick at once. The logic tells how
// much of each step the walls allow, and when the hero stands, or a skill moves him, PreviewPos goes to his real
// position. The PreviewPos of other heroes always moves towards their real position.
#pragma once

#include "platform/fixed.h"
#include "shell/nodes/logic_node.h"
#include "view/entity_view.h"

class ObjectNameLabel;
class EventArg;
class HeroHpSlider;
class HeroReviveSlider;
struct L2M_PlayerPosDelta;
struct LMEvent_PlayerDead;
struct LMEvent_PlayerRevive;

class PlayerView : public EntityView, public IGEventListener {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;
  bool HandleEvent(BaseEvent& event) override;
  void UpdateExp(FP originValue, int originLevel, FP curValue, int curLevel, FP curMax) override;

  // --- his bar
  HeroHpSlider* GetHpSlider() const;  // null in the town
  void SetHpValue(int value, int max);
  void SetMPValue(int current, int max, int change);  // a gain also rises above the own hero as a number
  void SetSheildValue(int current);
  void ShowGoldFloatText(int change);
  void OnShowBuffTip(const std::string& tip);

  // True: the view itself chooses between "Run" and "Idle", and the logic's clip must not be played. This is only so in
  // a team: there the own hero starts and stops before the logic knows, and a friend's view is still moving when the
  // logic says "Idle". False after other clips, such as an attack, and when a friend begins to run.
  bool OverridesClip(const std::string& clip) const;

 private:
  void Update() override;
  void OnDestroy() override;
  void DetachStick();
  const char* SliderPath() const override { return "Prefab/UI/HeroHpSlider"; }
  void InitSlider() override;
  bool IsSliderVisible() const override { return !isDead && EntityView::IsSliderVisible(); }
  void CreateName();
  void SetNameShow(bool show);
  bool OnEventDead(const LMEvent_PlayerDead& evt);
  bool OnShowRevive(const LMEvent_PlayerRevive& evt);
  void SetReviveSlider(float progress, bool start, bool end);  // progress: 0 to 1
  bool OnPlayerPosDelta(const L2M_PlayerPosDelta& evt);
  void OnPlayerInput(const std::string& eventString, int nType, const std::vector<EventArg>& args);
  void UpdatePreDisplay(const EntityViewState& state);  // moves PreviewPos, or asks the logic to allow a step
  void SetWorldPosition(Vector3 position);
  void FollowPreviewPos(const EntityViewState& state);  // moves the view towards PreviewPos
  // Chooses between "Run" and "Idle". distance: how far the view has moved in this frame.
  void UpdateRunAnimation(const EntityViewState& state, float distance);

  Weak<HeroReviveSlider> mHeroReviveSld;
  Weak<ObjectNameLabel> mNameCtrl;  // the label "revive", for a friend who is near while this hero is dead
  EffectHandle ReviveEffect;        // while a friend revives him
  bool isDead = false;              // he may be revived
  TSVector PreviewPos;              // see above

  // --- only in a team
  TSVector inputDir;        // of the stick, for the next rendered frame
  bool bLastInput = false;  // the stick moved the hero in the last frame, so "Run" is playing already
  double runStartTime = 0;  // s, when the view began to move
  double lastRunTime = 0;   // s, when it moved last
  bool isRunning = false;   // "Run" was playing in the last rendered frame
};
