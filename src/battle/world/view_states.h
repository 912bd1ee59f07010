// How the main core learns of the battle's entities. After each pass of its loop, the logic core publishes a table of
// all entities that can move, and then sends the events about new ones. So a view finds its entity in the table from
// the beginning.
#pragma once

#include <vector>

#include "battle/forward.h"
#include "platform/atomic_ref.h"
#include "shell/events/event.h"

// An entity after a pass of the logic core.
struct EntityViewState {
  int ID = 0;  // run-time id
  bool isDead = false, isDizzy = false, isHidden = false;
  bool viewMayFollow = true;    // of a hero, see Player::IsSelfViewFollowEnt()
  bool viewMustFollow = false;  // of a hero, see Player::IsViewMustFollowEnt()
  bool isMovedBySkill = false;  // a skill, his own or an enemy's, moves a hero in spite of his stick
  TSVector position, scale = TSVector::one;
  Rotation rotation;
  FP moveSpd, rotateSpd;  // see BaseEntity
  int64_t HP = 0, maxHP = 0, shield = 0;
};

// The table of all entities that can move. A published table never changes.
class ViewStateTable : public Object {
 public:
  std::vector<EntityViewState> all;  // sorted by id
  // Null: the entity has ended, or never moves. tableIndex: a guess where in `all` the entity is. It is corrected. So
  // pass the variable of the last call for this entity, and a search is rarely needed.
  const EntityViewState* Find(int id, std::size_t& tableIndex) const;

  static inline AtomicRef<ViewStateTable> newest;  // any thread. Views read it through MarlGameViewMgr
};

// The logic core's side: collects entities and events, and publishes them at the end of a pass.
class ViewPublisher {
 public:
  void Add(BaseEntity& entity);
  template <class T>
  void QueueEvent(T event) {  // sends the event to the main core at the end of the pass
    queuedEvents.push_back(FakeObjPoolMgr::FetchAutoRecycleObj(std::move(event)));
  }
  void SetChanged() { isChanged = true; }  // an entity has changed outside of a logic frame: publish a new table
  void Publish(int tick);                  // tick: WorldMgr::CurTick

 private:
  std::vector<Ref<BaseEntity>> entities;     // sorted by id
  std::vector<Ref<BaseEvent>> queuedEvents;  // in the order of the calls
  int publishedTick = -1;                    // the tick of the newest table
  bool isChanged = false;
};
