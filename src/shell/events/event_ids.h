// The keys of all events between the cores. M2L_ is main to logic, L2M_ logic to main and so on, but only as a name:
// the bridge that an event is posted to decides where it goes.
#pragma once

// clang-format off
enum class eFakeEventIdDefs {
  // 1
  LogToMarl = 1, NumAccumForDemo1, NumAccumForDemo2, DisplayNumToUIForDemo2, ShowDisplayUIForDemo2,
  // Only LogToMarl has a number of its own; each later name is one more than the name before it,
  // so M2N_SendData is 10. A name put in between would move all the names after it.
  ServerGoOneFrameForDemo3, M2N_StartUDPConnect, M2N_StopUDP, M2N_DisConnect, M2N_SendData,
  // 11
  N2M_UDPPacket, N2M_UDPOffline, M2L_GameMgrAwake, M2L_GameQuitLobby, M2L_InputUpdate, M2L_EntityOnBind,
  // The small numbers above the rows tell where each group of ten begins. Counting from 11 gives
  // M2L_GameMgrAwake 13 and M2L_ChangeAttribute 20, the same numbers that battle.h writes out. An
  // insertion before them would break that match.
  M2L_AnimatorOnBind, M2L_AddSkill, M2L_AddBuff, M2L_ChangeAttribute,
  // 21
  M2L_RewardItem, M2L_GamePause, M2L_GameQuit, M2L_SetAniObjOver, M2L_DisableOprate, M2L_CreateEntity,
  M2L_TransmitData, M2L_ChangeRoleInfo, M2L_OnRecvUdpSyncData, M2L_EcoMonster_Feed,
  // 31
  M2L_EcoMonster_Docile, M2L_UserTaskInfoUpdate, M2L_RemoveNpcEntity, M2L_ReleaseNPC, M2L_TumeimeiDispatchTour,
  // The spelling of a name has to be kept at each use: this is DiQShop, but the matching key to
  // the main core is L2M_DiQoShopRefresh.
  M2L_TumeimeiStartToTour, M2L_DiQShopOperateState, M2L_NpcComeBackFromTour, M2L_NpcInfoUpdate, M2L_NpcTalkEnd,
  // 41
  M2L_PlayerPosDelta, M2L_EntityBirth, L2M_BindView, L2M_BindAnimator, L2M_CreateFloorTile, L2M_RemoveFloorTile,
  // M2L_PlayerPosDelta is 41 and L2M_PlayerPosDelta is 92. The two directions have different keys
  // and different structs, so a listener of one doesn't hear the other.
  L2M_SetAniObj, L2M_UnBindView, L2M_EntityBeHit, L2M_SetDoorState,
  // 51
  L2M_BindEffView, L2M_ViewSetActive, L2M_ForceToUpdateViewTransform, L2M_ViewSetScale, L2M_ResetTrailRenderer,
  L2M_AniPlay, L2M_AniStop, L2M_AniSample, L2M_AniSetSpeed, L2M_SetClipTime,
  // 61
  L2M_CreateDebugView, L2M_DisposeDebugView, L2M_UnBindEffView, L2M_ChangeWeaponView, L2M_ChangeTransforWeaponView,
  L2M_ChangeWeaponCostMpView, L2M_ChangeWeaponPart, L2M_PlayWeaponActiveDisableEff, L2M_DestroyActiveFxOnDisableEff,
  L2M_ChangeWeaponScale,
  // 71
  L2M_ExpAdd, L2M_ShowChooseSkill, L2M_OnBuffAdd, L2M_OnBuffRemove, L2M_GameQuitLobbySuc, L2M_GameQuitSuc,
  L2M_Map_ChangeTrapState, L2M_Battle_GetGold, L2M_InitSkillRandom, L2M_WeaponPartErrTip,
  // 81
  L2M_MaxHpChange, L2M_StartEffectShine, L2M_EndEffectShine, L2M_PlayEffByID, L2M_PlayEffByPath, L2M_EntityPlayEff,
  L2M_BodyAddElem, L2M_SkillBtnChangeState, L2M_SkillBtnPressTip, L2M_PlayerRevive,
  // 91
  L2M_PlayerDead, L2M_PlayerPosDelta, L2M_GoodBreakStateChange, L2M_MapItemShowName, L2M_MapRelationData,
  L2M_MiniMapState, L2M_MapChangeTheme, L2M_ChangeWeaponType, L2M_BodyChangeShader, L2M_RoomStateChange,
  // 101
  L2M_GotoNextMap, L2M_OnGameOver, L2M_PropPickUp, M2L_PropPickUp, M2L_PropDiscard, L2M_HpValueChange,
  // Picking up an item has a key for each direction, 103 to the main core and 104 to the logic
  // core. Dropping one has a key to the logic core, 105.
  L2M_MPValueChange, L2M_ShieldValueChange, L2M_DrawRay, L2M_DrawLine,
  // 111
  L2M_LaserViewUpdate, L2M_LaserViewScaleUpdate, L2M_Intensify, L2M_UnBindViewCustom, L2M_OnPlayerOprate,
  L2M_OnTransmitData, L2M_OnBattleInited, L2M_OnLobbyInited, L2M_AddFollowEntity, L2M_LeaveFollowEntity,
  // 121
  L2M_AddActiveSkill, L2M_CumulateStateChange, L2M_CumulateNumChange, L2M_CumulateWeaponChange, L2M_SetLinePevSize,
  L2M_SendUdpSyncData, L2M_BattleGuideStep, L2M_CamFocusEntity, L2M_CamZoomEntity, L2M_CamFinishZoomEntity,
  // 131
  L2M_ShowBossHP, L2M_BossHPChange, L2MAchievementDot, Earlywarning, SendNotification, L2M_Callback, L2M_SkillCDStart,
  // do.cpp posts L2M_Callback to both bridges, so this one key serves both directions.
  L2M_SkillStart, L2M_SkillPlayAni, L2M_PreloadBullets,
  // 141
  L2M_UnUseBullets, L2M_BulletHitDelay, L2M_NPCHintStateChange, L2M_NPCShowTalk, M2L_PropShopCreate,
  L2M_DiQoShopRefresh, L2M_UpdateItemWear, L2M_DailyBoxOpen, L2M_NPCInfoChange, L2M_BuffShowTip,
  // 151
  L2M_AddAssistToRoom, L2M_AddAssistToRoom_Succ, L2M_OpenUseItem_Panel, L2M_ShowLoading, M2L_AddFoodBuff,
  // These two food buff keys begin with M2L_, but events.h lists their structs among those for the
  // main core.
  M2L_OnContinousFoodBuffAdd, M2L_OnContinousFoodBuffRemove, L2M_LobbyObjFly, L2M_OnWorkShopPlayAniFinish,
  L2M_ChangeEcoMonsterUI,
  // 161
  L2M_OnWorkShopMakAniFinish, L2M_PlayCameraShake, L2M_SetPanelShow, L2M_PlaySound, L2M_StopSound,
  // L2M_CreateNPCView is the key of two structs in events.h, one for each bridge.
  M2L_TaskStateToCurNPC, M2L_HideNPC, M2L_BattleUpdateNPCTaskInfo, M2L_PropCreate, L2M_CreateNPCView,
  // 171
  L2M_PlayMechanismEffect, L2M_CreateWeapon2Platform, L2M_Boss150007Shield, L2M_StartInvisible, L2M_ResumeVisible,
  // The last name is 180. A new name in this list belongs after it, where it changes no other
  // number.
  L2M_FloatTip, L2M_SyncPos, M2L_AloneRevive, L2M_ShowAdPopPanel, M2L_OnAdPopOptStatusCallBack
};
// clang-format on
using EventId = eFakeEventIdDefs;
