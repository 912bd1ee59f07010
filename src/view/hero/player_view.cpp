#include "view/hero/player_view.h"

#include "battle/entity/player.h"
#include "battle/world/event_mgr.h"
#include "battle/world/game_mgr.h"
#include "core/framework/resource_mgr.h"
#include "platform/engine/engine.h"
#include "shell/app/scene_state.h"
#include "shell/events/hud.h"
#include "shell/events/rooms.h"
#include "shell/events/views.h"
#include "shell/nodes/bridges.h"
#include "ui/framework/app_panel.h"
#include "view/animator_view.h"
#include "view/hud/event_name.h"
#include "view/hud/hero_hp_slider.h"
#include "view/marl_game_view_mgr.h"
#include "view/to_scene.h"

static MarlGameViewMgr& Views() { return MarlGameViewMgr::Get(); }
static constexpr eFakeEventIdDefs eventKeys[] = {LMEvent_PlayerDead::Key, LMEvent_PlayerRevive::Key,
                                                 LMEvent_MapItemShowName::Key, L2M_PlayerPosDelta::Key};

// --- binding

void PlayerView::BindView(Ref<BaseEntity> entity) {
  if (const auto bridge = X2MBridge::Instance()) {
    for (const auto key : eventKeys) bridge->AttachListener(key, this);
  }
  OnBaseBindView(entity);
  const EntityViewState* const state = EntityState();
  if (state) PreviewPos = state->position;
  OnEntityBindView();
  MakeModel("ModelPrefab/Hero/entity" + std::to_string(entity->IDType));
  NotifyBound();
  CreateName();
  if (IsSelf) App_Panel::Instance().AddEvent(QVMonoEvent::PLAYER_INPUT_EVENT, {this, &PlayerView::OnPlayerInput});
}

void PlayerView::UnbindView() {
  if (const auto bridge = X2MBridge::Instance()) {
    for (const auto key : eventKeys) bridge->DetachListener(key, this);
  }
  DetachStick();
  if (mHeroReviveSld) mHeroReviveSld->GetNode().Destroy();
  if (mNameCtrl) ViewPool::ReturnToPool(mNameCtrl->GetNode());
  ReviveEffect.Release();
  mNameCtrl = {};
  isDead = false;
  EntityView::UnbindView();
}

// The end of a scene destroys the view without UnbindView(), but App_Panel and its events live on.
void PlayerView::OnDestroy() {
  DetachStick();
  EntityView::OnDestroy();
}

void PlayerView::DetachStick() {
  if (!App_Panel::HasInstance()) return;
  App_Panel::Instance().RemoveEvent(QVMonoEvent::PLAYER_INPUT_EVENT, {this, &PlayerView::OnPlayerInput});
}

void PlayerView::InitSlider() {
  const EntityViewState* const state = EntityState();
  isDead = false;
  if (CGameBootState::IsBattleState()) EntityView::InitSlider();
  if (HeroHpSlider* const bar = GetHpSlider()) {
    if (state) bar->SetSheidldProgress(int(state->shield));
    bar->ShowAchiHonorIcon(dynamic_cast<const Player&>(*BaseEntSelf).nMaxCupID);
  }
  const Node* const original = ResourceMgr::LoadGameObj("Prefab/UI/HeroReviveSlider");
  if (!original) return;
  auto& slider = Views().CloneToParent<HeroReviveSlider>(*original, *Views().UIRoot_Common());
  slider.Reset();
  slider.SetTarget(GetNode(), IsSelf);
  slider.GetNode().SetActive(false);
  mHeroReviveSld = &slider;
}

// Creates a label that says "revive", not the hero's name. It is hidden at first.
void PlayerView::CreateName() {
  constexpr const char* path = "Prefab/Map/Goods/Event_Name";
  const Weak<PoolLease> label = Views().ObjCache().Get(path);
  if (!label) return Diagnostic::Error("PlayerView load Prefab error:{0}", path);
  label->GetNode().SetParent(Views().UIRoot_Common());
  label->GetNode().local = {};
  mNameCtrl = &label->GetNode().Require<ObjectNameLabel>();
  mNameCtrl->Init("复活", *this);  // "revive"
  SetNameShow(false);
}

void PlayerView::SetNameShow(bool show) {
  if (mNameCtrl) mNameCtrl->GetNode().SetActive(show);
}

// --- death and revival

bool PlayerView::HandleEvent(BaseEvent& event) {
  if (event.EventKey() == LMEvent_PlayerDead::Key) return OnEventDead(event.As<LMEvent_PlayerDead>());
  if (event.EventKey() == LMEvent_PlayerRevive::Key) return OnShowRevive(event.As<LMEvent_PlayerRevive>());
  if (event.EventKey() == L2M_PlayerPosDelta::Key) return OnPlayerPosDelta(event.As<L2M_PlayerPosDelta>());
  if (event.EventKey() == LMEvent_MapItemShowName::Key) {
    const auto& name = event.As<LMEvent_MapItemShowName>();
    SetNameShow(name.entityID == EntID && name.bShow);
  }
  return eventPassedOn;
}

bool PlayerView::OnEventDead(const LMEvent_PlayerDead& evt) {
  if (evt.entityID != EntID) return eventPassedOn;
  isDead = evt.bDead;
  UpdateSliderVisibility();
  const bool canBeRevived = isDead && !evt.allDead && Views().IsTeam;
  if (mHeroReviveSld) mHeroReviveSld->GetNode().SetActive(canBeRevived);
  if (Mask) Mask->SetGray(isDead);
  return eventConsumed;
}

bool PlayerView::OnShowRevive(const LMEvent_PlayerRevive& evt) {
  if (evt.entityID != EntID) return eventPassedOn;
  SetReviveSlider(evt.progress.ToFloat(), evt.bStart, evt.bEnd);
  return eventConsumed;
}

void PlayerView::SetReviveSlider(float progress, bool start, bool end) {
  constexpr int revival = 4000214;  // effect
  if (mHeroReviveSld) mHeroReviveSld->SetFillAmount(progress);
  if (start) PlayEffect(revival, GetNode().WorldTransform().rotation, ReviveEffect.NewCallback());
  if (end) ReviveEffect.Release();
}

// --- his bar

HeroHpSlider* PlayerView::GetHpSlider() const { return dynamic_cast<HeroHpSlider*>(mHpSlider.Get()); }

void PlayerView::SetHpValue(int value, int max) {
  if (mHpSlider) mHpSlider->SetProcess(value, max);
}
void PlayerView::SetMPValue(int current, int max, int change) {
  if (GetHpSlider()) GetHpSlider()->SetMPProgress(max != 0 ? float(current) / float(max) : 0);
  if (change > 0) ShowMpSlider(change);
}
void PlayerView::SetSheildValue(int current) {
  if (GetHpSlider()) GetHpSlider()->SetSheidldProgress(current);
}
void PlayerView::ShowGoldFloatText(int change) {
  if (IsSelf) Views().ShowGoldFloatText(GetNode(), change);
}
void PlayerView::OnShowBuffTip(const std::string& tip) { Views().ShowTextTips(GetNode(), tip); }

void PlayerView::UpdateExp(FP originValue, int originLevel, FP curValue, int curLevel, FP curMax) {
  EntityView::UpdateExp(originValue, originLevel, curValue, curLevel, curMax);
  if (!GetHpSlider()) return;
  GetHpSlider()->SetExpLv(curLevel);
  GetHpSlider()->SetExpProgress(curMax != 0 ? (curValue / curMax).ToFloat() : 0);
}

// --- the view's position

void PlayerView::OnPlayerInput(const std::string&, int, const std::vector<EventArg>& args) {
  if (!args.empty()) inputDir = args[0].As<TSVector>();
}

void PlayerView::Update() {
  const EntityViewState* const state = UpdateSelf && BaseEntSelf ? EntityState() : nullptr;
  if (!state) return;
  const Vector3 before = GetNode().WorldTransform().position;
  FollowPreviewPos(*state);
  const float distance = (GetNode().WorldTransform().position - before).Length();
  if (Views().IsTeam) UpdateRunAnimation(*state, distance);
}

void PlayerView::FollowPreviewPos(const EntityViewState& state) {
  // The logic has put the hero elsewhere, as a portal does: the view is there at once, and ignores the stick.
  constexpr FP longestGap = 5;  // m
  const bool wasPutElsewhere = state.viewMustFollow || PreviewPos.DistanceTo(state.position) > longestGap;
  if (wasPutElsewhere) {
    PreviewPos = state.position;
    Follow(state, PreviewPos);
    return SetWorldPosition(ToScene(PreviewPos));
  }
  UpdatePreDisplay(state);
  const Vector3 before = GetNode().WorldTransform().position;
  Follow(state, PreviewPos);
  constexpr float shareOfStep = 0.99f;  // nobody can see the rest
  SetWorldPosition(before.Lerp(GetNode().WorldTransform().position, shareOfStep));
}

void PlayerView::SetWorldPosition(Vector3 position) {
  Transform world = GetNode().WorldTransform();
  world.position = position;
  GetNode().SetWorldTransform(world);
}

// The hero can't walk: he is stunned, or everybody has to stand still while the camera shows a boss.
static bool IsImmobilized(const EntityViewState& state) { return state.isDizzy || battleStatus.isActionPaused; }

// While a skill moves the hero, PreviewPos is his real position, and the stick has no effect.
//
// If the player holds the stick, this asks the logic for a step, and OnPlayerPosDelta() adds what the walls allow.
// Otherwise PreviewPos moves towards the hero's real position.
void PlayerView::UpdatePreDisplay(const EntityViewState& state) {
  const TSVector direction = std::exchange(inputDir, {});
  if (state.isMovedBySkill) {
    PreviewPos = state.position;
    bLastInput = false;
    return;
  }
  const bool canWalk = !state.isDead && !IsImmobilized(state);
  if (direction.Length() > 0 && canWalk) {
    const TSVector step = direction.Normalized() * (state.moveSpd * FP::FromFloat(float(Time::Delta())));
    const bool isFirstStep = !std::exchange(bLastInput, true);  // only this one starts "Run"
    X2LBridge::Send_MLEvent_PlayerPosDelta(EntID, PreviewPos, step, isFirstStep);
    return;
  }
  bLastInput = false;
  const FP shareOfGap = Views().IsTeam ? 0.21_fp : 0.3_fp;
  if (state.viewMayFollow || !canWalk) PreviewPos = PreviewPos.Lerp(state.position, shareOfGap);
}

// True while the hero shoots, strikes or charges as he walks. Such a clip moves his legs, too, and "Run" would hide the
// attack. A weapon may have a clip of its own, such as "BowAttackPrevFoward".
static bool IsWalkingAttackPlaying(const MarlAnimatorView& animator) {
  const std::string& clip = animator.LastClip();
  const bool isWalkingAttack = clip.find("Foward") != clip.npos || clip.find("Back") != clip.npos;
  return isWalkingAttack && animator.IsPlaying(clip);
}

// The logic has allowed a step of the own hero.
bool PlayerView::OnPlayerPosDelta(const L2M_PlayerPosDelta& evt) {
  if (evt.entityID != EntID) return eventPassedOn;
  PreviewPos += evt.posDelta;

  // Far from the hero's real position, PreviewPos also moves back a little with each step.
  constexpr FP farAway = 1.5_fp, shareOfGap = 0.036_fp;
  const EntityViewState* const state = EntityState();
  const bool isFarAway = state && PreviewPos.DistanceTo(state->position) > farAway;
  if (isFarAway) PreviewPos = PreviewPos.Lerp(state->position, shareOfGap);

  auto* const animator = GetNode().Get<MarlAnimatorView>();
  const bool startsToRun = evt.bPlayAnim && evt.posDelta.Length() > 0;  // the length is 0 at a wall
  if (animator && startsToRun && !IsWalkingAttackPlaying(*animator)) {
    animator->Play("Run");
    lastRunTime = Time::Now();
  }
  return eventConsumed;
}

// --- "Run" and "Idle"

// In a team, the view changes between "Run" and "Idle" by itself, and then ignores these clips of the logic. Only other
// heroes begin to run when the logic says so: the own hero's view walks ahead of the logic.
bool PlayerView::OverridesClip(const std::string& clip) const {
  const auto* const animator = GetNode().Get<MarlAnimatorView>();
  const bool isOwnChoice = Views().IsTeam && (clip == "Run" || clip == "Idle");
  if (!isOwnChoice || !animator) return false;
  return animator->IsPlaying("Run") || (IsSelf && animator->IsPlaying("Idle"));
}

// One rendered frame is too short to see whether the hero walks: the logic moves him only 15 times a second. So the
// clip changes when the view has moved, or stood still, for 0.1 s.
void PlayerView::UpdateRunAnimation(const EntityViewState& state, float distance) {
  constexpr double delay = 0.1;      // s, until the clip changes
  constexpr double minRunSpeed = 1;  // m a second. A slower hero stands
  const double now = Time::Now();
  const bool hasMoved = !IsImmobilized(state) && distance >= minRunSpeed * Time::Delta();
  if (hasMoved) {
    const bool stoodBefore = now - lastRunTime > delay;
    if (stoodBefore) runStartTime = now;
    lastRunTime = now;
  }

  auto* const animator = GetNode().Get<MarlAnimatorView>();
  if (!animator) return;
  const bool ranBefore = std::exchange(isRunning, animator->IsPlaying("Run"));
  if (isRunning && !ranBefore) lastRunTime = now;  // "Run" has just begun, and the view has hardly moved yet

  const bool hasStopped = now - lastRunTime > delay;
  const bool hasStarted = !hasStopped && now - runStartTime > delay;
  if (hasStopped && animator->IsPlaying("Run")) animator->Play("Idle");
  if (hasStarted && animator->IsPlaying("Idle")) animator->Play("Run");
}
