/*
 * Keeps the scene's views in step with the logic's entities: binds and unbinds them, moves and
 * scales them, attaches them to each other and plays their clips. ViewRows() ties the events to
 * these methods. Events can arrive after their view has gone, so most methods first pass it
 * through AliveOne and do nothing if it is no longer there. Positions, rotations and scales go
 * through ToScene on the way from the logic to the scene. Apart from OnSyncPos, the methods return
 * false and let the event go on.
 */
#include "shell/battle/m_battle_logic.h"

#include "battle/entity/player.h"
#include "battle/skill/area_effects.h"
#include "lobby/team/battle_module.h"
#include "shell/events/views.h"
#include "view/animator_view.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"
#include "view/model_mask.h"
#include "view/to_scene.h"

using namespace EventId;

std::span<const MBattleLogic::Row> MBattleLogic::ViewRows() {
  // Rows with none have no method, and their last field is the answer: done ends the event, goesOn
  // passes it to the next listener.
  static constexpr Row rows[] = {
      On<&MBattleLogic::OnBindView>(),
      {L2M_CreateFloorTile, none, done},
      {L2M_RemoveFloorTile, none, goesOn},
      On<&MBattleLogic::OnSetAniObj>(),
      On<&MBattleLogic::OnUnBindView>(),
      {L2M_EntityBeHit, none, goesOn},
      On<&MBattleLogic::OnBindEffView>(),
      On<&MBattleLogic::OnViewSetActive>(),
      On<&MBattleLogic::OnForceToUpdateViewTransform>(),
      On<&MBattleLogic::OnViewSetScale>(),
      {L2M_ResetTrailRenderer, none, goesOn},
      On<&MBattleLogic::OnAniPlay>(),
      On<&MBattleLogic::OnAniStop>(),
      On<&MBattleLogic::OnAniSample>(),
      On<&MBattleLogic::OnAniSetSpeed>(),
      On<&MBattleLogic::OnSetClipTime>(),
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
      On<&MBattleLogic::OnAddFollowEntity>(),
      On<&MBattleLogic::OnLeaveFollowEntity>(),
      {L2M_SetLinePevSize, none, done},
      {Earlywarning, none, done},
      On<&MBattleLogic::OnPreloadBullets>(),
      On<&MBattleLogic::OnUnUseBullets>(),
      {L2M_BulletHitDelay, none, goesOn},
      {L2M_PlayMechanismEffect, none, done},
      {L2M_Boss150007Shield, none, done},
      {L2M_StartInvisible, none, done},
      {L2M_ResumeVisible, none, done},
      On<&MBattleLogic::OnSyncPos>(),
  };
  return rows;
}

static MarlGameViewMgr& Views() { return MarlGameViewMgr::Get(); }

// --- entities get their views and lose them

bool MBattleLogic::OnBindView(const LMEvent_BindView& evt) {
  // An event without an entity binds nothing.
  if (evt.Entity) Views().BindView(evt.Entity);
  return false;
}

// The animator's own reference to its view is the logic's; the scene knows it, too.
bool MBattleLogic::OnSetAniObj(const LMEvent_SetAniObj& evt) {
  const BaseEntityView* const view = evt.EntSelf ? Views().ViewOf(evt.EntSelf->ID) : nullptr;
  if (IAnimatorView* const animator = view ? view->GetNode().Get<IAnimatorView>() : nullptr) {
    // Without a mask the animator is still called, with null, and so gets no body.
    animator->ManualSetAniObj(evt.Mask ? evt.Mask->AnimatorBodyObj.Get() : nullptr);
  }
  const auto* const hero = dynamic_cast<const Player*>(evt.EntSelf.Get());
  // Reports this device's loading as complete to the team. The cast gives null for other entities
  // and for none, so those report nothing.
  if (hero && hero->IsSelf && Battle_Module::IsTeamMode()) Battle_Module::GetModule().SendRUdpLoadingProgressReq(100);
  return false;
}

// By now a pooled view may show somebody else.
bool MBattleLogic::OnUnBindView(const LMEvent_UnBindView& evt) {
  BaseEntityView* const view = evt.BaseEntView.Get();
  if (view && view->Alive() && view->EntID == evt.EntityID) view->UnbindView();
  // Done even if the view has gone or changed hands. Say a view was bound to entity 7 and now
  // shows 9: an event for 7 leaves the view alone, and only the id 7 is released.
  Views().UnBindViewByID(evt.EntityID);
  return false;
}

bool MBattleLogic::OnUnBindViewCustom(const LMEvent_UnBindViewCustom& evt) {
  // Works on the view in the event and leaves the manager's entry for the id alone. The entity is
  // read only once the view is known to be alive, and must then be set.
  if (evt.View && evt.View->Alive() && evt.View->EntID == evt.Entity->ID) evt.View->UnbindView();
  return false;
}

bool MBattleLogic::OnBindEffView(const LMEvent_BindEffView& evt) {
  // The effect's scale is converted for the scene; CallerID goes along as it is.
  Views().BindEffView(evt.Entity, evt.EffPath, ToScene(evt.EffScale), evt.CallerID);
  return false;
}

bool MBattleLogic::OnUnBindEffView(const LMEvent_UnBindEffView& evt) {
  // Effects are released by the ID of their own entity, which the event must bring.
  Views().UnbindEffView(evt.Entity->ID);
  return false;
}

// --- where views are, and who sticks to whom

template <class View>
static View* AliveOne(const Ref<View>& view) {
  // A reference can still hold a view that is no longer alive, so a test for null is not enough.
  // Both cases give null, which leaves the callers a single check. The pointer is meant for use at
  // once, not for keeping.
  return view && view->Alive() ? view.Get() : nullptr;
}

bool MBattleLogic::OnViewSetActive(const LMEvent_ViewSetActive& evt) {
  if (auto* const view = AliveOne(evt.View)) view->SetActive(evt.Active);
  return false;
}

bool MBattleLogic::OnForceToUpdateViewTransform(const LMEvent_ForceToUpdateViewTransform& evt) {
  auto* const view = AliveOne(evt.View);
  if (!view) return false;
  Node& node = view->GetNode();
  // Position and rotation are given in world space, the scale in local space. SetWorld takes a
  // whole placement, so it gets the present world scale, and the local scale is written
  // afterwards; the other way round, SetWorld could change it again.
  node.SetWorld({ToScene(evt.position), ToScene(evt.rotation), node.World().scale});
  node.local.scale = ToScene(evt.localScale);
  return false;
}

bool MBattleLogic::OnViewSetScale(const LMEvent_ViewSetScale& evt) {
  auto* const view = AliveOne(evt.View);
  if (!view) return false;
  // Either one scale per axis or a single one for all, which comes as a fixed-point number and is
  // turned into a float.
  if (evt.useVector)
    view->SetScale(ToScene(evt.ScaleVec));
  else
    view->SetScale(evt.Scale.ToFloat());
  return false;
}

bool MBattleLogic::OnSyncPos(const LMEvent_SyncPos& evt) {
  // Ends here, unlike the other methods of this table.
  if (auto* const view = AliveOne(evt.View)) view->SyncView();
  return true;
}

bool MBattleLogic::OnAddFollowEntity(const LMEvent_AddFollowEntity& evt) {
  auto* const follower = AliveOne(evt.ViewFollow);
  // A living host takes the follower, which may be null here if it has gone. Without a host the
  // follower is told that it is attached to nothing. If both are gone, nothing happens.
  if (auto* const host = AliveOne(evt.ViewRoot))
    host->OnAddFollowEntity(follower);
  else if (follower)
    follower->OnAttachToEntity(nullptr);
  return false;
}

bool MBattleLogic::OnLeaveFollowEntity(const LMEvent_LeaveFollowEntity& evt) {
  // Only the follower is needed to part the two, so this works after the host has gone.
  if (auto* const view = AliveOne(evt.ViewFollow)) view->OnLeaveFollowEntity();
  return false;
}

// --- clips

bool MBattleLogic::OnAniPlay(const LMEvent_AniPlay& evt) {
  // The clip is chosen by name, and FadeLen is passed on with it. OnAniStop takes the same pair.
  if (auto* const view = AliveOne(evt.View)) view->Play(evt.AniName, evt.FadeLen);
  return false;
}

bool MBattleLogic::OnAniStop(const LMEvent_AniStop& evt) {
  if (auto* const view = AliveOne(evt.View)) view->Stop(evt.AniName, evt.FadeLen);
  return false;
}

bool MBattleLogic::OnAniSample(const LMEvent_AniSample& evt) {
  // Takes a time but no clip name, so the view itself has to know which clip is meant.
  if (auto* const view = AliveOne(evt.View)) view->Sample(evt.Time);
  return false;
}

bool MBattleLogic::OnAniSetSpeed(const LMEvent_AniSetSpeed& evt) {
  // The speed belongs to the named clip, not to the view as a whole.
  if (auto* const view = AliveOne(evt.View)) view->SetSpeed(evt.AniName, evt.Speed);
  return false;
}

bool MBattleLogic::OnSetClipTime(const LMEvent_SetClipTime& evt) {
  // Sets the time of a named clip, where OnAniSample names none.
  if (auto* const view = AliveOne(evt.View)) view->SetClipTime(evt.ClipName, evt.Time);
  return false;
}

// --- what is ready before it is needed

bool MBattleLogic::OnPreloadBullets(const LMEvent_PreloadBullets& evt) {
  // Hands the whole list to the effect cache, so that loading need not wait for the first shot.
  Views().EffectCache().PreloadBullets(evt.BulletIDs);
  return false;
}

bool MBattleLogic::OnUnUseBullets(const LMEvent_UnUseBullets& evt) {
  // The counterpart of OnPreloadBullets: tells the same cache which bullets are no longer used.
  Views().EffectCache().UnUseBullets(evt.BulletIDs);
  return false;
}
