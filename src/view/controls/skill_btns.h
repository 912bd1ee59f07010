// The action buttons in battle and town. A button only remembers that it was pressed. In each rendered frame, InputMono
// reads this and sends it to the logic, which decides what happens. The buttons listen to the logic's notifications
// themselves, so a window needs only this member:
//   Child<SkillBtns> Skills{this, "Skills"};
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "ui/widgets/long_press.h"
#include "view/battle_watch.h"

enum class SkillBtnState;
struct Notification;
struct WeaponViewData;

class SkillBtn : public Component {
 public:
  bool GetTrigged() { return std::exchange(Trigged, false); }  // true: it was pressed since the last call
  int GetTouchState() const { return int(touchState); }        // an InputUIEventType
  bool IsLongPress() const { return isLongPress; }

  void SetSprite(const Ref<Sprite>& sprite);
  void ChangeState(SkillBtnState state);
  void StartCDTime(float length, float passed);  // s. The skill cools down: its icon fills
  void StartTime(float time);                    // s. The skill works: its icon drains. 0: empty at once
  void ResetCD(bool full);                       // stops both, and shows a full or an empty icon

  void ClearPress() { Trigged = isLongPress = false, touchState = {}; }  // forgets a press that nobody has read yet

  int Idx = 0;            // SkillBtns::Attack, …
  SkillBtnState State{};  // only of the context button: what a press does
  Child<Image> ImgMpCost{this, "ImgMpCost"};
  Child<Text> TxtMpCost{this, "ImgMpCost/TxtMpCost"};
  Child<Image> ImgIcon_BG{this, "ImgIcon_BG"}, ImgIcon{this, "ImgIcon"};
  Child<Node> PartTrans{this, "PartTrans"};  // the part in the hero's weapon
  Child<Image> PartIcon{this, "PartTrans/PartIcon"};

 private:
  void Awake() override;
  void Update() override;
  void OnSelfClick();
  void OnLongPress(InputUIEventType type);

  Child<Button> BtnSelf{this};
  // --- the press
  bool Trigged = false;  // see GetTrigged()
  bool isLongPress = false;
  InputUIEventType touchState{};

  // --- the icon, which fills or drains with the time of the skill
  bool isSkillCD = false;  // the icon is filling or draining
  float CDCurAmount = 0;   // the filled share, from 0 to 1
  float deltaCDTime = 0;   // its change in a second
  BattleStopwatch watch;
};

class SkillBtns : public Component {
 public:
  // Interaction: the context button, "Oprate" in other names. Synthesis: combines two weapons. TransformWeapon: changes
  // a weapon to its next form.
  enum { Attack, Interaction, ActiveSkill, Weapon, Synthesis, TransformWeapon, Count };
  SkillBtn& operator[](std::size_t index) const { return SkillBtnArr[index]; }
  void Show(std::size_t index, bool bShow) const { SkillBtnArr[index].GetNode().SetActive(bShow); }

  // --- for InputMono
  int GetSkillIdx();  // the first button that was pressed; the next call returns the next one. -1: none
  bool IsLongPress() const { return SkillBtnArr[Attack].IsLongPress(); }
  int GetTouchState() const { return SkillBtnArr[Attack].GetTouchState(); }

  // --- notifications of the logic
  void ChangeSkill1State(SkillBtnState state);  // of the context button
  void ChangeSkillIcon(int skillID);
  void StartSkill(float time) { SkillBtnArr[ActiveSkill].StartTime(time); }
  void StartSkillCD(float length, float passed) { SkillBtnArr[ActiveSkill].StartCDTime(length, passed); }
  void ChangeWeaponID(const WeaponViewData& weapon);
  void UpdateCostMp(const WeaponViewData& weapon);
  void ChangeWeaponPart(int partID);  // 0: none

  // --- nothing here calls these
  int GetCnt() const { return Count; }

 private:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnNotification(const Notification& notification);
  void ShowEffect() const;  // when two weapons were combined into one
  ChildArray<SkillBtn> SkillBtnArr{this, "SkillBtn", Count};
  Child<LongPressListener> AttackListener{this, "SkillBtn"};  // on the first button, which attacks
};
