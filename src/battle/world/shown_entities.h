// What the scene needs to know of the entities. Once a pass of the logic core is over, the main core is told of those
// that are new, for by then they are whole, and may read where everybody is.
#pragma once

#include <vector>

#include "battle/forward.h"
#include "platform/shared_ref.h"
#include "shell/events/event.h"

// An entity as it stands after a pass.
struct ShownEntity {
  int ID = 0;  // at run time
  bool isDead = false, isDizzy = false, isHidden = false;
  bool viewMayFollow = true, viewMustFollow = false;  // a hero's: Player::IsSelfViewFollowEnt, IsViewMustFollowEnt
  TSVector position, scale = TSVector::one;
  Rotation rotation;
  FP moveSpd, rotateSpd;
  int64_t HP = 0, maxHP = 0, shield = 0;
};

// All that can move, by their ids. It never changes once it is published. Views ask the view manager for the newest.
class ShownEntities : public Object {
 public:
  std::vector<ShownEntity> all;
  // None for who stands still or has ended. The place is where it stood last, and saves the search.
  const ShownEntity* Find(int id, std::size_t& place) const;

  static inline SharedRef<ShownEntities> newest;  // any thread
};

// The logic's own list of them.
class EntityShow {
 public:
  void Add(BaseEntity& entity);
  template <class T>
  void TellLater(T event) {  // to the main core, at the end of the pass, in this order
    news.push_back(FakeObjPoolMgr::FetchAutoRecycleObj(std::move(event)));
  }
  void SetChanged() { changed = true; }  // by something else than a logic frame
  void EndPass(int tick);

 private:
  std::vector<Ref<BaseEntity>> entities;  // by their ids
  std::vector<Ref<BaseEvent>> news;
  int publishedTick = -1;
  bool changed = false;
};
