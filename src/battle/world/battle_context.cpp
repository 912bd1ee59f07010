#include <algorithm>

#include "battle/world/battle_context.h"
#include "platform/atomic_ref.h"
#include "proto/battle_room.h"

namespace {

// A context that never changes after it was published, so that several threads can read it.
struct Published : Object {
  explicit Published(BattleContext context) : context(std::move(context)) {}
  const BattleContext context;
};

AtomicRef<Published> newest;  // null: nothing was published yet

// --- of the thread that runs the battle
thread_local Ref<Published> current;      // what BattleContext::Get() returns
thread_local Ref<Published> lastApplied;  // the value of `newest` from which `current` was made
thread_local bool isPlaying = false;      // between Begin() and End()

Ref<Published> Newest() {
  const auto latest = newest.Get();
  return latest ? latest : Make<Published>(BattleContext());
}

}  // namespace

void BattleContext::Publish(const std::function<void(BattleContext& context)>& change) {
  BattleContext next = Newest()->context;
  change(next);
  newest.Set(Make<Published>(std::move(next)));
}

const BattleContext& BattleContext::Get() {
  if (!isPlaying) current = Newest();
  return current->context;
}

void BattleContext::Begin() {
  isPlaying = true;
  current = lastApplied = Newest();
  if (!current->context.isTeamBattle) return;

  // The other devices of the team don't know of this player's debug tool. So the battle gets a copy without its cheats.
  BattleContext withoutCheats = current->context;
  withoutCheats.mHeroDamageReduct = withoutCheats.mMonsterDamageReduct = false;
  withoutCheats.mHackAttack = withoutCheats.mAtkNotNeedMP = false;
  withoutCheats.testFireOffset.reset();
  current = Make<Published>(std::move(withoutCheats));
}

void BattleContext::ApplyUpdates() {
  if (!isPlaying || current->context.isTeamBattle) return;
  const auto latest = Newest();
  if (latest == lastApplied) return;
  lastApplied = latest;
  BattleContext updated = latest->context;
  static_cast<BattleStartInfo&>(updated) = current->context;  // this part stays as it was at the start
  current = Make<Published>(std::move(updated));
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
