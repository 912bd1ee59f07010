// The path on which a particle of an active skill moves.
#pragma once

#include "battle/forward.h"
#include "battle/skilldata/skill_records.h"
#include "platform/fixed.h"

class SkillPath {
 public:
  explicit SkillPath(const QVSkillEditor::SkillPath& record);
  void StartPath(EffectEntity& target);
  void UpdatePath(EffectEntity& target, FP factor);  // 0 at the particle's start, 1 or a bit more at its end

 private:
  void Face(EffectEntity& target, TSVector direction) const;

  QVSkillEditor::SkillPath::PathType pathType;
  TSVector from, to;             // LINE: both ends; FIXED_POSITION: only from
  FP first, second;              // HELIX: first is the radius; SCALE: the size at the start and at the end
  TSVector origPos, orignalDir;  // of the particle at its start
};
