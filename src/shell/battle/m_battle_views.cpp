#include "shell/battle/m_battle_logic.h"

#include "battle/entity/player.h"
#include "battle/skill/area_effects.h"
#include "lobby/team/battle_module.h"
#include "shell/events/views.h"
#include "view/entity_views.h"
#include "view/marl_game_view_mgr.h"

using namespace EventId;

std::span<const MBattleLogic::Row> MBattleLogic::ViewRows() {
  static constexpr Row rows[] = {
      On<&MBattleLogic::OnBindView>(),
      {L2M_CreateFloorTile, none, done},
      {L2M_RemoveFloorTile, none, goesOn},
      On<&MBattleLogic::OnSetAniObj>(),
      On<&MBattleLogic::OnUnBindView>(),
      {L2M_EntityBeHit, none, goesOn},
      On<&MBattleLogic::OnBindEffView>(),
      {L2M_ViewSetActive, none, goesOn},
      {L2M_ForceToUpdateViewTransform, none, goesOn},
      {L2M_ViewSetScale, none, goesOn},
      {L2M_ResetTrailRenderer, none, goesOn},
      {L2M_AniPlay, none, goesOn},
      {L2M_AniStop, none, goesOn},
      {L2M_AniSample, none, goesOn},
      {L2M_AniSetSpeed, none, goesOn},
      {L2M_SetClipTime, none, goesOn},
      {L2M_CreateDebugView, none, goesOn},
      {L2M_DisposeDebugView, none, goesOn},
      On<&MBattleLogic::OnUnBindEffView>(),
      {L2M_ChangeWeaponView, none, goesOn},
      {L2M_PlayWeaponActiveDisableEff, none, goesOn},
      {L2M_DestroyActiveFxOnDisableEff, none, goesOn},
      {L2M_ChangeWeaponScale, none, goesOn},
      {L2M_PlayEffByID, none, goesOn},
      {L2M_PlayEffByPath, none, goesOn},
      {L2M_EntityPlayEff, none, goesOn},
      {L2M_BodyAddElem, none, goesOn},
      {L2M_BodyChangeShader, none, goesOn},
      {L2M_DrawRay, none, goesOn},
      {L2M_DrawLine, none, goesOn},
      {L2M_LaserViewUpdate, none, goesOn},
      {L2M_LaserViewScaleUpdate, none, goesOn},
      On<&MBattleLogic::OnUnBindViewCustom>(),
      {L2M_AddFollowEntity, none, goesOn},
      {L2M_LeaveFollowEntity, none, goesOn},
      {L2M_SetLinePevSize, none, done},
      {Earlywarning, none, done},
      {L2M_PreloadBullets, none, goesOn},
      {L2M_UnUseBullets, none, goesOn},
      {L2M_BulletHitDelay, none, goesOn},
      {L2M_PlayMechanismEffect, none, done},
      {L2M_Boss150007Shield, none, done},
      {L2M_StartInvisible, none, done},
      {L2M_ResumeVisible, none, done},
      {L2M_SyncPos, none, done},
  };
  return rows;
}

bool MBattleLogic::OnBindView(const LMEvent_BindView& evt) {
  if (evt.Entity) MarlGameViewMgr::Get().BindView(evt.Entity);
  return false;
}

// The animator's own reference to its view is the logic's; the scene knows it, too.
bool MBattleLogic::OnSetAniObj(const LMEvent_SetAniObj& evt) {
  const BaseEntityView* const view = evt.EntSelf ? MarlGameViewMgr::Get().ViewOf(evt.EntSelf->ID) : nullptr;
  if (IAnimatorView* const animator = view ? view->GetNode().Get<IAnimatorView>() : nullptr) {
    animator->ManualSetAniObj(evt.Mask);
  }
  const auto* const hero = dynamic_cast<const Player*>(evt.EntSelf.Get());
  if (hero && hero->IsSelf && Battle_Module::IsTeamMode()) Battle_Module::GetModule().SendRUdpLoadingProgressReq(100);
  return false;
}

bool MBattleLogic::OnUnBindView(const LMEvent_UnBindView& evt) {
  if (evt.BaseEntView && evt.BaseEntView->Alive()) evt.BaseEntView->UnbindView();
  MarlGameViewMgr::Get().UnBindViewByID(evt.EntityID);
  return false;
}

bool MBattleLogic::OnBindEffView(const LMEvent_BindEffView& evt) {
  MarlGameViewMgr::Get().BindEffView(evt.Entity, evt.EffPath);
  return false;
}

bool MBattleLogic::OnUnBindEffView(const LMEvent_UnBindEffView& evt) {
  MarlGameViewMgr::Get().UnBindViewByID(evt.Entity->ID);
  return false;
}

bool MBattleLogic::OnUnBindViewCustom(const LMEvent_UnBindViewCustom& evt) {
  MarlGameViewMgr::Get().UnBindViewByID(evt.Entity->ID);
  return false;
}
