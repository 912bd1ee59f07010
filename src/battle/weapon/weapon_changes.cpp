// A hero picks up a weapon, drops one, or changes the one in his hand: what happens to the old weapon, and what the new
// one brings.
#include <algorithm>

#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/skill/skill_agent.h"
#include "battle/weapon/hero_weapon.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_data.h"
#include "core/log/diagnostic.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/events/views.h"
#include "shell/events/windows.h"
#include "shell/post.h"

static constexpr int changeSound = 20023;

void CWeaponComp::ShowCannotPickTip() {
  X2MBridge::Post(LMEvent_FloatTip{.TipContent = "当前状态不可拾取武器"});  // "you can't pick up weapons now"
}

bool CWeaponComp::CheckWeaponLocked() {
  if (IsWeasponReplacing() && EntSelf->IsSelf) ShowCannotPickTip();
  return IsWeasponReplacing();
}

CarriedWeapon* CWeaponComp::OnPickWeapon(int id, const WeaponPick& how) {
  if (CheckWeaponLocked()) return nullptr;
  if (how.playSound && EntSelf->IsSelf) CSoundMgr::LPlaySound(changeSound);
  SetHandMode(false);  // he holds the new weapon, even if he has no energy for it
  Player& player = GetPlayer();
  const auto weapon = Make<CarriedWeapon>(id, player);
  if (how.part != 0) weapon->InstallWeaponPart(how.part);  // before he holds it, so that its button shows the part
  const Change change = Add(weapon, SlotCount());
  const auto& [old, fresh] = change;
  const bool lostItsSlot = old && std::ranges::find(WeaponList(), old) == WeaponList().end();  // all were full
  if (lostItsSlot) Drop(*old, how);
  OnMainWeaponChanged(change);
  OnSecondaryWeaponChanged();
  player.BattleData().OnPickWeapon(id);
  fresh->HeroWeapon->WeaponPickUp();
  ShowUseEffect(fresh.Get(), Use::Begins);
  ShowUseEffect(old.Get(), Use::Ends);
  ReportWeapons();
  return fresh.Get();
}

void CWeaponComp::NotifyLost(CarriedWeapon& weapon) { weapon.HeroWeapon->WeaponThrow(); }

void CWeaponComp::Drop(CarriedWeapon& weapon, const WeaponPick& how) {
  // A weapon with several forms lies on the ground in its first form.
  GetPlayer().BattleData().RemoveItem(weapon.FirstFormID(), how.createPos, how.randomPartPos);
  weapon.IsBeThrow = true;
  GetPlayer().contextButton.OnWeaponLost(weapon.FirstFormID());
  NotifyLost(weapon);
  DropPart(weapon, how.createPos, how.randomPartPos);
}

void CWeaponComp::DropPart(CarriedWeapon& weapon, TSVector createPos, bool randomPos) {
  const int part = weapon.Part->PartId;
  if (part == 0) return;
  if (InstallWeaponPart(&weapon, noPart) != WeaponPartErr::Succ) return;
  const TSVector besideTheWeapon = createPos - TSVector{0.5_fp, 0.5_fp, 0};
  GetPlayer().BattleData().RemoveItem(part, besideTheWeapon, randomPos);  // drops it
}

void CWeaponComp::DestroyMainWeapon(TSVector createPos, AfterLoss then) {
  if (!MainWeapon()) return;
  const Change change = RemoveMain();
  GetPlayer().contextButton.OnWeaponLost(change.before->FirstFormID());  // it may be on the town's rack now
  NotifyLost(*change.before);
  constexpr bool randomPos = true;
  DropPart(*change.before, createPos, randomPos);
  OnMainWeaponChanged(change);
  if (then == AfterLoss::NextWeapon) ChangeWeapon(0);  // the one in the first slot
  if (!MainWeapon()) ReportWeapons();                  // if he has another weapon now, Activate() has reported them
}

// Only the main weapon needs more than NotifyLost(), since no other has changed the hero's clips and attributes.
void CWeaponComp::DestroyAllWeapon() {
  for (const auto& weapon : Clear()) {
    NotifyLost(*weapon);
    if (weapon->IsMainWeapon) OnMainWeaponChanged({weapon, nullptr});
  }
  OnSecondaryWeaponChanged();
}

void CWeaponComp::ChangeWeapon() {
  if (CheckWeaponLocked()) return;
  const int next = CurIndex() + 1;
  ChangeWeapon(next < int(WeaponList().size()) ? next : 0);
  if (MainWeapon()) MainWeapon()->HeroWeapon->OnChosen();
  if (EntSelf->IsSelf) CSoundMgr::LPlaySound(changeSound);
}

void CWeaponComp::ChangeWeapon(int index) { OnSelected(Select(index)); }

void CWeaponComp::OnSelected(const Change& change) {
  OnMainWeaponChanged(change);
  OnSecondaryWeaponChanged();
  ShowUseEffect(change.now.Get(), Use::Begins);
  ShowUseEffect(change.before.Get(), Use::Ends);
}

bool CWeaponComp::Replace2NewWeapon(int oldUID, int newID) {
  const auto slot = std::ranges::find(WeaponList(), oldUID, [](const auto& weapon) { return weapon->UID; });
  if (slot == WeaponList().end()) return false;
  const auto old = *slot, fresh = Make<CarriedWeapon>(newID, GetPlayer());
  fresh->IsInherited = old->IsInherited;
  NotifyLost(*old);
  // The new weapon has the part before it gets into the hero's hand, so its button shows the part. The old one keeps
  // it, too, so that Deactivate() ends the part's buff.
  if (old->Part->IsInstall) fresh->InstallWeaponPart(old->Part->PartId);
  OnSelected(Replace(old, fresh));
  return true;
}

void CWeaponComp::ChangeTransforWeaponNext() {
  const Weapon weapon = MainWeapon();
  if (!weapon || !weapon->IsTransforWeapon) {
    return Diagnostic::Error("[CWeaponComp]切换变换武器失败 weaponId:{0}", weapon ? weapon->ID : 0);
  }
  const int next = weapon->GetTransforNextWeapon();
  if (next < 1) return Diagnostic::Error("[CWeaponComp]切换变换武器失败 nextWeaponId <= 0");
  Replace2NewWeapon(weapon->UID, next);
}

// Does nothing if the hero has no weapon to set aside, or a lent one already.
void CWeaponComp::TmpReplaceWeapon(int newWeaponID) {
  if (IsWeasponReplacing() || std::size_t(CurIndex()) >= WeaponList().size()) return;
  OnMainWeaponChanged(Lend(Make<CarriedWeapon>(newWeaponID, GetPlayer())));
}

void CWeaponComp::TmpResumeWeapon() {
  if (!IsWeasponReplacing()) return;
  const auto [temporary, change] = TakeBack();
  NotifyLost(*temporary);
  const bool hasAnotherInHand = change.before == change.now;  // he has taken it while he had the lent weapon
  if (!hasAnotherInHand) OnMainWeaponChanged(change);
}

void CWeaponComp::Deactivate(CarriedWeapon& weapon) {
  // The charge ends with its weapon, also if it was only about to begin, and gives no bonus to the next weapon. The
  // shot that follows a charge ends, too. Otherwise the next weapon, if it is a gun, would shoot by itself.
  AniFSMMachine_entity& machine = *EntSelf->AnimComp->AniFSMMachine;
  const bool isReleasingCharge = weapon.IsCumulateWeapon() && machine.IsShooting();
  // A combo ends with its weapon, too. Otherwise the hero would strike on with the next one.
  const bool isInCombo = weapon.GetPhaseCnt() > 1 && machine.IsNearAttacking();
  if (machine.IsCumulating() || machine.IsPreparing() || isReleasingCharge || isInCombo) machine.ForceState("Idle");
  EntSelf->IsInCumulateState = false;
  EntSelf->LastCumulatedTime = 0;
  weapon.comboPhase = 0;

  weapon.queuedShots = 0;
  ExitAttack(&weapon);
  ClearHitInfos(weapon);
  RemoveHurtingAreas(weapon);

  const KeepShares ofMaxHpAndEnergy(*EntSelf->DataEntity);  // otherwise each change of weapons would heal him
  TakeSkillsBack(weapon);
  if (weapon.IsMainWeapon) weapon.OnWeaponNoMainUse();
  weapon.IsMainWeapon = false;
}

// --- what follows a change

// The hero's states whose clips depend on his weapon. Null: his hand is empty.
static const std::vector<std::string_view>& StatesWithClips(const CarriedWeapon* weapon) {
  static const std::vector<std::string_view> gun = {"Idle",           "Run",         "AttackPrev",   "FowardAttackPrev",
                                                    "BackAttackPrev", "Prepare",     "Cumulate",     "FowardPrepare",
                                                    "FowardCumulate", "BackPrepare", "BackCumulate", "AttackEnd",
                                                    "Hitted"};
  static const std::vector<std::string_view> sword = {"Idle",           "Run",         "Skill",       "FowardSkill",
                                                      "BackSkill",      "Prepare",     "Cumulate",    "FowardPrepare",
                                                      "FowardCumulate", "BackPrepare", "BackCumulate"};
  static const std::vector<std::string_view> none = {"Idle", "Run"};
  if (!weapon) return none;
  return weapon->WpType == WeaponType::Gun ? gun : sword;
}

// Gives the hero's states the clips of the weapon.
void CWeaponComp::ChangeAnims(const CarriedWeapon* weapon) {
  if (weapon && weapon->WpType == WeaponType::None) return;  // an unknown ID
  AniFSMMachine_entity& machine = *EntSelf->AnimComp->AniFSMMachine;
  const auto& states = StatesWithClips(weapon);
  const std::string current(machine.CurStateName());
  for (const std::string_view state : states) {
    machine.ChangeAni(state, weapon ? weapon->GetAnimName(state) : std::string(state));
    const bool weaponSetsLength = state.ends_with("Prepare") || state.ends_with("Cumulate") || state == "AttackEnd";
    if (weapon && weaponSetsLength) machine.ChangeCumulateClipLen(state, weapon->GetCumulateClipLen(state));
  }
  // A hero who is shooting goes on if he now has a gun with single shots and without a charge. With another weapon he
  // stops, and begins a new attack if the trigger is still held.
  const bool hasSingleShots = weapon && weapon->WpType == WeaponType::Gun && !weapon->IsLaserWeapon();
  if (machine.IsShooting() && (!hasSingleShots || weapon->IsCumulateWeapon())) {
    machine.ForceState("Idle");
    return;
  }
  const bool showsNewClip =
      std::ranges::find(states, current) != states.end() && current != "AttackEnd" && current != "Hitted";
  if (showsNewClip) machine.ForceState(current);
}

void CWeaponComp::OnMainWeaponChanged(const Change& change) {
  CarriedWeapon* const weapon = change.now.Get();
  CarriedWeapon* const old = change.before.Get();
  ExitAttack(old);
  if (old && old != weapon) Deactivate(*old);  // before the new one gives its buff: both may have the same part
  // A weapon that stays in his hand already gives the buff of its part. A second buff would add to it.
  const bool wasMainWeapon = weapon && std::exchange(weapon->IsMainWeapon, true);
  if (weapon && !wasMainWeapon) {
    const KeepShares ofMaxHpAndEnergy(*EntSelf->DataEntity);
    weapon->OnWeaponBeMainUse();
  }

  // How he holds it, and how fast he attacks.
  ChangeAnims(weapon);
  if (weapon && weapon->WpType == WeaponType::Sword) SetHandMode(false);  // with a gun, he may go on with his fists
  SwitchSpeed(weapon);
  if (weapon) {
    UpdateFinalSpeed(*weapon);
    EntSelf->OffsetBullet = weapon->GetOffsetPos();
  }

  // The shapes of its swings. A hero with a gun or without a weapon strikes with his bare hands.
  swingShapes.clear();
  chargedSwingShape = nullptr;
  if (weapon && weapon->WpType == WeaponType::Sword) {
    ReadSwingEffects(*weapon);
    if (weapon->swingFx) swingShapes.emplace_back(*weapon->swingFx);
    for (const SwingFx& more : weapon->moreSwingFx) swingShapes.emplace_back(*more.row);
    if (weapon->chargedSwingFx) chargedSwingShape = std::make_shared<EffectShapeData>(*weapon->chargedSwingFx);
  } else {
    InitHandData();
  }

  PostWeaponChange(old, weapon, WeaponGroupType::MainWeapon);
  ForgetSecondaryWeapon(weapon);
  Activate(weapon);
}

// Weapons that the hero carries, but doesn't hold, may bring a secondary weapon. He has only that of the first slot
// with such a weapon: SecondWeaponDatas is a list, but never has more than one entry.
void CWeaponComp::OnSecondaryWeaponChanged() {
  Ref<CarriedWeapon> secondary;
  for (std::size_t slot = 0; slot < WeaponList().size() && !secondary; ++slot) {
    const auto& carried = WeaponList()[slot];
    if (int(slot) == CurIndex() || carried->GetSecondWeaponId() == 0) continue;
    auto& brought = secondaryOf[carried->ID];  // null: `carried` brings it for the first time
    if (!brought) brought = Make<CarriedWeapon>(carried->GetSecondWeaponId(), GetPlayer());
    secondary = brought;
  }
  const Ref<CarriedWeapon> old = SecondWeaponDatas.empty() ? nullptr : SecondWeaponDatas[0];
  if (old && old != secondary) {
    Deactivate(*old);
    if (MainWeapon()) GiveSkills(*MainWeapon());  // it may have a skill that `old` has brought until now
  }
  PostWeaponChange(old.Get(), secondary.Get(), WeaponGroupType::SecondaryWeapon);
  // Also if it is the same as before: its charge begins again, and it may have a skill that the last main weapon has
  // brought until now.
  Activate(secondary.Get());
  SecondWeaponDatas.clear();
  if (secondary) SecondWeaponDatas.push_back(secondary);
}

// `weapon` is in his hand now, so it no longer brings its secondary weapon. When he puts it away again, it brings a new
// one.
void CWeaponComp::ForgetSecondaryWeapon(CarriedWeapon* weapon) {
  const auto entry = weapon ? secondaryOf.find(weapon->ID) : secondaryOf.end();
  if (entry == secondaryOf.end()) return;
  RemoveHurtingAreas(*entry->second);
  secondaryOf.erase(entry);
}

void CWeaponComp::Activate(CarriedWeapon* weapon) {
  if (!weapon) return;
  if (EntSelf->IsSelf && weapon->IsMainWeapon) {  // shows or hides the button that changes the weapon's form
    OnceViewExists([this, show = weapon->IsTransforWeapon] {
      X2MBridge::Post(LMEvent_ChangeTransforWeaponView{.View = EntSelf->EntView, .IsShowTransforBtn = show});
    });
  }
  CreateHurtingAreas(*weapon);

  // Releases the views of the bullets that were loaded when the weapon was in use before, and loads them again: the
  // pool no longer keeps them ready if a new map has begun since.
  if (!weapon->PreloadBullets.empty()) X2MBridge::Post(LMEvent_UnUseBullets{.BulletIDs = weapon->PreloadBullets});
  weapon->PreloadBullets = weapon->GetPreloadBullets();
  if (!weapon->PreloadBullets.empty()) X2MBridge::Post(LMEvent_PreloadBullets{.BulletIDs = weapon->PreloadBullets});

  EndBeam(weapon);  // the hero doesn't count as firing a beam any more
  ResetCharge(*weapon);
  RestartSpellCharge();
  GiveSkills(*weapon);
  ReportWeapons();
}

// Each charge starts at 1, so a gun that uses up stored shots can fire at once.
void CWeaponComp::ResetCharge(CarriedWeapon& weapon) {
  weapon.chargeByShooting = nullptr;
  if (weapon.GetRemoteAttackType() == WeaponRemoteAttackType::CummulateBulletAttack) {
    weapon.chargeByShooting = std::make_shared<ChargeByShootingData>();
    weapon.chargeByShooting->Parse(weapon.GetAttackExtraParam());
    SetCumulateInfoByCumulateAttack(weapon, 1);
  } else {
    SetCumulateInfo(weapon, 1);
    SetCumulateBulletUIShow(weapon, weapon.StoresShots());
  }
}

// Gives the hero the weapon's passive skills. SkillList has only those that he didn't know before: they go with the
// weapon.
void CWeaponComp::GiveSkills(CarriedWeapon& weapon) {
  const KeepShares ofMaxHpAndEnergy(*EntSelf->DataEntity);
  const auto knows = [&](int skill) { return EntSelf->SkillAgent->GetSkillByID(skill) != nullptr; };
  for (const int skill : weapon.GetAddSkills()) {
    if (knows(skill)) continue;
    EntSelf->AddPassiveSkill(skill);
    if (knows(skill)) weapon.SkillList.push_back(skill);
  }
}

void CWeaponComp::KeepSkill(int skill) {
  for (const auto& weapon : WeaponsInUse()) std::erase(weapon->SkillList, skill);
}

bool CWeaponComp::BringsSkill(int skill) const {
  return std::ranges::any_of(WeaponsInUse(),
                             [=](const auto& weapon) { return std::ranges::count(weapon->SkillList, skill) > 0; });
}

void CWeaponComp::TakeSkillsBack(CarriedWeapon& weapon) {
  const auto skills = std::exchange(weapon.SkillList, {});
  for (std::size_t i = skills.size(); i-- > 0;) EntSelf->RemovePassiveSkill(skills[i]);
}
