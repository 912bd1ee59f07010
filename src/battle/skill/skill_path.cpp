#include "battle/skill/skill_path.h"

#include <cmath>

#include "battle/skill/area_effects.h"
#include "battle/world/physics_objects.h"
#include "core/log/diagnostic.h"

namespace {

using PathType = QVSkillEditor::SkillPath::PathType;

FP FromThousandths(float value) {
  const double raw = double(value) * 0.001 * 0x1p32;
  return std::abs(raw) < 0x1p63 ? FP::FromRaw(int64_t(raw)) : FP(0);
}
TSVector FromThousandths(const Ref<QVSkillEditor::Vector3f>& v) {
  return v ? TSVector{FromThousandths(v->X), FromThousandths(v->Y), FromThousandths(v->Z)} : TSVector();
}

}  // namespace

SkillPath::SkillPath(const QVSkillEditor::SkillPath& record) : pathType(record.pathType) {
  const auto arg = [&](std::size_t i) { return i < record.Args.size() ? record.Args[i] : nullptr; };
  const auto needs = [&](std::size_t count) {
    if (record.Args.size() < count) Diagnostic::Error("a skill's path has too few arguments");
  };
  const auto number = [&](std::size_t i) { return arg(i) ? FromThousandths(arg(i)->FloatValue) : FP(0); };
  const auto vector = [&](std::size_t i) { return arg(i) ? FromThousandths(arg(i)->Vector3Value) : TSVector(); };
  switch (pathType) {
    case PathType::LINE:
      needs(2);
      from = vector(0), to = vector(1);
      break;
    case PathType::HELIX:
      needs(1);
      first = number(0);
      break;
    case PathType::SCALE:
      needs(2);
      first = number(0), second = number(1);
      break;
    case PathType::FIXED_POSITION:
      needs(2);
      from = vector(0);
      break;
    default: break;  // such a particle doesn't move
  }
}

void SkillPath::StartPath(EffectEntity& target) {
  if (pathType == PathType::LINE || pathType == PathType::FIXED_POSITION) target.SetPosition(from);
  origPos = target.Position();
  orignalDir = target.transform->Forward();
}

void SkillPath::UpdatePath(EffectEntity& target, FP factor) {
  if (pathType == PathType::LINE) {  // it reaches `to` after a tenth of its time, and flies on
    target.SetPosition(origPos + (to - from) * factor * 10);
    Face(target, to - from);
  } else if (pathType == PathType::HELIX) {  // a spiral: once around the start, and closer and closer to it
    const TSVector way = Rotation::Euler(0, factor * 360, 0) * orignalDir;
    const TSVector out = TSVector{way.x, 0, way.z}.Normalized();
    target.SetPosition(origPos + out * (1 - factor) * first);
    Face(target, out);
  } else if (pathType == PathType::SCALE) {
    target.transform->SetScale(TSVector::one * (first + (second - first) * factor));
  }
}

void SkillPath::Face(EffectEntity& target, TSVector direction) const {
  target.transform->SetRotation(Rotation::Facing(direction, target.transform->GetRotation()));
}
