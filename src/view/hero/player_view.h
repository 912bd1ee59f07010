// The view of a hero: the own one, or a team mate's.
//
// It does not follow him directly but a place of its own, PreviewPos. In a team battle, whose logic waits for the
// slowest device, the own hero's runs ahead by the stick: the logic says how much of each step walls allow, and draws
// it back to where he really is. For all others it trails behind him.
#pragma once

#include "platform/fixed.h"
#include "shell/nodes/logic_node.h"
#include "view/entity_view.h"

class CRoomObjEventName;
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

  // --- what his bar shows, in a battle
  HeroHpSlider* Bar() const;  // null outside
  void SetHpValue(int value, int max);
  void SetMPValue(int current, int max, int change);
  void SetSheildValue(int current);
  void ShowGoldFloatText(int change);
  void OnShowBuffTip(const std::string& tip);

  // In a team a hero's legs go with what is drawn, and not with the battle's "Run" and "Idle": the own one has begun
  // and ended before they come, and a friend is still on his way when he is told to stand. He sets out when told to.
  bool HasOwnLegs(const std::string& clip) const;

 private:
  void Update() override;
  void OnDestroy() override;
  void ForgetStick();
  const char* SliderPath() const override { return "Prefab/UI/HeroHpSlider"; }
  void InitSlider() override;
  bool IsSliderSeen() const override { return !isDown && EntityView::IsSliderSeen(); }
  void OnMaxHpChange(int64_t after, int64_t current) override;
  void CreateName();
  void SetNameShow(bool show);
  bool OnEventDead(const LMEvent_PlayerDead& evt);
  bool OnShowRevive(const LMEvent_PlayerRevive& evt);
  void SetReviveSlider(float share, bool start, bool end);
  bool OnPlayerPosDelta(const L2M_PlayerPosDelta& evt);
  void OnPlayerInput(const std::string& eventString, int nType, const std::vector<EventArg>& args);
  void UpdatePreDisplay(const ShownEntity& shown);
  void SetPlace(Vector3 position);
  void Go(const ShownEntity& shown);
  void MoveLegs(const ShownEntity& shown, float way);

  Weak<HeroReviveSlider> mHeroReviveSld;
  Weak<CRoomObjEventName> mNameCtrl;  // a team mate can help him up
  HeldEffect ReviveEffect;
  bool isDown = false;
  TSVector PreviewPos;
  TSVector inputDir;  // of the stick, since the last frame
  bool bLastInput = false;
  double ranSince = 0, ranLast = 0;  // pictures in which he was drawn elsewhere
  bool isRunning = false;            // showed "Run" in the last picture
};
