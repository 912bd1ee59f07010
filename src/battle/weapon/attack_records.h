// What the longer cells of the weapon rows say.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"

struct TWeapon_Near;

// One phase of a melee combo: a clip, and the hits that fall during it.
struct PhaseData {
  int PhaseID = 0;         // from 1
  bool AllowMove = false;  // the hero can walk meanwhile; false: he travels by `Offset`
  TSVector Offset;         // right, up, forward
  std::string AniName;
  FP ClipLen;                                          // s
  int BuffId = 0;                                      // for the hero, with each hit; 0: none
  std::vector<int> FxIDList, DelayList, DurationList;  // an entry for each hit: its effect, and its times in ms

  static std::vector<PhaseData> ParseList(const TWeapon_Near& cfg);  // three, however many the weapon uses
  static TSVector ParseVector(std::string_view sOffset);             // "100|0|-250": x, y and z in thousandths
  static void FillFxData(PhaseData& data, std::string_view s);       // "100;300;4000001|…": delay;duration;effect
};

// Of a gun that charges by shooting (WeaponRemoteAttackType::CummulateBulletAttack).
struct RemoteAttackExtraData_CumulateAttack {
  int BulletNumOnce = 0;  // bullets of an ordinary shot
  int GridNum = 0;        // the charge that is full
  int FullBulletID = 0;   // the single bullet of the shot with a full charge

  void Parse(std::string_view sParam);  // "1|3|9900002", in the order of the fields
};

// Bullets that a melee weapon throws: a fan around the hero's front.
struct ExtraBulletData {
  int BulletID = 0, BulletNum = 0;
  FP Angle;                     // between neighbours, in degrees
  int AttackNumFireBullet = 0;  // thrown with each n-th swing; 0: with each one
};

// --- nothing here uses this

// An attack of a gun that accumulates: `DeltaValue` more after each `DeltaTime`, for no longer than `MaxTime`.
struct CumulativeData {
  FP DeltaTime;  // s
  int DeltaValue = 0;
  FP MaxTime;  // s
};
