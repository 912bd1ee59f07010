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

// Two steps of the tutorial wait for a press of these buttons. 2 is the sub-step that begins with it.
static void NotifyGuide(EBattleGuideStep step) {
  if (BattleContext::Get().isTutorial) X2MBridge::Send_LMEvent_BattleGuide(step, 2);
}

void SkillBtn::OnSelfClick() {
  Trigged |= Idx != SkillBtns::Attack;  // the fire button has counted when the finger came: see OnLongPress()
  if (Idx == SkillBtns::Attack) NotifyGuide(EBattleGuideStep::EGuide_Aattack);
  if (Idx == SkillBtns::ActiveSkill) NotifyGuide(EBattleGuideStep::EGuide_Skill);
}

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
      touchState = InputUIEventType::None;
      isLongPress = false;
      break;
    default: break;
  }
}

void SkillBtn::SetSprite(const Ref<Sprite>& sprite) {
  if (!sprite) return;
  ImgIcon->sprite = ImgIcon_BG->sprite = sprite;
  ResetCD(true);
}

void SkillBtn::ChangeState(SkillBtnState state) {
  static constexpr const char* icons[] = {"null", "pick", "break", "talk", "portal", "talk", "pick", "talk"};
  State = state;
  if (std::size_t(state) >= std::size(icons)) return;
  ImgIcon->sprite = ResourceManager::Load<Sprite>(std::string("Images/BattleInUI/icon_") + icons[int(state)]);
}

void SkillBtn::StartCDTime(float length, float passed) {
  if (length == 0) length = 1;
  watch.LapSeconds();
  CDCurAmount = passed / length;
  deltaCDTime = 1 / length;
  ImgIcon->SetFill(CDCurAmount);
  isSkillCD = true;
}

void SkillBtn::StartTime(float time) {
  if (!(time > 0)) return ResetCD(false);
  watch.LapSeconds();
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
  if (CDCurAmount > 1 || CDCurAmount < 0)
    ResetCD(CDCurAmount > 1);
  else
    ImgIcon->SetFill(CDCurAmount);
}

// --- the row

void SkillBtns::Awake() {
  for (int i = 0; i < Count; ++i) {
    SkillBtn& button = SkillBtnArr[std::size_t(i)];
    button.Idx = i;
    button.ImgMpCost->GetNode().SetActive(i == Weapon);
    button.PartTrans->SetActive(false);
  }
}

// Shows nothing that is left of the last battle, or of the town.
void SkillBtns::OnEnable() {
  for (std::size_t i = 0; i < SkillBtnArr.size(); ++i) SkillBtnArr[i].ClearPress();
  Show(Synthesis, false);
  Show(TransformWeapon, false);
  ChangeSkill1State(MarlGameViewMgr::Get().InteractionState);
  MarlGameViewMgr::Get().SkillButtons = this;
  CUIFrame::Instance().onNotification.Add({this, &SkillBtns::OnNotification});
}
void SkillBtns::OnDisable() { CUIFrame::Instance().onNotification.Remove({this, &SkillBtns::OnNotification}); }

void SkillBtns::OnNotification(const Notification& news) {
  using Self = SkillBtns;
  using Body = const NotificationBody;
  using N = N::BattleUI;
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
       [](Self& self, Body& wait) {
         const auto& skill = wait.As<LMEvent_SkillCDStart>();
         self.StartSkillCD(skill.CDTime, skill.CurTime);
       }},
      {N::TRANSFOR_WEAPON_STATE_UPDATE, [](Self& self, Body& bShow) { self.Show(TransformWeapon, bShow.As<bool>()); }},
      {N::BATTLE_UI_SYNTHESIS_CHANGE_STATE, [](Self& self, Body&) { self.Show(Synthesis, true); }},
      {N::BATTLE_UI_SYNTHESIS_SUCCESS,
       [](Self& self, Body& player) {
         self.Show(Synthesis, false);
         const auto* const who = player.Entity<Player>();
         if (who && who->IsSelf) self.ShowEffect();
       }},
  };
  // Without data, BATTLE_UI_SYNTHESIS_CHANGE_STATE hides its button. All others are ignored then.
  const bool bringsNothing = news.Body.Is<std::monostate>();
  if (bringsNothing && news.Name == N::BATTLE_UI_SYNTHESIS_CHANGE_STATE) Show(Synthesis, false);
  const auto found = handlers.find(news.Name);
  if (found != handlers.end() && !bringsNothing) found->second(*this, news.Body);
}

void SkillBtns::ShowEffect() const {
  constexpr int synthesis = 4000252;
  const auto effect = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(synthesis);
  if (!effect) return;
  const auto show = [button = Weak<Node>(&SkillBtnArr[Weapon].GetNode())](Weak<PoolLease> shown) {
    if (!button || !shown) return;
    Transform place = shown->GetNode().WorldTransform();
    place.position = button->WorldTransform().position;
    shown->GetNode().SetWorldTransform(place);
    shown->GetNode().SetActive(true);
  };
  MarlGameViewMgr::Get().EffectCache().GetAsync(std::string(effect->sPath), show);
}

int SkillBtns::GetSkillIdx() {
  for (int i = 0; i < Count; ++i) {
    if (SkillBtnArr[std::size_t(i)].GetTrigged()) return i;
  }
  return -1;
}

void SkillBtns::ChangeSkill1State(SkillBtnState state) { SkillBtnArr[Interaction].ChangeState(state); }

void SkillBtns::ChangeSkillIcon(int skillID) {
  const auto skill = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(skillID);
  if (skill) SkillBtnArr[ActiveSkill].SetSprite(MarlGameViewMgr::GetSkillIcon(skill->iSkillIcon));
}

void SkillBtns::ChangeWeaponID(const WeaponViewData& weapon) {
  SkillBtn& button = SkillBtnArr[Weapon];
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(weapon.ID);
  button.ImgIcon->SetEnabled(bool(item));
  if (item) {
    button.SetSprite(MarlGameViewMgr::GetWeaponIcon(item->sIcon));
    UpdateCostMp(weapon);
  } else {
    button.TxtMpCost->text.clear();
  }
  if (weapon.ID != 0) ChangeWeaponPart(weapon.PartId);
}

void SkillBtns::UpdateCostMp(const WeaponViewData& weapon) {
  const auto kind = WeaponData::GetTypeByID(weapon.ID);
  if (kind == WeaponType::None) return;
  Text& text = *SkillBtnArr[Weapon].TxtMpCost;
  if (kind == WeaponType::Gun || CDTMgr::Instance().DT_Weapon_Near.GetItemByID(weapon.ID)) {  // others keep the text
    text.text = std::to_string(weapon.MPCost);
  }
  text.color = weapon.IsCheaper ? Color{0, 1, 0} : Color();  // green: this hero pays less than others
}

void SkillBtns::ChangeWeaponPart(int partID) {
  SkillBtn& button = SkillBtnArr[Weapon];
  const auto item = partID > 0 ? CDTMgr::Instance().DT_Item.GetItemByID(partID) : nullptr;
  button.PartTrans->SetActive(bool(item));
  if (!item) return;
  if (const auto sprite = MarlGameViewMgr::GetWeaponIcon(item->sIcon))
    button.PartIcon->sprite = sprite;
  else
    Diagnostic::Error("[SkillBtns] 设置武器配件图标错误 icon:{0}", item->sIcon);
}
