// What passive skills leave on the floor: the trail of the spell ElemPath (element_spells.cpp).
#include "battle/skill/spell_objects.h"

#include <algorithm>

#include "battle/entity/entity.h"
#include "battle/skill/passive_spell.h"
#include "battle/skill/skill_util.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables/skills.h"
#include "platform/text.h"
#include "shell/app/layers.h"

TrailPiece::TrailPiece() { TypeEntity = ETypeEntity::SkillGoods; }
TrailPiece::~TrailPiece() = default;

void TrailPiece::Init(Entity& owner, CPassiveSpell& spell) {
  hero = Ref<Entity>(&owner);
  mTimerSys = TimerSystem::Get();
  buffs = CellNumbers(spell.SpellRow()->sDebuffs, '|');
  lifeTime = ParseFP(CSkillUtil::PartOf(spell.SkillRow()->sArgs, 1));
  startTime = mTimerSys->AliveTime();
}

void TrailPiece::OnBindPhysics(int id) {
  BaseEntity::OnBindPhysics(id);
  Body()->SetLayer(CLayerMgr::Entity2Stone);
}

void TrailPiece::OnCustomCollisionEnter(const CustomTSCollision& col) {
  const Ref<Entity> entity(col.EntityAs<Entity>());
  const int layer = col.gameObject->Layer();
  // False for a monster that is hard to hit, as in a leap.
  const bool isHeroOrMonster = layer == CLayerMgr::Player || layer == CLayerMgr::Monster;
  if (!entity || !isHeroOrMonster || WorldMgr::IsSameTeam(hero.Get(), entity.Get())) return;
  if (std::ranges::find(enemies, entity) == enemies.end()) enemies.push_back(entity);
}

void TrailPiece::OnCustomCollisionExit(const CustomTSCollision& col) {
  if (auto* const entity = col.EntityAs<Entity>()) std::erase(enemies, Ref<Entity>(entity));
}

void TrailPiece::FrameTick() {
  const Ref<TrailPiece> keep(this);  // this frame may dispose the piece
  BaseEntity::FrameTick();
  if (IsRemoved()) return;
  const bool isTimeOver = mTimerSys->AliveTime() - startTime > lifeTime;
  if (isTimeOver && !ShowEff) return DisposeAll();  // only the head of the trail is shown, and stays
  // Entities that have died or left cause no call of OnCustomCollisionExit().
  std::erase_if(enemies, [](const auto& entity) { return IsDeadOrRemoved(entity.Get()); });
  const auto standing = enemies;  // a copy, in case a buff changes the list
  for (const auto& enemy : standing) {
    for (const int buff : buffs) mWorldMgr->SendBuff(enemy.Get(), hero.Get(), buff);
  }
}

void TrailPiece::OnDispose() {
  enemies.clear();
  BaseEntity::OnDispose();
}

void TrailPiece::ReleaseRefs() {
  hero = nullptr;
  enemies.clear();
  BaseEntity::ReleaseRefs();
}
