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

SkillGoodBase::SkillGoodBase() { TypeEntity = ETypeEntity::SkillGoods; }
SkillGoodBase::~SkillGoodBase() = default;

void SkillGoodBase::Init(Entity& owner, CPassiveSpell& spell) {
  m_Entity = Ref<Entity>(&owner);
  mTimerSys = TimerSystem::Get();
  debuffs = CellNumbers(spell.SpellRow()->sDebuffs, '|');
  time = ParseFP(CSkillUtil::PartOf(spell.SkillRow()->sArgs, 1));
  starttime = mTimerSys->AliveTime();
}

void SkillGoodBase::OnBindPhysics(int id) {
  BaseEntity::OnBindPhysics(id);
  Body()->SetLayer(CLayerMgr::Entity2Stone);
}

void SkillGoodBase::OnCustomCollisionEnter(const CustomTSCollision& col) {
  const Ref<Entity> entity(col.EntityAs<Entity>());
  const int layer = col.gameObject->Layer();
  const bool isHeroOrMonster = layer == CLayerMgr::Player || layer == CLayerMgr::Monster;  // false while he is hidden
  if (!entity || !isHeroOrMonster || WorldMgr::IsSameTeam(m_Entity.Get(), entity.Get())) return;
  if (std::ranges::find(mList, entity) == mList.end()) mList.push_back(entity);
}

void SkillGoodBase::OnCustomCollisionExit(const CustomTSCollision& col) {
  if (auto* const entity = col.EntityAs<Entity>()) std::erase(mList, Ref<Entity>(entity));
}

void SkillGoodBase::FrameTick() {
  const Ref<SkillGoodBase> keep(this);
  BaseEntity::FrameTick();
  if (IsRemoved()) return;
  const bool isTimeOver = mTimerSys->AliveTime() - starttime > time;
  if (isTimeOver && !ShowEff) return DisposeAll();
  // Entities that have died or left cause no call of OnCustomCollisionExit().
  std::erase_if(mList, [](const auto& entity) { return IsDeadOrRemoved(entity.Get()); });
  const auto enemies = mList;
  for (const auto& entity : enemies) {
    for (const int debuff : debuffs) mWorldMgr->SendBuff(entity.Get(), m_Entity.Get(), debuff);
  }
}

void SkillGoodBase::OnDispose() {
  mList.clear();
  BaseEntity::OnDispose();
}

void SkillGoodBase::ReleaseRefs() {
  m_Entity = nullptr;
  mList.clear();
  BaseEntity::ReleaseRefs();
}
