/*
 * Turns gained experience into levels, one round of Play for each level, and reports each round to
 * the interface.
 */
#include "battle/combat/exp_data.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/entity.h"
#include "battle/world/timer_system.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/events/windows.h"
#include "shell/post.h"

FP ExpData::getcurrentmax() const {
  // -1 means that there is no next level, because the list or its entry is missing; Play then
  // stops and drops what is left.
  if (!levellist) return -1;
  const auto found = levellist->find(currentlevel);
  return found != levellist->end() ? found->second : FP(-1);
}

void ExpData::Play(FP amount, Entity& entity) {
  // With 80 points, a gain of 150 and limits of 100 and 120, the rounds leave 130 and then 10,
  // which stay as the new value.
  while (amount != 0 && getcurrentmax() >= 0) {
    const FP max = getcurrentmax(), total = currentvalue + amount;
    const bool up = total >= max;
    if (up) entity.DispatchEvent(EntityEvent::LevelUp, 0, {currentlevel});
    X2MBridge::Post(LMEvent_UpdateExpAdd{.View = entity.EntView,
                                         .originValue = currentvalue,
                                         .curValue = up ? FP(0) : total,
                                         .originLevel = currentlevel,
                                         .curLevel = currentlevel + up,
                                         .curMax = max,
                                         .IsSelf = entity.IsSelf});
    if (!up) {
      currentvalue = total;
      return;
    }
    CSoundMgr::LPlaySound(20034);
    // The choice names the level that he has by then.
    TimerSystem::Get()->AddDelayToTrrgger(
        [this, keep = Ref<Entity>(&entity)](FP) {
          // Read when the timer fires: after a rise from 3 to 5 in one call, both choices say 6.
          X2MBridge::Post(LMEvent_ShowChoose{.curLevel = currentlevel + 1, .IsSelf = keep->IsSelf});
        },
        1);
    currentvalue = 0;
    ++currentlevel;
    entity.DataEntity->ExcuteAttributes("MaxLevel", 1);
    amount = total - max;
  }
}
