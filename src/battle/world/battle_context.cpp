#include <algorithm>

#include "battle/world/battle_context.h"
#include "platform/atomic_ref.h"
#include "proto/battle_room.h"

namespace {

struct Published : Object {
  explicit Published(BattleContext run) : run(std::move(run)) {}
  BattleContext run;
};

AtomicRef<Published> newest;

thread_local Ref<Published> current;      // what BattleContext::Get() returns
thread_local Ref<Published> lastApplied;  // the published record from which the current one was made
thread_local bool isPlaying = false;      // between Begin() and End()

Ref<Published> Newest() {
  const auto latest = newest.Get();
  return latest ? latest : Make<Published>(BattleContext());
}

}  // namespace

void BattleContext::Publish(const std::function<void(BattleContext& run)>& change) {
  BattleContext next = Newest()->run;
  change(next);
  newest.Set(Make<Published>(std::move(next)));
}

const BattleContext& BattleContext::Get() {
  if (!isPlaying) current = Newest();
  return current->run;
}

void BattleContext::Begin() {
  isPlaying = true;
  current = lastApplied = Newest();
  if (!current->run.isTeamBattle) return;
  current = Make<Published>(current->run);  // a copy, without the debug tool's cheats
  BattleContext& run = current->run;
  run.mHeroDamageReduct = run.mMonsterDamageReduct = run.mHackAttack = run.mAtkNotNeedMP = false;
  run.testFireOffset.reset();
}

void BattleContext::ApplyUpdates() {
  if (!isPlaying || current->run.isTeamBattle) return;
  const auto latest = Newest();
  if (latest == lastApplied) return;
  lastApplied = latest;
  const auto updated = Make<Published>(latest->run);
  static_cast<BattleStartInfo&>(updated->run) = current->run;  // this part stays as it was at the start
  current = updated;
}

void BattleContext::End() { isPlaying = false; }

int BattleContext::TeamCount() const {
  if (room) return int(room->PVPRoomMemInfo.size());
  return debugTeamCount != 0 ? debugTeamCount : 1;
}

const TOnePVPRoomMemInfo* BattleContext::Member(int64_t uin) const {
  if (!room) return nullptr;
  const auto& members = room->PVPRoomMemInfo;
  const auto found = std::ranges::find(members, uin, [](const auto& member) { return member->lMemGid; });
  return found == members.end() ? nullptr : found->Get();
}

Ref<TMemberInfo> BattleContext::Profile(int64_t uin) const {
  if (!profiles) return nullptr;
  const auto& members = profiles->vecMemberInfo;
  const auto found = std::ranges::find(members, uin, [](const auto& member) { return member->uUin; });
  return found == members.end() ? nullptr : *found;
}

Ref<TMemberInfo> BattleContext::CaptainProfile() const {
  return room && !room->PVPRoomMemInfo.empty() ? Profile(room->PVPRoomMemInfo[0]->lMemGid) : nullptr;
}
