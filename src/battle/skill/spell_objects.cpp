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
  GoLogic->SetLayer(CLayerMgr::Entity2Stone);
}

void SkillGoodBase::OnCustomCollisionEnter(const CustomTSCollision& col) {
  auto* const other = col.EntityAs<Entity>();
  const int layer = col.gameObject->Layer();
  if (!other || (layer != CLayerMgr::Player && layer != CLayerMgr::Monster)) return;  // a hidden hero has another layer
  const Ref<Entity> entity(other);
  if (!WorldMgr::IsSameTeam(m_Entity.Get(), other) && std::ranges::find(mList, entity) == mList.end()) {
    mList.push_back(entity);
  }
}

void SkillGoodBase::OnCustomCollisionExit(const CustomTSCollision& col) {
  if (auto* const other = col.EntityAs<Entity>()) std::erase(mList, Ref<Entity>(other));
}

void SkillGoodBase::FrameTick() {
  const Ref<SkillGoodBase> keep(this);
  BaseEntity::FrameTick();
  if (IsDeleate() || IsDisposed() || !mTimerSys) return;
  if (mTimerSys->AliveTime() - starttime > time && !ShowEff) return DisposeAll();
  std::erase_if(mList,
                [](const auto& entity) { return IsDeadOrRemoved(entity.Get()); });  // there is no exit event for them
  const auto touching = mList;
  for (const auto& entity : touching) {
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
