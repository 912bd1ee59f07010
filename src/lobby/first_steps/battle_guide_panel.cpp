// The window of the tutorial battle. It shows what to do next: a text, a moving finger, and an effect over the button
// that the player has to press.
#include "core/framework/resource_mgr.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "platform/engine/tween.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"

namespace {

using Steps = N::Mode_BattleGuide;

class BattleGuide_Panel : public CPanelBase {
  Child<Node> joyPos{this, "joyPos"}, attackPos{this, "attackPos"}, skillPos{this, "skillPos"},
      pickPos{this, "pickPos"};
  Child<Node> guideTipPanel{this, "guideTipPanel"};
  Child<Text> txtGuideTip{this, "guideTipPanel/txtGuideTip"};
  Child<Image> imgFinger{this, "imgFinger"};
  Weak<Node> clickEffect;
  std::vector<Weak<Tween>> fingerTweens;

  void OnInitialize() override {
    letsPointerThrough = true;  // to the buttons of the battle below
    if (Node* const effect = ResourceMgr::LoadGameObj("Effect/Prefab/Main/YinDao/Eff_YinDao"))
      clickEffect = &effect->Clone(&GetNode());
    HideEffect();
    HideTip();
  }
  void OnClose() override { StopFingers(); }

  void ShowTip(const char* text) {
    txtGuideTip->text = text;
    guideTipPanel->SetActive(true);
  }
  void HideTip() {
    guideTipPanel->SetActive(false);
    imgFinger->GetNode().SetActive(false);
  }
  void ShowEffect(const Node& place) {
    if (!clickEffect) return;
    Transform world = clickEffect->WorldTransform();
    world.position = place.WorldTransform().position;
    clickEffect->SetWorldTransform(world);
    clickEffect->SetActive(true);
  }
  void HideEffect() {
    if (clickEffect) clickEffect->SetActive(false);
  }

  // Moves the finger to and fro around its place, until StopFingers(). period: s, for each way.
  void DoFingerAnimation(bool vertical, float distance, double period) {
    Node& finger = imgFinger->GetNode();
    const Vector3 start = finger.local.position;
    const Vector3 way = vertical ? Vector3{0, distance, 0} : Vector3{-distance, 0, 0};
    Tween& tween = Tween::Start(Weak<Object>(&finger)).Unscaled();
    for (const Vector3 end : {start + way, start - way}) {
      tween
          .To<Vector3>([&finger] { return finger.local.position; }, end, period,
                       [&finger](Vector3 now) { finger.local.position = now; }, Ease::OutQuint)
          .Wait(0.2);
    }
    tween.Loops(-1);
    fingerTweens.push_back(&tween);
  }
  void StopFingers() {
    for (const auto& finger : std::exchange(fingerTweens, {})) {
      if (finger) finger->Kill();
    }
  }

  // Each notification belongs to a step of the tutorial, and its body is the sub-step.
  void OnControlNotify(const Notification& news) override {
    if (!news.Body.Is<int>()) return;
    const int step = news.Body.As<int>();
    if (news.Name == Steps::Step_ControlJoyStick) ControlJoyStick(step);
    if (news.Name == Steps::Step_Attack) PressButton(step, "点击攻击按钮就能发动攻击啦", *attackPos);
    if (news.Name == Steps::Step_Skill) PressButton(step, "怪物好多，开启技能消灭怪物", *skillPos);
    if (news.Name == Steps::Step_PickAxe) PickAxe(step);
    if (news.Name == Steps::Step_Finish) Finish(step);
  }
  void ControlJoyStick(int step) {
    if (step == 1) HideTip();
    if (step == 2) {
      ShowTip("滑动摇动杆移动到下个房间");
      imgFinger->GetNode().SetActive(true);
      imgFinger->GetNode().local.position = joyPos->local.position;
      DoFingerAnimation(true, 30, 0.9);
    }
    if (step == 3) StopFingers(), HideTip();
  }
  void PressButton(int step, const char* tip, const Node& place) {
    if (step == 1) {
      ShowTip(tip);
      imgFinger->GetNode().SetActive(false);
      ShowEffect(place);
    }
    if (step == 2) HideTip(), HideEffect();
  }
  void PickAxe(int step) {
    if (step == 1) ShowTip("前面有把斧头，走过去捡起来看看");
    if (step == 2) HideTip();
    if (step == 3) ShowTip("拾取斧头 就可以砍树了"), ShowEffect(*pickPos);
    if (step == 4) ShowTip("现在可以砍树咯~"), HideEffect();
    if (step == 5) guideTipPanel->SetActive(false), HideEffect();
  }
  void Finish(int step) {
    if (step == 1) ShowTip("通关了，前往下一个房间"), HideEffect();
    if (step == 2) txtGuideTip->text = "点击按钮进入下一关", ShowEffect(*pickPos);
    if (step == 3) {
      HideTip(), HideEffect();
      App_Panel::Instance().CloseWindow(PanelType::WindowID_BattleGuide);
    }
  }
};

}  // namespace

void RegisterBattleGuide(Windows& windows) {
  windows.Add<BattleGuide_Panel>(
      "BattleGuide_Control", "Guide/BattleGuide_Panel",
      {Steps::Step_ControlJoyStick, Steps::Step_Attack, Steps::Step_Skill, Steps::Step_PickAxe, Steps::Step_Finish});
}
