// One weapon of a hero: the row of the game's data that describes it, and its state while he carries it. Its HeroWeapon
// is what it does (hero_weapon.h). Times are seconds, lengths metres and ratios 1 for the whole, unless a comment says
// something else. In names, "Cumulate" and "Xuli" both mean the charge of a weapon, and "Grid" is a step of a charge.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"
#include "battle/weapon/attack_records.h"
#include "config/records.h"

enum class WeaponType { None, Sword, Gun };  // Sword: each melee weapon

// What a gun does with a shot (gun_volleys.cpp). A gun that stores shots gets another one from time to time while the
// trigger is free.
enum class WeaponRemoteAttackType {
  Bullet,                           // a volley of bullets
  Magic,                            // hits the nearest enemies at once, without bullets
  Boomerang,                        // like Bullet, but waits until the last boomerang is back
  CumulateBulletNotAttack,          // stores shots, and fires all of them together
  CummulateBulletAttack,            // each shot adds to the charge; a full charge fires a special bullet
  CustomBullets,                    // a fan of different bullets
  CumulateBulletNotAttack_OnceOne,  // stores shots, and fires a single one at a time
  CenterSeparateBullet,             // a ring of bullets, in all directions
  CenterAroundCumulate,             // the weapon's class decides: HeroGun::AttackCustom
  SpecialAction,                    // makes the hero invisible
  CallBullet                        // bullets fall from the sky around the nearest enemy
};
enum class WeaponSubType { None, Gun, Bow, Fazhang, Boomerang, Cast };  // Fazhang: a staff
enum class LongPressXuliType { CumulateCompleteNoEmit = 2 };            // a melee charge ends without a swing

// What a weapon does without being swung or fired by its hero.
enum class WeaponAttackAIType {
  None,
  AttackAI_Trigger_FollowAttack,  // a secondary weapon that shoots along with the main one
  AttackAI_Auto_Collider,         // an area around the hero that hurts, as long as the weapon is in use
  AttackAI_Auto_AttackOne         // nothing here looks at this
};

// A hit of the current melee swing.
struct RunningHit {
  FP startTime = -1, endTime = -1;  // by the world's clock; -1: it has started, or has ended
  Ref<SkillHitAction> action;
};
using WeaponBindSkillAct = RunningHit;  // old name

// An effect of a swing beside its first one. Each of them hits.
struct SwingFx {
  Row<TFx_fx> row;
  int duration = 0, delay = 0;  // ms
};

class WeaponData : public Object {
 public:
  WeaponData(int id, Player& owner);
  ~WeaponData() override;

  const int ID;   // of its row: 80001 to 89999 for guns, 90001 to 99999 for melee weapons
  const int UID;  // differs even if two weapons have the same ID. Only for this device
  const WeaponType WpType;
  const Row<TWeapon_Remote> RemoteCfg;  // null: no gun, or its row is missing
  const Row<TWeapon_Near> NearCfg;      // null: no melee weapon, or its row is missing
  const Weak<Player> EntSelf;           // the hero who carries it
  Ref<::HeroWeapon> HeroWeapon;         // what the weapon does; never null

  static WeaponType GetTypeByID(int id);
  static bool IsWeapon(int id) { return id >= 80001 && id <= 99999; }
  static bool IsWeaponPart(int id) { return id >= 70001 && id <= 79999; }
  static std::vector<std::string> GetModelPath(int wpID);
  static int GetBulletIdByWeaponId(int wpID);  // the first bullet in its row

  // --- state, which the weapon component changes
  static constexpr FP CDTime = 1;  // the cooldown at an attack speed of 1
  FP _cd;                          // what is left of the cooldown, while isOnCD
  bool isOnCD = false;             // cools down after an attack
  int queuedShots = 0;             // that wait until it has cooled down; old name: ShootFuncList
  FP lastShotTime = -1000;         // world time of its last queued shot; the first one never waits
  // Attacks a second with the hero's bonus, up to date while this is the main weapon. A secondary weapon keeps 1.
  FP FinalSpeed = 1;
  FP ShotInterval() const { return 1 / FinalSpeed; }  // between two shots
  // of a laser: weapon_attack.cpp
  Ref<BulletBaseEntity> beam;   // null: it doesn't burn
  FP timeSinceBeamPaid;         // s that its beams have burnt since they last cost energy
  bool wasTriggerHeld = false;  // in the last frame
  // of a melee weapon's swings: weapon_swings.cpp
  Row<TFx_fx> swingFx;               // the first effect of each swing
  Row<TFx_fx> chargedSwingFx;        // replaces it in charged swings; null: nothing does
  std::vector<SwingFx> moreSwingFx;  // the other effects
  std::vector<RunningHit> swingHits;
  std::size_t comboPhase = 0;  // the present strike of its combo. The combo is over if there is no such strike
  // of its charge: weapon_charge.cpp
  int CumulateVal = 0;     // stored shots, steps, or bullets of the next shot, by its attack type
  FP timeSinceStoredShot;  // since it has stored its last shot
  std::shared_ptr<ChargeByShootingData> chargeByShooting;  // null: it doesn't charge by shooting
  Ref<PureEffectEntity> chargeEffect;                      // at the muzzle
  bool isChargeEffectShown = false;                        // also true if the row of the effect is missing
  Ref<EffectEntity> fullChargeEffect;
  // what the hero has while he uses it: weapon_changes.cpp
  std::vector<int> SkillList;                   // passive skills that he has from it
  std::vector<int> PreloadBullets;              // bullets whose views are loaded
  std::vector<Ref<EffectEntity>> hurtingAreas;  // around him, of AttackAI_Auto_Collider
  bool IsBeThrow = false;  // it lies on the ground, since another weapon took its slot. Only tests read it

  void SetCd(FP cd) { _cd = cd; }
  void UpdateCd();  // once a logic frame while it cools down
  void UpdateCumulateVal(int v) { CumulateVal = v; }
  void OnActiveCumulate();
  void OnDisableCumulate();
  void OnWeaponUseReviveAct();

  // What its row says (most of them: weapon_cells.cpp). Without a row, and for cells that only the other kind of weapon
  // has, numbers are 0, texts and lists empty and flags false, unless a comment says something else.

  // --- kind and behaviour
  WeaponSubType GetSubType() const;
  WeaponRemoteAttackType GetRemoteAttackType() const;
  bool IsLaserWeapon() const;        // one lasting beam instead of single shots
  bool IsCumulateWeapon() const;     // charges while the trigger is held
  bool NeedPrepare() const;          // the clip "Prepare" comes before a charge or an attack
  bool IsResistBullet() const;       // its swings and beams stop bullets
  bool IsReboundBullet() const;      // its swings throw bullets back, if the hero has learnt that
  bool EnableSeparate() const;       // the hero's attribute Bullet_ForSide changes the number of bullets
  bool EnableContinue() const;       // his attribute Bullet_QuickShoot repeats each bullet
  bool IsTraceTarget() const;        // bullets follow the hero's target
  bool IsRandomOrder() const;        // the bullets of a volley leave in a random order
  bool IsIgnoreCD() const;           // shots start no cooldown, and aren't queued
  bool GetPickWeaponAttack() const;  // fires at once when the player changes to it
  bool NeedAttackEnd() const;        // the clip "AttackEnd" follows the last shot
  bool IsAllowMove() const;          // the hero can walk during a combo; true for guns
  bool IsAttackCanMove() const;      // he can walk while a charged shot leaves the gun; true for melee weapons
  bool IsAllowLongPress() const;     // goes on firing while the trigger is held; true for melee weapons
  // A bullet that leaves later than its volley began: true if the muzzle turns with the hero until then. True for melee
  // weapons.
  bool BulletPosUsePlayerInfo() const;
  bool IsInvisibleWeapon() const;  // makes the hero invisible instead of shooting

  // The secondary weapon that the hero has while this one is carried, but isn't the main one. 0: none
  int GetSecondWeaponId() const;
  bool IsSecondWeapon() const { return GetSecondWeaponId() > 0; }  // it brings a secondary weapon

  // --- attack
  FP GetAttackValue() const;
  int GetCritValue() const;   // chance of a critical hit, in ten-thousandths
  FP GetCritFac() const;      // multiplies the damage of a critical hit
  FP GetAttackSpeed() const;  // attacks a second, to which the hero's bonus is added
  int GetAttackRange() const;
  int GetMaxAttackNum() const;    // the most targets of an attack that chooses several
  FP GetBackRatio() const;        // speed of the knock-back, m/s
  int GetDebuffID() const;        // 0: none
  int GetCritDebuffID() const;    // of critical hits; 0: none. Draws a random number if a gun has several
  int GetBulletInterval() const;  // ms between the bullets of a volley; 0: all at once
  int GetFireOffset() const;      // cm that each bullet moves the hero forward; below 0: recoil
  int GetReviveHpVal() const;     // the weapon saves a dying hero, and gives him these HP; 0: it doesn't
  // The ring of bullets around a hero: its first and its largest radius in mm. The larger the duration, the more slowly
  // it widens. False: the weapon's row is missing.
  bool TryGetInitAttackRange(int& init, int& max, int& duration) const;

  // --- energy ("MP")
  int GetMPCost() const;      // of an attack, with the hero's bonus; never below 0 (weapon_attack.cpp)
  int GetShowMpCost() const;  // shown in place of GetMPCost(), unless it is below 0; also the price of special attacks
  int GetXuliCostMp() const;  // of each second of the weapon 90012's charge

  // --- bullets
  // A gun may name more bullets than it uses. Then each call of the first two functions draws some of them at random.
  std::vector<int> GetBulletIDs() const;          // of a volley; empty for melee weapons
  int GetBulletID(int idx) const;                 // the first one if there is none at idx; 0: it has no bullets
  int GetBulletNum() const;                       // of a volley, as the row has it
  int BulletsPerShot() const;                     // GetBulletNum(), or as many as the last charge has given
  int AddSideBullets(int bullets) const;          // adds Bullet_ForSide if EnableSeparate(); leaves at least one
  std::vector<int> GetPreloadBullets() const;     // whose views are loaded when the weapon comes into use
  std::vector<TSVector> GetOffsetPos() const;     // its muzzles, from the hero: right, up, forward
  std::vector<TSVector> GetBulletOffset() const;  // for each bullet of a volley, from its muzzle
  std::shared_ptr<ExtraBulletData> GetExtraBulletID() const;                // thrown by swings; null: none
  std::shared_ptr<ExtraBulletData> GetExtraBulletOnCumulateFinish() const;  // by a swing after GetCumulateMaxTime()

  // --- charge. It grows in steps
  FP GetCumulateEachTime() const;              // for a step; the hero's attribute CumulateDur_Minus% shortens it
  int GetCumulateGridNum() const;              // steps of a full charge
  FP GetCumulateAttackMinTime() const;         // a shorter charge fires nothing; 0: each charge fires
  FP GetCumulateMaxTime() const;               // from then on, a swing throws its extra bullets; 0: never
  FP GetAttackAddMaxTime() const;              // most bonuses below grow until then; 0: there are none
  int GetAttackAdd() const;                    // attack for each step
  FP GetRangeAdd() const;                      // range of the bullets for each second …
  FP GetRangeAddMaxTime() const;               // … until then
  FP GetAddBackRatioByCumulate() const;        // knock-back for each second
  FP GetDecRandAngleByCumulate() const;        // degrees less of random spread for each second, without an end
  FP GetScaleCumulateInit() const;             // size of the bullets without a charge
  FP GetScaleByCumulate() const;               // added to that by a full charge; 0: bullets keep their own size
  FP GetWeaponScaleFacByCumulate() const;      // how much a melee weapon grows in each second
  FP GetFxScaleByCumulate() const;             // and the effects of its swing
  bool IsDynamicUseCumulateBulletNum() const;  // the steps of a charge are the number of bullets
  int DynamicUseCumulateMinBulletNum() const;  // bullets of a charge without a full step; below 0: none
  bool IsDynamicUseCumulateMinBulletNum() const { return RemoteCfg && DynamicUseCumulateMinBulletNum() >= 0; }
  int GetLongPressXuliType() const;          // a LongPressXuliType, or another number without a meaning here
  std::string_view GetRoleXuliAttr() const;  // attributes of the hero during a charge: "Attack + 7|…"
  int GetLongPressXuliFxId() const;          // effect of the charges of 90012 and 90013
  int GetCumulateShowUIMode() const;         // 1: the player sees each step; otherwise one bar
  int GetCumulateFxID() const;               // effect during a charge; 0: none
  int GetCumulateFullFxID() const;           // effect of a full charge; 0: none
  int GetCumulateAttackFxID() const;         // replaces GetFxID() in a charged swing; 0: GetFxID() stays
  FP GetCumulateClipLen(std::string_view stateName) const;  // 0: the state has none

  // Guns that store shots (weapon_charge.cpp).
  bool StoresShots() const;
  bool FiresStoredShotsSingly() const;  // otherwise, it fires all of them together
  FP GetStoringTime() const;            // until it gets another shot
  int GetMostStoredShots() const;

  // What a charge of t seconds is worth (weapon_charge.cpp).
  bool ReachCumulateMaxTime(FP t) const { return GetCumulateMaxTime() != 0 && t >= GetCumulateMaxTime(); }
  bool ReachCumulateFullTime(FP t) const { return GetAttackAddMaxTime() != 0 && t >= GetAttackAddMaxTime(); }
  int GetCurCumulateGrid(FP t) const;  // whole steps, also more than a full charge has
  int GetAttackAddByTime(FP t) const;
  FP GetCritFacAddByTime(FP t) const;     // added to GetCritFac()
  FP GetAttackAddCirtByTime(FP t) const;  // chance of a critical hit
  int GetRangeAddByTime(FP t) const;      // this and the next two are rounded up
  FP GetBackRatioAddByTime(FP t) const;
  FP GetDecRandAngleByTime(FP t) const;
  FP GetWeaponScaleByTime(FP t) const;  // of a melee weapon, on top of its own size
  FP GetFxScaleByTime(FP t) const;
  std::optional<FP> GetBulletScaleByTime(FP t) const;  // none: bullets keep their own size

  // --- effects and clips. Effects are ids, and 0 is none
  int GetFxID() const;                               // of a swing. It also tells what the swing hits
  int GetNonePhaseFxDuration() const;                // ms that the hit of GetFxID() lasts
  std::string_view GetMoreFxIDs() const;             // "4000002|300|100;…": effect, duration and delay in ms
  int GetHittedFxID() const;                         // on the bodies that a swing hits
  int GetPhaseCnt() const;                           // of a combo; up to 1: single swings
  int GetMagicCastFxID() const;                      // in front of the hero when he casts
  std::vector<std::string> GetAttackBodyFx() const;  // on the hero at each swing; only the first one is used
  std::vector<std::string> GetPickExFx() const;      // on the hero while he carries 80025; only the first one
  int GetActiveDisableFxId(std::size_t fxIndex) const;
  int GetActiveEffFxId() const { return GetActiveDisableFxId(0); }   // when he takes the weapon in his hand
  int GetDisableEffFxId() const { return GetActiveDisableFxId(1); }  // when he puts it away
  std::string GetAnimName(std::string_view sState) const;            // the hero's clip; empty: none for this state

  // --- skills, attributes and effects that it brings
  std::vector<int> GetAddSkills() const;
  WeaponAttackAIType GetAttackAIType() const;
  // The entry for a type, from a cell like "0|0|4000001". AttackAI_Auto_Collider has its effects there.
  std::string GetWeaponAIExtraParamsByType(WeaponAttackAIType aiType) const;
  std::string_view GetExtraParam() const;        // the id of the charge's effect at the muzzle, or empty
  std::string_view GetAttackExtraParam() const;  // depends on the attack type
  std::string_view GetAddAttrStr() const;        // the hero gets these while he keeps shooting: "Attack + 7|…", …
  FP GetAddAttrInterval() const;                 // … once more after each interval …
  FP GetAddAttrMaxTime() const;                  // … until then. 0: never

  // --- nothing here calls these
  std::shared_ptr<CumulativeData> GetCumulativeData() const;
  int GetShortPressXuliType() const;
  int GetMoreFxIDDurationByIdx(std::size_t idx) const {
    return idx < moreSwingFx.size() ? moreSwingFx[idx].duration : 0;
  }

 protected:
  void OnCreated() override;  // makes HeroWeapon, which may already read the whole weapon

  // A cell of the weapon's row. Without a row, and for cells that only the other kind has: 0 or an empty text.
  int GunCell(int32_t TWeapon_Remote::*field) const;
  int MeleeCell(int32_t TWeapon_Near::*field) const;
  int EitherCell(int32_t TWeapon_Remote::*gun, int32_t TWeapon_Near::*melee) const;
  FP Thousandths(int32_t TWeapon_Remote::*gun, int32_t TWeapon_Near::*melee) const;  // EitherCell() / 1000
  std::string_view GunText(std::string_view TWeapon_Remote::*field) const;
  std::string_view EitherText(std::string_view TWeapon_Remote::*gun, std::string_view TWeapon_Near::*melee) const;

 private:
  FP ChargedSteps(FP t) const;  // the steps of a charge of t seconds, for its bonuses
  FP ChargeTimeFactor() const;  // multiplies all times of a charge; the hero's attributes lower it
};
