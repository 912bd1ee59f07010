// Cells of the weapon rows that have several values, as records.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"

struct TWeapon_Near;

// One phase of a melee combo: a clip, and the hits that fall during it.
struct PhaseData {
  int PhaseID = 0;         // from 1
  bool AllowMove = false;  // the hero can walk meanwhile; false: the phase carries him along `Offset`
  TSVector Offset;         // m to the right, up and forward
  std::string AniName;
  FP ClipLen;      // s
  int BuffId = 0;  // the hero gets this buff with each hit; 0: none
  // These have an entry for each hit.
  std::vector<int> FxIDList;                 // an effect, which hurts the enemies in it
  std::vector<int> DelayList, DurationList;  // ms

  static std::vector<PhaseData> ParseList(const TWeapon_Near& cfg);  // three, even if the weapon uses fewer
  static TSVector ParseVector(std::string_view sOffset);             // "100|0|-250": x, y and z in thousandths
  static void FillFxData(PhaseData& data, std::string_view s);       // "100;300;4000001|…": delay;duration;effect
};

// For guns that charge by shooting (WeaponRemoteAttackType::CummulateBulletAttack).
struct ChargeByShootingData {
  int BulletNumOnce = 0;  // bullets of an ordinary shot
  int GridNum = 0;        // the full charge: it starts at 1, and each ordinary shot adds 1
  int FullBulletID = 0;   // the single bullet of the shot with a full charge

  void Parse(std::string_view sParam);  // "1|3|9900002": the three members in their order
};
using RemoteAttackExtraData_CumulateAttack = ChargeByShootingData;  // old name

// Bullets that a melee weapon throws when it is swung: a fan around the hero's front.
struct ExtraBulletData {
  int BulletID = 0, BulletNum = 0;
  FP Angle;                     // degrees between neighbours
  int AttackNumFireBullet = 0;  // 3: only each third swing throws them; 0: each swing does
};

// --- nothing here uses this

// An attack of a gun that accumulates: `DeltaValue` more after each `DeltaTime`, for no longer than `MaxTime`.
struct CumulativeData {
  FP DeltaTime;  // s
  int DeltaValue = 0;
  FP MaxTime;  // s
};
