#include "battle/objects/trees_and_ores.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/world/battle_context.h"
#include "battle/world/physics_objects.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/goods.h"
#include "platform/text.h"
#include "shell/app/layers.h"
#include "shell/events/rooms.h"
#include "shell/events/views.h"
#include "shell/post.h"

void TreeOrOre::CallAwake() {
  BreakableObject::CallAwake();
  if (!good_cfg) return;
  constexpr int pickaxe = 2;
  CurBlood = std::max(good_cfg->iBlood, 1);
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

void TreeOrOre::OnBindPhysics(int id) {
  BreakableObject::OnBindPhysics(id);
  CreateKinematicBox(id, {1, DefaultHeight, 1});
  Body()->SetLayer(CLayerMgr::Stone);
}

void TreeOrOre::OnPlayerMove(Player& player) {
  constexpr FP reach = 2.5_fp;
  UpdateHeroInReach(player, !IsToDeadBody && !IsDisposed() ? reach : 0);
}

SkillBtnState TreeOrOre::ButtonState() const { return SkillBtnState::eFell; }

void TreeOrOre::OnButtonChanged(Player& player, bool gets) {
  ShowName(*this, player, {.bShow = gets, .Name = std::string(good_cfg ? good_cfg->sNotes : "")});
}

void TreeOrOre::OnButtonPress(Player& player) {
  const int obstacle = player.IsCanHitBreak();  // 0: none
  if (obstacle == 0) return player.FellDown();
  // The view tells the player what the obstacle is, such as "no axe".
  X2MBridge::Send_LMEvent_SkillBtnPressTick(obstacle, ID, player.IsSelf);
  ReleaseButton();  // at his next step, the hero gets the button again
}

bool TreeOrOre::BeHit(Player& player) {
  if (IsToDeadBody || HeroInReach() != &player) return false;
  const Ref<TreeOrOre> keep(this);
  --CurBlood;
  const BattleContext& run = BattleContext::Get();
  const bool isFirstBlow = good_cfg && good_cfg->iBlood == CurBlood + 1;
  if (run.isTutorial && run.guideStep == EBattleGuideStep::EGuide_PickAxe && IDType == ObjectIds::tree && isFirstBlow) {
    constexpr int hideHints = 5;
    X2MBridge::Send_LMEvent_BattleGuide(EBattleGuideStep::EGuide_PickAxe, hideHints);
  }
  if (CurBlood > 0) {
    if (good_cfg) Drop(good_cfg->sDropItemMid, DropRule::AtMostOne, player);
  } else {
    IsToDeadBody = true;
    CurBlood = 0;
    ReleaseButton();
    if (good_cfg) Drop(good_cfg->sDropItem, DropRule::EachByItsChance, player);
    OnDead();
    StopListeningToPlayerMoves({this, &TreeOrOre::OnPlayerMove});
  }
  X2MBridge::Post(LMEvent_GoodBreakStateChange{.curBlood = CurBlood, .entityID = ID});
  return true;
}

void TreeOrOre::Drop(std::string_view goods, DropRule rule, const Player& player) {
  if (goods.empty()) return;
  const auto drops = BattleDropObject::CreateDropObjs(CDTMgr::SpliteStrToString(goods, '|'), rule,
                                                      EDropItemFrom::eDefault, player.PlayerUinID);
  constexpr int radius = 2;
  if (!drops.empty()) WorldMgr::Get()->BattleDrop(Position(), drops, radius);
}
