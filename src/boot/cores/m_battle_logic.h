// The main thread's half of the battle and of the lobby: what the logic wants shown, played or sent.
//
// Each subject has a source with a row for each of its events. A handler answers whether the event is done with; if
// not, who listens behind this node hears of it, too.
#pragma once

#include "shell/nodes/bridge_listener.h"

class MBattleLogic : public BridgeListener<MBattleLogic, X2MBridge> {
 public:
  static std::span<const Row> Handlers();

 private:
  // m_battle_views.cpp: views, animations and effects
  static std::span<const Row> ViewRows();
  bool OnBindView(const struct LMEvent_BindView& evt);
  bool OnSetAniObj(const struct LMEvent_SetAniObj& evt);
  bool OnUnBindView(const struct LMEvent_UnBindView& evt);
  bool OnMapChangeTheme(const struct LMEvent_MapChangeTheme& evt);
  bool OnCreateFloorTile(const struct LMEvent_CreateFloorTile& evt);
  bool OnRemoveFloorTile(const struct LMEvent_RemoveFloorTile& evt);
  bool OnPlayMechanismEffect(const struct LMEvent_PlayMechanismEffect& evt);
  bool OnBindEffView(const struct LMEvent_BindEffView& evt);
  bool OnUnBindEffView(const struct LMEvent_UnBindEffView& evt);
  bool OnResetTrailRenderer(const struct LMEvent_ResetTrailRenderer& evt);
  bool OnLaserViewUpdate(const struct LMEvent_LaserViewUpdate& evt);
  bool OnLaserViewScaleUpdate(const struct LMEvent_LaserViewScaleUpdate& evt);
  bool OnBulletHitDelay(const struct LMEvent_BulletHitDelay& evt);
  bool OnBoss150007Shield(const struct LMEvent_Boss150007Shield& evt);
  bool OnUnBindViewCustom(const struct LMEvent_UnBindViewCustom& evt);
  bool OnEntityBeHit(const struct LMEvent_EnityBeHit& evt);
  bool OnBodyAddElem(const struct LMEvent_BodyAddElem& evt);
  bool OnBodyChangeShader(const struct LMEvent_BodyChangeShader& evt);
  bool OnStartEffectShine(const struct LMEvent_StartEffectShine& evt);
  bool OnEndEffectShine(const struct LMEvent_EndEffectShine& evt);
  bool OnStartInvisible(const struct LMEvent_StartInvisible& evt);
  bool OnResumeVisible(const struct LMEvent_ResumeVisible& evt);
  bool OnChangeWeaponView(const struct LMEvent_ChangeWeaponView& evt);
  bool OnChangeWeaponScale(const struct LMEvent_ChangeWeaponScale& evt);
  bool PlayActiveDisableEff(const struct LMEvent_PlayWeaponActiveDisableEff& evt);
  bool DestroyActiveFxOnDisableEff(const struct LMEvent_DestroyActiveFxOnDisableEff& evt);
  bool OnPlayEffByID(const struct LMEvent_PlayEffByID& evt);
  bool OnPlayEffByPath(const struct LMEvent_PlayEffByPath& evt);
  bool OnEntityPlayEff(const struct LMEvent_EntityPlayEff& evt);
  bool EarlyWarning(const struct LMEvent_Warning& evt);
  bool SetLinePevSize(const struct LMEvent_SetLinePevSize& evt);
  bool OnDrawRay(const struct LMEvent_DrawRay& evt);
  bool OnDrawLine(const struct LMEvent_DrawLine& evt);
  bool OnViewSetActive(const struct LMEvent_ViewSetActive& evt);
  bool OnForceToUpdateViewTransform(const struct LMEvent_ForceToUpdateViewTransform& evt);
  bool OnViewSetScale(const struct LMEvent_ViewSetScale& evt);
  bool OnSyncPos(const struct LMEvent_SyncPos& evt);
  bool OnAddFollowEntity(const struct LMEvent_AddFollowEntity& evt);
  bool OnLeaveFollowEntity(const struct LMEvent_LeaveFollowEntity& evt);
  bool OnAniPlay(const struct LMEvent_AniPlay& evt);
  bool OnAniStop(const struct LMEvent_AniStop& evt);
  bool OnAniSample(const struct LMEvent_AniSample& evt);
  bool OnAniSetSpeed(const struct LMEvent_AniSetSpeed& evt);
  bool OnSetClipTime(const struct LMEvent_SetClipTime& evt);
  bool OnPreloadBullets(const struct LMEvent_PreloadBullets& evt);
  bool OnUnUseBullets(const struct LMEvent_UnUseBullets& evt);

  // m_battle_screen.cpp: the HUD, the camera, sounds and windows
  static std::span<const Row> ScreenRows();
  bool OnShowTransforWeaponBtn(const struct LMEvent_ChangeTransforWeaponView& evt);
  bool OnChangeWeaponCostMpView(const struct LMEvent_ChangeWeaponCostMpView& evt);
  bool OnChangeWeaponPart(const struct LMEvent_ChangeWeaponPart& evt);
  bool OnSkillBtnChangeState(const struct LMEvent_SkillBtnChangeState& evt);
  bool OnRoomStageChange(const struct LMEvent_RoomStateChange& evt);
  bool OnChangeActiveSkill(const struct LMEvent_ChangeActiveSkill& evt);
  bool OnSkillCDStart(const struct LMEvent_SkillCDStart& evt);
  bool OnSkillStart(const struct LMEvent_SkillStart& evt);
  bool OnLevelUp(const struct LMEvent_ShowChoose& evt);
  bool OnExpAdd(const struct LMEvent_UpdateExpAdd& evt);
  bool OnBuffAdd(const struct LMEvent_OnBuffAdd& evt);
  bool OnBuffRemove(const struct LMEvent_OnBuffRemove& evt);
  bool OnGoldValueChange(const struct LMEvent_Battle_GetGold& evt);
  bool OnEnityMaxHpChange(const struct LMEvent_EnityMaxHpChange& evt);
  bool OnHpValueChange(const struct LMEvent_HpValueChange& evt);
  bool OnMPValueChange(const struct LMEvent_MPValueChange& evt);
  bool OnPlayerDead(const struct LMEvent_PlayerDead& evt);
  bool OnPlayerRevive(const struct LMEvent_PlayerRevive& evt);
  bool OnShieldValueChange(const struct LMEvent_ShieldValueChange& evt);
  bool OnCumulateStateChange(const struct LMEvent_CumulateStateChange& evt);
  bool OnCumulateNumChange(const struct LMEvent_CumulateNumChange& evt);
  bool OnCumulateWeaponChange(const struct LMEvent_CumulateWeaponChange& evt);
  bool OnShowBuffTip(const struct LMEvent_OnBuffShowTip& evt);
  bool OnContinousFoodBuffAdd(const struct LMEvent_OnContinousFoodBuffAdd& evt);
  bool OnContinousFoodBuffRemove(const struct LMEvent_OnContinousFoodBuffRemove& evt);
  bool OnGotoNextMap(const struct LMEvent_GotoNextMap& evt);
  bool OnWeaponPartErr(const struct LMEvent_WeaponPartErr& evt);
  bool OnBattleGuideStep(const struct LMEvent_BattleGuideStep& evt);
  bool OnCamFocusEntity(const struct LMEvent_CamFocusEntity& evt);
  bool OnCamZoomEntity(const struct LMEvent_CamZoomEntity& evt);
  bool OnCamZoomFinish(const struct LMEvent_CamFinishZoomEntity& evt);
  bool OnPlayCameraShake(const struct LMEvent_PlayCameraShake& evt);
  bool OnPlaySound(const struct LMEvent_L2M_PlaySound& evt);
  bool OnStopSound(const struct LMEvent_L2M_StopSound& evt);
  bool Achievement(const struct LMEvent_AppearAchievement& evt);
  bool SendNotification(const struct LMEvent_SendNotification& evt);
  bool OnShowLoading(const struct LMEvent_ShowLoading& evt);
  bool OnSetPanelShow(const struct LMEvent_L2M_SetPanelShow& evt);
  bool OnIntensify(const struct LMEvent_OnIntenify& evt);
  bool OnFloatTip(const struct LMEvent_FloatTip& evt);

  // m_battle_life.cpp: how a battle begins and ends, and its server
  static std::span<const Row> LifeRows();
  bool OnReciveUDPPacket(const struct NMEvent_UDPPacket& evt);
  bool OnReciveUDPOffLine(const struct NMEvent_UDPOffLine& evt);
  bool OnGameQuitLobbySuc(const struct LMEvent_Game_QuitLobby_Suc& evt);
  bool OnGameQuitSuc(const struct LMEvent_Game_Quit_Suc& evt);
  bool OnGameOver(const struct LMEvent_OnGameOver& evt);
  bool PropPickUp(const struct LMEvent_PropPick& evt);
  bool BattleUpdate(const struct LMEvent_OnBattleInited& evt);
  bool OnLobbyInited(const struct LMEvent_OnLobbyInited& evt);
  bool SendUdpSyncData(const struct LMEvent_SendUdpSyncData& evt);
  bool Callback(const struct LMEvent_Callback& evt);

  // m_battle_town.cpp: the town, and what a world reports to its features
  static std::span<const Row> TownRows();
  bool OnChangeBagItem(const struct LMEvent_ChangeBagItem& evt);
  bool OnEggForBag(const struct LMEvent_EggForBag& evt);
  bool OnShowAdPopPanel(const struct LMEvent_ShowAdPopPanel& evt);
  bool OnOpenUseItem_Panel(const struct LMEvent_OpenUseItem_Panel& evt);
  bool OnUpdateItemWear(const struct LMEvent_UpdateItemWear& evt);
  bool OnReportKill(const struct LMEvent_ReportKill& evt);
  bool OnWeaponsChanged(const struct LMEvent_WeaponsChanged& evt);
  bool OnButtonHolder(const struct LMEvent_ButtonHolder& evt);
  bool OnChangeEcoMonsterUI(const struct LMEvent_ChangeEcoMonsterUI& evt);
  bool LobbyObjFly(const struct LMEvent_MoveLobbyObj& evt);
  bool LobbyOnWorkShopPlayAniFinish(const struct LMEvent_OnWorkShopPlayAniFinish& evt);
  bool OnWorkShopMakAniFinish(const struct LMEvent_OnWorkShopMakAniFinish& evt);
};

// Tells the battle's screen of gold, after the battle node has had the event.
class MUISys : public BridgeListener<MUISys, X2MBridge> {
 public:
  static std::span<const Row> Handlers();

 private:
  bool OnBattleGoldChange(const struct LMEvent_Battle_GetGold& evt);
};
