// Handles other cores' events on the main core: those about the HUD, the camera, sounds and windows.
#include "boot/cores/m_battle_logic.h"

#include "battle/entity/player.h"
#include "battle/level/room_instance.h"
#include "battle/world/base_entity.h"
#include "lobby/achievement/achievement_module.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/first_steps/battle_guide_manager.h"
#include "lobby/services/analytics.h"
#include "run/run_earnings.h"
#include "run/skill_select.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/effects.h"
#include "shell/events/rooms.h"
#include "shell/events/screen.h"
#include "ui/framework/app_panel.h"
#include "ui/framework/ui_frame.h"
#include "ui/texts/float_tips.h"
#include "view/hero/player_view.h"
#include "view/hud/hero_hp_slider.h"
#include "view/marl_game_view_mgr.h"
#include "view/to_scene.h"

// --- the HUD: buttons, weapons and skills

static void Notify(const char* name, NotificationBody body) { CUIFrame::SendNotification(name, std::move(body)); }

static void OnShowTransforWeaponBtn(const LMEvent_ChangeTransforWeaponView& evt) {
  Notify(N::BattleUI::TRANSFOR_WEAPON_STATE_UPDATE, evt.IsShowTransforBtn);
}
// The HUD hears only about the main weapon here. The same event for another weapon is dropped
// without notice.
static void OnChangeWeaponCostMpView(const LMEvent_ChangeWeaponCostMpView& evt) {
  if (evt.weaponData.IsMainWeapon) Notify(N::BattleUI::BATTLE_WEAPON_TYPE_SET_COSTMP, evt.weaponData);
}
static void OnChangeWeaponPart(const LMEvent_ChangeWeaponPart& evt) {
  Notify(N::BattleUI::BATTLE_WEAPON_PART_TYPE_SET, evt.weaponPrat);
}
static void OnSkillBtnChangeState(const LMEvent_SkillBtnChangeState& evt) {
  MarlGameViewMgr::Get().InteractionState = evt.state;  // for a HUD that opens later
  Notify(N::BattleUI::BATTLE_CHANGE_SKILL_BTN_STATE, evt.state);
}
// The HUD gets each state as it is, while the skill selection only learns whether there is a
// fight: eFight gives true, and the other states give false. The reward is stored on the change to
// eFight, so it is already saved while the fight goes on.
static void OnRoomStageChange(const LMEvent_RoomStateChange& evt) {
  Notify(N::BattleUI::BATTLE_ROOM_STATE_CHANGE, evt.roomState);
  const bool isFighting = evt.roomState == ERoomState::eFight;
  SkillSelect_Module::OnFight(isFighting);
  if (isFighting) StoreRewardOfLostRun();  // the system may end the client during the fight
}
static void OnChangeActiveSkill(const LMEvent_ChangeActiveSkill& evt) {
  Notify(N::BattleUI::BATTLE_ADD_ACTIVE_SKILL, evt.skillID);
}
static void OnSkillCDStart(const LMEvent_SkillCDStart& evt) { Notify(N::BattleUI::BATTLE_START_SKILL_CD, evt); }
static void OnSkillStart(const LMEvent_SkillStart& evt) { Notify(N::BattleUI::BATTLE_START_SKILL, evt.Time); }

// The hero has reached a level, and chooses a new skill. `curLevel` is one higher than this level.
static void OnLevelUp(const LMEvent_ShowChoose& evt) {
  // curLevel is a fixed-point number, so it is floored before the subtraction: a curLevel of 5
  // queues the choice for level 4. Events of other heroes are dropped by the check of IsSelf.
  const int reachedLevel = evt.curLevel.Floor() - 1;
  if (evt.IsSelf) SkillSelect_Module::GetModule().QueueChoice(reachedLevel);
}

// --- the bars over the heroes, and floating texts

// Null: the view isn't that of a hero, or it has been destroyed.
template <class View>
static PlayerView* HeroOf(const Ref<View>& view) {
  // The cast gives null for an empty reference as well as for another kind of view, so StillExists
  // is only called on a real hero. Handlers run later than the logic that posted the event, and
  // the view may be gone by then.
  auto* const hero = dynamic_cast<PlayerView*>(view.Get());
  return hero && hero->StillExists() ? hero : nullptr;
}
// Null if HeroOf finds no hero, or if the hero has no bar. Callers need just this one check before
// they use the bar's parts, such as Buffs, Charge or FoodBuffs.
template <class View>
static HeroHpSlider* BarOf(const Ref<View>& view) {
  const PlayerView* const hero = HeroOf(view);
  return hero ? hero->GetHpSlider() : nullptr;
}

static void OnExpAdd(const LMEvent_UpdateExpAdd& evt) {
  auto* const hero = HeroOf(evt.View);
  if (hero) hero->UpdateExp(evt.originValue, evt.originLevel, evt.curValue, evt.curLevel, evt.curMax);
}

static void OnBuffAdd(const LMEvent_OnBuffAdd& evt) {
  if (auto* const bar = BarOf(evt.View)) bar->Buffs->OnAddBuff(evt.buffID, evt.Level);
}

static void OnBuffRemove(const LMEvent_OnBuffRemove& evt) {
  if (auto* const bar = BarOf(evt.View)) bar->Buffs->OnRemoveBuff(evt.buffID);
}

// This shows the change over the hero's head, in whole gold: 12.7 appears as 12. MUISys handles
// the same event afterwards and passes the total to the HUD, which is why this handler is listed
// under Handlers and not under ConsumingHandlers.
static void OnGoldValueChange(const LMEvent_Battle_GetGold& evt) {
  if (auto* const hero = HeroOf(evt.playerView)) hero->ShowGoldFloatText(evt.changeValue.Floor());
}

// There is no cast to PlayerView here, unlike in the handlers around it: the call goes to the view
// type that the event carries. The view gets the maximum before and after the change together with
// the current value.
static void OnEnityMaxHpChange(const LMEvent_EnityMaxHpChange& evt) {
  if (evt.View && evt.View->StillExists()) evt.View->MaxHpChange(evt.BeforeNum, evt.AfterNum, evt.CurNum);
}

static void OnHpValueChange(const LMEvent_HpValueChange& evt) {
  if (auto* const hero = HeroOf(evt.View)) hero->SetHpValue(evt.HpValue, evt.HpValueMax);
}

static void OnMPValueChange(const LMEvent_MPValueChange& evt) {
  if (auto* const hero = HeroOf(evt.View)) hero->SetMPValue(evt.MPValue, evt.MPMaxValue, evt.MPChangeValue);
}

static void OnShieldValueChange(const LMEvent_ShieldValueChange& evt) {
  if (auto* const hero = HeroOf(evt.View)) hero->SetSheildValue(evt.ShieldValue);
}

// "Cumulate" is the charge of a weapon.
static void OnCumulateStateChange(const LMEvent_CumulateStateChange& evt) {
  auto* const bar = BarOf(evt.View);
  if (!bar) return;
  // One event covers both ends of charging. The whole event is handed on, so the gauge picks the
  // fields it needs.
  if (evt.IsEnter)
    bar->Charge->OnEnterCumulate(evt);
  else
    bar->Charge->OnExitCumulate(evt);
}

static void OnCumulateNumChange(const LMEvent_CumulateNumChange& evt) {
  if (auto* const bar = BarOf(evt.View)) bar->Charge->OnCumulateNumChange(evt.GridNum, evt.MaxGridNum, evt.IsShow);
}

// Nothing to do: the gauge changes when the new weapon is charged.
static void OnCumulateWeaponChange(const LMEvent_CumulateWeaponChange&) {}

static void OnShowBuffTip(const LMEvent_OnBuffShowTip& evt) {
  if (auto* const hero = HeroOf(evt.View)) hero->OnShowBuffTip(evt.Tip);
}

static void OnContinousFoodBuffAdd(const LMEvent_OnContinousFoodBuffAdd& evt) {
  if (auto* const bar = BarOf(evt.View)) bar->FoodBuffs->OnAddFoodBuff(evt.buffID, evt.countdown);
}

static void OnContinousFoodBuffRemove(const LMEvent_OnContinousFoodBuffRemove& evt) {
  if (auto* const bar = BarOf(evt.View)) bar->FoodBuffs->OnRemoveBuff(evt.buffID);
}

// --- the camera, sounds, windows and tips

static void OnWeaponPartErr(const LMEvent_WeaponPartErr& evt) { FloatTipsManager::Show(evt.errTip); }

// Effects of the old map go back to their pool before the next map uses them again.
static void OnGotoNextMap(const LMEvent_GotoNextMap&) { MarlGameViewMgr::Get().ReturnEffectsToPool(); }

// Shared by the plain focus and the zoom. The event names an entity, but the camera follows a
// view, so the view is looked up by the entity's ID. Without a target the camera is given null to
// follow, and the same happens if no view is found for the ID.
static void FocusCamera(const Ref<BaseEntity>& target, FP speed) {
  MarlGameViewMgr& views = MarlGameViewMgr::Get();
  views.SetSpeedFac(speed.ToFloat());
  views.SetCamFollowTarget(target ? views.FindView(target->ID) : nullptr);
}

static void OnCamFocusEntity(const LMEvent_CamFocusEntity& evt) { FocusCamera(evt.Target, evt.SpeedFactor); }

static void OnCamZoomEntity(const LMEvent_CamZoomEntity& evt) {
  // The zoom uses the same focus step as OnCamFocusEntity, so the target and the follow speed are
  // set before the zoom begins. OnZoomFinishAct is handed to the view manager along with the zoom;
  // the end of the zoom has its own event, handled in OnCamZoomFinish.
  FocusCamera(evt.Target, evt.FocusSpeedFactor);
  MarlGameViewMgr::Get().BeginZoom(evt.ZoomVal.ToFloat(), evt.ZoomDuration.ToFloat(), evt.TimeScale.ToFloat(),
                                   evt.OnZoomFinishAct);
}

static void OnCamZoomFinish(const LMEvent_CamFinishZoomEntity& evt) {
  MarlGameViewMgr::Get().FinishZoom(evt.TimeScale.ToFloat());
}

static void OnPlayCameraShake(const LMEvent_PlayCameraShake& evt) {
  MarlGameViewMgr::Get().PlayCameraShake(evt.ShakeType);
}

// The guide gets the step, its sub-step and the force flag, but the analytics get the step alone.
// Two events for sub-steps 1 and 2 of step 3 therefore both report step 3.
static void OnBattleGuideStep(const LMEvent_BattleGuideStep& evt) {
  BattleGuideManager::Instance().HandleGuideUpdate(evt.guideStep, evt.curSubStep, evt.forceToUpdate);
  VUDEVIzorazo::TrackGuide(evt.guideStep);  // for the analytics
}

static void OnPlaySound(const LMEvent_L2M_PlaySound& evt) {
  CSoundMgr::Instance().MPlaySound(evt.SoundId, ToScene(evt.Position));
}

// False as long as the own hero has no view. After a true result OwnHeroView() isn't null, and
// OnPlayerDead relies on this when it reads the hero's type.
static bool IsOwnHero(int entityID) {
  const BaseEntityView* const hero = MarlGameViewMgr::Get().OwnHeroView();
  return hero && hero->EntID == entityID;
}

// Reports the death of the own hero to the analytics. His view shows it by itself. Also stores the reward of the run
// when the last hero dies.
static void OnPlayerDead(const LMEvent_PlayerDead& evt) {
  // This comes before the check for the own hero, because the last hero to die may be a teammate.
  // An event can also arrive with bDead false; it reports no death.
  if (evt.allDead) StoreRewardOfLostRun();
  if (evt.bDead && IsOwnHero(evt.entityID))
    VUDEVIzorazo::TrackDeath(std::to_string(MarlGameViewMgr::Get().OwnHeroView()->BaseEntSelf->IDType));
}

// Reports to the analytics that a teammate has revived the own hero.
static void OnPlayerRevive(const LMEvent_PlayerRevive& evt) {
  // Both conditions matter: isUp must be set, and the revived hero must be the one of this device.
  // A teammate's revival isn't reported from here.
  if (evt.isUp && IsOwnHero(evt.entityID)) VUDEVIzorazo::TrackRevive(ReviveType::TeamMate);
}

static void OnStopSound(const LMEvent_L2M_StopSound& evt) { CSoundMgr::Instance().MStopSound(evt.SoundId); }

static void Achievement(const LMEvent_AppearAchievement& evt) {
  Achievement_Module::SendAchiValuereq(int(evt.Type), evt.FinishValue);
}

static void SendNotification(const LMEvent_SendNotification& evt) {
  CUIFrame::SendNotification(evt.notifyString, evt.body);
}

// Opening goes through the general ShowWindow, but closing has its own call, CloseLoading, and not
// CloseWindow as in OnSetPanelShow.
static void OnShowLoading(const LMEvent_ShowLoading& evt) {
  if (evt.bShow)
    App_Panel::Instance().ShowWindow(PanelType::WindowID_Loading);
  else
    App_Panel::Instance().CloseLoading();
}

static void OnSetPanelShow(const LMEvent_L2M_SetPanelShow& evt) {
  if (evt.Show)
    App_Panel::Instance().ShowWindow(evt.PanelType);
  else
    App_Panel::Instance().CloseWindow(evt.PanelType);
}

// Nothing posts this event.
static void OnIntensify(const LMEvent_OnIntenify&) {
  App_Panel::Instance().ShowWindow(PanelType::WindowID_IntensifyPower);
  CUIFrame::SendNotification(N::Mode_IntensifyPower::SendIntensifyPower);
}

static void OnFloatTip(const LMEvent_FloatTip& evt) { FloatTipsManager::Show(evt.TipContent); }

// The event that a handler receives follows from its parameter type, so a new handler only has to
// be added to one of the two lists. Without an entry here it is never called. MBattleLogic's
// constructor joins this list with those of the other three subjects.
EventHandlers MBattleLogic::ScreenHandlers() {
  return Handlers<OnShowTransforWeaponBtn, OnChangeWeaponCostMpView, OnChangeWeaponPart, OnSkillBtnChangeState,
                  OnRoomStageChange, OnChangeActiveSkill, OnSkillCDStart, OnSkillStart, OnExpAdd, OnBuffAdd,
                  OnBuffRemove, OnGoldValueChange, OnEnityMaxHpChange, OnHpValueChange, OnMPValueChange,
                  OnShieldValueChange, OnCumulateStateChange, OnCumulateNumChange, OnCumulateWeaponChange,
                  OnShowBuffTip, OnContinousFoodBuffAdd, OnContinousFoodBuffRemove, OnWeaponPartErr, OnGotoNextMap,
                  OnCamFocusEntity, OnCamZoomEntity, OnCamZoomFinish, OnPlayerDead, OnPlayerRevive, OnIntensify>() +
         ConsumingHandlers<OnLevelUp, OnPlayCameraShake, OnBattleGuideStep, OnPlaySound, OnStopSound, Achievement,
                           SendNotification, OnShowLoading, OnSetPanelShow, OnFloatTip>();
}
