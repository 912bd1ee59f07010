/*
 * Keeps the presses of the action buttons until they are read, and shows the state of skills and
 * weapons on their icons. A click or a touch sets a button's Trigged flag, and GetSkillIdx() hands
 * out one such press per call and clears it. In the other direction, OnNotification() looks up a
 * handler by the notification's name, and the handler changes icons, costs, parts or the
 * visibility of buttons. Timed icons then run on their own in SkillBtn::Update() until they are
 * full or empty. The row listens only while it is enabled, so OnEnable() first sets up a fresh
 * state.
 */
#include "view/controls/skill_btns.h"

#include <map>

#include "battle/entity/player.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/battle_context.h"
#include "config/tables.h"
#include "config/tables/effects.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "config/tables/weapons.h"
#include "core/log/diagnostic.h"
#include "resources/resource_manager.h"
#include "shell/events/hud.h"
#include "shell/events/weapon_view_data.h"
#include "shell/post.h"
#include "ui/framework/ui_frame.h"
#include "view/marl_game_view_mgr.h"

// --- one button

void SkillBtn::Awake() {
  BtnSelf->onClick = [this] { OnSelfClick(); };
  if (auto* const listener = GetNode().Get<LongPressListener>())
    listener->OnLongPress.Add({this, &SkillBtn::OnLongPress});
}

// Two steps of the tutorial wait for a press of these buttons, with which their next sub-step begins.
static void NotifyGuide(EBattleGuideStep step) {
  constexpr int nextSubStep = 2;
  if (BattleContext::Get().isTutorial) X2MBridge::Send_LMEvent_BattleGuide(step, nextSubStep);
}

void SkillBtn::OnSelfClick() {
  if (Idx != SkillBtns::Attack) Trigged = true;  // the fire button fires when the finger comes: see OnLongPress()
  if (Idx == SkillBtns::Attack) NotifyGuide(EBattleGuideStep::EGuide_Aattack);
  if (Idx == SkillBtns::ActiveSkill) NotifyGuide(EBattleGuideStep::EGuide_Skill);
}

// Only the fire button follows the finger in detail. PressDown triggers the shot at once, and
// LongPress only adds the flag for holding.
void SkillBtn::OnLongPress(InputUIEventType type) {
  if (Idx != SkillBtns::Attack) return;
  switch (type) {
    case InputUIEventType::PressDown:
      touchState = type;
      Trigged = true;
      break;
    case InputUIEventType::LongPress:
      touchState = type;
      isLongPress = true;
      break;
    case InputUIEventType::PressUp:
      // Trigged stays set here, so a tap that begins and ends between two reads still counts as a
      // press.
      touchState = InputUIEventType::None;
      isLongPress = false;
      break;
    default: break;
  }
}

// A null sprite keeps the old icon and its timer. A new one ends the filling or draining and is
// shown full.
void SkillBtn::SetSprite(const Ref<Sprite>& sprite) {
  if (!sprite) return;
  ImgIcon->sprite = ImgIcon_BG->sprite = sprite;
  constexpr bool full = true;
  ResetCD(full);
}

static const char* IconOf(SkillBtnState state) {
  using enum SkillBtnState;
  switch (state) {
    case eNull: return "icon_null";
    case ePick:
    case eRangelandAnimal: return "icon_pick";
    case eFell: return "icon_break";
    case eTalk:
    case eDocile:
    case eGraze: return "icon_talk";
    case ePortal: return "icon_portal";
  }
  return nullptr;
}

// States without an icon of their own keep the picture of the state before, but State changes all
// the same.
void SkillBtn::ChangeState(SkillBtnState state) {
  State = state;
  const char* const icon = IconOf(state);
  if (icon) ImgIcon->sprite = ResourceManager::Load<Sprite>(std::string("Images/BattleInUI/") + icon);
}

// With a length of 10 and 4 seconds passed, the icon starts at 0.4 and gains 0.1 per second, so it
// is full after 6 more seconds.
void SkillBtn::StartCDTime(float length, float passed) {
  if (length == 0) length = 1;  // avoids a division by 0
  watch.Restart();
  CDCurAmount = passed / length;
  deltaCDTime = 1 / length;
  ImgIcon->SetFill(CDCurAmount);
  isSkillCD = true;
}

// The opposite of StartCDTime(): with a time of 4, the icon starts full and loses 0.25 per second.
// It shares the fields with the cooldown, so whichever starts last replaces the other.
void SkillBtn::StartTime(float time) {
  constexpr bool full = false;
  if (time <= 0) return ResetCD(full);
  watch.Restart();
  CDCurAmount = 1;
  deltaCDTime = -1 / time;
  ImgIcon->SetFill(1);
  isSkillCD = true;
}

void SkillBtn::ResetCD(bool full) {
  isSkillCD = false;
  ImgIcon->SetFill(full);
}

void SkillBtn::Update() {
  if (!isSkillCD) return;
  CDCurAmount += deltaCDTime * watch.LapSeconds();
  // The limits themselves don't count as reached. StartTime() begins at exactly 1 and a cooldown
  // may begin at exactly 0, and neither should end before it has moved.
  const bool isFull = CDCurAmount > 1, isEmpty = CDCurAmount < 0;
  if (isFull || isEmpty)
    ResetCD(isFull);
  else
    ImgIcon->SetFill(CDCurAmount);
}

// --- the row of buttons

void SkillBtns::Awake() {
  for (int i = 0; i < Count; ++i) {
    SkillBtn& button = SkillBtnArr[std::size_t(i)];
    // Before this, each button has the index 0, which is Attack. The handlers for clicks and
    // touches depend on the right one.
    button.Idx = i;
    button.ImgMpCost->GetNode().SetActive(i == Weapon);
    button.PartTrans->SetActive(false);
  }
}

// Removes what is left of the last battle, or of the town.
void SkillBtns::OnEnable() {
  // Otherwise GetSkillIdx() would report an old press in the first frame.
  for (std::size_t i = 0; i < SkillBtnArr.size(); ++i) SkillBtnArr[i].ClearPress();
  Show(Synthesis, false);
  Show(TransformWeapon, false);
  // Notifications that came while the row was disabled didn't reach it, so the context button
  // takes its state from the view manager.
  ChangeSkill1State(MarlGameViewMgr::Get().InteractionState);
  MarlGameViewMgr::Get().SkillButtons = this;
  CUIFrame::Instance().onNotification.Add({this, &SkillBtns::OnNotification});
}
void SkillBtns::OnDisable() { CUIFrame::Instance().onNotification.Remove({this, &SkillBtns::OnNotification}); }

// The table of handlers is built once for all calls, so a handler gets the row as a parameter and
// captures nothing.
void SkillBtns::OnNotification(const Notification& notification) {
  using Self = SkillBtns;
  using Body = const NotificationBody;
  using N = N::BattleUI;
  // The name of each handler's second parameter says what the notification's body holds.
  static const std::map<std::string_view, void (*)(Self & self, Body & body)> handlers{
      {N::BATTLE_CHANGE_SKILL_BTN_STATE,
       [](Self& self, Body& state) { self.ChangeSkill1State(state.As<SkillBtnState>()); }},
      {N::BATTLE_WEAPON_TYPE_SET, [](Self& self, Body& weapon) { self.ChangeWeaponID(weapon.As<WeaponViewData>()); }},
      {N::BATTLE_WEAPON_TYPE_SET_COSTMP,
       [](Self& self, Body& weapon) { self.UpdateCostMp(weapon.As<WeaponViewData>()); }},
      {N::BATTLE_WEAPON_PART_TYPE_SET, [](Self& self, Body& part) { self.ChangeWeaponPart(part.As<int>()); }},
      {N::BATTLE_ADD_ACTIVE_SKILL, [](Self& self, Body& skill) { self.ChangeSkillIcon(skill.As<int>()); }},
      {N::BATTLE_START_SKILL, [](Self& self, Body& time) { self.StartSkill(time.As<float>()); }},
      {N::BATTLE_START_SKILL_CD,
       [](Self& self, Body& body) {
         const auto& cooldown = body.As<LMEvent_SkillCDStart>();
         self.StartSkillCD(cooldown.CDTime, cooldown.CurTime);
       }},
      {N::TRANSFOR_WEAPON_STATE_UPDATE, [](Self& self, Body& bShow) { self.Show(TransformWeapon, bShow.As<bool>()); }},
      {N::BATTLE_UI_SYNTHESIS_CHANGE_STATE, [](Self& self, Body&) { self.Show(Synthesis, true); }},
      {N::BATTLE_UI_SYNTHESIS_SUCCESS,
       [](Self& self, Body& player) {
         const auto* const hero = player.Entity<Player>();
         // When another player's hero has combined weapons, this row stays as it is.
         if (!hero || !hero->IsSelf) return;
         self.Show(Synthesis, false);
         self.ShowEffect();
       }},
  };
  // The handlers expect data of a certain type, so a notification with an empty body never gets to
  // them. For BATTLE_UI_SYNTHESIS_CHANGE_STATE, the body's presence is the message: with one the
  // button appears, without one it is hidden.
  const bool hasData = !notification.Body.Is<std::monostate>();
  if (hasData) {
    const auto handler = handlers.find(notification.Name);
    if (handler != handlers.end()) handler->second(*this, notification.Body);
  } else if (notification.Name == N::BATTLE_UI_SYNTHESIS_CHANGE_STATE) {
    Show(Synthesis, false);  // the hero has left the weapon that could be combined with his own
  }
}

void SkillBtns::ShowEffect() const {
  constexpr int synthesis = 4000252;  // effect
  const auto row = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(synthesis);
  if (!row) return;
  // The effect arrives later, when the button or the effect may be gone, so both are held weakly
  // and checked. The effect is placed before it becomes active, so it doesn't show at its former
  // place.
  const auto show = [button = Weak<Node>(&SkillBtnArr[Weapon].GetNode())](Weak<PoolLease> effect) {
    if (!button || !effect) return;
    Transform world = effect->GetNode().WorldTransform();
    world.position = button->WorldTransform().position;
    effect->GetNode().SetWorldTransform(world);
    effect->GetNode().SetActive(true);
  };
  MarlGameViewMgr::Get().EffectCache().GetAsync(std::string(row->sPath), show);
}

// Reading a press clears it, so there should be one reader only. If Attack and Weapon were both
// pressed, the first call returns 0 and leaves the other flag set, and the next call returns 3.
int SkillBtns::GetSkillIdx() {
  for (int i = 0; i < Count; ++i) {
    if (SkillBtnArr[std::size_t(i)].GetTrigged()) return i;
  }
  return -1;
}

void SkillBtns::ChangeSkill1State(SkillBtnState state) { SkillBtnArr[Interaction].ChangeState(state); }

// An unknown skill changes nothing. A known one with an icon also ends the timer on the button,
// through SetSprite().
void SkillBtns::ChangeSkillIcon(int skillID) {
  const auto skill = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skillID);
  if (skill) SkillBtnArr[ActiveSkill].SetSprite(MarlGameViewMgr::GetSkillIcon(skill->iSkillIcon));
}

void SkillBtns::ChangeWeaponID(const WeaponViewData& weapon) {
  SkillBtn& button = SkillBtnArr[Weapon];
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(weapon.ID);
  // Without an item there is no new sprite, so the image is switched off to hide the last weapon's
  // icon.
  button.ImgIcon->SetEnabled(bool(item));
  if (item) {
    button.SetSprite(MarlGameViewMgr::GetWeaponIcon(item->sIcon));
    UpdateCostMp(weapon);
  } else {
    button.TxtMpCost->text.clear();
  }
  if (weapon.ID != 0) ChangeWeaponPart(weapon.PartId);
}

// Runs for a new weapon and also alone, when just the cost has changed. A gun shows its cost in
// any case, another weapon only if it has a row in DT_Weapon_Near. Otherwise the text stays and
// only the colour is set.
void SkillBtns::UpdateCostMp(const WeaponViewData& weapon) {
  const auto type = WeaponData::GetTypeByID(weapon.ID);
  if (type == WeaponType::None) return;
  constexpr Color green{0, 1, 0}, white;
  Text& cost = *SkillBtnArr[Weapon].TxtMpCost;
  const bool hasCost = type == WeaponType::Gun || CDTMgr::Instance().DT_Weapon_Near.GetItemByID(weapon.ID);
  if (hasCost) cost.text = std::to_string(weapon.MPCost);
  cost.color = weapon.IsCheaper ? green : white;
}

void SkillBtns::ChangeWeaponPart(int partID) {
  SkillBtn& button = SkillBtnArr[Weapon];
  // No part and an unknown part are treated alike: both give a null row, which hides the part's
  // node.
  const auto item = partID > 0 ? CDTMgr::Instance().DT_Item.GetItemByID(partID) : nullptr;
  button.PartTrans->SetActive(bool(item));
  if (!item) return;
  if (const auto sprite = MarlGameViewMgr::GetWeaponIcon(item->sIcon))
    button.PartIcon->sprite = sprite;
  else
    Diagnostic::Error("[SkillBtns] 设置武器配件图标错误 icon:{0}", item->sIcon);  // "no icon for this part"
}
