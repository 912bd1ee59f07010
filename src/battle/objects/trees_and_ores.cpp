/*
 * Lets heroes fell trees and mine ores blow by blow. Each step of a hero updates whether he is in
 * reach, which decides about his button. A press starts his stroke, or tells the player what
 * prevents it. The stroke comes back through BeHit(), which counts down the hits left, drops goods
 * and reports the new count to the view.
 */
#include "battle/objects/trees_and_ores.h"

#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/level/object_ids.h"
#include "battle/objects/operable.h"
#include "battle/world/battle_context.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "platform/text.h"
#include "shell/events/rooms.h"
#include "shell/events/views.h"
#include "shell/post.h"

void TreeOrOre::OnBindPhysics(int id) {
  BreakableObject::OnBindPhysics(id);
  // Without a config row, the tool type stays 0 and the list stays empty, so no tool is needed.
  if (!good_cfg) return;
  constexpr int pickaxe = 2;  // the kind of tool, if the table names none
  FellItemType = ParseInt(good_cfg->sBreakItemType).value_or(pickaxe);
  FellItemList = CellNumbers(good_cfg->sBreakItem, ';');
}

void TreeOrOre::CallStart() {
  BreakableObject::CallStart();
  ListenToPlayerMoves({this, &TreeOrOre::OnPlayerMove});
}

void TreeOrOre::OnDispose() {
  BreakableObject::OnDispose();
  StopListeningToPlayerMoves({this, &TreeOrOre::OnPlayerMove});
  ReleaseButton();
}

// --- the hero's button

void TreeOrOre::OnPlayerMove(Player& player) {
  constexpr FP reach = 2.5_fp, outOfUse = 0;
  // A felled tree stays in the room, so its reach has to shrink to 0 once nothing is left to hit.
  UpdateHeroInReach(player, IsFelled() || IsDisposed() ? outOfUse : reach);
}

SkillBtnState TreeOrOre::ButtonState() const { return SkillBtnState::eFell; }

void TreeOrOre::OnButtonChanged(Player& player, bool gets) {
  ShowName(*this, player, {.bShow = gets, .Name = std::string(good_cfg ? good_cfg->sNotes : "")});
}

void TreeOrOre::OnButtonPress(Player& player) {
  const int obstacle = player.IsCanHitBreak();                             // such as a missing tool; 0: none
  if (obstacle == 0) return player.FellDown();                             // the stroke ends with BeHit()
  X2MBridge::Send_LMEvent_SkillBtnPressTick(obstacle, ID, player.IsSelf);  // the view tells the player
  StopServing(player);  // at his next step, the hero gets the button again
}

// --- blows

// The tutorial hides its hints when the player has hit the first tree.
static void EndFellingHints() {
  constexpr int hideHints = 5;
  const BattleContext& run = BattleContext::Get();
  const bool isShown = run.isTutorial && run.guideStep == EBattleGuideStep::EGuide_PickAxe;
  if (isShown) X2MBridge::Send_LMEvent_BattleGuide(EBattleGuideStep::EGuide_PickAxe, hideHints);
}

bool TreeOrOre::BeHit(Player& player) {
  const bool hasLeftReach = !Serves(player);  // during the stroke
  // IsFelled() tests for exactly 0, so a blow after the last one must not count down to -1.
  if (IsFelled() || hasLeftReach) return false;
  // OnFelled() can remove the object from the world, but the event below still reads its ID and
  // hitsLeft.
  const Ref<TreeOrOre> keep(this);
  // Compared before the countdown. With iBlood 3, only the first blow finds 3 hits left; the
  // second draws from sDropItemMid, and the third from sDropItem alone.
  const bool isFirstBlow = good_cfg && good_cfg->iBlood == hitsLeft;
  if (isFirstBlow && IDType == ObjectIds::tree) EndFellingHints();
  --hitsLeft;
  if (IsFelled()) {
    ReleaseButton();
    if (good_cfg) Drop(good_cfg->sDropItem, DropRule::EachByItsChance, player);
    OnFelled();
  } else if (good_cfg) {
    Drop(good_cfg->sDropItemMid, DropRule::AtMostOne, player);
  }
  X2MBridge::Post(LMEvent_GoodBreakStateChange{.curBlood = hitsLeft, .entityID = ID});
  return true;
}

void TreeOrOre::Drop(std::string_view goods, DropRule rule, const Player& owner) {
  if (goods.empty()) return;
  const auto drops = BattleDropObject::CreateDropObjs(CDTMgr::SpliteStrToString(goods, '|'), rule,
                                                      EDropItemFrom::eDefault, owner.PlayerUinID);
  constexpr int radius = 2;  // cells
  if (!drops.empty()) WorldMgr::Get()->BattleDrop(Position(), drops, radius);
}
