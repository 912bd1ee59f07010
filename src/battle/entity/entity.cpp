#include "battle/entity/entity.h"

#include <algorithm>
#include <limits>

#include "battle/bullet/bullet_base_entity.h"
#include "battle/combat/attacked_control.h"
#include "battle/combat/buff.h"
#include "battle/combat/buff_mgr.h"
#include "battle/combat/entity_data.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/ai_walk.h"
#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/entity/passive_skill_comp.h"
#include "battle/entity/player.h"
#include "battle/entity/timed_effects.h"
#include "battle/entity/wall_sliding.h"
#include "battle/level/room_instance.h"
#include "battle/run.h"
#include "battle/skill/pure_effect_entity.h"
#include "battle/skill/skill_agent.h"
#include "battle/sync/frame_time.h"
#include "battle/weapon/monster_weapon.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/config_mgr.h"
#include "battle/world/game_mgr.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "config/tables/characters.h"
#include "config/tables/effects.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "shell/app/common_function.h"
#include "shell/app/layers.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/effects.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "shell/post.h"
#include "view/hero/player_view.h"

Entity::Entity() : mEventMgr(Make<EventMgr>()) {}
Entity::~Entity() = default;

int64_t Entity::HPValue() const { return DataEntity->CurrentHP; }
void Entity::SetHPValue(int64_t value) { DataEntity->CurrentHP = value; }
int64_t Entity::HPMaxValue() const { return DataEntity->MaxHP; }

// --- life

void Entity::OnBindComps() {
  BaseEntity::OnBindComps();
  RegisterComp(AnimComp = Make<AnimatorComp>());
  RegisterComp(PassiveSkillComp = Make<::PassiveSkillComp>());
  RegisterComp(BuffComp = Make<::BuffComp>());
}

void Entity::CallAwake() {
  BaseEntity::CallAwake();
  AllowMove = true;
  Data_table = CDTMgr::Instance().DT_Character_Char.GetItemByID(IDType);
  DataEntity = Make<CEntityData>();
  DataEntity->Init(*this, IDType);
  DataEntity->attribute->OnMoveSpeedUpdate = [this] { OnMoveSpeedUpdate(); };
  OnMoveSpeedUpdate();
  HitBackRatio = Data_table ? FP(ParseInt(Data_table->sBackRatio).value_or(0)) / 1000 : FP(0);
  mTimerSys = TimerSystem::Get();
  AddController<CBuffMgr>();
  AddController<CAttackedControl>();
  mEventMgr->AddEvent(EntityEvent::MaxHpChange, {this, &Entity::OnMaxHpChange});
  mEventMgr->AddEvent(EntityEvent::MaxMPChange, {this, &Entity::OnMaxMpChange});
  SkillAgent = Make<CSkillAgent>();
  SkillAgent->Init(*this);
  SkillAgent->AddInitSkills();
  EntityState = EEntityState::Normal;
  AnimComp->InitAnim();
  AnimInitOver = true;
}

void Entity::CallStart() {
  BaseEntity::CallStart();
  mTimerSys->AddDelayToTrrgger([self = Ref<Entity>(this)](FP) { self->SendChangeHPView(0); }, LogicFrameDeltaFP * 2);
}

void Entity::CallDestroy() {
  BaseEntity::CallDestroy();
  if (!DataEntity) return;  // it never woke
  DataEntity->DeInit();
  DataEntity->attribute->OnMoveSpeedUpdate = {};
  mEventMgr->RemoveEvent(EntityEvent::MaxHpChange, {this, &Entity::OnMaxHpChange});
  mEventMgr->RemoveEvent(EntityEvent::MaxMPChange, {this, &Entity::OnMaxMpChange});
  SkillAgent->UnLoadAllSkills();
  RemoveControllers();
  if (Weapon) Weapon->UnLoad();
  if (AttackCtrl) AttackCtrl->Dispose();
}

void Entity::LetGo() {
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
  mEventMgr->RemoveAllEvent();
  BaseEntity::LetGo();
}

void Entity::FrameTick() {
  if (IsDisposed()) return;
  BaseEntity::FrameTick();
  if (IsGuideMoving) TickGuideMove();
}

void Entity::OnBindView() {
  BaseEntity::OnBindView();
  EntView = Ref<EntityView>(dynamic_cast<EntityView*>(BaseEntView.Get()));
  for (const auto& action : std::exchange(CacheViewFuncList, {})) action();
}

void Entity::ForgetView() {
  BaseEntity::ForgetView();
  EntView = nullptr;
  if (AnimComp) AnimComp->AniView = nullptr;
}

// Both buses hear of it: the patterns of those who think listen on their own.
void Entity::OnCustomCollisionEnter(const CustomTSCollision& col) {
  BaseEntity::OnCustomCollisionEnter(col);
  const EventArgs args{col.gameObject};
  GameMgr::DispatchEvent(EntityEvent::Entity_OnCustomCollisionEnter, ID, args);
  DispatchEvent(EntityEvent::Entity_OnCustomCollisionEnter, ID, args);
}

void Entity::OnCustomCollisionExit(const CustomTSCollision& col) {
  BaseEntity::OnCustomCollisionExit(col);
  const EventArgs args{col.gameObject};
  GameMgr::DispatchEvent(EntityEvent::Entity_OnCustomCollisionExit, ID, args);
  DispatchEvent(EntityEvent::Entity_OnCustomCollisionExit, ID, args);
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
  const std::size_t count = _AttackList.size();
  for (std::size_t i = 0; i < count && i < _AttackList.size(); ++i) Ref(_AttackList[i])->ExeCmd(action, data);
}

void Entity::AddController(Ref<CAttackedBase> controller) {
  controller->OnBegin(controller->_ActList);
  controller->SetEntity(*this);
  if (controller->UseUpdate()) mTimerSys->AddToUpdater("controller", {controller.Get(), &CAttackedBase::OnTick});
  _AttackList.push_back(std::move(controller));
}

void Entity::RemoveController(std::size_t index) {
  const auto controller = _AttackList[index];
  if (controller->UseUpdate()) mTimerSys->RemoveFromUpdater("controller", {controller.Get(), &CAttackedBase::OnTick});
  controller->OnDel();
  std::erase(_AttackList, controller);
}

void Entity::RemoveControllers() {
  while (!_AttackList.empty()) RemoveController(_AttackList.size() - 1);
}

// --- buffs and skills

void Entity::AddBuffInternal(int buffID, std::vector<FP> args) { mWorldMgr->SendBuff(this, buffID, std::move(args)); }
void Entity::RemoveBuff(int buffID) {
  if (BuffComp) BuffComp->RemoveBuff(buffID);
  RemoveBuffByID(buffID);
}
CBuffEffect* Entity::GetBuffByID(int buffID) const {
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
  const auto found = std::ranges::find(DebuffList, id);
  if (found != DebuffList.end()) DebuffList.erase(found);
}
void Entity::AddPassiveSkill(int skillID, const EventArgs& args) { SkillAgent->AddSkillInternal(skillID, args); }
void Entity::RemovePassiveSkill(int skillID) { SkillAgent->RemoveSkill(skillID); }
void Entity::DispatchPassiveSkillEvent(const std::string& eventType, const EventArgs& args) {
  if (PassiveSkillComp) PassiveSkillComp->Dispatch(eventType, args);
}

// --- weapon object

void Entity::InitWeapon(int weaponID) {
  if (Weapon) {
    Weapon->UnLoad();
    Weapon->DataMgr().HoldSpeed(0);
  }
  Weapon = WpObj_Base::CreateWeapon(weaponID);
  if (Weapon) Weapon->Initialize(*this, weaponID);
}
void Entity::ChangeWeapon(int weaponID) { InitWeapon(weaponID); }
FP Entity::GetWeaponSpeed() const { return Weapon ? Weapon->GetAttackSpeed() : FP(0); }
void Entity::WeaponAttack() {
  if (Weapon) Weapon->Attack();
}
void Entity::PlayAttack() {
  if (!playAttackWhenAniEnd) return;
  if (AnimComp && AnimComp->AniFSMMachine) AnimComp->AniFSMMachine->ChangeState("AttackEnd");
  WeaponAttack();
}

// --- stunned

bool Entity::IsDizzy() const { return DataEntity && DataEntity->DizzyCount > 0; }

void Entity::OnDizzy(bool stunned) {
  const Ref<AniFSMMachine_entity> machine = AnimComp ? AnimComp->AniFSMMachine : nullptr;
  if (!stunned && machine) machine->ResumeHistory();
  DispatchEvent(EntityEvent::BeDizzy, 0, {stunned});
  if (!stunned || IsDead() || !machine) return;
  machine->ForceState("Dizzy");
  machine->SetHistoryState("Idle");  // and not the run or the blow from before
  if (WeaponComp) WeaponComp->BreakOff();
}

// --- a hit

void Entity::BeHit(LogicGo* src, int num, TSVector hitPos, FP backRatio, bool bNeedFight, EAttackType atkType,
                   bool bKillSelf) {
  const Ref<BaseEntity> source(src ? src->Entity() : nullptr);
  const int sourceID = source ? source->ID : 0;
  CMapMgr* const map = CMapMgr::Get();
  const bool hero = TypeEntity == ETypeEntity::Hero, trap = TypeEntity == ETypeEntity::NeutralTrap;
  if (IsMonster() && map) map->DispatchEvent(EntityEvent::MonsterBeHit, 0, {Ref<BaseEntity>(this), sourceID});
  if (bNeedFight && !bKillSelf && !hero && !trap) {
    const CRoomInstance* const room = map ? map->GetCurRoomInstance() : nullptr;
    if (!room || room->RoomState() != ERoomState::eFight) return;
  }
  if (IsDead()) return;

  int d = num;
  if (hero && (BattleRun::Get().mHeroDamageReduct || IsInvincible)) d = 0;
  if (IsMonster() && BattleRun::Get().mMonsterDamageReduct) d = 0;
  if (!hero && BattleRun::Get().mHackAttack) d = 999999;
  if (hero && DataEntity->recoveShield) DataEntity->recoveShield->Reset();
  if (num >= 0 && !GetCanHitted()) return;  // he can still be healed
  if (trap) d = 1;
  const FP more = DataEntity->attribute->BeHitAddPercent.Value();
  if (d >= 1 && DataEntity->CurOverShieldNum >= 1) {
    --DataEntity->CurOverShieldNum;
    AddOverShieldEffect(false);
    AddOverShieldEndEffect();
    d = 0;
  } else if (d >= 1 && more > 0) {  // the blow that kills at once is near the largest number
    d = int(std::min<Int128>(Int128(d) * (1 + more).raw >> 32, std::numeric_limits<int>::max()));
  }
  const int damage = DataEntity->ChangeDecreaseHurt(d);
  const int lost = damage >= 1 ? DataEntity->ChangeShieldValue(damage, false) : damage;

  const int64_t before = HPValue(), max = HPMaxValue();
  int64_t after = before - lost, shown = -int64_t(lost);
  if (after > max) {
    OnOverHp(after - max);
    after = max;
  } else if (after < 0) {
    shown -= after;
    after = 0;
  }
  SetHPValue(after);
  SendChangeHPView(after - before);
  if (!EntView) EntView = Ref<EntityView>(dynamic_cast<EntityView*>(BaseEntView.Get()));
  X2MBridge::Post(LMEvent_EnityBeHit{.View = EntView,
                                     .Num = int(shown),
                                     .HP = int(HPValue()),
                                     .MaxHP = int(HPMaxValue()),
                                     .SrcGo = Ref<LogicGo>(src),
                                     .HitPos = hitPos,
                                     .AtkType = atkType});
  if (lost < 0) return;

  OnBeHit(src, damage, hitPos);
  if (EnableHittedAni && !IsBusy()) Flinch();
  if (HPValue() <= 0 && !IsDead() && !(WeaponComp && WeaponComp->LimitDead())) ExcuteDead(src);
  HittedSrc = source;
  if (!source) return;
  ExtraBackRatio = backRatio;
  lastHittedTime = mWorldMgr->CurTime();
  HittedSrcPos = source->Position();
  SetHittedBack();
}

// It charges or prepares a blow, or is a hero who strikes one.
bool Entity::IsBusy() const {
  if (IsInCumulateState || (TypeEntity == ETypeEntity::Hero && AnimComp && AnimComp->IsAttacking())) return true;
  return AnimComp && AnimComp->AniFSMMachine && AnimComp->AniFSMMachine->IsPreparing();
}

// A boss does only when he has nothing else to do.
void Entity::Flinch() {
  if (!AnimComp || !AnimComp->AniFSMMachine) return;
  const std::string_view state = AnimComp->AniFSMMachine->CurStateName();
  if (TypeEntity != ETypeEntity::Boss || state == "Idle" || state == "Run") AnimComp->ForceState("Hitted");
}

void Entity::BeHitAdd(LogicGo* src, int num, TSVector hitPos, FP backRatio, bool bNeedFight, EAttackType atkType) {
  num = std::max(num, -std::numeric_limits<int>::max());  // the lowest number has no opposite
  BeHit(src, -num, hitPos, backRatio, bNeedFight && num <= 0, atkType, false);
}

void Entity::OnBeHit(LogicGo*, int, TSVector) { DispatchPassiveSkillEvent(NameOf(PassiveSkillEventType::BeHit), {}); }

void Entity::ChangeHP(int64_t value) {
  const int64_t wanted = HPValue() - value;
  if (wanted > HPMaxValue()) OnOverHp(wanted - HPMaxValue());
  SetHPValue(std::clamp<int64_t>(wanted, 0, std::max<int64_t>(HPMaxValue(), 0)));
  SendChangeHPView(-value);
}
void Entity::ChangeMP(int64_t value) { DataEntity->ChangeMPValue(value); }

static Ref<PlayerView> HeroView(const Entity& entity) {
  return Ref<PlayerView>(dynamic_cast<PlayerView*>(entity.EntView.Get()));
}

void Entity::SendChangeHPView(int64_t deltaHP) {
  if (TypeEntity != ETypeEntity::Hero) return;
  constexpr int healed = 20012;
  if (deltaHP < 0 && Data_table) CSoundMgr::LPlaySound(Data_table->iBeHitSoundID);
  if (deltaHP > 0) CSoundMgr::LPlaySound(healed);
  X2MBridge::Post(
      LMEvent_HpValueChange{.View = HeroView(*this), .HpValue = int(HPValue()), .HpValueMax = int(HPMaxValue())});
}

void Entity::OnMaxHpChange(const std::string& eventString, int, const EventArgs& args) {
  if (eventString != EntityEvent::MaxHpChange || args.size() < 3) return;
  OnHpChange(args[0].As<int64_t>(), args[1].As<int64_t>(), args[2].As<int64_t>());
}
void Entity::OnHpChange(int64_t before, int64_t after, int64_t current) {
  X2MBridge::Post(LMEvent_EnityMaxHpChange{.View = EntView, .BeforeNum = before, .AfterNum = after, .CurNum = current});
}
void Entity::OnMaxMpChange(const std::string&, int, const EventArgs& args) {
  if (args.size() < 3) return;
  const int before = int(args[0].As<int64_t>()), after = int(args[1].As<int64_t>()),
            current = int(args[2].As<int64_t>());
  X2MBridge::Send_LMEvent_MPValueChange(HeroView(*this), current, after, after - before);
}

bool Entity::GetCanHitted() const { return !DataEntity->GetInvincible(); }

CAttackedData Entity::GetHittedData(bool bulletthrough, FP bulletangle) {
  CAttackedData data;
  if (GetCanHitted()) return OnHittedData(data, bulletthrough, bulletangle);
  data.type = EAttackedType::eInvincible;
  return data;
}
CAttackedData Entity::GetHittedData(BulletBaseEntity& bullet) {
  const bool throughWall = bullet.WeaponCfg && CDT_Weapon_Weapon::bThroughWall(*bullet.WeaponCfg);
  return GetHittedData(throughWall, bullet.transform->GetRotation().EulerAngles().y);
}

// A bullet also breaks off what others than heroes prepare.
bool Entity::SetHitted(const CAttackedData* data) {
  if (data && !data->GetPlayHitted()) return true;
  if (TypeEntity == ETypeEntity::Hero ? !IsBusy() : EnableHittedAni) Flinch();
  return true;
}

// --- over-shield: healing beyond the maximum

static EffectArgs ShieldEffect(Entity& entity, Row<TFx_fx> fx, bool autoRelease) {
  constexpr int untilItHasPlayed = 2000;  // ms
  return {.pos = entity.Position(),
          .rot = entity.transform->GetRotation(),
          .effPath = std::string(fx->sPath),
          .caller = &entity,
          .AutoDeletLogic = autoRelease ? untilItHasPlayed : 0,
          .followTarget = true,
          .autoRelease = autoRelease,
          .fxID = fx->iFxID};
}

void Entity::OnOverHp(int64_t) {
  const auto& data = DataEntity->ShieldOverData;
  if (!data || data->MaxNum == 0 || DataEntity->CurOverShieldNum >= data->MaxNum) return;
  AddOverShieldEffect(true);
  ++DataEntity->CurOverShieldNum;
}

void Entity::AddOverShieldEffect(bool bAdd) {
  if (const auto held = std::exchange(OverShieldEff, nullptr)) return held->DisposeAll();
  const auto& data = DataEntity->ShieldOverData;
  if (bAdd && data && data->FxBean) {
    OverShieldEff = mWorldMgr->CreateEffect<PureEffectEntity>(ShieldEffect(*this, data->FxBean, false));
  }
}

Ref<EffectEntity> Entity::AddOverShieldEndEffect() {
  const auto& data = DataEntity->ShieldOverData;
  if (!data || !data->FxEndBean) return nullptr;
  return mWorldMgr->CreateEffect<PureEffectEntity>(ShieldEffect(*this, data->FxEndBean, true));
}

// --- knock-back and magnets

bool Entity::SetHittedBack(FP backRatio) {
  if (backRatio <= 0) return false;
  const bool hero = TypeEntity == ETypeEntity::Hero;
  EntityState = hero ? EEntityState::Normal : EEntityState::Hitted;
  AllowMove = hero;
  HitBackCurIndex = 0;
  CurBackRatio = TypeEntity == ETypeEntity::Boss ? FP(0) : backRatio;
  return true;
}

void Entity::UpdateHittedBack() {
  if (EntityState != EEntityState::Hitted || !HittedSrc) return;
  if (++HitBackCurIndex > HitBackFrameCnt) {
    EntityState = EEntityState::Normal;
    ExtraBackRatio = 0;
    AllowMove = true;
    return;
  }
  const TSVector step = (Position() - HittedSrcPos).Normalized() * LogicFrameDeltaFP * CurBackRatio;
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (room && room->IsPosInRoom(Position() + step, {1.2_fp, 0, 1.2_fp})) SelfMoveBy(step, false, true);
}

void Entity::BeDrag(TSVector destPos, FP magneticFactor) {
  SelfMoveBy((destPos - Position()).Normalized() * (LogicFrameDeltaFP * magneticFactor), false, true);
}

// --- death

void Entity::ExcuteDead(LogicGo* src) {
  if (WeaponComp) WeaponComp->OnRoleDead();
  const Ref<BaseEntity> killer(src ? src->Entity() : nullptr);
  const auto* const player = dynamic_cast<Player*>(killer.Get());
  if (player && player->IsSelf) {
    if (TypeEntity == ETypeEntity::Monster) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_KILL_NUM, 1);
    if (TypeEntity == ETypeEntity::Boss) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE_KILL_BOSS, 1);
  }
  if (CMapMgr* const map = CMapMgr::Get()) {
    map->DispatchEvent(EntityEvent::BeKill, 0, {Ref<BaseEntity>(this), killer ? killer->ID : 0});
  }
  DispatchEvent(EntityEvent::WillDead, 0);
  OnDead();
}

void Entity::OnDead() {
  SetIsDead(true);
  IsGuideMoving = false;
  if (WeaponComp) WeaponComp->OnFall();
}

void Entity::DelayDisposeAll() {
  mTimerSys->AddDelayToTrrgger(
      [self = Ref<Entity>(this)](FP) {
        if (!self->IsDisposed()) self->DisposeAll();
      },
      2);
}

void Entity::StartDissolve() {
  X2MBridge::Post(LMEvent_BodyChangeShader{.ShaderType = BodyShaderType::Dissolve, .entityID = ID});
}

// --- effects

void Entity::PlayEffect(int fxID, TSVector pos, Rotation rot, bool setPos, bool setRot, FP fowardDis,
                        float effectScale) {
  X2MBridge::Post(LMEvent_EntityPlayEff{.view = EntView,
                                        .fxID = fxID,
                                        .pos = pos,
                                        .rota = rot,
                                        .setPos = setPos,
                                        .setRot = setRot,
                                        .fowardDis = fowardDis.ToFloat(),
                                        .scale = effectScale});
}

void Entity::PlayHittedEffect(TSVector pos, Rotation rot, int hittedFxID, FP effectScale) {
  if (hittedFxID > 0) PlayEffect(hittedFxID, pos, rot, true, true, 0, effectScale.ToFloat());
}

// An effect of the table that goes with the entity.
static EffectArgs Following(Entity& entity, const TFx_fx& fx, Rotation rot, TSVector offset) {
  return {.pos = entity.Position(),
          .rot = rot,
          .offsetPos = offset,
          .effPath = std::string(fx.sPath),
          .caller = &entity,
          .followTarget = true,
          .resistBullet = fx.iForceResistBullet == 1,
          .fxID = fx.iFxID,
          .enableHurt = fx.iEnableHurt == 1};
}

Ref<PureEffectEntity> Entity::CreatePureEffectByPath(const std::string& fxPath, Rotation rot, TSVector offset) {
  return mWorldMgr->CreateEffect<PureEffectEntity>(
      {.pos = Position(), .rot = rot, .offsetPos = offset, .effPath = fxPath, .caller = this, .followTarget = true});
}

Ref<EffectEntity> Entity::CreateEffectAutoRelease(int fxID, Rotation rot, TSVector offset, int autoDeleateTime) {
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  if (!fx) return nullptr;
  EffectArgs args = Following(*this, *fx, rot, offset);
  args.AutoDeletLogic = autoDeleateTime;
  return mWorldMgr->CreateEffect<EffectEntity>(args);
}

Ref<PureEffectEntity> Entity::CreatePureEffectByID(int fxID, Rotation rot, TSVector offset) {
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  return fx ? mWorldMgr->CreateEffect<PureEffectEntity>(Following(*this, *fx, rot, offset)) : nullptr;
}

Ref<EffectEntity> Entity::CreatePhysicEffectByID(int fxID, Rotation rot) {
  const auto fx = CDTMgr::Instance().DT_Fx_Fx.GetItemByID(fxID);
  if (!fx) return nullptr;
  const EffectShapeData shape(*fx);
  EffectArgs args = Following(*this, *fx, rot, shape.offsetPos);
  args.center = shape.center;
  args.size = {shape.width, shape.height, shape.radius};
  args.targetMask = int(1u << (fx->iTargetMaskType & 31));
  return mWorldMgr->CreateEffect<EffectEntity>(args);
}
Ref<EffectEntity> Entity::CreatePhysicEffectByID(int fxID) {
  return CreatePhysicEffectByID(fxID, transform->GetRotation());
}

void Entity::DisposeEffectList(const std::vector<Ref<EffectEntity>>& effs) {
  for (const auto& eff : effs) DisposeEffect(eff.Get());
}
void Entity::DisposeEffect(EffectEntity* eff) {
  if (eff) eff->SetIsDeleate(true);
}

// --- places and moves

void Entity::SelfMoveBy(TSVector pos, bool throughEntity, bool slipping) {
  if (IsDizzy()) return;
  uint32_t mask = LayerMask(CLayerMgr::MapOutWall, CLayerMgr::Stone);
  if (!throughEntity) mask |= LayerMask(CLayerMgr::Player);
  const TSVector delta =
      MoveUtil::GetMoveDelta(*this, Position(), pos, mask, ableToMoveVertical, slipping && CanSlipping);
  SetPosition(Position() + delta);
  DispatchEvent(EntityEvent::PosBy, 0, {delta, Position()});
}

bool Entity::GetMoving() {
  if (IsMonster()) return WalkCtrl && WalkCtrl->GetMoving();
  return AnimComp && AnimComp->AniFSMMachine && AnimComp->AniFSMMachine->CurStateName() == "Run";
}

FP Entity::GetRadius() const {
  if (!GoLogic) return 0;
  if (const auto* const capsule = GoLogic->GetComponent<CustomTSCapsuleCollider>()) return capsule->Radius();
  if (const auto* const box = GoLogic->GetComponent<CustomTSBoxCollider>()) return box->Size().z / 2;
  return 0;
}

static TSVector Along(TSVector offset, TSVector right, TSVector up, TSVector forward) {
  return right * offset.x + up * offset.y + forward * offset.z;
}

TSVector Entity::GetOffsetPos(TSVector offset) const {
  return Along(offset, transform->Right(), transform->Up(), transform->Forward());
}

TSVector Entity::Muzzle(int index) const {
  if (OffsetBullet.empty()) return {};
  const std::size_t i = std::size_t(index);
  return OffsetBullet[i < OffsetBullet.size() ? i : 0];
}
TSVector Entity::GetBulletCreatePos(TSVector originPos, int index) const {
  return originPos + GetOffsetPos(BattleRun::Get().testFireOffset.value_or(Muzzle(index)));
}
TSVector Entity::GetBulletRelativeCreatePos(TSVector originPos, TSVector right, TSVector up, TSVector forward,
                                            TSVector offsetBullet2, int index) const {
  return originPos + Along(Muzzle(index), right, up, forward) + Along(offsetBullet2, right, up, forward);
}

void Entity::OnSetAniObjOver() {
  if (AnimComp) AnimComp->InitAnim();
}
void Entity::OnMoveSpeedUpdate() {
  MoveSpd = DataEntity->GetSpeed();
  if (WalkCtrl) WalkCtrl->OnMoveSpeedUpdate();
}

void Entity::BindPhysicsByCfg(int, int id, const CustomColliderData& data) {
  const auto row = CDTMgr::Instance().DT_Character_Char.GetItemByID(IDType);
  const FP given = row ? ParseFP(row->sBodyScale) : FP(0), scale = given != 0 ? given : FP(1);
  const auto units = [&](int value) { return FP(value) * scale / 1000; };
  const TSVector center{units(data.centerX), units(data.centerY), units(data.centerZ)};
  switch (data.ColliderType) {
    case CostomColliderType::Box:
      return OnCreatePhxBox(id, {units(data.x), units(data.y), units(data.z)}, center, false);
    case CostomColliderType::Capsule: return OnCreatePhxCapsule(id, units(data.y), units(data.x), false, center);
  }
}

// --- charge, guided moves, attention, blink, boomerangs

void Entity::UpdateCumulateTime(FP deltaTime) {
  CumulatedTime += deltaTime;
  OnCumulateTimeUpdate();
}
void Entity::OnCumulateTimeUpdate() {
  if (WeaponComp) WeaponComp->OnCumulateTimeUpdate(CumulatedTime);
}

void Entity::GuideMove(TSVector delta, FP duration, std::function<void()> finishCb) {
  GuideMoveSpd = delta.Length() / duration;
  GuideMoveDir = delta.Normalized();
  GuideFinishCb = std::move(finishCb);
  GuideMoveDuration = duration;
  GuideMovePastTime = 0;
  IsGuideMoving = true;
}

void Entity::TickGuideMove() {
  GuideMovePastTime += LogicFrameDeltaFP;
  if (GuideMovePastTime < GuideMoveDuration) {
    return SetPosition(Position() + GuideMoveDir * GuideMoveSpd * LogicFrameDeltaFP);
  }
  IsGuideMoving = false;
  if (const auto finished = std::exchange(GuideFinishCb, {})) finished();
}

void Entity::SetHatredEffectScale(FP scale) {
  if (HatredEff) HatredEff->SetScale(scale);
}

void Entity::SetFlashShow(bool bShow, TSVector, std::function<void()> finishCb, FP waitTime) {
  constexpr int appear = 6000002, vanish = 6000003;
  AllowMove = false;
  SetActive(false);
  const Ref<Entity> self(this);
  const auto done = [self, finishCb] {
    if (self->IsDisposed()) return;
    self->AllowMove = true;
    if (finishCb) finishCb();
  };
  if (!bShow) {
    CommonFunction::PlayEffectByID(vanish, Position());
    mTimerSys->AddDelayToTrrgger([done](FP) { done(); }, waitTime);
    return;
  }
  mTimerSys->AddDelayToTrrgger(
      [self, done](FP) {
        if (self->IsDisposed()) return;
        CommonFunction::PlayEffectByID(appear, self->Position());
        self->mTimerSys->AddDelayToTrrgger(
            [self, done](FP) {
              if (!self->IsDisposed()) self->SetActive(true);
              done();
            },
            0.2_fp);
      },
      waitTime);
}

void Entity::AddNeedReturnBullet(int bulletID) { NeedReturnBulletList.push_back(bulletID); }
void Entity::RemoveNeedReturnBullet(int bulletID) {
  const auto found = std::ranges::find(NeedReturnBulletList, bulletID);
  if (found != NeedReturnBulletList.end()) NeedReturnBulletList.erase(found);
  if (NeedReturnBulletList.empty()) WeaponHolded = true;
}
