/*
 * Passes what happens in the town and in a run to the lobby's features: the bag, tasks, weapons,
 * ads, workshops, and what the player stands at. TownRows() ties the events to their methods,
 * which translate the event's data and call the module concerned. Several steps depend on order,
 * because a module or window reads what was stored just before. OnAdAnswer has the longest path:
 * it first asks for what was offered, then accounts for the ad.
 */
#include "shell/battle/m_battle_logic.h"

#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
#include "battle/town/town_run.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/bag/backpack_module.h"
#include "lobby/bag/neutral_module.h"
#include "lobby/bounty/npc_reward_task_module.h"
#include "lobby/npc_task/npc_task_module.h"
#include "lobby/reward/common_reward_module.h"
#include "lobby/shop/shop_module.h"
#include "lobby/team/battle_module.h"
#include "lobby/team/team_up_module.h"
#include "lobby/warehouse/use_item_module.h"
#include "lobby/weapon_rack/weapon_rack_module.h"
#include "lobby/workshop/workshop_module.h"
#include "platform/engine/tween.h"
#include "shell/app/game_boot.h"
#include "shell/events/reports.h"
#include "shell/events/town.h"
#include "shell/events/windows.h"
#include "ui/framework/app_panel.h"
#include "ui/run/game_over_module.h"
#include "view/creatures/creature_views.h"
#include "view/objects/pickup_views.h"
#include "view/to_scene.h"

using namespace EventId;

std::span<const MBattleLogic::Row> MBattleLogic::TownRows() {
  // The first two events have no method and go on. The others are answered by the methods below,
  // which return true throughout and so end the event.
  static constexpr Row rows[] = {
      {L2M_NPCHintStateChange, none, goesOn},
      {L2M_NPCInfoChange, none, goesOn},
      On<&MBattleLogic::OnChangeEcoMonsterUI>(),
      On<&MBattleLogic::LobbyObjFly>(),
      On<&MBattleLogic::LobbyOnWorkShopPlayAniFinish>(),
      On<&MBattleLogic::OnWorkShopMakAniFinish>(),
      On<&MBattleLogic::OnChangeBagItem>(),
      On<&MBattleLogic::OnReportKill>(),
      On<&MBattleLogic::OnWeaponsChanged>(),
      On<&MBattleLogic::OnAdWatched>(),
      On<&MBattleLogic::OnButtonHolder>(),
      On<&MBattleLogic::OnAdAnswer>(),
  };
  return rows;
}

bool MBattleLogic::OnChangeBagItem(const LMEvent_ChangeBagItem& evt) {
  // The sign is turned: a count of 3 is handed over as -3.
  BackPack_Module::GetModule().Use({.Numebr = -evt.count, .Locaposint = evt.localPosInt, .IiD = evt.propID});
  return true;
}

bool MBattleLogic::OnShowAdPopPanel(const LMEvent_ShowAdPopPanel& evt) {
  AdPopMoudle::GetModule().ShowOffer(evt);
  return true;
}

bool MBattleLogic::OnOpenUseItem_Panel(const LMEvent_OpenUseItem_Panel& evt) {
  // Set before the window opens, so that it shows the right kind of use from the start.
  UseItem_Module::GetModule().GetModuleData().UseType = evt.UseType;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_UseItem);
  return true;
}

bool MBattleLogic::OnUpdateItemWear(const LMEvent_UpdateItemWear& evt) {
  // The bag is that of this device's player, so changes to what others wear are ignored.
  if (evt.Player && evt.Player->IsSelf) BackPack_Module::GetModule().UpdateItemWear(evt.PropData);
  return true;
}

bool MBattleLogic::OnReportKill(const LMEvent_ReportKill& evt) {
  constexpr int killDesire = 1002;
  // Each desire is reported on its own, then the bounty tasks check the whole list once. An empty
  // list reports nothing here.
  for (const int desire : evt.desires) NPCTask_Module::SendReqReportTaskProgress(killDesire, desire, evt.victim);
  NpcRewardTask_Module::GetModule().CheckReportKillTask(evt.desires, evt.victim);
  return true;
}

bool MBattleLogic::OnWeaponsChanged(const LMEvent_WeaponsChanged& evt) {
  BackPack_Module::GetModule().OnWeaponsChanged(evt.bar);
  // The bag has learned of the weapons by now. In battle it stops there, so the weapon platform
  // and the team keep what they had in the lobby.
  if (CGameBoot::IsBattleState()) return true;
  WeaponPlatform_Module::GetModule().OnWeaponChangeInLobby(evt.bar);
  TeamUp_Module& team = TeamUp_Module::GetModule();
  // Stored first, since SendWeaponToBattle takes no argument. It is stored outside of a team as
  // well, where nothing is sent.
  team.weapons = evt.weapons;
  if (team.IsInTeam()) team.SendWeaponToBattle();
  return true;
}

bool MBattleLogic::OnAdWatched(const LMEvent_AdWatched&) {
  Shop_Module::GetModule().SendBuyAdTicketByWatchAdReq(false);
  // Grows by the number of tickets that one ad is worth, not by a fixed number.
  GameOver_Module::Count += adTickets.ItemCount;
  return true;
}

bool MBattleLogic::OnButtonHolder(const LMEvent_ButtonHolder& evt) {
  // Persons have the ids 2000 to 3999, both included.
  const bool isPerson = evt.configID >= 2000 && evt.configID <= 3999;
  Neutral_Module& at = Neutral_Module::GetModule();
  // Entity 0 means that the player stands at nothing.
  at.GetModuleData().hasTarget = evt.entityID != 0;
  // Person and creature are both set each time, with 0 for the one that does not apply, so walking
  // from one to the other leaves no old target. For configID 2500 the person becomes 2500.
  at.StandsAt(&Neutral_Module::ModuleData::person, isPerson ? evt.configID : 0);
  // In a team only this device would know that it is fed or caught.
  const bool isCreature =
      CMapMgr::GetGoodType(evt.configID) == ERoomObjType::MonsterEco && !Battle_Module::IsTeamMode();
  // A creature is kept by its entity, as several of one kind can be about; a person is kept by its
  // configID.
  at.StandsAt(&Neutral_Module::ModuleData::NeutralMonster, isCreature ? evt.entityID : 0);
  return true;
}

bool MBattleLogic::OnChangeEcoMonsterUI(const LMEvent_ChangeEcoMonsterUI& evt) {
  // A view without an entity has nothing to show controls for, so it is left alone.
  if (evt.view && evt.view->BaseEntSelf) evt.view->SetUICtrl(evt.iOprate, evt.bShow);
  return true;
}

// What was offered for an ad can also be had the ordinary way.
bool MBattleLogic::OnAdAnswer(const LMEvent_AdAnswer& evt) {
  const bool watched = evt.answer == OptStatusEnum::ShowADSuccess;
  // Two answers count: the ad was watched, or the ordinary way was chosen. With any other, nothing
  // is asked for.
  if (!watched && evt.answer != OptStatusEnum::NormalOpt) return true;
  const auto& store = TownRun::Get().store;
  // The requests carry watched, so the receiver can tell both ways apart. The cases break instead
  // of returning, so a watched ad is accounted for below even if the sale is gone.
  switch (evt.ShowType) {
    case ShowTypeEnum::DIQIFreeRefresh: NPCTask_Module::SendReqHHZStoreRefresh(watched); break;
    case ShowTypeEnum::DIQIFreeBuy:
      if (store && !store->sales.empty() && store->sales[0] > 0) {  // else sold meanwhile
        CommonShop_Module::GetModule().SendReqBuySaleItem(store->sales[0], 1, watched);
      }
      break;
    case ShowTypeEnum::SignDaily: NPCTask_Module::SendNpcDaliyAward(watched); break;
    default: return true;
  }
  // The ordinary way has no ad to account for. For a watched DIQIFreeBuy, SendReqCostCnt follows,
  // then the ticket request with false; for DIQIFreeRefresh that is true; SignDaily skips the
  // count.
  if (!watched) return true;
  if (evt.ShowType != ShowTypeEnum::SignDaily) AdPopMoudle::GetModule().SendReqCostCnt(evt.ShowType);
  Shop_Module::GetModule().SendBuyAdTicketByWatchAdReq(evt.ShowType == ShowTypeEnum::DIQIFreeRefresh);
  return true;
}

// --- what the workshops make

bool MBattleLogic::LobbyObjFly(const LMEvent_MoveLobbyObj& evt) {
  auto* const view = dynamic_cast<CGameObjFoodView4001*>(evt.View.Get());
  if (!view || !view->Alive()) return true;
  // The view would otherwise move itself and work against the tween. Nothing here turns these back
  // on.
  view->UpdateSelf = view->UpdateRotation = view->UpdateScale = false;
  Node& node = view->GetNode();
  // The flight starts where the node is now and ends at the target, converted to the scene's
  // coordinates. Both lambdas hold a reference to the node, so it must outlive the tween.
  Tween::Start(view).To<Vector3>([&node] { return node.World().position; }, ToScene(evt.TargetWorldPos), evt.FlyTime,
                                 [&node](Vector3 now) {
                                   // The whole placement is read and written back, so that
                                   // rotation and scale stay as they are.
                                   Placement world = node.World();
                                   world.position = now;
                                   node.SetWorld(world);
                                 });
  return true;
}

bool MBattleLogic::LobbyOnWorkShopPlayAniFinish(const LMEvent_OnWorkShopPlayAniFinish& evt) {
  // The flight is over: the module goes on with the item that has arrived.
  WorkShop_Module::GetModule().OnWorkshopMergerFlyAniFinish(evt.ItemId);
  return true;
}

bool MBattleLogic::OnWorkShopMakAniFinish(const LMEvent_OnWorkShopMakAniFinish& evt) {
  WorkShop_Module::GetModule().WorkshopAniFinish(evt.ShType);
  return true;
}
