// Bullets that a pattern holds back, lets fly later, or carries along. They end with its run.
#include "battle/ai/engine/pattern.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/entity.h"

void AIBehavior_move::Hold(const Ref<BulletBaseEntity>& bullet, HeldBullet as) {
  if (!bullet) return;
  if (as.still) bullet->EnableMoving(false);
  if (!as.visible) bullet->SetActive(false);
  held.push_back(bullet);
  AtEnd("held bullets", [this] {
    if (Living()) return LetFly();
    for (const auto& left : std::exchange(held, {})) left->DisposeAll();
  });
}

void AIBehavior_move::LetFly() {
  for (const auto& bullet : std::exchange(held, {})) {
    if (IsGone(bullet.Get())) continue;
    bullet->EnableMoving(true);
    bullet->SetActive(true);
  }
}

Ref<BulletBaseEntity> AIBehavior_move::Carry(Ref<BulletBaseEntity> bullet) {
  if (bullet) AtEnd("bullet " + std::to_string(bullet->ID), [bullet] { bullet->DisposeAll(); });
  return bullet;
}
