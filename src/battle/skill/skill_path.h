// The way that a particle of a skill takes.
#pragma once

#include "battle/forward.h"
#include "battle/skilldata/skill_records.h"
#include "platform/fixed.h"

class SkillPath {
 public:
  explicit SkillPath(const QVSkillEditor::SkillPath& record);
  void StartPath(EffectEntity& target);
  void UpdatePath(EffectEntity& target, FP factor);  // the share of the particle's time, which may pass 1 at its end

 private:
  void Face(EffectEntity& target, TSVector direction) const;

  QVSkillEditor::SkillPath::PathType pathType;
  TSVector from, to;             // line, or the fixed position
  FP first, second;              // the helix's radius, or the scales
  TSVector origPos, orignalDir;  // of the effect at its start
};
