// The action buttons of the battle's screen and of the town's. A press is only kept: once a picture the input sampler
// asks for it, and the logic decides what it does. A window needs no more than this to have them:
//   Child<SkillBtns> Skills{this, "Skills"};  // they hear what the logic tells of them
#pragma once

#include "platform/engine/children.h"
#include "platform/engine/widgets.h"
#include "ui/widgets/long_press.h"
#include "view/battle_watch.h"

enum class SkillBtnState;
struct Notification;
struct WeaponShown;

class SkillBtn : public Component {
 public:
  bool GetTrigged() { return std::exchange(Trigged, false); }  // pressed since it was last asked
  int GetTouchState() const { return int(touchState); }
  bool IsLongPress() const { return isLongPress; }

  void SetSprite(const Ref<Sprite>& sprite);
  void ChangeState(SkillBtnState state);
  void StartCDTime(float length, float passed);  // s; it fills
  void StartTime(float time);                    // s; it drains
  void ResetCD(bool full);

  void Forget() { Trigged = isLongPress = false, touchState = {}; }  // what nobody has asked for

  int Idx = 0;  // in its row
  SkillBtnState State{};
  Child<Image> ImgMpCost{this, "ImgMpCost"};
  Child<Text> TxtMpCost{this, "ImgMpCost/TxtMpCost"};
  Child<Image> ImgIcon_BG{this, "ImgIcon_BG"}, ImgIcon{this, "ImgIcon"};
  Child<Node> PartTrans{this, "PartTrans"};
  Child<Image> PartIcon{this, "PartTrans/PartIcon"};

 private:
  void Awake() override;
  void Update() override;
  void OnSelfClick();
  void OnLongPress(InputUIEventType type);

  Child<Button> BtnSelf{this, ""};
  bool Trigged = false, isLongPress = false;
  InputUIEventType touchState{};
  bool isSkillCD = false;  // the icon fills or drains
  float CDCurAmount = 0, deltaCDTime = 0;
  BattleWatch watch;
};

class SkillBtns : public Component {
 public:
  enum { Attack, Interaction, ActiveSkill, Weapon, Synthesis, TransforWeapon, Count };
  SkillBtn& operator[](std::size_t index) const { return SkillBtnArr[index]; }
  void Show(std::size_t index, bool bShow) const { SkillBtnArr[index].GetNode().SetActive(bShow); }

  // --- for the input sampler
  int GetSkillIdx();  // of the first one pressed, which is forgotten with that; -1: none
  bool IsLongPress() const { return SkillBtnArr[Attack].IsLongPress(); }
  int GetTouchState() const { return SkillBtnArr[Attack].GetTouchState(); }

  // --- what the logic tells
  void ChangeSkill1State(SkillBtnState state);
  void ChangeSkillIcon(int skillID);
  void StartSkill(float time) { SkillBtnArr[ActiveSkill].StartTime(time); }
  void StartSkillCD(float length, float passed) { SkillBtnArr[ActiveSkill].StartCDTime(length, passed); }
  void ChangeWeaponID(const WeaponShown& weapon);
  void UpdateCostMp(const WeaponShown& weapon);
  void ChangeWeaponPart(int partID);  // 0: none

  // --- nothing here calls these
  int GetCnt() const { return Count; }

 private:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnNews(const Notification& news);
  void ShowEffect() const;  // of weapons that have become one
  Cells<SkillBtn> SkillBtnArr{this, "SkillBtn", Count};
  Child<LongPressListener> AttackListener{this, "SkillBtn"};  // on the first of them
};
