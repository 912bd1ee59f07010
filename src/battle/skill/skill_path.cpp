#include "battle/skill/skill_path.h"

#include <cmath>

#include "battle/skill/area_effects.h"
#include "battle/world/physics_objects.h"
#include "core/log/diagnostic.h"

namespace {

using PathType = QVSkillEditor::SkillPath::PathType;

// Cuts off the digits that FP can't hold. ToMetres(), for the positions of emitters, rounds instead. A number that is
// too large becomes 0.
FP FromThousandths(float value) {
  const double raw = double(value) * 0.001 * 0x1p32;
  return std::abs(raw) < 0x1p63 ? FP::FromRaw(int64_t(raw)) : FP(0);
}
TSVector FromThousandths(const Ref<QVSkillEditor::Vector3f>& v) {
  return v ? TSVector{FromThousandths(v->X), FromThousandths(v->Y), FromThousandths(v->Z)} : TSVector();
}

void Face(EffectEntity& particle, TSVector direction) {
  particle.transform->SetRotation(Rotation::Facing(direction, particle.transform->GetRotation()));
}

}  // namespace

SkillPath::SkillPath(const QVSkillEditor::SkillPath& record) : pathType(record.pathType) {
  const auto checkCount = [&](std::size_t count) {
    if (record.Args.size() < count) Diagnostic::Error("a skill's path has too few arguments");
  };
  const auto arg = [&](std::size_t i) { return i < record.Args.size() ? record.Args[i] : nullptr; };
  const auto number = [&](std::size_t i) { return arg(i) ? FromThousandths(arg(i)->FloatValue) : FP(0); };
  const auto position = [&](std::size_t i) { return arg(i) ? FromThousandths(arg(i)->Vector3Value) : TSVector(); };
  switch (pathType) {
    case PathType::LINE:
      checkCount(2);
      startPos = position(0);
      endPos = position(1);
      break;
    case PathType::HELIX:
      checkCount(1);
      radius = number(0);
      break;
    case PathType::SCALE:
      checkCount(2);
      fromScale = number(0);
      toScale = number(1);
      break;
    case PathType::FIXED_POSITION:
      checkCount(2);  // the second one isn't used
      startPos = position(0);
      break;
    default: break;  // the particle doesn't move
  }
}

void SkillPath::StartPath(EffectEntity& particle) {
  if (pathType == PathType::LINE || pathType == PathType::FIXED_POSITION) particle.SetPosition(startPos);
  firstPosition = particle.Position();
  firstDirection = particle.transform->Forward();
}

void SkillPath::UpdatePath(EffectEntity& particle, FP progress) {
  if (pathType == PathType::LINE) {
    // The particle reaches endPos after a tenth of its time, and flies on. The skills' files are made for this speed.
    particle.SetPosition(firstPosition + (endPos - startPos) * progress * 10);
    Face(particle, endPos - startPos);
  } else if (pathType == PathType::HELIX) {
    // A spiral: the particle goes once around the place of its start, and gets closer and closer to it.
    const TSVector turned = Rotation::Euler(0, progress * 360, 0) * firstDirection;
    const TSVector outward = TSVector{turned.x, 0, turned.z}.Normalized();
    particle.SetPosition(firstPosition + outward * (1 - progress) * radius);
    Face(particle, outward);
  } else if (pathType == PathType::SCALE) {
    particle.transform->SetScale(TSVector::one * (fromScale + (toScale - fromScale) * progress));
  }
}
