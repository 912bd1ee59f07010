// Handles other cores' events on the main core: those that change views, animations and effects.
#include "boot/cores/m_battle_logic.h"

#include "battle/entity/player.h"
#include "battle/objects/theme_hazards.h"
#include "battle/skill/area_effects.h"
#include "battle/weapon/weapon_normal.h"
#include "lobby/team/battle_module.h"
#include "platform/engine/overlay.h"
#include "platform/engine/renderer.h"
#include "platform/text.h"
#include "run/hud/dps.h"
#include "shell/events/effects.h"
#include "shell/events/views.h"
#include "ui/framework/ui_frame.h"
#include "view/animator_view.h"
#include "view/bullets/effect_views.h"
#include "view/bullets/laser_views.h"
#include "view/creatures/creature_views.h"
#include "view/hero/player_view.h"
#include "view/marl_game_view_mgr.h"
#include "view/objects/mechanism_views.h"
#include "view/to_scene.h"

// Carries out on the main core what the logic wants to see: it binds views to entities, moves,
// scales and attaches them, and starts their effects and animation clips. Events name their target
// either by a reference to a view or by an entity, whose ID is looked up in MarlGameViewMgr. A
// referenced view may have been destroyed before the event is handled, so handlers check it first,
// mostly through AliveOrNull or AliveAs, and skip the step if it is gone. Positions, rotations and
// fixed-point numbers of the logic are converted with ToScene or ToFloat on the way. ViewHandlers
// at the end registers the handlers for MBattleLogic.
static MarlGameViewMgr& Views() { return MarlGameViewMgr::Get(); }

// --- entities get their views and lose them

static void OnBindView(const LMEvent_BindView& evt) {
  if (evt.Entity) Views().BindView(evt.Entity);
}

// Connects the figure's body with its animator. If it is the own hero in a team, this device is ready for the battle,
// and reports that to the server. The animator is looked up by its scene object: the entity's reference belongs to the
// logic core.
static void OnSetAniObj(const LMEvent_SetAniObj& evt) {
  const BaseEntityView* const view = evt.EntSelf ? Views().FindView(evt.EntSelf->ID) : nullptr;
  if (IAnimatorView* const animator = view ? view->GetNode().Get<IAnimatorView>() : nullptr) {
    // ManualSetAniObj is called even if the view is no EntityView or has no Mask. It then gets
    // null as the body.
    const auto* const figure = dynamic_cast<const EntityView*>(view);
    // Mask has the parts of the figure's model.
    animator->ManualSetAniObj(figure && figure->Mask ? figure->Mask->AnimatorBodyObj.Get() : nullptr);
  }
  // This part doesn't depend on the view: the progress is reported even if no view or animator was
  // found above. Other players' heroes fail the check of IsSelf, so each device reports only for
  // itself.
  const auto* const hero = dynamic_cast<const Player*>(evt.EntSelf.Get());
  constexpr int fullyLoaded = 100;  // %
  if (hero && hero->IsSelf && Battle_Module::IsTeamMode())
    Battle_Module::GetModule().SendRUdpLoadingProgressReq(fullyLoaded);
}

// Views are reused: by now this one may show another entity.
static void OnUnBindView(const LMEvent_UnBindView& evt) {
  BaseEntityView* const view = evt.BaseEntView.Get();
  // Example: the view showed entity 7 and now shows entity 9. The late event for 7 must leave the
  // view alone, or 9 would lose its picture. The manager is still told to unbind ID 7, whatever
  // became of the view.
  if (view && view->StillExists() && view->EntID == evt.EntityID) view->UnbindView();
  Views().UnBindViewByID(evt.EntityID);
}

// Only for beams: the view gets thinner first, and then removes itself.
static void OnUnBindViewCustom(const LMEvent_UnBindViewCustom& evt) {
  // Unlike OnUnBindView, this doesn't call UnBindViewByID, since the beam is still visible while
  // it gets thinner.
  if (auto* const view = Views().FindView(evt.Entity->ID)) view->UnbindView();
}

static void OnBindEffView(const LMEvent_BindEffView& evt) {
  Views().BindEffView(evt.Entity, evt.EffPath, ToScene(evt.EffScale), evt.CallerID);
}

static void OnUnBindEffView(const LMEvent_UnBindEffView& evt) { Views().UnbindEffView(evt.Entity->ID); }

// --- rooms

static void OnMapChangeTheme(const LMEvent_MapChangeTheme& evt) { Views().ThemeID = evt.themeID; }

static void OnCreateFloorTile(const LMEvent_CreateFloorTile& evt) {
  Views().CreateFloorTile(evt.nID, ToScene(evt.Pos));
}

// The event carries no tile or position: a single call clears the floor tiles that
// OnCreateFloorTile has added one by one.
static void OnRemoveFloorTile(const LMEvent_RemoveFloorTile&) { Views().RemoveFloorTiles(); }

static void OnPlayMechanismEffect(const LMEvent_PlayMechanismEffect& evt) {
  // Only views of theme hazards can play these effects. A missing entity, a missing view and a
  // view of another kind all end in null, and the event has no effect.
  auto* const view = evt.Ent ? dynamic_cast<ThemeHazardView*>(Views().FindView(evt.Ent->ID)) : nullptr;
  if (view) view->PlayEffect(evt.path, evt.bActive, evt.duration.ToFloat());
}

// --- positions of views, and views that are attached to others

// Null: the view has been destroyed.
template <class View>
static View* AliveOrNull(const Ref<View>& view) {
  // A reference that isn't null is not enough, because the view behind it may already have been
  // destroyed. Both checks are needed, in this order.
  return view && view->StillExists() ? view.Get() : nullptr;
}
// The cast of a null pointer gives null, so one check by the caller covers an empty reference, a
// destroyed view and a view of another kind.
template <class Kind>
static Kind* AliveAs(const Ref<BaseEntityView>& view) {
  return dynamic_cast<Kind*>(AliveOrNull(view));
}

static void OnViewSetActive(const LMEvent_ViewSetActive& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->SetActive(evt.Active);
}

static void OnForceToUpdateViewTransform(const LMEvent_ForceToUpdateViewTransform& evt) {
  auto* const view = AliveOrNull(evt.View);
  if (!view) return;
  Node& node = view->GetNode();
  // Position and rotation are meant for the world, but the scale of the event is a local one.
  // SetWorldTransform wants a scale too, so it gets the present one. The local scale has to be set
  // after it, or this call could write over the new value.
  node.SetWorldTransform({ToScene(evt.position), ToScene(evt.rotation), node.WorldTransform().scale});
  node.local.scale = ToScene(evt.localScale);
}

static void OnViewSetScale(const LMEvent_ViewSetScale& evt) {
  auto* const view = AliveOrNull(evt.View);
  if (!view) return;
  // The event has two fields for the scale, and useVector tells which one counts: ScaleVec for
  // separate factors per axis, or Scale for a single factor.
  if (evt.useVector)
    view->SetScale(ToScene(evt.ScaleVec));
  else
    view->SetScale(evt.Scale.ToFloat());
}

static void OnSyncPos(const LMEvent_SyncPos& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->SyncView();
}

// An entity sticks to another one, such as an arrow to a monster. ViewRoot is the monster's view, and may be null.
static void OnAddFollowEntity(const LMEvent_AddFollowEntity& evt) {
  // The host is told even if the follower is gone, so OnAddFollowEntity can receive null. Without
  // a living host, the follower is told directly that it is attached, so it still leaves its
  // normal state.
  auto* const follower = AliveOrNull(evt.ViewFollow);
  if (auto* const host = AliveOrNull(evt.ViewRoot))
    host->OnAddFollowEntity(follower);
  else if (follower)
    follower->OnAttachToEntity();
}

static void OnLeaveFollowEntity(const LMEvent_LeaveFollowEntity& evt) {
  if (auto* const view = AliveOrNull(evt.ViewFollow)) view->OnLeaveFollowEntity();
}

// --- beams, bullets and shields

static void OnLaserViewUpdate(const LMEvent_LaserViewUpdate& evt) {
  if (auto* const view = AliveAs<LaserSegmentView>(evt.View)) view->SetSize(evt.width.ToFloat(), evt.height.ToFloat());
}

// Nothing posts this event.
static void OnLaserViewScaleUpdate(const LMEvent_LaserViewScaleUpdate& evt) {
  if (auto* const view = AliveAs<LaserSegmentView>(evt.View)) view->SetScale(evt.scale.ToFloat());
}

static void OnBulletHitDelay(const LMEvent_BulletHitDelay& evt) {
  if (auto* const view = AliveAs<BulletBaseView>(evt.View)) view->OnHitDelay();
}

static void OnResetTrailRenderer(const LMEvent_ResetTrailRenderer& evt) {
  if (auto* const view = AliveAs<EffectViewTrailRenderer>(evt.View)) view->ResetTrailRenderer();
}

// The shield of a boss was hit.
static void OnBoss150007Shield(const LMEvent_WardenShieldHit& evt) {
  if (auto* const view = AliveAs<WardenShieldView>(evt.View)) view->OnHit();
}

// --- bodies and weapons

static void OnEntityBeHit(const LMEvent_EnityBeHit& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->BeHit(evt);
  // The sign is turned for the statistics: a Num of -30 counts as 30 for PlayerUin. This happens
  // even if the view is gone, so hits on destroyed views aren't lost. A PlayerUin of 0 means that
  // there is no player to credit.
  const int damage = -evt.Num;  // Num is negative for damage
  if (evt.PlayerUin != 0) DPS_Moudle::GetModule().OnHit(evt.PlayerUin, damage);
}

static void OnBodyAddElem(const LMEvent_BodyAddElem& evt) {
  // Mask may be null on a living view, so it has its own check.
  const auto* const view = AliveOrNull(evt.view);
  if (view && view->Mask) view->Mask->AddElement(evt.elemType);
}

// The target is given by its ID and not by a reference, so there is no view to check here; the
// manager finds it. The two handlers for shining effects work in the same way.
static void OnBodyChangeShader(const LMEvent_BodyChangeShader& evt) {
  Views().BodyChangeShader(evt.ShaderType, evt.entityID);
}

static void OnStartEffectShine(const LMEvent_StartEffectShine& evt) {
  Views().StartEffectShine(evt.ID, evt.Interval.ToFloat());
}
static void OnEndEffectShine(const LMEvent_EndEffectShine& evt) { Views().EndEffectShine(evt.ID); }

static void OnStartInvisible(const LMEvent_StartInvisible& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->StartInvisible();
}

static void OnResumeVisible(const LMEvent_ResumeVisible& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->ResumeVisible();
}

static void OnChangeWeaponView(const LMEvent_ChangeWeaponView& evt) {
  auto* const view = AliveOrNull(evt.View);
  // A main weapon concerns two receivers that don't depend on each other: the view changes its
  // model if it still exists, and the HUD is told if the hero is the own one. A secondary weapon
  // changes only the view. Other weapon groups are ignored.
  if (evt.WeaponGroupType == WeaponGroupType::MainWeapon) {
    if (view) view->ChangeMainWeapon(evt.oldWeaponData, evt.weaponData);
    if (evt.IsSelf) CUIFrame::SendNotification(N::BattleUI::BATTLE_WEAPON_TYPE_SET, evt.weaponData);
  } else if (evt.WeaponGroupType == WeaponGroupType::SecondaryWeapon && view) {
    view->ChangeSecondaryWeapon(evt.oldWeaponData, evt.weaponData);
  }
}

static void OnChangeWeaponScale(const LMEvent_ChangeWeaponScale& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->ChangeWeaponScale(evt.Scale);
}

// --- effects

static void PlayActiveDisableEff(const LMEvent_PlayWeaponActiveDisableEff& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->PlayActiveDisableEffect(evt.isActive, evt.fxID);
}

// Nothing posts this event.
static void DestroyActiveFxOnDisableEff(const LMEvent_DestroyActiveFxOnDisableEff& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->DestroyActiveFxOnDisableEff();
}

static void OnPlayEffByID(const LMEvent_PlayEffByID& evt) {
  Views().EffPlay(evt.fxID, ToScene(evt.pos), ToScene(evt.rota), evt.scale.ToFloat());
}

static void OnPlayEffByPath(const LMEvent_PlayEffByPath& evt) {
  // For effects by path, the event's ExtraParam is used as the length of a beam. Options that
  // aren't named here keep their defaults.
  Views().EffPlayByPath(evt.path, ToScene(evt.pos),
                        {.rotation = ToScene(evt.rota), .beamLength = evt.ExtraParam.ToFloat()});
}

static void OnEntityPlayEff(const LMEvent_EntityPlayEff& evt) { Views().EntityPlayEff(evt); }

static void EarlyWarning(const LMEvent_Warning& evt) {
  // Earlywarning takes the view by reference, so it can't be called without a living one.
  if (const auto* const view = AliveOrNull(evt.awrning)) Views().Earlywarning(*view, evt.isTrue);
}

static void SetLinePevSize(const LMEvent_SetLinePevSize& evt) {
  const auto* const view = AliveOrNull(evt.View);
  // The path leads from the view's node to the child that draws the line. If the view, the child
  // or its sprite renderer is missing, nothing is resized. The size of the sprite is set, and not
  // the scale of the node, so children of the line aren't stretched.
  const Node* const line = view ? view->GetNode().FindChild(evt.path) : nullptr;
  if (auto* const sprite = line ? line->Get<SpriteRenderer>() : nullptr) {
    sprite->size = {evt.size.x.ToFloat(), evt.size.y.ToFloat()};
  }
}

// Only these four colours are translated. Any other ConsoleColor gives the default Color.
static Color ColorOf(ConsoleColor color) {
  switch (color) {
    case ConsoleColor::Black: return {0, 0, 0};
    case ConsoleColor::Blue: return {0, 0, 1};
    case ConsoleColor::Green: return {0, 1, 0};
    case ConsoleColor::Red: return {1, 0, 0};
    default: return {};
  }
}

// For debugging. Nothing posts this event.
static void OnDrawRay(const LMEvent_DrawRay& evt) {
  // dir is the whole way and not just a direction: from start (1, 0, 0) with dir (0, 2, 0), the
  // line ends at (1, 2, 0).
  DebugLines::Draw(ToScene(evt.start), ToScene(evt.start + evt.dir), ColorOf(evt.color), evt.duration.ToFloat());
}

// For debugging. Nothing posts this event.
static void OnDrawLine(const LMEvent_DrawLine& evt) {
  const auto text = [](TSVector v) { return Format("({0}, {1}, {2})", v.x, v.y, v.z); };
  Diagnostic::Error("draw posbegin={0}   posend={1}", text(evt.start), text(evt.end));
  DebugLines::Draw(ToScene(evt.start), ToScene(evt.end), ColorOf(evt.color), evt.duration.ToFloat());
}

// --- animation clips

// The view of a hero who fells a tree: his weapons are hidden meanwhile. Null: the clip is another one.
static EntityView* FellingHero(const std::string& clip, const Ref<BaseEntityView>& view) {
  return clip == "Fell" ? AliveAs<EntityView>(view) : nullptr;
}

static void OnAniPlay(const LMEvent_AniPlay& evt) {
  auto* const view = AliveOrNull(evt.View);
  // View is the animator and EntView the figure it belongs to. A hero can override a clip, and
  // then the requested one isn't played. Figures that aren't heroes have no such say, as the cast
  // gives null for them.
  const auto* const hero = dynamic_cast<const PlayerView*>(AliveOrNull(evt.EntView));
  if (view && !(hero && hero->OverridesClip(evt.AniName))) view->Play(evt.AniName, evt.FadeLen);
  // This is checked apart from the playing, so the weapons are hidden even if the hero overrides
  // the clip or the animator is gone.
  if (auto* const feller = FellingHero(evt.AniName, evt.EntView)) feller->ShowWeaponObj(false);
}

static void OnAniStop(const LMEvent_AniStop& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->Stop(evt.AniName, evt.FadeLen);
  // The counterpart to OnAniPlay: it shows the weapons again. Both use FellingHero, so the clips
  // that hide the weapons are the same ones that bring them back when they stop. If only one side
  // were changed, a hero could be left without visible weapons.
  if (auto* const feller = FellingHero(evt.AniName, evt.EntView)) feller->ShowWeaponObj(true);
}

static void OnAniSample(const LMEvent_AniSample& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->Sample(evt.Time);
}

static void OnAniSetSpeed(const LMEvent_AniSetSpeed& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->SetSpeed(evt.AniName, evt.Speed);
}

static void OnSetClipTime(const LMEvent_SetClipTime& evt) {
  if (auto* const view = AliveOrNull(evt.View)) view->SetClipTime(evt.ClipName, evt.Time);
}

// --- effects that are loaded before the first shot

static void OnPreloadBullets(const LMEvent_PreloadBullets& evt) { Views().EffectCache().PreloadBullets(evt.BulletIDs); }

// Takes back what OnPreloadBullets asked for, with bullet IDs of the same kind, so the cache knows
// which effects are no longer needed.
static void OnUnUseBullets(const LMEvent_UnUseBullets& evt) { Views().EffectCache().UnUseBullets(evt.BulletIDs); }

// Handlers are found through this list alone; each event type follows from the handler's
// parameter. Which of the two lists a handler stands in matters when another listener needs the
// same event, as MUISys does for the gold.
EventHandlers MBattleLogic::ViewHandlers() {
  return Handlers<OnBindView, OnSetAniObj, OnUnBindView, OnUnBindViewCustom, OnBindEffView, OnUnBindEffView,
                  OnMapChangeTheme, OnRemoveFloorTile, OnViewSetActive, OnForceToUpdateViewTransform, OnViewSetScale,
                  OnAddFollowEntity, OnLeaveFollowEntity, OnLaserViewUpdate, OnLaserViewScaleUpdate, OnBulletHitDelay,
                  OnResetTrailRenderer, OnEntityBeHit, OnBodyAddElem, OnBodyChangeShader, OnStartEffectShine,
                  OnEndEffectShine, OnChangeWeaponView, OnChangeWeaponScale, PlayActiveDisableEff,
                  DestroyActiveFxOnDisableEff, OnPlayEffByID, OnPlayEffByPath, OnEntityPlayEff, OnDrawRay, OnDrawLine,
                  OnAniPlay, OnAniStop, OnAniSample, OnAniSetSpeed, OnSetClipTime, OnPreloadBullets, OnUnUseBullets>() +
         ConsumingHandlers<OnCreateFloorTile, OnPlayMechanismEffect, OnSyncPos, OnBoss150007Shield, OnStartInvisible,
                           OnResumeVisible, EarlyWarning, SetLinePevSize>();
}
