// The window of the tutorial battle. It shows the player what to do next: a text, a moving finger, and an effect over
// the button that he has to press.
#include "core/framework/resource_mgr.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "platform/engine/tween.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/panel.h"
#include "ui/framework/windows.h"

namespace {

using Steps = N::Mode_BattleGuide;

class BattleGuide_Panel : public CPanelBase {
  // The places of the stick and of the buttons; pickPos: the context button.
  Child<Node> joyPos{this, "joyPos"}, attackPos{this, "attackPos"}, skillPos{this, "skillPos"},
      pickPos{this, "pickPos"};
  Child<Node> guideTipPanel{this, "guideTipPanel"};
  Child<Text> txtGuideTip{this, "guideTipPanel/txtGuideTip"};
  Child<Image> imgFinger{this, "imgFinger"};
  Weak<Node> clickEffect;  // null: the effect is missing
  std::vector<Weak<Tween>> fingerTweens;

  void OnInitialize() override {
    letsPointerThrough = true;  // to the buttons of the battle below
    if (Node* const effect = ResourceMgr::LoadGameObj("Effect/Prefab/Main/YinDao/Eff_YinDao"))
      clickEffect = &effect->Clone(&GetNode());
    HideEffect();
    HideTip();
  }
  void OnClose() override { StopFinger(); }

  void ShowTip(const char* text) {
    txtGuideTip->text = text;
    guideTipPanel->SetActive(true);
  }
  void HideTip() {  // and the finger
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

  // Moves the finger up and down around the stick, until StopFinger().
  void MoveFingerAtStick() {
    constexpr float distance = 30;       // from the middle
    constexpr double moveSeconds = 0.9;  // from one end to the other
    constexpr double waitSeconds = 0.2;  // at each end
    Node& finger = imgFinger->GetNode();
    finger.SetActive(true);
    finger.local.position = joyPos->local.position;
    const Vector3 middle = finger.local.position;
    Tween& tween = Tween::Start(Weak<Object>(&finger)).Unscaled();
    for (const Vector3 end : {middle + Vector3{0, distance, 0}, middle - Vector3{0, distance, 0}}) {
      tween
          .To<Vector3>([&finger] { return finger.local.position; }, end, moveSeconds,
                       [&finger](Vector3 position) { finger.local.position = position; }, Ease::OutQuint)
          .Wait(waitSeconds);
    }
    constexpr int forEver = -1;
    tween.Loops(forEver);
    fingerTweens.push_back(&tween);
  }
  void StopFinger() {
    for (const auto& tween : std::exchange(fingerTweens, {})) {
      if (tween) tween->Kill();
    }
  }

  // Each notification belongs to a step of the tutorial, and its body is the sub-step that was reached.
  void OnControlNotify(const Notification& notification) override {
    if (!notification.Body.Is<int>()) return;
    const int subStep = notification.Body.As<int>();
    const std::string& name = notification.Name;
    constexpr const char* attackTip = "点击攻击按钮就能发动攻击啦";  // "press the button to attack"
    constexpr const char* skillTip = "怪物好多，开启技能消灭怪物";   // "so many monsters! Use your skill"
    if (name == Steps::Step_ControlJoyStick) ShowJoyStickStep(subStep);
    if (name == Steps::Step_Attack) ShowButtonStep(subStep, attackTip, *attackPos);
    if (name == Steps::Step_Skill) ShowButtonStep(subStep, skillTip, *skillPos);
    if (name == Steps::Step_PickAxe) ShowAxeStep(subStep);
    if (name == Steps::Step_Finish) ShowFinishStep(subStep);
  }
  void ShowJoyStickStep(int subStep) {
    if (subStep == 1) HideTip();
    if (subStep == 2) {
      ShowTip("滑动摇动杆移动到下个房间");  // "move the stick, and go to the next room"
      MoveFingerAtStick();
    }
    if (subStep == 3) {
      StopFinger();
      HideTip();
    }
  }
  void ShowButtonStep(int subStep, const char* tip, const Node& button) {
    if (subStep == 1) {
      ShowTip(tip);
      imgFinger->GetNode().SetActive(false);
      ShowEffect(button);
    }
    if (subStep == 2) {
      HideTip();
      HideEffect();
    }
  }
  // The tutorial has no such step now.
  void ShowAxeStep(int subStep) {
    if (subStep == 1) ShowTip("前面有把斧头，走过去捡起来看看");  // "there is an axe: go and pick it up"
    if (subStep == 2) HideTip();
    if (subStep == 3) {
      ShowTip("拾取斧头 就可以砍树了");  // "take the axe, and you can fell trees"
      ShowEffect(*pickPos);
    }
    if (subStep == 4) {
      ShowTip("现在可以砍树咯~");  // "now you can fell trees"
      HideEffect();
    }
    if (subStep == 5) {
      guideTipPanel->SetActive(false);
      HideEffect();
    }
  }
  void ShowFinishStep(int subStep) {
    if (subStep == 1) {
      ShowTip("通关了，前往下一个房间");  // "you have won: go to the next room"
      HideEffect();
    }
    if (subStep == 2) {
      txtGuideTip->text = "点击按钮进入下一关";  // "press the button for the next level"
      ShowEffect(*pickPos);
    }
    if (subStep == 3) {
      HideTip();
      HideEffect();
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
