// Handles the main core's events for the battle and the town, on the logic core.
#include "boot/cores/l_battle_logic.h"

#include "battle/combat/entity_data.h"
#include "battle/combat/foods.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/animator.h"
#include "battle/entity/player.h"
#include "battle/level/drop_chances.h"
#include "battle/objects/pickups.h"
#include "battle/sync/frame_sync_mgr.h"
#include "battle/sync/input_mgr.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/game_mgr.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "core/log/diagnostic.h"
#include "platform/failure.h"
#include "proto/battle_room.h"
#include "proto/messages.h"
#include "shell/events/battle.h"
#include "shell/events/network.h"
#include "shell/events/town.h"
#include "shell/events/views.h"
#include "shell/post.h"
#include "view/animator_view.h"
#include "view/hero/player_view.h"

static WorldMgr& World() {
  if (WorldMgr* const world = WorldMgr::Get()) return *world;
  throw MissingObject("no world");
}
static Player& Host() {
  if (Player* const host = World().EntHost()) return *host;
  throw MissingObject("no hero");
}

// --- the life of a world

static void DestroyWorld() {
  if (const auto game = GameMgr::Get()) game->CallDestroy();
}

static void OnGameMgrAwake(const MLEvent_GameMgrAwake& evt) {
  DestroyWorld();
  GameMgr::SetPauseGame(false);
  const auto game = GameMgr::Instance();
  game->SetInputMono(evt.Input);
  game->SetConfigMgr(evt.CfgMgr);
  game->CallAwake();
  game->CallStart();
}

static void OnExitLobby(const MLEvent_ExitLobby&) {
  DestroyWorld();
  X2MBridge::Post(LMEvent_Game_QuitLobby_Suc{});
}

static void OnGameQuit(const MLEvent_Game_Quit&) {
  DestroyWorld();
  X2MBridge::Post(LMEvent_Game_Quit_Suc{});
}

// --- input and views

static void OnInputUpdate(const MLEvent_InputUpdate& evt) {
  const auto game = GameMgr::Get();
  if (!game || !game->NeedUpdate()) return;
  if (auto* input = game->GetMgr<InputMgr>()) input->UpdateInput(evt.Input);
}

void AttachView(BaseEntity& entity, const Ref<BaseEntityView>& view) {
  entity.BaseEntView = view;
  if (auto* const living = dynamic_cast<Entity*>(&entity)) living->EntView = Ref(dynamic_cast<EntityView*>(view.Get()));
  if (auto* const hero = dynamic_cast<Player*>(&entity)) hero->mPlayerView = Ref(dynamic_cast<PlayerView*>(view.Get()));
  const auto* const creature = dynamic_cast<AIEntity*>(&entity);
  if (creature && !creature->EntView) {
    const std::string type = view ? ClassName(typeid(*view.Get())) : "";
    Diagnostic::Error("[{0}]类型转换错误 type:{1}", ClassName(typeid(entity)), type);
  }
  entity.OnBindView();
}

// A view has been created for an entity. Meanwhile the entity may have been disposed, and its world, too.
static void OnEntityOnBind(const MLEvent_EntityOnBind& evt) {
  if (!evt.Entity) return;
  if (evt.Entity->IsDisposed()) {  // it had no view yet that it could give back, so that is done here
    X2MBridge::Post(
        LMEvent_UnBindView{.EntityID = evt.Entity->ID, .TypeEntity = evt.Entity->TypeEntity, .BaseEntView = evt.View});
    return;
  }
  AttachView(*evt.Entity, evt.View);
}

static void OnAnimatorOnBind(const LMEvent_AnimatorOnBind& evt) {
  Entity& entity = dynamic_cast<Entity&>(*evt.Entity);
  if (!entity.IsDisposed()) entity.AnimComp->AniView = evt.View;
}

// --- skills, buffs and items for the hero. In a team they travel with his next input, so that all devices give them to
// him in the same logic frame

static void OnAddSkill(const MLEvent_AddSkill& evt) {
  if (BattleContext::Get().isTeamBattle)
    Host().BattleData().AddSKillFrame(evt.skillID);
  else
    Host().AddPassiveSkill(evt.skillID);
}

static void OnAddBuff(const MLEvent_AddBuff& evt) {
  if (BattleContext::Get().isTeamBattle)
    Host().BattleData().AddBuffFrame(evt.buffID);
  else
    World().SendBuff(&Host(), &Host(), evt.buffID);
}

static void OnChangeAttribute(const MLEvent_ChangeAttribute& evt) {
  if (BattleContext::Get().isTeamBattle)
    Host().BattleData().AddAttrFrame(evt.strAttr);
  else
    Host().DataEntity->ExcuteAttributes(evt.strAttr);
}

static std::vector<Ref<BattleDropObject>> CreateReward(const MLEvent_RewardItem& evt) {
  return BattleDropObject::CreateDropObjs(evt.dropStr, DropRule::EachByItsChance, EDropItemFrom::eDefault,
                                          Host().PlayerUinID);
}

// In a team's battle, only the device of the rewarded player gets this event. So the reward travels with his next
// input, and the random draws that choose it are taken back: on all devices, the next draws have to be the same.
static void GiveInTeam(const MLEvent_RewardItem& evt) {
  CBattleData& battleData = Host().BattleData();
  RandomMgr& random = RandomMgr::Get();
  const uint64_t seedBefore = random.Seed();
  const auto goods = CreateReward(evt);
  random.SetSeed(seedBefore);
  for (const auto& drop : goods) {
    switch (drop->DropType) {
      case EGameObjFoodType::eGold: battleData.PickGold(drop->ItemCount); break;
      case EGameObjFoodType::eExp: battleData.PickExp(drop->ItemCount); break;
      case EGameObjFoodType::eMg: battleData.PickMp(drop->ItemCount); break;  // energy
      case EGameObjFoodType::eSkill: battleData.AddSKillFrame(drop->DropData.Entity<DropSkillData>()->SkillID); break;
      case EGameObjFoodType::eItem: {  // as if the hero had picked it up: see ItemPickup::GiveTo()
        const auto* const item = drop->DropData.Entity<DropItemData>();
        const auto row = CDTMgr::Instance().DT_Item.GetItemByID(item->ItemId);
        constexpr bool isOnAllDevices = false;
        if (row && ItemPickup::UsePotions(Host(), *row, item->ItemCout, isOnAllDevices)) break;
        X2MBridge::Post(
            LMEvent_PropPick{.propData = {.Numebr = item->ItemCout, .IiD = item->ItemId, .Wear = item->Wear}});
        break;
      }
      case EGameObjFoodType::eWeapon: Diagnostic::Error("OnRewardItem: a weapon cannot travel with an input"); break;
      case EGameObjFoodType::eBox: Diagnostic::Error("OnRewardItem: a box cannot travel with an input"); break;
    }
  }
}

static void OnRewardItem(const MLEvent_RewardItem& evt) {
  if (BattleContext::Get().isTeamBattle) return GiveInTeam(evt);
  constexpr int radius = 1;  // cells
  World().BattleDrop(evt.pos, CreateReward(evt), radius);
}

// Rewards of a task fall at the hero's feet.
static void OnPropCreate(const MLEvent_PropCreate& evt) {
  Player& host = Host();
  std::vector<Ref<BattleDropObject>> goods;
  for (const PropData& prop : evt.PropDataList) {
    goods.push_back(BattleDropObject::CreateItem(
        prop.IiD, {.count = prop.Numebr, .wear = prop.Wear, .uid = prop.UID, .uin = host.PlayerUinID}));
  }
  if (!goods.empty()) World().LobbyDrop(host.Position(), goods);
}

static void OnPropPick(const MLEvent_PropPick& evt) { Host().BattleData().AddItem(evt.propData); }

static void OnPropDiscard(const MLEvent_PropDiscard& evt) { Host().BattleData().RemoveItem(evt.propData); }

static void OnAddFoodBuff(const MLEvent_AddFoodBuff& evt) {
  if (const auto& foods = Host().FoodBuffComp) foods->AddFoodBuff(evt.foodID, evt.propID, evt.localPosInt);
}

static void OnAloneRevive(const MLEvent_AloneRevive& evt) {
  if (!BattleContext::Get().InBattle()) return;
  if (evt.OptType == MLEvent_AloneRevive::endRun) Host().DeadToSendGameOver();
  if (evt.OptType == MLEvent_AloneRevive::revive) Host().ReviveInAlone();
}

static void OnChangeRoleInfo(const MLEvent_ChangeRoleInfo& evt) {
  if (!WorldMgr::Get()) return;                   // the next world begins with the new hero
  if (BattleContext::Get().isTeamBattle) return;  // a team's battle keeps the hero that it began with
  BattleContext::ApplyUpdates();                  // reads which hero it is now
  if (evt.ChangeID) World().OnChangeHero();
  if (evt.LevelUp) World().OnHeroLevelUp();
}

static void OnEntityBirth(const MLEvent_EntityBirth& evt) {
  World().EntityBirth(evt.isHost, evt.entityID, evt.startPos, evt.uin, evt.isShow);
}

// The player has answered the offer of an ad. The callback is taken out of the event: if the event comes twice, it is
// still called only once.
static void OnAdPopOptStatus(const LMEvent_OnAdPopOptStatusCallBack& evt) {
  const auto callback = std::exchange(evt.OnAdPopOptStatusCallBack, {});
  if (callback) callback(evt.Success);
}

static void Callback(const LMEvent_Callback& evt) {
  const auto callback = std::exchange(evt.callback, {});
  if (callback) callback();
}

// --- animals that the hero feeds or tames. Not in a team: the other devices wouldn't know of it

// Null: the animal is dead or gone, or this is a team's battle.
static MonsterEntity* LivingCreature(const Ref<Entity>& entity) {
  if (BattleContext::Get().isTeamBattle || IsDeadOrRemoved(entity.Get())) return nullptr;
  return dynamic_cast<MonsterEntity*>(entity.Get());
}

static void OnEcoMonsterFeed(const LMEvent_EcoMonster_Feed& evt) {
  if (MonsterEntity* const creature = LivingCreature(evt.monster)) creature->Feed(evt.feedID);
}

static void OnEcoMonsterDocile(const LMEvent_EcoMonster_Docile& evt) {
  if (MonsterEntity* const creature = LivingCreature(evt.monster)) creature->Docile(evt.GotoBeg);
}

// --- messages of the battle server

static FrameSyncMgr& GetFrameSync() {
  const auto game = GameMgr::Get();
  if (auto* const clock = game ? game->GetMgr<FrameSyncMgr>() : nullptr) return *clock;
  throw MissingObject("no battle");
}

static void OnRecvUdpSyncData(const MLEvent_OnRecvUdpSyncData& evt) {
  constexpr int firstGoneStatus = 5;  // from this status on, the player is out of the battle
  switch (evt.msg_id) {
    case E_MSG_ID::E_MSG_UDP_ID_NOTIFY_PVP_PLAYER_STATUS: {
      const auto* status = dynamic_cast<TNotifyPVPPlayerStatus*>(evt.tarsMsg.Get());
      if (!status || status->Status < firstGoneStatus) break;
      // His hero leaves the battle, as if the server had removed the player.
      const auto kick = Make<TNotifyPVPKickOff>();
      kick->MemPos = status->MemPos;
      kick->iReason = status->Status;
      GetFrameSync().DataMgr().QueueKickOff(kick);
      break;
    }
    case E_MSG_ID::E_MSG_UDP_ID_NOTIFY_PVP_KICK_OFF:
      if (auto* kick = dynamic_cast<TNotifyPVPKickOff*>(evt.tarsMsg.Get())) {
        GetFrameSync().DataMgr().QueueKickOff(Ref(kick));
      }
      break;
    case E_MSG_ID::E_MSG_UDP_ID_NOTIFY_SYNC: GameMgr::DispatchEvent(NetEvent::OnServerFrame, 0, {evt.tarsMsg}); break;
    case E_MSG_ID::E_MSG_UDP_ID_REQ_FRAME:
      GameMgr::DispatchEvent(NetEvent::OnServerRepairFrame, 0, {evt.tarsMsg});
      break;
    case E_MSG_ID::E_MSG_UDP_ID_PVP_PUSH_START:
      if (GameMgr::Get()) GetFrameSync().StartGame();
      break;
    default: break;
  }
}

LBattleLogic::LBattleLogic()
    : BridgeListener{Handlers<OnGameMgrAwake, OnExitLobby, OnInputUpdate, OnEntityOnBind, OnAnimatorOnBind, OnAddSkill,
                              OnAddBuff, OnChangeAttribute, OnRewardItem>() +
                     ConsumingHandlers<OnGameQuit, OnPropCreate, OnPropPick, OnPropDiscard, OnAddFoodBuff,
                                       OnAloneRevive, OnChangeRoleInfo, OnEntityBirth, OnAdPopOptStatus, Callback,
                                       OnEcoMonsterFeed, OnEcoMonsterDocile, OnRecvUdpSyncData>() +
                     TownHandlers()} {}
