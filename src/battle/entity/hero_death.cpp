// The death of a hero, and how he comes back. In a team, a friend can revive him (teammate_revive.h), and the run is
// lost when all heroes are dead. A player without a team is asked whether his hero shall get up again.
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
#include "battle/entity/hero_walk.h"
#include "battle/entity/player.h"
#include "battle/entity/teammate_revive.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables/characters.h"
#include "shell/app/layers.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/battle.h"
#include "shell/events/panel_type.h"
#include "shell/post.h"

void Player::OnDead() {
  const bool team = BattleContext::Get().isTeamBattle;
  // The camera shows the last hero's death before the result comes. In a team, it does so on all devices, since the
  // battle pauses meanwhile. This has to be known before Entity::OnDead(), which makes the hero count as dead.
  constexpr FP deathScene = 3.5_fp;  // s
  if ((IsSelf || team) && mWorldMgr->IsLastLifePlayer(*this)) DelaySendGameOver = deathScene;
  Entity::OnDead();
  contextButton.ReleaseAll();
  if (team) {
    RegisterComp(ReviveComp = Make<CReviveComp>());
    ReviveComp->CallStart();
  }
  if (Body()) Body()->SetLayer(CLayerMgr::Hide);
  constexpr bool isDead = true;
  X2MBridge::Send_LMEvent_PlayerDead(ID, isDead, mWorldMgr->AllPlayerIsDead());
  if (Data_table) CSoundMgr::LPlaySound(Data_table->iDeadSoundID);
  AnimComp->ForceState("Dead");

  // --- in a team, he waits for a friend
  if (team) {
    if (mWorldMgr->AllPlayerIsDead()) DeadToSendGameOver();
    return;
  }

  // --- without a team, a window asks the player whether his hero shall get up again, if a revival is left
  if (!IsSelf) return RemoveFromWorld();  // a second hero, whom the debug tool has made
  if (m_ReviveCount >= 1) {
    X2MBridge::Send_MLEvent_SetPanelShow(PanelType::WindowID_AloneRevive, true);
    DelaySendGameOver = 0;  // if the player gives up, the result comes at once
    return;
  }
  mTimerSys->AddDelayToTrrgger([self = Ref<Player>(this)](FP) { self->RemoveFromWorld(); }, DelaySendGameOver);
  DeadToSendGameOver();
}

void Player::DeadToSendGameOver() {
  gameOverSent = true;
  auto over = BuildGameOverEvent(true);  // true: with the window of the result
  if (DelaySendGameOver <= 0) return X2MBridge::Post(std::move(over));
  constexpr FP zoom = 10, zoomSeconds = 1, slowMotion = 0.3_fp;
  mWorldMgr->ZoomCamera(mWorldMgr->EntHost(), zoom, zoomSeconds, slowMotion);
  mTimerSys->AddDelayToTrrgger(
      [self = Ref<Player>(this), over = std::move(over)](FP) {
        self->mWorldMgr->ResetZoomCamera();
        X2MBridge::Post(over);
        self->DelaySendGameOver = 0;
      },
      DelaySendGameOver);
}

LMEvent_OnGameOver Player::BuildGameOverEvent(bool showOverPanel) {
  // If a team has lost, `this` is the hero who died last. The result is that of the own hero in any case.
  Player* const ownHero = mWorldMgr->EntHost();
  Player& host = ownHero ? *ownHero : *this;
  const CBattleData run = host.BattleData().WithUnconfirmedItems();
  const CWeaponComp& arms = *host.WeaponComp;
  std::vector<WeaponViewData> weapons;
  for (const auto& weapon : arms.WeaponList()) weapons.push_back(arms.GetViewState(weapon.Get()));
  return {.Golds = run.GetGold().Floor(),
          .KillMonster = run.KillMonsterCount,
          .Items = run.GainedItems(),
          .weapons = std::move(weapons),
          .OutBPItems = run.GetOutItemList(),
          .curWeapon = arms.GetViewState(arms.GetCurWeaponData().Get()),
          .ShowOverPanel = showOverPanel,
          .CoinAddPercent = host.DataEntity->attribute->CoinAddPercent.Value()};
}

void Player::ReviveWithHP(int64_t hp) {
  if (Body()) Body()->SetLayer(CLayerMgr::Player);
  SetIsDead(false);
  CancelRemoval();
  SetHPValue(hp);
  AnimComp->ForceState("Idle");
  WeaponComp->RestartWeapons();
  DataEntity->ReviveShieldValeToMax();
  DataEntity->SendChangeHPView();
  MoveComp->InvokePlayerMove();  // he gets the button of the thing beside him again, without a step
}

void Player::ShowRevived() {
  constexpr bool isDead = false;
  constexpr int revivalEffect = 4000225;
  X2MBridge::Send_LMEvent_PlayerDead(ID, isDead, mWorldMgr->AllPlayerIsDead());
  PlayEffect(revivalEffect);
}

void Player::OnRevive() {
  if (const auto comp = std::exchange(ReviveComp, nullptr)) {
    comp->CallDestroy();
    UnRegisterComp(*comp);
  }
  if (IsDead()) ReviveWithHP(1);
  ShowRevived();
}

// IsInvincible would also keep him from healing, and he has only 1 HP.
void Player::ProtectRevived() {
  DataEntity->UpdateInvincible(true);
  mTimerSys->AddDelayToTrrgger([self = Ref<Player>(this)](FP) { self->DataEntity->UpdateInvincible(false); },
                               invincibleTime);
}

void Player::ReviveInAlone() {
  const bool hasChosen = !IsDead() || gameOverSent;  // the player has revived him or given up already
  if (hasChosen || m_ReviveCount < 1) return;
  ReviveWithHP(HPMaxValue());
  DataEntity->CurrentMP = DataEntity->MpMax;
  constexpr int shownGain = 0;  // the view shows no number
  X2MBridge::Send_LMEvent_MPValueChange(mPlayerView, int(DataEntity->CurrentMP), int(DataEntity->MpMax), shownGain);
  IsInvincible = true;
  mTimerSys->AddDelayToTrrgger([self = Ref<Player>(this)](FP) { self->IsInvincible = false; }, invincibleTime);
  --m_ReviveCount;
  ShowRevived();
}

void Player::OnRoleReviveSucc() {
  if (WeaponComp) WeaponComp->OnRoleReviveSucc();
}

// --- some weapons save their hero's life, and are used up

// true: a weapon has saved him.
bool CWeaponComp::LimitDead() {
  const auto canSave = [](const auto& weapon) { return weapon->GetReviveHpVal() >= 1; };
  // If a skill has lent him another weapon in place of this one, he takes it back now.
  if (const auto own = OwnMain(); own && canSave(own)) TmpResumeWeapon();
  const auto found = std::ranges::find_if(WeaponList(), canSave);
  if (found == WeaponList().end()) return false;
  const auto weapon = *found;
  EntSelf->DataEntity->ExcuteAttributes("HPRecoverFixed", weapon->GetReviveHpVal());
  weapon->OnWeaponUseReviveAct();
  NotifyLost(*weapon);
  const Change change = Remove(weapon);  // he may hold another weapon now
  OnSelected(change);
  if (!CurData()) ReportWeapons();  // if he has another weapon, Activate() has reported them
  return true;
}
