// Monsters 120001 to 120022.
#include "battle/ai/patterns/shots.h"
#include "battle/ai/trees/monster_tree.h"
#include "battle/bullet/orbit_bullet.h"
#include "battle/creatures/creatures.h"

namespace {

struct AIBehaviorTree_120008 : MonsterTree {  // fires fans of three; a boss may have split it off
  BehaviorNode Build() override {
    return Selector({CondiSequence{{FreshSplit()}, {JumpOut(), Pause(1000)}},
                     Attack({Leaf<AIBehavior_move12000801>(20, 1), Pause(1000), Wander(3), Pause(1000)}), Patrol()});
  }
};

struct AIBehaviorTree_120011 : MonsterTree {  // sends out a turning square of bullets
  BehaviorNode Build() override {
    return AttackOrPatrol(
        {Approach(12), Turn(), Leaf<AIBehavior_move120011>(4, 5), Pause(1500), Wander(3), Pause(1000)});
  }
};

struct AIBehaviorTree_120018 : MonsterTree {  // two shots, then a short walk
  BehaviorNode Build() override {
    Entity->InitWeapon(RowWeapon());
    return Sequence(
        {Attack({Leaf<AIBehvaior_Move110021>(12001801), Pause(800), Leaf<AIBehvaior_Move110021>(12001801), Pause(500)}),
         Wander(1.8_fp), Pause(400)});
  }
};

}  // namespace

void ListBeasts120001(const CreatureClasses& all) {
  all.bullets.Add<Bullet12001101>(12001001);
  all.bullets.Add<Bullet12001101>(12001101);
  all.trees.Add<AIBehaviorTree_120008>(120008);
  all.trees.Add<AIBehaviorTree_120011>(120011);
  all.trees.Add<AIBehaviorTree_120018>(120018);
}
