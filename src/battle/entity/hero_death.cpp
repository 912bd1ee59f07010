// The death of a hero. The run is lost when all heroes are dead. Before that, a friend can revive him
// (teammate_revive.h), and a player without a team is asked whether his hero shall get up again.
#include "battle/combat/entity_data.h"
#include "battle/entity/animator.h"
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
  // The camera shows the last hero's death before the result comes. In a team it does so on all devices, since the
  // battle pauses meanwhile. This comes first, since Entity::OnDead() makes him count as dead.
  if ((IsSelf || team) && mWorldMgr->IsLastLifePlayer(*this)) DelaySendGameOver = 3.5_fp;
  Entity::OnDead();
  contextButton.ReleaseAll();
  if (team) {
    RegisterComp(ReviveComp = Make<CReviveComp>());
    ReviveComp->CallStart();
  }
  if (GoLogic) GoLogic->SetLayer(CLayerMgr::Hide);
  X2MBridge::Send_LMEvent_PlayerDead(ID, true, mWorldMgr->AllPlayerIsDead());
  if (Data_table) CSoundMgr::LPlaySound(Data_table->iDeadSoundID);
  AnimComp->ForceState("Dead");
  if (team) {
    if (mWorldMgr->AllPlayerIsDead()) DeadToSendGameOver();
    return;
  }

  // --- without a team
  if (DelaySendGameOver <= 0) {  // a hero of the debug tool
    SetIsDeleate(true);
  } else if (m_ReviveCount < 1) {
    mTimerSys->AddDelayToTrrgger([self = Ref<Player>(this)](FP) { self->SetIsDeleate(true); }, DelaySendGameOver);
  }
  if (!IsSelf) return;
  if (m_ReviveCount < 1) return DeadToSendGameOver();
  X2MBridge::Send_MLEvent_SetPanelShow(PanelType::WindowID_AloneRevive, true);
  DelaySendGameOver = 0;  // if the player gives up, the result comes at once
}

void Player::DeadToSendGameOver() {
  gameOverSent = true;
  auto over = BuildGameOverEvent(true);
  if (DelaySendGameOver <= 0) return X2MBridge::Post(std::move(over));
  constexpr FP zoom = 10, zoomTime = 1, slowMotion = 0.3_fp;
  mWorldMgr->ZoomCamera(mWorldMgr->EntHost(), zoom, zoomTime, slowMotion);
  mTimerSys->AddDelayToTrrgger(
      [self = Ref<Player>(this), over = std::move(over)](FP) {
        self->mWorldMgr->ResetZoomCamera();
        X2MBridge::Post(over);
        self->DelaySendGameOver = 0;
      },
      DelaySendGameOver);
}

LMEvent_OnGameOver Player::BuildGameOverEvent(bool showOverPanel) {
  // In a team, this may be another hero: the last who died.
  Player* const ownHero = mWorldMgr->EntHost();
  Player& host = ownHero ? *ownHero : *this;
  const CBattleData run =
      host.BattleData().WithUnconfirmedItems();  // with what is still on its way through the battle server
  const CWeaponComp& carried = *host.WeaponComp;
  std::vector<WeaponViewData> weapons;
  for (const auto& weapon : carried.WeaponList()) weapons.push_back(carried.GetViewState(weapon.Get()));
  return {.Golds = run.GetGold().Floor(),
          .KillMonster = run.KillMonsterCount,
          .Items = run.GainedItems(false),
          .weapons = std::move(weapons),
          .OutBPItems = run.GetOutItemList(),
          .curWeapon = carried.GetViewState(carried.GetCurWeaponData().Get()),
          .ShowOverPanel = showOverPanel,
          .CoinAddPercent = host.DataEntity->attribute->CoinAddPercent.Value()};
}

void Player::ReviveWithHP(int64_t hp) {
  if (GoLogic) GoLogic->SetLayer(CLayerMgr::Player);
  SetIsDead(false);
  SetIsDeleate(false);
  SetHPValue(hp);
  AnimComp->ForceState("Idle");
  WeaponComp->RestartWeapons();
  DataEntity->ReviveShieldValeToMax();
  DataEntity->SendChangeHPView();
}

void Player::ShowRevived() {
  constexpr int revived = 4000225;  // effect
  X2MBridge::Send_LMEvent_PlayerDead(ID, false, mWorldMgr->AllPlayerIsDead());
  PlayEffect(revived);
}

void Player::OnRevive() {
  if (const auto comp = std::exchange(ReviveComp, nullptr)) {
    comp->CallDestroy();
    UnRegisterComp(*comp);
  }
  if (IsDead()) ReviveWithHP(1);
  ShowRevived();
}

void Player::ReviveInAlone() {
  if (!IsDead() || m_ReviveCount < 1 || gameOverSent) return;  // he has revived or given up already
  ReviveWithHP(HPMaxValue());
  DataEntity->CurrentMP = DataEntity->MpMax;
  X2MBridge::Send_LMEvent_MPValueChange(mPlayerView, int(DataEntity->CurrentMP), int(DataEntity->MpMax), 0);
  IsInvincible = true;
  mTimerSys->AddDelayToTrrgger([self = Ref<Player>(this)](FP) { self->IsInvincible = false; }, invincibleTime);
  --m_ReviveCount;
  ShowRevived();
}

void Player::OnRoleReviveSucc() {
  if (WeaponComp) WeaponComp->OnRoleReviveSucc();
}

// --- some weapons save their hero's life, and are used up

// True: the hero lives on.
bool CWeaponComp::LimitDead() {
  const auto saviour =
      std::ranges::find_if(WeaponList(), [](const auto& weapon) { return weapon->GetReviveHpVal() >= 1; });
  if (saviour == WeaponList().end()) return false;
  const auto weapon = *saviour;
  EntSelf->DataEntity->ExcuteAttributes("HPRecover", weapon->GetReviveHpVal());
  weapon->OnWeaponUseReviveAct();
  NotifyLost(*weapon);
  OnSelected(Remove(weapon));
  if (!CurData()) ReportWeapons();  // for a next weapon, OnWeaponChanged() has done it
  return true;
}
