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
  constexpr int impossible = 3;
  const auto* const target = dynamic_cast<const CRoomObjGoodEntityBreakBase*>(OptTarget.Get());
  if (!IsCanFell() || !target) return impossible;
  const auto& tools = target->FellItemList;
  if (tools.empty()) return 0;  // the strokes still wear the tool that he used before
  const auto& table = CDTMgr::Instance().DT_Item;
  const auto fits = [&](const TItem& row, int use) {
    return row.iUseType == use && std::ranges::find(tools, row.iID) != tools.end();
  };

  // --- the tool in his bag with the lowest quality, and of these the one with the lowest Wear, which is nearest its
  // end
  const PropData* best = nullptr;
  const auto worth = [&](const PropData& item) { return std::tuple(table.GetItemByID(item.IiD)->iQuality, item.Wear); };
  for (const PropData& item : BattleData().GetItemList()) {
    const auto row = table.GetItemByID(item.IiD);
    if (row && fits(*row, target->FellItemType) && (!best || worth(item) < worth(*best))) best = &item;
  }
  if (best) {
    curFellTool = *best;
    return 0;
  }

  // --- or the simplest tool that would do
  const TItem* missing = nullptr;
  for (const TItem& row : table.GetAllItems()) {
    if (!fits(row, target->FellItemType == axe ? axe : pickaxe)) continue;
    if (!missing || row.iQuality < missing->iQuality) missing = &row;
  }
  return missing ? missing->iID : impossible;
}

void Player::FellDown() {
  const Ref<CRoomObjGoodEntityBreakBase> target(dynamic_cast<CRoomObjGoodEntityBreakBase*>(OptTarget.Get()));
  if (!target) return;
  AttackCtrl->RotateHero(target.Get());
  transform->SetRotation(Rotation::Euler(0, AttackCtrl->GetHeroRotate(), 0));
  constexpr int chop = 20045, hack = 20046;  // sounds
  CSoundMgr::LPlaySound(target->FellItemType == axe ? chop : hack);
  const auto& machine = AnimComp->AniFSMMachine;
  if (!machine || machine->CurStateName() == "Fell") return;
  fellTarget = target;
  machine->ForceState("Fell");
}

// Hits the tree for which the stroke began, even if the button has changed to another thing meanwhile.
void Player::FellDownToBeak() {
  const auto target = std::exchange(fellTarget, nullptr);
  if (!target || !target->BeHit(*this)) return;
  if (IsSelf && dynamic_cast<const CRoomObjGoodEntity10303*>(target.Get())) {
    X2MBridge::SendL2MAppearAchievement(EN_ACHI_TYPE::EN_ACHI_TYPE_CHOP_TREE_COUNT, 1);
  }
  const auto row = CDTMgr::Instance().DT_Item.GetItemByID(curFellTool.IiD);
  if (!row) return;
  const auto durable = CellNumbers(row->sDurable, ';');  // "100;5": Wear of a new tool; what a stroke takes of it
  if (durable.size() > 1) curFellTool.Wear = int16_t(std::clamp(curFellTool.Wear - durable[1], 0, INT16_MAX));
  if (this == mWorldMgr->EntHost()) {
    X2MBridge::Post(LMEvent_UpdateItemWear{.Player = Ref(this), .PropData = curFellTool});
  }
  BattleData().UpdateItemWear(curFellTool);
}
