// How a hero fells trees and breaks ores: which tool he takes, the stroke, and how it wears the tool.
#include <algorithm>
#include <tuple>

#include "battle/entity/animator.h"
#include "battle/entity/facing.h"
#include "battle/entity/player.h"
#include "battle/objects/trees_and_ores.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "proto/enums.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/windows.h"
#include "shell/post.h"

static constexpr int axe = 1, pickaxe = 2;  // use types of items

int Player::IsCanHitBreak() {
  constexpr int possible = 0, impossible = 3;
  const auto* const target = dynamic_cast<const TreeOrOre*>(OptTarget.Get());
  if (!IsCanFell() || !target) return impossible;
  const auto& toolIDs = target->FellItemList;
  if (toolIDs.empty()) {
    curFellTool = {};  // so the strokes wear no tool
    return possible;
  }
  const auto& items = CDTMgr::Instance().DT_Item;
  const auto fits = [&](const TItem& row, int useType) {
    return row.iUseType == useType && std::ranges::find(toolIDs, row.iID) != toolIDs.end();
  };

  // --- the least valuable tool in his bag: with the lowest quality, and then with the lowest Wear, which is how long
  // it still lasts
  const PropData* chosen = nullptr;
  const auto value = [&](const PropData& item) { return std::tuple(items.GetItemByID(item.IiD)->iQuality, item.Wear); };
  for (const PropData& item : BattleData().GetItemList()) {
    const auto row = items.GetItemByID(item.IiD);
    if (row && fits(*row, target->FellItemType) && (!chosen || value(item) < value(*chosen))) chosen = &item;
  }
  if (chosen) {
    curFellTool = *chosen;
    return possible;
  }

  // --- he has none: the simplest tool that he could use
  const TItem* simplest = nullptr;
  const int toolType = target->FellItemType == axe ? axe : pickaxe;
  for (const TItem& row : items.GetAllItems()) {
    if (!fits(row, toolType)) continue;
    if (!simplest || row.iQuality < simplest->iQuality) simplest = &row;
  }
  return simplest ? simplest->iID : impossible;
}

// A step ends a stroke. But many players press the button just before they release the stick. So while the stick is
// pushed, the stroke only waits.
void Player::FellDown() {
  const Ref<TreeOrOre> target(dynamic_cast<TreeOrOre*>(OptTarget.Get()));
  if (!target) return;
  const bool pushesStick = Input.inputDir.Length() > 0;
  if (pushesStick) {
    constexpr FP maxWait = 0.5_fp;  // s
    strokeWaitEnd = mWorldMgr->CurTime() + maxWait;
    fellTarget = target;
    return;
  }
  AttackCtrl->RotateHero(target.Get());
  transform->SetRotation(Rotation::Euler(0, AttackCtrl->GetHeroRotate(), 0));
  constexpr int axeSound = 20045, pickaxeSound = 20046;
  CSoundMgr::LPlaySound(target->FellItemType == axe ? axeSound : pickaxeSound);
  const auto& machine = AnimComp->AniFSMMachine;
  if (!machine || machine->CurStateName() == "Fell") return;
  fellTarget = target;
  machine->ForceState("Fell");
}

void Player::StartWaitingStroke() {
  const bool isWaiting = mWorldMgr->CurTime() < std::exchange(strokeWaitEnd, 0);
  if (isWaiting && fellTarget && fellTarget.Get() == OptTarget.Get()) FellDown();
}

// Hits the tree or ore for which the stroke began, even if the button is for another thing by now.
void Player::FellDownToBeak() {
  const auto target = std::exchange(fellTarget, nullptr);
  if (!target || !target->BeHit(*this)) return;
  const bool isTree = dynamic_cast<const FellableTree*>(target.Get());
  if (IsSelf && isTree) X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_CHOP_TREE_COUNT, 1);

  // --- the stroke wears the tool
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(curFellTool.IiD);
  if (!row) return;
  const auto durable = CellNumbers(row->sDurable, ';');  // "100;5": Wear of a new tool; what each stroke takes of it
  if (durable.size() > 1) curFellTool.Wear = int16_t(std::clamp(curFellTool.Wear - durable[1], 0, INT16_MAX));
  if (this == mWorldMgr->EntHost()) {
    X2MBridge::Post(LMEvent_UpdateItemWear{.Player = Ref(this), .PropData = curFellTool});
  }
  BattleData().UpdateItemWear(curFellTool);
}
