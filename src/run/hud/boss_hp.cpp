#include "run/hud/boss_hp.h"

#include <algorithm>

#include "config/tables.h"
#include "config/tables/characters.h"
#include "platform/engine/engine.h"

void BattleBossHP_Panel::Awake() {
  BossHPWidth = int(BossHP_FG->sizeDelta.x);
  Ani_Boss->Add("BossHPShow", Make<AnimationClip>());
  Hide();
}

void BattleBossHP_Panel::OnShowBossHP(bool bShow, int bossID) {
  constexpr float markTravel = 430;  // the mark's way from an empty bar to a full one
  constexpr double hideDelay = 2;    // s
  const auto soldier = CDTMgr::Instance().DT_Soldier_Soldier.GetItemByID(bossID);
  if (soldier && soldier->iHpDropPer >= 1) {  // the percentage of HP at which the boss begins to rage
    Image_CrazyMark->SetAnchoredPosition({float(soldier->iHpDropPer) * markTravel / 100, 0});
  }
  if (!bShow) {
    hideTime = Time::Now() + hideDelay;
    return;
  }
  const auto character = CDTMgr::Instance().DT_Character_Char.GetItemByID(bossID);
  TxtMonsName->text = character ? character->sName : "";
  // When a boss joins the fight of another one, the bar goes on, and the next change has the HP of both.
  const bool isNewFight = !child->IsActive() || hideTime;
  if (isNewFight) Hide();  // fills the bars, which may still belong to the last fight
  child->SetActive(true);
  Ani_Boss->Play("BossHPShow");
}

void BattleBossHP_Panel::OnBossHPChange(int64_t curHP, int64_t maxHP) {
  if (maxHP > 0) UpdateBossHP(double(curHP) / double(maxHP));
}

void BattleBossHP_Panel::UpdateBossHP(double share) {
  if (share < 0) return;
  BossHP_FG->sizeDelta.x = mEndX = float(BossHPWidth * share);
  if (!hitTime) hitTime = Time::Now();  // more hits don't delay the second bar
  child->SetActive(true);
}

void BattleBossHP_Panel::Hide() {
  hideTime.reset();
  hitTime.reset();
  child->SetActive(false);
  BossHP_FG->sizeDelta.x = BossHP_FGReduce->sizeDelta.x = BossHP_FGReduce1->sizeDelta.x = float(BossHPWidth);
}

void BattleBossHP_Panel::Update() {
  if (hideTime && Time::Now() >= *hideTime) Hide();
  constexpr double followDelay = 0.2;  // s
  if (hitTime && Time::Now() - *hitTime >= followDelay) Follow();
}

void BattleBossHP_Panel::Follow() {
  constexpr double unitsPerSecond = 70;
  constexpr float extraHeight = 6;
  const float width = BossHP_FGReduce1->sizeDelta.x - float(Time::Delta() * unitsPerSecond);
  if (width < mEndX) hitTime.reset();  // it has reached the first bar
  BossHP_FGReduce1->sizeDelta.x = std::max(width, mEndX);
  BossHP_FGReduce->sizeDelta = BossHP_FGReduce1->sizeDelta + Vector2{0, extraHeight};
}
