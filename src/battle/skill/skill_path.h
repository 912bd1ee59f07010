// The path on which a particle of an active skill moves.
#pragma once

#include "battle/forward.h"
#include "battle/skilldata/skill_records.h"
#include "platform/fixed.h"

class SkillPath {
 public:
  explicit SkillPath(const QVSkillEditor::SkillPath& record);
  void StartPath(EffectEntity& particle);
  void UpdatePath(EffectEntity& particle, FP progress);  // 0 at the particle's start, 1 or a bit more at its end

 private:
  QVSkillEditor::SkillPath::PathType pathType;
  TSVector startPos, endPos;  // of LINE; FIXED_POSITION has no end. In the world, wherever the hero is
  FP radius;                  // of HELIX
  FP fromScale, toScale;      // of SCALE

  // --- the particle at its start
  TSVector firstPosition, firstDirection;
};
