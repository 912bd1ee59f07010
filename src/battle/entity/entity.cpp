/*
 * Carries a fighting entity from creation to disposal and ties its data, controllers, skills,
 * weapon and moves together. OnBindComps() has to come first, since CallAwake() uses the
 * components it makes; CallDestroy() later undoes the registrations while the pointers that
 * ReleaseRefs() clears still exist. Hits and buffs arrive through ExeCmd(), which passes them to
 * the controllers in _AttackList, and the buff queries look up the CBuffMgr among these. News goes
 * out on the entity's own bus, on the map's bus, or as posts to the view. Delayed work runs on
 * mTimerSys, with a Ref to the entity in the callback.
 */
#include "battle/entity/entity.h"

#include <algorithm>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/attacked_control.h"
#include "battle/combat/buff.h"
#include "battle/combat/buff_comp.h"
#include "battle/combat/buff_mgr.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/ai_walk.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/entity/wall_sliding.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/passive_skill_comp.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_agent.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/config_mgr.h"
#include "battle/world/frame_time.h"
#include "battle/world/game_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "platform/text.h"
#include "shell/app/common_function.h"
#include "shell/app/layers.h"
#include "shell/events/views.h"
#include "shell/post.h"

// The bus exists from construction on, so handlers can be added before CallAwake(), and
// ReleaseRefs() can clear it even if CallAwake() never ran.
Entity::Entity() : mEventMgr(Make<EventMgr>()) {}
Entity::~Entity() = default;

// The three HP accessors need the DataEntity that CallAwake() makes.
int64_t Entity::HPValue() const { return DataEntity->CurrentHP; }
void Entity::SetHPValue(int64_t value) { DataEntity->CurrentHP = value; }
int64_t Entity::HPMaxValue() const { return DataEntity->MaxHP; }

// The layer of the body decides this; without a body the answer is false.
bool Entity::IsGhost() const { return Body() && Body()->Layer() == CLayerMgr::Hide; }

// --- life

void Entity::OnBindComps() {
  BaseEntity::OnBindComps();
  RegisterComp(AnimComp = Make<AnimatorComp>());
  // The leading :: names the type, because inside the class the member of the same name hides it.
  // The same goes for BuffComp.
  RegisterComp(PassiveSkillComp = Make<::PassiveSkillComp>());
  RegisterComp(BuffComp = Make<::BuffComp>());
}

void Entity::CallAwake() {
  BaseEntity::CallAwake();
  Data_table = CDTMgr::Instance().DT_Character_Char.GetItemByID(IDType);
  DataEntity = Make<CEntityData>();
  DataEntity->Init(*this, IDType);
  // Set only after Init(), so speed changes during Init() don't arrive here. The direct call below
  // fetches the first value of MoveSpd instead.
  DataEntity->attribute->OnMoveSpeedUpdate = [this] { OnMoveSpeedUpdate(); };
  OnMoveSpeedUpdate();
  // A cell is "1000": mm a second.
  HitBackRatio = Data_table ? FP(ParseInt(Data_table->sBackRatio).value_or(0)) / 1000 : FP(0);
  // Has to be set before the controllers are added: AddController() registers those that want
  // updates with it.
  mTimerSys = TimerSystem::Get();
  // ExeCmd() hands each hit and each buff to these two.
  AddController<CBuffMgr>();
  AddController<CAttackedControl>();
  // CallDestroy() removes these handlers by the same pair of object and method, so a change here
  // needs the same change there.
  mEventMgr->AddEvent(EntityEvent::MaxHpChange, {this, &Entity::OnMaxHpChange});
  mEventMgr->AddEvent(EntityEvent::MaxMPChange, {this, &Entity::OnMaxMpChange});
  SkillAgent = Make<CSkillAgent>();
  SkillAgent->Init(*this);
  SkillAgent->AddInitSkills();
  AnimComp->InitAnim();
  AnimInitOver = true;
}

void Entity::CallStart() {
  BaseEntity::CallStart();
  constexpr FP twoFrames = LogicFrameDeltaFP * 2;
  // Nothing has changed, but this gives a hero's HP bar its first values.
  mTimerSys->AddDelayToTrrgger([self = Ref<Entity>(this)](FP) { self->SendChangeHPView(0); }, twoFrames);
}

void Entity::CallDestroy() {
  BaseEntity::CallDestroy();
  // DataEntity serves as the sign that the setup took place. Without it, the steps below would use
  // null pointers.
  if (!DataEntity) return;  // CallAwake() never ran
  DataEntity->DeInit();
  // The callback holds a bare this, which doesn't keep the entity alive, so it must not outlast
  // the entity.
  DataEntity->attribute->OnMoveSpeedUpdate = {};
  mEventMgr->RemoveEvent(EntityEvent::MaxHpChange, {this, &Entity::OnMaxHpChange});
  mEventMgr->RemoveEvent(EntityEvent::MaxMPChange, {this, &Entity::OnMaxMpChange});
  SkillAgent->UnLoadAllSkills();
  // Needs mTimerSys, since controllers with updates are taken off the updater here.
  RemoveControllers();
  if (Weapon) Weapon->UnLoad();
  if (AttackCtrl) AttackCtrl->Dispose();
}

// After this the component pointers are null, so methods that may still be called later need a
// null check, as ClearView() and RemoveBuff() have.
void Entity::ReleaseRefs() {
  HittedSrc = nullptr;
  CallerEntity = nullptr;
  HatredEff = OverShieldEff = nullptr;
  CacheViewFuncList.clear();
  Action_OnAttack = {};
  GuideFinishCb = {};
  AnimComp = nullptr;
  PassiveSkillComp = nullptr;
  BuffComp = nullptr;
  MoveComp = nullptr;
  WeaponComp = nullptr;
  SkillComp = nullptr;
  FoodBuffComp = nullptr;
  Weapon = nullptr;
  SkillAgent = nullptr;
  WalkCtrl = nullptr;
  AttackCtrl = nullptr;
  // Empties the bus but keeps the object, so a late DispatchEvent() still finds a bus, just
  // without handlers.
  mEventMgr->RemoveAllEvent();
  BaseEntity::ReleaseRefs();
}

void Entity::FrameTick() {
  if (IsDisposed()) return;
  BaseEntity::FrameTick();
  if (IsGuideMoving) TickGuideMove();
}

void Entity::OnBindView() {
  BaseEntity::OnBindView();
  // The list is emptied before the actions run. So each action runs once, and one that queues
  // another doesn't change the list being walked.
  for (const auto& action : std::exchange(CacheViewFuncList, {})) action();
}

void Entity::ClearView() {
  BaseEntity::ClearView();
  EntView = nullptr;
  if (AnimComp) AnimComp->AniView = nullptr;
}

// Contacts of the body go to the game's bus and to the entity's own, where its behaviour tree listens.
void Entity::OnCustomCollisionEnter(const CustomTSCollision& col) {
  BaseEntity::OnCustomCollisionEnter(col);
  DispatchCollision(EntityEvent::Entity_OnCustomCollisionEnter, col);               // the game's bus
  DispatchEvent(EntityEvent::Entity_OnCustomCollisionEnter, ID, {col.gameObject});  // its own bus
}

void Entity::OnCustomCollisionExit(const CustomTSCollision& col) {
  BaseEntity::OnCustomCollisionExit(col);
  DispatchCollision(EntityEvent::Entity_OnCustomCollisionExit, col);               // the game's bus
  DispatchEvent(EntityEvent::Entity_OnCustomCollisionExit, ID, {col.gameObject});  // its own bus
}

// --- its own bus

void Entity::AddEvent(std::string_view eventKey, EventHandle handle) { mEventMgr->AddEvent(eventKey, handle); }
void Entity::RemoveEvent(std::string_view eventKey, const EventHandle& handle) {
  mEventMgr->RemoveEvent(eventKey, handle);
}
void Entity::RemoveEvent(std::string_view eventKey) { mEventMgr->RemoveEvent(eventKey); }
void Entity::RemoveAllEvent() { mEventMgr->RemoveAllEvent(); }
void Entity::DispatchEvent(std::string_view eventKey, int nType, const EventArgs& args) {
  mEventMgr->DispatchEvent(eventKey, nType, args);
}

// --- commands and their controllers

void Entity::ExeCmd(GameBattleActType action, const BattleCommand& data) {
  // The command may add or remove controllers. Added ones don't get it.
  const std::size_t countBefore = _AttackList.size();
  // The temporary Ref keeps a controller alive until its ExeCmd() returns, even if the command
  // removes it. The second bound stops the loop if the list has shrunk.
  for (std::size_t i = 0; i < countBefore && i < _AttackList.size(); ++i) Ref(_AttackList[i])->ExeCmd(action, data);
}

void Entity::AddController(Ref<CAttackedBase> controller) {
  // OnBegin() runs before SetEntity(), so it comes too early for work that needs the entity. The
  // controller joins the list last and gets commands only from then on.
  controller->OnBegin(controller->_ActList);
  controller->SetEntity(*this);
  if (controller->UseUpdate()) mTimerSys->AddToUpdater({controller.Get(), &CAttackedBase::OnTick});
  _AttackList.push_back(std::move(controller));
}

void Entity::RemoveController(std::size_t index) {
  // A copy of the Ref, not a reference into the list: it keeps the controller alive through
  // OnDel() and the erasure.
  const auto controller = _AttackList[index];
  if (controller->UseUpdate()) mTimerSys->RemoveFromUpdater({controller.Get(), &CAttackedBase::OnTick});
  controller->OnDel();
  // Erased by value, because OnDel() may have changed the list and index could then point to
  // another controller.
  std::erase(_AttackList, controller);
}

void Entity::RemoveControllers() {
  while (!_AttackList.empty()) RemoveController(_AttackList.size() - 1);
}

// --- buffs and skills

void Entity::AddBuffInternal(int buffID, std::vector<FP> args) { mWorldMgr->SendBuff(this, buffID, std::move(args)); }
void Entity::RemoveBuff(int buffID) {
  if (BuffComp) BuffComp->RemoveBuff(buffID);  // for buffs that are configured in code. The game has none
  RemoveBuffByID(buffID);                      // for buffs of the buff table
}
CBuffEffect* Entity::GetBuffByID(int buffID) const {
  // Null when there is no CBuffMgr, for example after RemoveControllers(). The buff methods then
  // report nothing found or do nothing.
  const auto* const buffs = GetController<CBuffMgr>();
  return buffs ? buffs->GetBuffByID(buffID) : nullptr;
}
std::vector<Ref<CBuffEffect>> Entity::GetBuffListByID(int buffID) const {
  const auto* const buffs = GetController<CBuffMgr>();
  return buffs ? buffs->GetBuffListByID(buffID) : std::vector<Ref<CBuffEffect>>();
}
bool Entity::RemoveBuffByID(int buffID) {
  auto* const buffs = GetController<CBuffMgr>();
  return buffs && buffs->RemoveBuffByID(buffID);
}
void Entity::RemoveAllBuffs() {
  if (auto* const buffs = GetController<CBuffMgr>()) buffs->RemoveAllBuffs();
}
void Entity::RemoveDebuff(int id) {
  // Takes out one entry only, so an id that is listed twice stays listed once: {3, 5, 3} becomes
  // {5, 3} for id 3. An unknown id changes nothing.
  const auto found = std::ranges::find(DebuffList, id);
  if (found != DebuffList.end()) DebuffList.erase(found);
}
void Entity::AddPassiveSkill(int skillID) { SkillAgent->AddSkillInternal(skillID); }
void Entity::RemovePassiveSkill(int skillID) { SkillAgent->RemoveSkill(skillID); }
void Entity::DispatchPassiveSkillEvent(const std::string& eventType) {
  if (PassiveSkillComp) PassiveSkillComp->Dispatch(eventType);
}

// --- weapon object

void Entity::InitWeapon(int weaponID) {
  if (Weapon) {
    Weapon->UnLoad();
    Weapon->DataMgr().SetAttackSpeed(0);  // takes back what the old weapon has added to the attack speed
  }
  // If this gives null, the entity is unarmed: GetWeaponSpeed() returns 0 and WeaponAttack() does
  // nothing.
  Weapon = MonsterWeapon::CreateWeapon(weaponID);
  if (Weapon) Weapon->Initialize(*this, weaponID);
}
void Entity::ChangeWeapon(int weaponID) { InitWeapon(weaponID); }
FP Entity::GetWeaponSpeed() const { return Weapon ? Weapon->GetAttackSpeed() : FP(0); }
void Entity::WeaponAttack() {
  if (Weapon) Weapon->Attack();
}
void Entity::PlayAttack() {
  if (!playAttackWhenAniEnd) return;
  if (AnimComp && AnimComp->AniFSMMachine) AnimComp->AniFSMMachine->ChangeState("AttackEnd");  // the recovery
  WeaponAttack();
}

// --- death

void Entity::ExcuteDead(LogicGo* src) {
  if (WeaponComp) WeaponComp->OnRoleDead();
  // Held in a Ref so that the killer outlasts the handlers of the event. The ID is 0 if there is
  // no source or the source has no entity.
  const Ref<BaseEntity> killer(src ? src->Entity() : nullptr);
  const int killerID = killer ? killer->ID : 0;
  if (CMapMgr* const map = CMapMgr::Get())
    map->DispatchEvent(EntityEvent::BeKill, 0, {Ref<BaseEntity>(this), killerID});
  // Both death events go out before OnDead() sets the dead flag, so their handlers run ahead of
  // that change.
  DispatchEvent(EntityEvent::WillDead, 0);
  OnDead();
}

void Entity::OnDead() {
  SetIsDead(true);
  // Ends a guided move where it is; its arrival callback isn't called.
  IsGuideMoving = false;
  if (WeaponComp) WeaponComp->StopWeapons();
}

void Entity::DelayDisposeAll() {
  constexpr FP delay = 2;  // s
  mTimerSys->AddDelayToTrrgger(
      [self = Ref<Entity>(this)](FP) {
        // Something else may have disposed of the entity during the two seconds.
        if (!self->IsDisposed()) self->DisposeAll();
      },
      delay);
}

void Entity::StartDissolve() {
  X2MBridge::Post(LMEvent_BodyChangeShader{.ShaderType = BodyShaderType::Dissolve, .entityID = ID});
}

// --- places and moves

void Entity::SelfMoveBy(TSVector step, const StepRules& rules) {
  if (IsDizzy()) return;
  uint32_t obstacles = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
  if (!rules.throughEntity) obstacles |= LayerMask(CLayerMgr::Player);
  const TSVector from = Position();
  // Sliding along an obstacle takes both the wish of the caller and the ability of the entity.
  const bool slides = rules.slipping && CanSlipping;
  TSVector allowed = MoveUtil::GetMoveDelta(*this, from, step, obstacles, ableToMoveVertical, slides);
  // An obstacle raises the event MoveIsBlocked. The behaviour tree may answer it by putting the entity elsewhere. Then
  // the step has to be possible from there, too.
  if (Position() != from) allowed = MoveUtil::GetMoveDelta(*this, Position(), allowed, obstacles, ableToMoveVertical);
  // Added to the current position rather than to from, so a move made by a handler of
  // MoveIsBlocked isn't undone.
  SetPosition(Position() + allowed);
  // Reports the step that was allowed, which may be shorter than the one asked for.
  DispatchEvent(EntityEvent::PosBy, 0, {allowed, Position()});
}

bool Entity::GetMoving() {
  if (IsMonster()) return WalkCtrl && WalkCtrl->GetMoving();
  // All others count as standing while they walk with another clip, as a hero does who shoots.
  return AnimComp && AnimComp->AniFSMMachine && AnimComp->AniFSMMachine->CurStateName() == "Run";
}

FP Entity::GetRadius() const {
  if (!Body()) return 0;
  if (const auto* const capsule = Body()->GetComponent<CustomTSCapsuleCollider>()) return capsule->Radius();
  // A box counts with half its depth: a z size of 1.2 gives 0.6. With neither collider the radius
  // is 0.
  if (const auto* const box = Body()->GetComponent<CustomTSBoxCollider>()) return box->Size().z / 2;
  return 0;
}

// Turns an offset along the three axes into an offset in the world.
static TSVector Along(TSVector offset, TSVector right, TSVector up, TSVector forward) {
  return right * offset.x + up * offset.y + forward * offset.z;
}

// The offset is in the entity's own axes: x right, y up, z forward. For an upright entity that
// faces the world's +x, (0, 1, 2) becomes (2, 1, 0).
TSVector Entity::GetOffsetPos(TSVector offset) const {
  return Along(offset, transform->Right(), transform->Up(), transform->Forward());
}

TSVector Entity::MuzzleOffset(int index) const {
  if (OffsetBullet.empty()) return {};
  // The cast turns a negative index into a huge one, so a single comparison catches both ends.
  // With three muzzles, index 5 and index -1 both give muzzle 0.
  const std::size_t i = std::size_t(index);
  return OffsetBullet[i < OffsetBullet.size() ? i : 0];
}
TSVector Entity::GetBulletCreatePos(TSVector originPos, int index) const {
  // A test offset, if set, replaces the muzzle offset whatever the index is.
  return originPos + GetOffsetPos(BattleContext::Get().testFireOffset.value_or(MuzzleOffset(index)));
}
TSVector Entity::GetBulletRelativeCreatePos(TSVector originPos, TSVector right, TSVector up, TSVector forward,
                                            TSVector extraOffset, int index) const {
  // Uses the caller's axes instead of the transform, and ignores the test offset.
  return originPos + Along(MuzzleOffset(index), right, up, forward) + Along(extraOffset, right, up, forward);
}

void Entity::OnSetAniObjOver() {
  if (AnimComp) AnimComp->InitAnim();
}
void Entity::OnMoveSpeedUpdate() {
  // MoveSpd is a copy, refreshed before WalkCtrl is told, so that WalkCtrl can already read the
  // new speed.
  MoveSpd = DataEntity->GetSpeed();
  if (WalkCtrl) WalkCtrl->OnMoveSpeedUpdate();
}

void Entity::BindPhysicsByCfg(int id, const CustomColliderData& data) {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(IDType);  // Data_table is still null
  const FP rowScale = row ? ParseFP(row->sBodyScale) : FP(0);
  // A missing row or a scale of 0 counts as 1; otherwise the collider would shrink to nothing.
  const FP scale = rowScale != 0 ? rowScale : FP(1);
  // For example, 500 with a scale of 1.2 gives 0.6.
  const auto metres = [&](int thousandths) { return FP(thousandths) * scale / 1000; };
  const TSVector center{metres(data.centerX), metres(data.centerY), metres(data.centerZ)};
  switch (data.ColliderType) {
    case CostomColliderType::Box: return OnCreatePhxBox(id, {metres(data.x), metres(data.y), metres(data.z)}, center);
    case CostomColliderType::Capsule:  // y: length, x: radius
      return OnCreatePhxCapsule(id, metres(data.y), metres(data.x), center);
  }
}

// --- charge

void Entity::UpdateCumulateTime(FP deltaTime) {
  // Added first, so the weapons see the new total when they are notified.
  CumulatedTime += deltaTime;
  OnCumulateTimeUpdate();
}
void Entity::OnCumulateTimeUpdate() {
  if (WeaponComp) WeaponComp->OnCumulateTimeUpdate();
}

// --- guided moves

void Entity::GuideMove(TSVector delta, FP duration, std::function<void()> onArrival) {
  // The duration must not be 0. A delta of 6 m in 2 s gives a speed of 3. A call during a running
  // move replaces that move, and the old callback is dropped without being called.
  GuideMoveSpd = delta.Length() / duration;
  GuideMoveDir = delta.Normalized();
  GuideFinishCb = std::move(onArrival);
  GuideMoveDuration = duration;
  GuideMovePastTime = 0;
  IsGuideMoving = true;
}

void Entity::TickGuideMove() {
  // If a frame took 0.05 s, a move of 0.12 s would have steps of 0.05, 0.05 and 0.02, so it ends
  // at its target instead of beyond it.
  const FP time = Min(LogicFrameDeltaFP, GuideMoveDuration - GuideMovePastTime);  // the last step may be shorter
  GuideMovePastTime += time;
  // Sets the position directly, without the obstacle check of SelfMoveBy().
  SetPosition(Position() + GuideMoveDir * GuideMoveSpd * time);
  if (GuideMovePastTime < GuideMoveDuration) return;
  // Flag and callback are cleared before the call, so that onArrival can start the next
  // GuideMove(). Clearing them afterwards would cancel that new move.
  IsGuideMoving = false;
  if (const auto onArrival = std::exchange(GuideFinishCb, {})) onArrival();
}

// --- effects

void Entity::SetHatredEffectScale(FP scale) {
  if (HatredEff) HatredEff->SetScale(scale);
}

// Hides or shows the entity with a flash and blocks its moves meanwhile. With a waitTime of 0.5,
// hiding ends after 0.5 s; showing plays the effect at 0.5 s and ends at 0.7 s, when the body
// appears.
void Entity::SetFlashShow(bool bShow, FP waitTime, std::function<void()> onDone) {
  constexpr int appearEffect = 6000002, vanishEffect = 6000003;
  static constexpr FP bodyDelay = 0.2_fp;  // s from the flash until the body appears in it
  BlockMove(BlockReason::Flash);
  // Applies to both cases: an entity that is to appear stays hidden until the flash has begun.
  SetActive(false);
  const Ref<Entity> self(this);
  const auto after = [self](FP seconds, std::function<void()> action) {
    const auto actIfAlive = [self, action](FP) {
      // An entity disposed of in the meantime skips the action, and with it the rest of the
      // sequence, including onDone.
      if (!self->IsDisposed()) action();
    };
    self->mTimerSys->AddDelayToTrrgger(actIfAlive, seconds);
  };
  const auto finish = [self, onDone] {
    // Lifts the block set above; the reason has to be the same in both places.
    self->UnblockMove(BlockReason::Flash);
    if (onDone) onDone();
  };

  // --- it vanishes
  if (!bShow) {
    CommonFunction::PlayEffectByID(vanishEffect, Position());
    after(waitTime, finish);
    return;
  }

  // --- it appears
  after(waitTime, [self, after, finish] {
    // The position is read when the wait is over, so the flash shows where the entity is by then.
    CommonFunction::PlayEffectByID(appearEffect, self->Position());
    after(bodyDelay, [self, finish] {
      self->SetActive(true);
      finish();
    });
  });
}
