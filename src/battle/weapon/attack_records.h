// What the longer cells of the weapon rows say.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/forward.h"

struct TWeapon_Near;

// One phase of a melee combo. The three lists belong together: a hit of an effect, its delay and its length in ms.
struct PhaseData {
  int PhaseID = 0;
  bool AllowMove = false;
  TSVector Offset;  // that the hero travels in the phase: right, up, forward
  std::string AniName;
  FP ClipLen;
  int BuffId = 0;
  std::vector<int> FxIDList, DelayList, DurationList;

  static std::vector<PhaseData> ParseList(const TWeapon_Near& cfg);
  static TSVector ParseVector(std::string_view sOffset);
  static void FillFxData(PhaseData& data, std::string_view s);
};

// Of a gun that charges by shooting: so many bullets each time, and a special one when its grids are full.
struct RemoteAttackExtraData_CumulateAttack {
  int BulletNumOnce = 0, GridNum = 0, FullBulletID = 0;
  void Parse(std::string_view sParam);
};

struct CumulativeData {
  FP DeltaTime;
  int DeltaValue = 0;
  FP MaxTime;
};

// Bullets of a melee swing: a fan, on each n-th swing.
struct ExtraBulletData {
  int BulletID = 0, BulletNum = 0;
  FP Angle;  // between neighbours
  int AttackNumFireBullet = 0;
};
