// Bullets that a pattern holds back and lets fly later, and bullets that end with its run.
#include "battle/ai/engine/pattern.h"
#include "battle/bullet/bullet_base_entity.h"
#include "battle/entity/entity.h"

void MonsterPattern::HoldBullet(const Ref<BulletBaseEntity>& bullet, HoldOptions options) {
  if (!bullet) return;
  if (options.still) bullet->EnableMoving(false);
  if (!options.visible) bullet->SetActive(false);
  heldBullets.push_back(bullet);
  // One entry serves all held bullets: AtEnd() ignores the name after the first call, and the
  // function takes the list as it is when the run ends.
  AtEnd("held bullets", [this] {
    if (IsAlive()) return ReleaseBullets();
    for (const auto& held : std::exchange(heldBullets, {})) held->DisposeAll();
  });
}

void MonsterPattern::ReleaseBullets() {
  // The list is emptied before the loop, so a later release doesn't touch these bullets again.
  for (const auto& bullet : std::exchange(heldBullets, {})) {
    if (IsDeadOrRemoved(bullet.Get())) continue;
    bullet->EnableMoving(true);
    bullet->SetActive(true);
  }
}

Ref<BulletBaseEntity> MonsterPattern::DisposeAtEnd(Ref<BulletBaseEntity> bullet) {
  // The ID gives each bullet an entry of its own.
  if (bullet) AtEnd("bullet " + std::to_string(bullet->ID), [bullet] { bullet->DisposeAll(); });
  return bullet;
}
