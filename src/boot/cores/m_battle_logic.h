// The main thread's half of the battle and of the lobby: what the logic wants shown, played or sent.
//
// Each subject has a source with a row for each of its events.
#pragma once

#include "shell/nodes/bridge_listener.h"

class MBattleLogic : public BridgeListener<MBattleLogic, X2MBridge> {
 public:
  static std::span<const Row> Handlers();

 private:
  // m_battle_views.cpp: views, animations and effects
  static std::span<const Row> ViewRows();
  void OnBindView(const struct LMEvent_BindView& evt);
  void OnSetAniObj(const struct LMEvent_SetAniObj& evt);
  void OnUnBindView(const struct LMEvent_UnBindView& evt);
  void OnMapChangeTheme(const struct LMEvent_MapChangeTheme& evt);
  bool OnCreateFloorTile(const struct LMEvent_CreateFloorTile& evt);
  void OnRemoveFloorTile(const struct LMEvent_RemoveFloorTile& evt);
  bool OnPlayMechanismEffect(const struct LMEvent_PlayMechanismEffect& evt);
  void OnBindEffView(const struct LMEvent_BindEffView& evt);
  void OnUnBindEffView(const struct LMEvent_UnBindEffView& evt);
  void OnResetTrailRenderer(const struct LMEvent_ResetTrailRenderer& evt);
  void OnLaserViewUpdate(const struct LMEvent_LaserViewUpdate& evt);
  void OnLaserViewScaleUpdate(const struct LMEvent_LaserViewScaleUpdate& evt);
  void OnBulletHitDelay(const struct LMEvent_BulletHitDelay& evt);
  bool OnBoss150007Shield(const struct LMEvent_Boss150007Shield& evt);
  void OnUnBindViewCustom(const struct LMEvent_UnBindViewCustom& evt);
  void OnEntityBeHit(const struct LMEvent_EnityBeHit& evt);
  void OnBodyAddElem(const struct LMEvent_BodyAddElem& evt);
  void OnBodyChangeShader(const struct LMEvent_BodyChangeShader& evt);
  void OnStartEffectShine(const struct LMEvent_StartEffectShine& evt);
  void OnEndEffectShine(const struct LMEvent_EndEffectShine& evt);
  bool OnStartInvisible(const struct LMEvent_StartInvisible& evt);
  bool OnResumeVisible(const struct LMEvent_ResumeVisible& evt);
  void OnChangeWeaponView(const struct LMEvent_ChangeWeaponView& evt);
  void OnChangeWeaponScale(const struct LMEvent_ChangeWeaponScale& evt);
  void PlayActiveDisableEff(const struct LMEvent_PlayWeaponActiveDisableEff& evt);
  void DestroyActiveFxOnDisableEff(const struct LMEvent_DestroyActiveFxOnDisableEff& evt);
  void OnPlayEffByID(const struct LMEvent_PlayEffByID& evt);
  void OnPlayEffByPath(const struct LMEvent_PlayEffByPath& evt);
  void OnEntityPlayEff(const struct LMEvent_EntityPlayEff& evt);
  bool EarlyWarning(const struct LMEvent_Warning& evt);
  bool SetLinePevSize(const struct LMEvent_SetLinePevSize& evt);
  void OnDrawRay(const struct LMEvent_DrawRay& evt);
  void OnDrawLine(const struct LMEvent_DrawLine& evt);
  void OnViewSetActive(const struct LMEvent_ViewSetActive& evt);
  void OnForceToUpdateViewTransform(const struct LMEvent_ForceToUpdateViewTransform& evt);
  void OnViewSetScale(const struct LMEvent_ViewSetScale& evt);
  bool OnSyncPos(const struct LMEvent_SyncPos& evt);
  void OnAddFollowEntity(const struct LMEvent_AddFollowEntity& evt);
  void OnLeaveFollowEntity(const struct LMEvent_LeaveFollowEntity& evt);
  void OnAniPlay(const struct LMEvent_AniPlay& evt);
  void OnAniStop(const struct LMEvent_AniStop& evt);
  void OnAniSample(const struct LMEvent_AniSample& evt);
  void OnAniSetSpeed(const struct LMEvent_AniSetSpeed& evt);
  void OnSetClipTime(const struct LMEvent_SetClipTime& evt);
  void OnPreloadBullets(const struct LMEvent_PreloadBullets& evt);
  void OnUnUseBullets(const struct LMEvent_UnUseBullets& evt);

  // m_battle_screen.cpp: the HUD, the camera, sounds and windows
  static std::span<const Row> ScreenRows();
  void OnShowTransforWeaponBtn(const struct LMEvent_ChangeTransforWeaponView& evt);
  void OnChangeWeaponCostMpView(const struct LMEvent_ChangeWeaponCostMpView& evt);
  void OnChangeWeaponPart(const struct LMEvent_ChangeWeaponPart& evt);
  void OnSkillBtnChangeState(const struct LMEvent_SkillBtnChangeState& evt);
  void OnRoomStageChange(const struct LMEvent_RoomStateChange& evt);
  void OnChangeActiveSkill(const struct LMEvent_ChangeActiveSkill& evt);
  void OnSkillCDStart(const struct LMEvent_SkillCDStart& evt);
  void OnSkillStart(const struct LMEvent_SkillStart& evt);
  bool OnLevelUp(const struct LMEvent_ShowChoose& evt);
  bool OnExpAdd(const struct LMEvent_UpdateExpAdd& evt);
  void OnBuffAdd(const struct LMEvent_OnBuffAdd& evt);
  void OnBuffRemove(const struct LMEvent_OnBuffRemove& evt);
  void OnGoldValueChange(const struct LMEvent_Battle_GetGold& evt);
  void OnEnityMaxHpChange(const struct LMEvent_EnityMaxHpChange& evt);
  void OnHpValueChange(const struct LMEvent_HpValueChange& evt);
  void OnMPValueChange(const struct LMEvent_MPValueChange& evt);
  void OnPlayerDead(const struct LMEvent_PlayerDead& evt);
  void OnPlayerRevive(const struct LMEvent_PlayerRevive& evt);
  void OnShieldValueChange(const struct LMEvent_ShieldValueChange& evt);
  void OnCumulateStateChange(const struct LMEvent_CumulateStateChange& evt);
  void OnCumulateNumChange(const struct LMEvent_CumulateNumChange& evt);
  void OnCumulateWeaponChange(const struct LMEvent_CumulateWeaponChange& evt);
  bool OnShowBuffTip(const struct LMEvent_OnBuffShowTip& evt);
  bool OnContinousFoodBuffAdd(const struct LMEvent_OnContinousFoodBuffAdd& evt);
  bool OnContinousFoodBuffRemove(const struct LMEvent_OnContinousFoodBuffRemove& evt);
  void OnGotoNextMap(const struct LMEvent_GotoNextMap& evt);
  void OnWeaponPartErr(const struct LMEvent_WeaponPartErr& evt);
  bool OnBattleGuideStep(const struct LMEvent_BattleGuideStep& evt);
  void OnCamFocusEntity(const struct LMEvent_CamFocusEntity& evt);
  void OnCamZoomEntity(const struct LMEvent_CamZoomEntity& evt);
  void OnCamZoomFinish(const struct LMEvent_CamFinishZoomEntity& evt);
  bool OnPlayCameraShake(const struct LMEvent_PlayCameraShake& evt);
  bool OnPlaySound(const struct LMEvent_L2M_PlaySound& evt);
  bool OnStopSound(const struct LMEvent_L2M_StopSound& evt);
  bool Achievement(const struct LMEvent_AppearAchievement& evt);
  bool SendNotification(const struct LMEvent_SendNotification& evt);
  bool OnShowLoading(const struct LMEvent_ShowLoading& evt);
  bool OnSetPanelShow(const struct LMEvent_L2M_SetPanelShow& evt);
  void OnIntensify(const struct LMEvent_OnIntenify& evt);
  bool OnFloatTip(const struct LMEvent_FloatTip& evt);

  // m_battle_life.cpp: how a battle begins and ends, and its server
  static std::span<const Row> LifeRows();
  bool OnReciveUDPPacket(const struct NMEvent_UDPPacket& evt);
  bool OnReciveUDPOffLine(const struct NMEvent_UDPOffLine& evt);
  void OnGameQuitLobbySuc(const struct LMEvent_Game_QuitLobby_Suc& evt);
  void OnGameQuitSuc(const struct LMEvent_Game_Quit_Suc& evt);
  void OnGameOver(const struct LMEvent_OnGameOver& evt);
  bool PropPickUp(const struct LMEvent_PropPick& evt);
  bool BattleUpdate(const struct LMEvent_OnBattleInited& evt);
  bool OnLobbyInited(const struct LMEvent_OnLobbyInited& evt);
  bool SendUdpSyncData(const struct LMEvent_SendUdpSyncData& evt);
  bool Callback(const struct LMEvent_Callback& evt);
  int askedInSilence = 0;  // whether he leaves: until the battle server is heard again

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
  void OnBattleGoldChange(const struct LMEvent_Battle_GetGold& evt);
};
