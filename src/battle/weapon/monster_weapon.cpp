#include "battle/weapon/monster_weapon.h"

#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "platform/text.h"

// --- data

bool CWeaponDataMgr::IsBelongToHero() const { return dynamic_cast<Player*>(mWp->EntSelf); }

void CWeaponDataMgr::Init(int wpID) {
  BulletID = wpID;
  WeapCfg = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(wpID);
  if (IsBelongToHero()) BDizzyRemove = false;
}

void CWeaponDataMgr::OnInit() {
  IsInit = true;
  Entity& owner = *mWp->EntSelf;
  owner.AddEvent(EntityEvent::BeDizzy, {mWp, &WpObj_Base::OnDizzy});
  SetAttackSpeed(WeapCfg ? ParseFP(WeapCfg->sAttackSpeed) : FP(0));
}

void CWeaponDataMgr::DeInit() {
  IsInit = false;
  Entity& owner = *mWp->EntSelf;
  owner.RemoveEvent(EntityEvent::BeDizzy, {mWp, &WpObj_Base::OnDizzy});
}

// Tells the clips only the difference, since the owner's attributes change their speed, too.
void CWeaponDataMgr::SetAttackSpeed(FP speed) {
  const AnimatorComp* const anim = mWp->EntSelf->AnimComp.Get();
  const FP change = speed - std::exchange(AttackSpeed, speed);
  if (anim && anim->AniFSMMachine) anim->AniFSMMachine->ChangeAttackSpeedAdd(change);
}

// --- attacks

void CWeaponAtkMgr::OnAtkBase() { mWp->BulletCreater().CreateBullets(); }

void CWeaponAtkMgr::OnAtkEnd() {
  BAtkAniEnd = true;
  if (atkEnd) TrigFightEnd();
}

void CWeaponAtkMgr::SetBAtkEnd(bool value) {
  if (!std::exchange(atkEnd, value) && value) TrigFightEnd();
}

void CWeaponAtkMgr::TrigFightEnd() {
  if (BAtkAniEnd) mWp->DataMgr().ActionData.Act_FightEnd();
}

// --- the weapon

WpObj_Base::WpObj_Base() = default;
WpObj_Base::~WpObj_Base() = default;

Ref<WpObj_Base> WpObj_Base::CreateWeapon(int weaponID) {
  static const auto classes = [] {
    Classes<WpObj_Base> list;
    RegisterWeaponObjects(list);
    return list;
  }();
  if (weaponID == 0) return nullptr;
  const auto own = classes.Make(weaponID);
  return own ? own : Make<WpObj_Base>();
}

void WpObj_Base::Initialize(Entity& entity, int wpID) {
  EntSelf = &entity;
  _DataMgr.Init(wpID);
  OnInitialize();
  Load();
}

void WpObj_Base::Load() {
  if (_DataMgr.IsInit) return;
  _DataMgr.OnInit();
  OnLoad();
}

void WpObj_Base::UnLoad() {
  if (!_DataMgr.IsInit) return;
  _DataMgr.DeInit();
  OnUnLoad();
}

void WpObj_Base::OnDizzy(const std::string&, int, const EventArgs& args) {
  const bool isStunned = !args.empty() && args[0].As<bool>();  // false: the stun ends
  if (isStunned && _DataMgr.BDizzyRemove) UnLoad();
}

// --- dashes

void WpObj_SprintBase::OnLoad() {
  mTimerSys = TimerSystem::Get();
  mTimerSys->AddToUpdater({this, &WpObj_SprintBase::OnUpdate});
  DataMgr().ActionData.Act_FightStart.Add({this, &WpObj_SprintBase::OnAttackStartStart});
  DataMgr().ActionData.Act_FightStartEnd.Add({this, &WpObj_SprintBase::OnAttackStartEnd});
}

void WpObj_SprintBase::OnUnLoad() {
  mTimerSys->RemoveFromUpdater({this, &WpObj_SprintBase::OnUpdate});
  DataMgr().ActionData.Act_FightStart.Clear();
  DataMgr().ActionData.Act_FightStartEnd.Clear();
}

void WpObj_SprintBase::OnAttackStartStart() {
  bStart = true;
  percentbefore = 0;
  starttime = mTimerSys->AliveTime() + delaytime;
  const FP facing = EntSelf->transform->GetAngle();
  startpos = EntSelf->Position();
  endpos = FindDashEnd(startpos, TSVector{Sin(facing), 0, Cos(facing)}.Normalized());
}

TSVector WpObj_SprintBase::FindDashEnd(TSVector start, TSVector heading) { return start + heading * distance; }

void WpObj_SprintBase::OnUpdate(FP) {
  if (!bStart || mTimerSys->AliveTime() < starttime) return;
  const FP percent = Clamp((mTimerSys->AliveTime() - starttime) / updatetime, 0, 1);  // of the whole way
  const FP gained = percent - std::exchange(percentbefore, percent);                  // since the last frame
  if (percent == 1) bStart = false;
  Advance((endpos - startpos) * gained, percent);
}

void WpObj_SprintBase::Advance(TSVector step, FP) {
  EntSelf->SelfMoveBy(step);
  OnUpdateMove(step.Length());
}
