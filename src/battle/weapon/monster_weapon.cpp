/*
 * Gives a monster weapon its row, ties it to its owner's events and clips, and moves the owner
 * when the weapon dashes. Initialize sets the owner first, because the weapon's data reaches him
 * through the weapon, and loads last. IsInit guards Load and UnLoad, so the hooks go on and off in
 * pairs. A dash is planned once, when the wind-up begins; the timer's updates then carry it out in
 * steps.
 */
#include "battle/weapon/monster_weapon.h"

#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "config/tables.h"
#include "config/tables/bullets.h"
#include "platform/text.h"

// --- data

bool MonsterWeaponData::IsBelongToHero() const { return dynamic_cast<Player*>(mWp->EntSelf); }

void MonsterWeaponData::Init(int wpID) {
  BulletID = wpID;
  WeapCfg = CDTMgr::Instance().DT_Weapon_Weapon.GetItemByID(wpID);
  if (IsBelongToHero()) BDizzyRemove = false;  // a stun doesn't unload a hero's weapon
}

void MonsterWeaponData::OnInit() {
  IsInit = true;
  Entity& owner = *mWp->EntSelf;
  owner.AddEvent(EntityEvent::BeDizzy, {mWp, &MonsterWeapon::OnDizzy});
  SetAttackSpeed(WeapCfg ? ParseFP(WeapCfg->sAttackSpeed) : FP(0));
}

void MonsterWeaponData::DeInit() {
  IsInit = false;
  Entity& owner = *mWp->EntSelf;
  owner.RemoveEvent(EntityEvent::BeDizzy, {mWp, &MonsterWeapon::OnDizzy});
}

// Tells the clips only the difference, since the owner's attributes change their speed, too.
void MonsterWeaponData::SetAttackSpeed(FP speed) {
  const AnimatorComp* const anim = mWp->EntSelf->AnimComp.Get();
  // The new speed is stored even if there is no animator to tell. Example: from 0.5 to 0.2, the
  // clips get -0.3.
  const FP change = speed - std::exchange(AttackSpeed, speed);
  if (anim && anim->AniFSMMachine) anim->AniFSMMachine->ChangeAttackSpeedAdd(change);
}

// --- attacks

void MonsterWeaponAttack::OnAtkBase() { mWp->BulletCreater().CreateBullets(); }

// Act_FightEnd is raised once both have ended: the last clip (BAtkAniEnd) and the rest of the attack (atkEnd).
void MonsterWeaponAttack::OnAtkEnd() {
  BAtkAniEnd = true;
  if (atkEnd) TrigFightEnd();
}

void MonsterWeaponAttack::SetBAtkEnd(bool value) {
  // Only a change from false to true counts, so setting true twice raises nothing the second time.
  if (!std::exchange(atkEnd, value) && value) TrigFightEnd();
}

void MonsterWeaponAttack::TrigFightEnd() {
  if (BAtkAniEnd) mWp->DataMgr().ActionData.Act_FightEnd();
}

// --- the weapon

MonsterWeapon::MonsterWeapon() = default;
MonsterWeapon::~MonsterWeapon() = default;

Ref<MonsterWeapon> MonsterWeapon::CreateWeapon(int weaponID) {
  // Filled on the first call and kept, so the registration runs once.
  static const auto classes = [] {
    Classes<MonsterWeapon> list;
    RegisterWeaponObjects(list);
    return list;
  }();
  if (weaponID == 0) return nullptr;
  const auto own = classes.Make(weaponID);
  return own ? own : Make<MonsterWeapon>();
}

void MonsterWeapon::Initialize(Entity& entity, int wpID) {
  EntSelf = &entity;
  _DataMgr.Init(wpID);
  // Comes before Load, so what a subclass sets here is in place when its OnLoad runs.
  OnInitialize();
  Load();
}

void MonsterWeapon::Load() {
  if (_DataMgr.IsInit) return;
  _DataMgr.OnInit();
  OnLoad();
}

void MonsterWeapon::UnLoad() {
  if (!_DataMgr.IsInit) return;
  _DataMgr.DeInit();
  OnUnLoad();
}

void MonsterWeapon::OnDizzy(const std::string&, int, const EventArgs& args) {
  const bool isStunned = !args.empty() && args[0].As<bool>();  // false: the stun ends
  if (isStunned && _DataMgr.BDizzyRemove) UnLoad();
}

// --- dashes

void DashingWeapon::OnLoad() {
  mTimerSys = TimerSystem::Get();
  mTimerSys->AddToUpdater({this, &DashingWeapon::OnUpdate});
  DataMgr().ActionData.Act_FightStart.Add({this, &DashingWeapon::OnAttackStartStart});
  DataMgr().ActionData.Act_FightStartEnd.Add({this, &DashingWeapon::OnAttackStartEnd});
}

void DashingWeapon::OnUnLoad() {
  mTimerSys->RemoveFromUpdater({this, &DashingWeapon::OnUpdate});
  // Empties the whole list, so a handler that a subclass has added goes too.
  DataMgr().ActionData.Act_FightStart.Clear();
  DataMgr().ActionData.Act_FightStartEnd.Clear();
}

void DashingWeapon::OnAttackStartStart() {
  isDashing = true;
  lastProgress = 0;
  starttime = mTimerSys->AliveTime() + delaytime;
  // The heading is fixed here: if the owner turns later in the wind-up, the dash keeps its
  // direction. Angle 0 gives (0, 0, 1).
  const FP facing = EntSelf->transform->GetAngle();
  startpos = EntSelf->Position();
  endpos = FindDashEnd(startpos, TSVector{Sin(facing), 0, Cos(facing)}.Normalized());
}

TSVector DashingWeapon::FindDashEnd(TSVector start, TSVector heading) { return start + heading * distance; }

void DashingWeapon::OnUpdate(FP) {
  if (!isDashing || mTimerSys->AliveTime() < starttime) return;
  const FP progress = Clamp((mTimerSys->AliveTime() - starttime) / updatetime, 0, 1);
  // Only the progress since the last step is moved. With 2 m in 0.1 s, updates at 0.04 s and 0.12
  // s give progress 0.4 and, clamped, 1: steps of 0.8 m and 1.2 m.
  const FP gained = progress - std::exchange(lastProgress, progress);
  if (progress == 1) isDashing = false;
  Advance((endpos - startpos) * gained, progress);
}

void DashingWeapon::Advance(TSVector step, FP) {
  EntSelf->SelfMoveBy(step);
  // Reports the length of the requested step, not a measured one.
  OnUpdateMove(step.Length());
}
