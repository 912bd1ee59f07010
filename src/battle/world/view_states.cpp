#include "battle/world/view_states.h"

#include <algorithm>
#include <mutex>

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/world/physics_objects.h"
#include "shell/post.h"

namespace {

// A table that passes its memory on to the next one. Otherwise this large block would be freed and allocated again in
// each frame.
class Table : public ViewStateTable {
 public:
  Table() {
    std::lock_guard hold(mutex);
    all.swap(spare);
    all.clear();
  }
  ~Table() override {
    std::lock_guard hold(mutex);
    all.swap(spare);
  }

 private:
  static inline std::mutex mutex;
  // Never freed, since the newest table uses it at the very end of the process.
  static inline std::vector<EntityViewState>& spare = *new std::vector<EntityViewState>;
};

}  // namespace

const EntityViewState* ViewStateTable::Find(int id, std::size_t& tableIndex) const {
  if (tableIndex < all.size() && all[tableIndex].ID == id) return &all[tableIndex];
  const auto found = std::ranges::lower_bound(all, id, {}, &EntityViewState::ID);
  if (found == all.end() || found->ID != id) return nullptr;
  tableIndex = std::size_t(found - all.begin());
  return &*found;
}

void BaseEntity::FillViewState(EntityViewState& shown) const {
  shown.ID = ID;
  shown.isDead = IsDead();
  shown.isHidden = isHidden;
  shown.position = transform->Position();
  shown.rotation = transform->GetRotation();
  shown.scale = transform->Scale();
  shown.moveSpd = MoveSpd;
  shown.rotateSpd = RotateSpd;
}

void Entity::FillViewState(EntityViewState& shown) const {
  BaseEntity::FillViewState(shown);
  if (!DataEntity) return;
  shown.isDizzy = IsDizzy();
  shown.HP = DataEntity->CurrentHP;
  shown.maxHP = DataEntity->MaxHP;
  shown.shield = DataEntity->GetCurrentShield();
}

void Player::FillViewState(EntityViewState& shown) const {
  Entity::FillViewState(shown);
  shown.viewMayFollow = IsSelfViewFollowEnt();
  shown.viewMustFollow = IsViewMustFollowEnt();
  shown.isMovedBySkill = IsMovedBySkill;
}

void ViewPublisher::Add(BaseEntity& entity) {
  isChanged = true;
  if (entity.IsStatic) return;  // never moves, so its view needs no updates
  const auto runtimeID = [](const auto& listed) { return listed->ID; };
  entities.insert(std::ranges::upper_bound(entities, entity.ID, {}, runtimeID), Ref(&entity));
}

// Publishes a new table, unless nothing has happened since the last one.
void ViewPublisher::Publish(int tick) {
  if (!std::exchange(isChanged, false) && tick == publishedTick && queuedEvents.empty()) return;
  publishedTick = tick;
  const auto hasEnded = [](const auto& entity) { return entity->IsRemoved(); };

  const auto table = Make<Table>();
  for (const auto& entity : entities) {
    if (!hasEnded(entity)) entity->FillViewState(table->all.emplace_back());
  }
  if (table->all.size() < entities.size()) std::erase_if(entities, hasEnded);
  ViewStateTable::newest.Set(table);  // before the events: their receivers look into the table
  for (auto& event : std::exchange(queuedEvents, {})) X2MBridge::Send(std::move(event));
}
