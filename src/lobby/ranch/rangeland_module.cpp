/*
 * Holds the client's copy of the ranch, sends the player's actions to the server, and takes over
 * the replies. Feeding, hatching, upgrading and the like leave the copy unchanged until the reply
 * comes; a notification then has the scene redraw. During a visit the copy is the friend's ranch,
 * so replies are dropped, and the player's own ranch is kept aside. Growth times are reckoned from
 * the seconds the server sends, and decide when an animal is requested again. Requests to reap or
 * pick up are tracked until they are answered, whichever ranch is shown.
 */
#include "lobby/ranch/rangeland_module.h"

#include <algorithm>

#include "battle/town/town_context.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/town.h"
#include "lobby/ad_offers/ad_pop_moudle.h"
#include "lobby/ranch/animal_manager.h"
#include "net/proto_controller.h"
#include "platform/engine/engine.h"
#include "platform/local_random.h"
#include "proto/enums.h"
#include "proto/farm.h"
#include "proto/zone.h"
#include "shell/app/sound_mgr.h"
#include "ui/framework/app_panel.h"
#include "ui/texts/float_tips.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

using enum E_MSG_ID;

static void Notify(E_Rangeland_LOBBY_MSG_ID notification, const Ref<TAnimalSlot>& animal = nullptr) {
  Rangeland_Lobby_Controller::SendNotification(notification, animal);
}

// Replies are always about the player's own ranch. During a visit they are ignored, because the friend's ranch is
// shown: EndVisit() requests everything afterwards.
template <class Reply>
static bool IsForShownRanch(const Ref<Reply>& reply) {
  // A null reply means that the request was refused or lost.
  return reply && !TownContext::Get().isVisitingFriend;
}

void Rangeland_Module::OnCreate() {
  ProtoController::addRecvCallback(E_MSG_ID_ZERO_TIME_NOTIFY, this, &Rangeland_Module::OnZeroTime);
}

// --- the whole ranch

void Rangeland_Module::SendQueryPastureInfoReq() {
  ProtoController::SendRequest(E_MSG_ID_QUERY_PASTURE_INFO, Make<TMsgReqQueryPastureInfo>(), this,
                               &Rangeland_Module::OnPasture);
}

void Rangeland_Module::RefreshIfStale() {
  // The second test keeps repeated calls from sending the same request while one is under way.
  if (GetModuleData().isStale && !ProtoController::IsPending(E_MSG_ID_QUERY_PASTURE_INFO)) SendQueryPastureInfoReq();
}

void Rangeland_Module::OnPasture(const TMsgReqQueryPastureInfo&, const Ref<TMsgResQueryPastureInfo>& reply) {
  // Comes before the test for a visit, so that a lost reply is noted in either case.
  GetModuleData().isStale = !reply;
  if (!IsForShownRanch(reply)) return;
  SetPasture(*reply);
  UpdateScene();
  // Has to follow SetPasture(), which clears the reaping marks and brings the list in which the
  // slots are looked up.
  RepeatLostReaping();
}

void Rangeland_Module::UpdateScene() {
  Notify(E_MSG_UpdateAnimalNum);
  Notify(E_MSG_UpdateAllAnimals);
  Notify(E_MSG_UpdateShitNum);
}

// Serves the player's own ranch and a friend's. Clearing the reaping marks lets the player try
// again with animals whose reaping got no answer. The fields that ModuleData adds to Pasture stay
// as they are, because they don't belong to the ranch shown.
void Rangeland_Module::SetPasture(const TMsgResQueryPastureInfo& ranch) {
  ModuleData& data = GetModuleData();
  data.usLevel = ranch.usLevel;
  data.usShitNum = ranch.usShitNum;
  data.iFodderNum = ranch.iFodderNum;
  data.reaping.clear();
  data.vAnimal = ranch.vAnimal;
  data.growths.clear();
  for (const auto& animal : data.vAnimal) UpdateGrowth(*animal);
}

void Rangeland_Module::OnZeroTime(const Ref<TMsgZeroTimeNotify>& notification) {
  if (!IsForShownRanch(notification)) return;
  GetModuleData().usShitNum = notification->iShitNum;
  Notify(E_MSG_UpdateShitNum);
}

// --- one animal

Ref<TAnimalSlot> Rangeland_Module::GetAnimalSlotBySlotID(int slot) {
  const auto& animals = GetModuleData().vAnimal;
  const auto found = std::ranges::find(animals, slot, [](const auto& animal) { return animal->iSlotID; });
  return found == animals.end() ? nullptr : *found;
}

// Keeps the growth entry in step with the animal. If the slot is empty, nothing is added:
// OnAnimal() and OnFed() then drop the reply, as the animal may have been reaped meanwhile, while
// OnAnimalAdded() appends it.
bool Rangeland_Module::Replace(const Ref<TAnimalSlot>& animal) {
  auto& animals = GetModuleData().vAnimal;
  const auto old = std::ranges::find(animals, animal->iSlotID, [](const auto& listed) { return listed->iSlotID; });
  if (old == animals.end()) return false;
  *old = animal;
  UpdateGrowth(*animal);
  return true;
}

void Rangeland_Module::UpdateGrowth(const TAnimalSlot& animal) {
  auto& growths = GetModuleData().growths;
  // Erased first, so that an animal that has stopped growing leaves no old entry behind.
  growths.erase(animal.iSlotID);
  const double secondsToStage = double(animal.uiNextStageTime), secondsToRefresh = double(animal.uiNeedRefreshTime);
  const bool isGrowing = animal.bIsAte && animal.iAnimalStatus != EN_ANIMAL_STATUS_GROWN && secondsToStage > 0;
  if (!isGrowing) return;
  const double now = Time::RealNow();
  // The server may want an earlier refresh than the next stage; 0 means that it doesn't. With now
  // = 1000, 600 s to the stage and 200 s to the refresh, the stage is due at 1600 and the query at
  // 1200. With 0 s to the refresh, both are at 1600.
  const double secondsToQuery = secondsToRefresh > 0 ? std::min(secondsToStage, secondsToRefresh) : secondsToStage;
  growths[animal.iSlotID] = {.nextStageTime = now + secondsToStage, .nextQueryTime = now + secondsToQuery};
}

double Rangeland_Module::NextStageTime(const TAnimalSlot& animal) {
  const auto& growths = GetModuleData().growths;
  const auto growth = growths.find(animal.iSlotID);
  // An animal that isn't growing gets the present time, so a countdown to it has nothing left.
  return growth == growths.end() ? Time::RealNow() : growth->second.nextStageTime;
}

void Rangeland_Module::RefreshDueAnimals() {
  constexpr double retryDelay = 300;  // s, if the server refuses the request
  const double now = Time::RealNow();
  for (auto& [slot, growth] : GetModuleData().growths) {
    if (growth.nextQueryTime > now) continue;
    // Set before any reply, or the request would be repeated in each frame. A query due at 1000
    // and noticed at 1001 is tried again at 1301, unless a reply replaces the entry through
    // UpdateGrowth() first.
    growth.nextQueryTime = now + retryDelay;
    SendPastureQueryOneReq(slot);
  }
}

void Rangeland_Module::SendPastureQueryOneReq(int slot) {
  const auto request = Make<TMsgReqPastureQueryOne>();
  request->iSlotID = slot;
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_QUERY_ONE, request, this, &Rangeland_Module::OnAnimal,
                                     OnRefusal::CallbackHandlesError);
}

void Rangeland_Module::OnAnimal(const TMsgReqPastureQueryOne&, const Ref<TMsgResPastureQueryOne>& reply) {
  // The request leaves errors to this callback, so it shows the tip itself. The retry time set by
  // RefreshDueAnimals() stays in force.
  if (reply && reply->iRet != 0) return ProtoErrorTip::ShowTips(reply->iRet);
  // Replace() has to be the last test: it changes the data, and it reads the animal that the test
  // before it has found to be there.
  if (!IsForShownRanch(reply) || !reply->stAniMalInfo || !Replace(reply->stAniMalInfo)) return;
  GetModuleData().iFodderNum = reply->iFodderNum;
  Notify(E_MSG_UpdateAllAnimals, reply->stAniMalInfo);
}

// --- feeding and reaping

std::optional<bool> Rangeland_Module::Feed(const TAnimalSlot& animal, int item, int bagCell) {
  if (animal.iAnimalStatus == EN_ANIMAL_STATUS_GROWN) {
    FloatTipsManager::Show("我吃不下了");  // "I can't eat any more"
    return std::nullopt;
  }
  const auto row = CDTMgr::Instance().DT_PastureItem.GetItemByID(animal.iAnimalID);
  // Without a row, the list of foods is empty, so the animal likes nothing and no request is sent.
  const auto foods = row ? CellItems(row->sFeedEffect) : std::vector<CellItem>();
  const bool likesItem = std::ranges::count(foods, item, &CellItem::id) > 0;
  if (likesItem) SendPastureFeedReq(animal.iSlotID, item, bagCell);
  // True says only that the animal likes the item. Its new state comes later, with OnFed().
  return likesItem;
}

void Rangeland_Module::SendPastureFeedReq(int slot, int item, int bagCell) {
  const auto request = Make<TMsgReqPastureFeed>();
  request->iSlotID = slot;
  request->iItem = item;
  request->iIndex = bagCell;
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_FEED, request, this, &Rangeland_Module::OnFed);
}

void Rangeland_Module::OnFed(const TMsgReqPastureFeed&, const Ref<TMsgResPastureFeed>& reply) {
  if (!IsForShownRanch(reply) || !reply->stAniMalInfo || !Replace(reply->stAniMalInfo)) return;
  Notify(E_MSG_UpdateAllAnimals, reply->stAniMalInfo);
}

bool Rangeland_Module::Pasture::CanReap(const TAnimalSlot& animal) const {
  // The mark blocks a second request for the same animal until the reply or a refresh removes it.
  return animal.iAnimalStatus == EN_ANIMAL_STATUS_GROWN && !reaping.contains(animal.iSlotID);
}

void Rangeland_Module::Reap(int slot) {
  const auto animal = GetAnimalSlotBySlotID(slot);
  if (!animal) return;
  // The animal isn't grown, or is being reaped. That may be out of date if the last list was lost.
  if (!GetModuleData().CanReap(*animal)) return RefreshIfStale();
  AdPopMoudle& ads = AdPopMoudle::GetModule();
  // With no ad to offer, the animal is reaped at once, as if the player had declined the ad.
  if (!ads.CanPlayAd(ShowTypeEnum::Pasture)) return OnReapChoice(slot, OptStatusEnum::NormalOpt);
  // The callback keeps the slot and not the animal, because the list may be replaced while the
  // offer is open. OnReapChoice() therefore checks the animals afresh.
  ads.ShowOffer({.ShowType = ShowTypeEnum::Pasture,
                 .CallBackInMain = [slot](OptStatusEnum choice) { GetModule().OnReapChoice(slot, choice); }});
}

// If the player has watched an ad, all grown animals are reaped, and each yields twice as much. Without an ad, only the
// animal in this slot is reaped.
void Rangeland_Module::OnReapChoice(int slot, OptStatusEnum choice) {
  const bool hasWatchedAd = choice == OptStatusEnum::ShowADSuccess;
  if (!hasWatchedAd && choice != OptStatusEnum::NormalOpt) return;  // the ad failed, or the player closed the offer
  ModuleData& data = GetModuleData();
  Pasture& ownRanch = data.ownPasture ? *data.ownPasture : data;  // he may have begun a visit since the offer
  for (const auto& animal : ownRanch.vAnimal) {
    const bool isChosen = hasWatchedAd || animal->iSlotID == slot;
    // Say slots 1 and 3 are grown and 2 is still growing. After an ad, 1 and 3 are reaped, both
    // doubled; without one, a choice of slot 1 reaps just that animal.
    if (!isChosen || !ownRanch.CanReap(*animal)) continue;
    ownRanch.reaping.insert(animal->iSlotID);
    // Kept outside Pasture, so that neither a refresh nor a visit loses the reward for the ad.
    if (hasWatchedAd) data.reapedForAd.insert(animal->iSlotID);
    SendPastureReapReq(animal->iSlotID, hasWatchedAd);
  }
}

// As Farm_Module::RepeatLostHarvests(), for animals that are still there.
void Rangeland_Module::RepeatLostReaping() {
  // An answer may still be on its way. The slots then stay in the set until a later refresh.
  if (ProtoController::IsPending(E_MSG_ID_PASTURE_REAP)) return;
  constexpr bool hasWatchedAd = true;
  ModuleData& data = GetModuleData();
  // The exchange empties the set before the loop, so a repeat that gets lost isn't repeated again.
  // Slots that are now empty are dropped.
  for (const int slot : std::exchange(data.reapedForAd, {})) {
    if (!GetAnimalSlotBySlotID(slot)) continue;
    data.reaping.insert(slot);
    SendPastureReapReq(slot, hasWatchedAd);
  }
}

// Doesn't mark the slot: both callers here put it into the reaping set first.
void Rangeland_Module::SendPastureReapReq(int slot, bool isDouble) {
  const auto request = Make<TMsgReqPastureReap>();
  request->iSlotID = slot;
  request->bDouble = isDouble;
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_REAP, request, this, &Rangeland_Module::OnReaped);
}

// As in Farm_Module::OnHarvested(), the request may be about another animal than the reply.
void Rangeland_Module::OnReaped(const TMsgReqPastureReap&, const Ref<TMsgResPastureReap>& reply) {
  // Done even during a visit; otherwise an answered reaping would count as lost afterwards.
  if (reply) GetModuleData().reapedForAd.erase(reply->iSlotID);
  if (!IsForShownRanch(reply)) return;
  auto& animals = GetModuleData().vAnimal;
  // A refresh may have removed the animal before this reply came.
  if (const auto reaped = GetAnimalSlotBySlotID(reply->iSlotID)) animals.erase(std::ranges::find(animals, reaped));
  GetModuleData().growths.erase(reply->iSlotID);
  GetModuleData().reaping.erase(reply->iSlotID);
  RL_Lobby_AnimalManager::Instance().OnPastureReap(*reply);
  Notify(E_MSG_UpdateAnimalNum);
}

// --- new animals

Vector3 Rangeland_Module::GetRandomPosInRangland() {
  // Relative to the ranch's node, which stands at x = -10.5 and z = 6 in the town.
  const float x = LocalRandom::NextFloat(-12, -2), z = LocalRandom::NextFloat(0, 6);
  // Added to the node's position, this gives x from -22.5 to -12.5 and z from 6 to 12 in the town,
  // which lies within the bounds of IsHeroOnPasture().
  return {x, 0, z};
}

bool Rangeland_Module::IsHeroOnPasture() {
  const BaseEntityView* const hero = MarlGameViewMgr::Get().OwnHeroView();
  // Without a hero in the scene, nothing can be hatched.
  if (!hero) return false;
  const Vector3 position = hero->GetNode().local.position;
  // Not relative to the ranch: these are positions in the town.
  return position.x > -22.5f && position.x < -10.5f && position.z > 4 && position.z < 13.2f;
}

bool Rangeland_Module::GrazeAnimation(int eggItem) {
  if (IsHeroOnPasture()) {
    GetModule().SendPastureGrazeReq(eggItem);
    // Means that the request was handed over. The animal appears when OnAnimalAdded() gets the
    // reply.
    return true;
  }
  FloatTipsManager::Show("宠物必须在牧场放养！");  // "Pets have to be put out on the ranch!"
  return false;
}

void Rangeland_Module::SendPastureGrazeReq(int eggItem) {
  const auto request = Make<TMsgReqPastureGraze>();
  request->iAnimalID = eggItem;  // the server knows which animal is in it
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_GRAZE, request, this, &Rangeland_Module::OnAnimalAdded);
}

void Rangeland_Module::OnAnimalAdded(const TMsgReqPastureGraze&, const Ref<TMsgResPastureGraze>& reply) {
  if (!IsForShownRanch(reply) || !reply->stAniMalInfo) return;
  const Ref<TAnimalSlot>& animal = reply->stAniMalInfo;
  // A refresh may have brought the new animal already. Replacing it then keeps one entry for each
  // slot.
  if (!Replace(animal)) {
    GetModuleData().vAnimal.push_back(animal);
    UpdateGrowth(*animal);
  }
  Notify(E_MSG_AddNewAnimals, animal);
  Notify(E_MSG_UpdateAnimalNum);
}

// --- level, fodder and droppings

void Rangeland_Module::OpenRangelandPanel(E_RANGELAND_PANEL_TYPE page) {
  // Set before the window opens, because the panel reads it in OnOpen() to choose its page.
  GetModule().GetModuleData().CurrentType = page;
  App_Panel::Instance().ShowWindow(PanelType::WindowID_RangelandPanel);
}

void Rangeland_Module::SendPastureUpReq() {
  const auto request = Make<TMsgReqPastureUp>();
  // Names the level wanted, so at level 2 it asks for 3. The copy keeps the old level until
  // OnUpgraded().
  request->usLevel = GetModuleData().usLevel + 1;
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_UP, request, this, &Rangeland_Module::OnUpgraded);
}

void Rangeland_Module::OnUpgraded(const TMsgReqPastureUp&, const Ref<TMsgResPastureUp>& reply) {
  constexpr int levelUpSound = 10002;
  if (!IsForShownRanch(reply)) return;
  CSoundMgr::Instance().MPlaySound(levelUpSound);
  GetModuleData().usLevel = reply->usLevel;
  // The number of animals is the same, but the sign also shows the limit, which depends on the
  // level.
  Notify(E_MSG_UpdateAnimalNum);
}

void Rangeland_Module::SendPastureAddFodderReq(int count) {
  const auto request = Make<TMsgReqPastureAddFodder>();
  request->iNum = count;
  ProtoController::SendUnlessPending(E_MSG_ID_PASTURE_ADD_FODDER, request, this, &Rangeland_Module::OnFodderAdded);
}

void Rangeland_Module::OnFodderAdded(const TMsgReqPastureAddFodder&, const Ref<TMsgResPastureAddFodder>& reply) {
  constexpr int fodderSound = 20040;
  if (!IsForShownRanch(reply)) return;
  CSoundMgr::Instance().MPlaySound(fodderSound);
  GetModuleData().iFodderNum = reply->iFodderNum;
  SendQueryPastureInfoReq();  // hungry animals have eaten
}

// Doesn't wait for the last reply: with a slow connection, the player presses faster.
void Rangeland_Module::SendPasturePickupShitReq() {
  ModuleData& data = GetModuleData();
  // With 3 droppings and 2 requests under way, one more may be sent; with 3 under way, none.
  const bool isAnyLeft = data.pendingPickUps < data.usShitNum;
  if (!isAnyLeft) return;
  ++data.pendingPickUps;
  ProtoController::SendRequest(E_MSG_ID_PASTURE_PICKUP_SHIT, Make<TMsgReqPasturePickupShit>(), this,
                               &Rangeland_Module::OnPickedUp);
}

void Rangeland_Module::OnPickedUp(const TMsgReqPasturePickupShit&, const Ref<TMsgResPasturePickupShit>& reply) {
  // Counts down for lost replies and during visits too. Otherwise the count would stay too high
  // and block later pick-ups.
  --GetModuleData().pendingPickUps;
  if (!IsForShownRanch(reply)) return;
  GetModuleData().usShitNum = reply->usShitNum;
  RL_Lobby_AnimalManager::Instance().OnPickUpShit();
  Notify(E_MSG_UpdateShitNum);  // the town shows up to 30 droppings. If there are more, another one appears now
}

// --- a visit to a friend

void Rangeland_Module::BeginVisit(const Ref<TMsgResQueryPastureInfo>& friendRanch) {
  ModuleData& data = GetModuleData();
  // Copies just the Pasture part, and must come before SetPasture() overwrites it. When the player
  // goes on to a second friend, the data holds the first friend's ranch, which mustn't replace the
  // stored one.
  if (!data.ownPasture) data.ownPasture = Pasture(data);  // set already if the player comes from another friend
  SetPasture(friendRanch ? *friendRanch : *Make<TMsgResQueryPastureInfo>());
  Notify(E_MSG_UpdateAnimalNum);
  // Sent after the data is in place, because the scene fills the friend's herd from it.
  Notify(E_MSG_VisitFriend);
}

void Rangeland_Module::EndVisit() {
  ModuleData& data = GetModuleData();
  // Restores just the Pasture part: the record of unanswered requests may have changed during the
  // visit and has to stay.
  if (data.ownPasture) static_cast<Pasture&>(data) = *data.ownPasture;  // shown until the reply comes
  data.ownPasture.reset();
  // The friend's herd is removed first; UpdateScene() then brings the player's own back.
  Notify(E_MSG_ExitVisitFriend);
  UpdateScene();
  SendQueryPastureInfoReq();
}
