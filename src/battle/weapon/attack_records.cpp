#include "battle/weapon/attack_records.h"

#include "config/cells.h"
#include "config/tables/weapons.h"
#include "core/log/diagnostic.h"

// The phases of a melee weapon's combo. The row has room for three, even if the weapon uses fewer.
std::vector<PhaseData> PhaseData::ParseList(const TWeapon_Near& cfg) {
  const struct {
    std::string_view fx, offset, anim;
    int clipLen, buff;
  } columns[] = {{cfg.sPhaseFxID1, cfg.sPhaseOffset1, cfg.sPhase1Anim, cfg.iPhaseClipLen1, cfg.iPhaseClipBuff1},
                 {cfg.sPhaseFxID2, cfg.sPhaseOffset2, cfg.sPhaseAnim2, cfg.iPhaseClipLen2, cfg.iPhaseClipBuff2},
                 {cfg.sPhaseFxID3, cfg.sPhaseOffset3, cfg.sPhaseAnim3, cfg.iPhaseClipLen3, cfg.iPhaseClipBuff3}};
  std::vector<PhaseData> phases;
  for (const auto& column : columns) {
    PhaseData phase;
    phase.PhaseID = int(phases.size()) + 1;
    phase.AllowMove = cfg.iAlllowMove == 1;
    FillFxData(phase, column.fx);
    phase.Offset = ParseVector(column.offset);
    phase.AniName = column.anim;
    phase.ClipLen = FP(column.clipLen) / 1000;
    phase.BuffId = column.buff;
    phases.push_back(std::move(phase));
  }
  return phases;
}

// "100|0|-250": x, y and z in thousandths.
TSVector PhaseData::ParseVector(std::string_view sOffset) {
  const auto xyz = CellNumbers(sOffset, '|');
  if (xyz.size() < 3) return {};
  return {FP(xyz[0]) / 1000, FP(xyz[1]) / 1000, FP(xyz[2]) / 1000};
}

void PhaseData::FillFxData(PhaseData& data, std::string_view s) {
  for (const auto& hit : CellEntries(s, 3)) {  // "100;300;4000001": delay, duration, effect
    data.DelayList.push_back(hit[0]);
    data.DurationList.push_back(hit[1]);
    data.FxIDList.push_back(hit[2]);
  }
}

// "1|3|9900002": an ordinary shot has one bullet, 3 is the full charge, and 9900002 is the bullet that it fires.
void ChargeByShootingData::Parse(std::string_view sParam) {
  const auto numbers = CellNumbers(sParam, '|');
  if (numbers.size() < 3) {
    Diagnostic::Error("[RemoteAttackExtraData_CumulateAttack] Parse sParam is Empty");
    return;
  }
  BulletNumOnce = numbers[0];
  GridNum = numbers[1];
  FullBulletID = numbers[2];
}
