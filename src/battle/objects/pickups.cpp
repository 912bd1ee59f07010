#include "battle/objects/pickups.h"

#include <algorithm>

#include "battle/entity/player.h"
#include "battle/level/drop_spread.h"
#include "battle/objects/operable.h"
#include "battle/skill/skill_agent.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/weapon/weapon_synthesis.h"
#include "battle/world/battle_context.h"
#include "battle/world/battle_data.h"
#include "battle/world/entity_classes.h"
#include "battle/world/frame_time.h"
#include "battle/world/physics_objects.h"
#include "battle/world/timer_system.h"
#include "battle/world/world_mgr.h"
#include "config/tables.h"
#include "config/tables/curves.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "proto/enums.h"
#include "shell/events/battle.h"
#include "shell/events/notify_strings.h"
#include "shell/events/reports.h"
#include "shell/events/rooms.h"
#include "shell/events/windows.h"
#include "shell/post.h"

void RegisterPickups(EntityClasses& classes) {
  classes.Add<GoldPickup>(2001);
  classes.Add<ExperiencePickup>(3001);
  classes.Add<ItemPickup>(4001);
  classes.Add<WeaponPickup>(4002);
  classes.Add<EnergyPickup>(5001);
  classes.Add<SkillPickup>(6001);
  classes.Add<BoxPickup>(7001);
}

static FP Now() { return TimerSystem::Get()->AliveTime(); }

// --- the way to the floor

PickupBase::PickupBase() = default;
PickupBase::~PickupBase() = default;

void PickupBase::SetData(EventArg d) {
  data = std::move(d);
  ApplyData();
}

void PickupBase::CallStart() {
  BaseEntity::CallStart();
  if (stage != Stage::Gliding) return;
  glideStart = Now();
  startPos = {Position().x, 0, Position().z};
  SetPosition(startPos);
}

void PickupBase::Glide() {
  constexpr FP glideTime = 1.2_fpf;  // s
  const TSVector toEnd{EndPosition.x - startPos.x, 0, EndPosition.z - startPos.z};
  const FP share = (Now() - glideStart) / glideTime;
  if (share <= 1) return SetPosition(startPos + toEnd * share + TSVector{0, Position().y, 0});
  Land();
}

void PickupBase::Land() {
  SetPosition({EndPosition.x, 0, EndPosition.z});
  stage = Stage::Landed;
  for (Player* const player : WorldMgr::Get()->GetPlayers()) {
    if (!receiver && FliesByItselfTo(*player)) SetReceiver(*player);
  }
}

// --- the way to the hero

// Each device of a team lets the pickup fly to its own hero, so that all players get the content.
bool PickupBase::FliesByItselfTo(const Player& hero) const { return hero.IsSelf; }

void PickupBase::SetReceiver(Player& hero) { receiver = Ref<Player>(&hero); }

void PickupBase::ReleaseRefs() {
  receiver = nullptr;
  BaseEntity::ReleaseRefs();
}

bool PickupBase::CanReceive(const Player& hero) const { return !hero.GetIsDead() && !hero.IsInvisible; }

void PickupBase::FrameTick() {
  BaseEntity::FrameTick();
  if (IsDisposed()) return;
  if (stage == Stage::Gliding) Glide();
  if (receiver && receiver->IsDisposed()) receiver = nullptr;  // he has left the battle: others may take the pickup
  const Ref<Player> hero = receiver;
  if (!hero || !CanReceive(*hero)) return;
  if (isReceivedAtOnce) {
    End(*hero, (Position() - hero->Position()).Normalized());
  } else {
    FlyTo(*hero);
  }
}

void PickupBase::GiveToReceiver() {
  if (IsRemoved()) return;
  if (stage == Stage::Gliding) Land();  // before that, it has no receiver
  if (!receiver || receiver->IsDisposed()) return;
  if (!CostsWeapon(*receiver)) GiveTo(*receiver);
  RemoveFromWorld();
}

void PickupBase::FlyTo(Player& player) {
  const Flight flight = GetFlight();
  flightTime += LogicFrameDeltaFP;
  const TSVector here = Position(), hero = player.Position();

  // First the pickup hops, and then it hangs in the air.
  if (flightTime < flight.hopEnd) {
    constexpr int hopCurve = 100021;
    constexpr FP hopHeight = 1.7_fp;
    const auto& curve = CDTMgr::Instance().DT_Curve_Curve.GetCurve(hopCurve);
    return SetPosition({here.x, curve.SampleFP(flightTime / flight.hopEnd) * hopHeight, here.z});
  }
  if (flightTime <= flight.start) return;

  // Then it flies to the hero, ever faster. AngleTo() gets positions here, not directions. So the pickup only turns,
  // and doesn't face the hero.
  if (flight.turns) transform->SetRotation(Rotation::Euler(0, hero.AngleTo(here), 0));
  const TSVector toHero = hero - here;
  TSVector step = toHero.Normalized() * (flightTime - flight.start) * 2.5_fp * flight.speed;  // m in this frame
  if (step.Length() > 1) step = step.Normalized() * 2;  // from now on, it has its full speed
  SetPosition(here + step);

  constexpr FP nearHero = 1;
  if (hero.DistanceTo(Position()) > nearHero) return;
  SetPosition(hero);
  End(player, -toHero.Normalized());
}

// side: where the effect appears, as seen from the hero.
void PickupBase::End(Player& hero, TSVector side) {
  GiveTo(hero);
  constexpr int receivedEffect = 4000213;
  const auto* const body = hero.Body() ? hero.Body()->GetComponent<CustomTSCapsuleCollider>() : nullptr;
  const FP radius = body ? body->Radius() : FP();
  hero.PlayEffect(receivedEffect, hero.Position() + side * radius, hero.transform->GetRotation());
  RemoveFromWorld();
}

void GoldPickup::GiveTo(Player& player) { player.BattleData().PickGold(data.As<int>()); }
void ExperiencePickup::GiveTo(Player& player) { player.BattleData().PickExp(data.As<int>()); }
void EnergyPickup::GiveTo(Player& player) { player.BattleData().PickMp(data.As<int>()); }

// --- pickups that are offered

void InteractivePickup::CallStart() {
  PickupBase::CallStart();
  ListenToPlayerMoves({this, &InteractivePickup::OnPlayerMove});
}

void InteractivePickup::OnDispose() {
  PickupBase::OnDispose();
  StopListeningToPlayerMoves({this, &InteractivePickup::OnPlayerMove});
  ReleaseButton();
}

void InteractivePickup::OnPlayerMove(Player& player) {
  UpdateHeroInReach(player, !IsDisposed() && IsAvailable() ? Reach() : 0);
}

SkillBtnState InteractivePickup::ButtonState() const { return SkillBtnState::ePick; }

void InteractivePickup::OnButtonChanged(Player& player, bool gets) { ShowName(*this, player, {.bShow = gets}); }

// A weapon that a skill lends to the hero can't be exchanged. So he takes nothing as long as he has it.
void InteractivePickup::OnButtonPress(Player& player) {
  const bool hasLentWeapon = player.WeaponComp->IsWeasponReplacing();
  if (!hasLentWeapon) return TryToTake(player);
  if (player.IsSelf) player.WeaponComp->ShowCannotPickTip();
}

void InteractivePickup::TryToTake(Player& hero) {
  if (!Serves(hero) || !IsAvailable()) return;
  if (CanLookAd && !BattleContext::Get().isTeamBattle) {
    if (IsUsableBy(hero)) OfferAd(hero);
    return;
  }
  if (!CanPay(hero)) {
    constexpr int notEnoughGold = 1;
    return X2MBridge::Send_LMEvent_SkillBtnPressTick(notEnoughGold, ID, hero.IsSelf);  // the view tells the player
  }
  if (IsUsableBy(hero)) Take(hero);
}

void InteractivePickup::Take(Player& hero) {
  Pay(hero);
  SetReceiver(hero);
}

void InteractivePickup::SetReceiver(Player& hero) {
  PickupBase::SetReceiver(hero);
  ReleaseButton();
}

bool InteractivePickup::CanPay(Player& hero) { return hero.BattleData().GetGold() >= SalePrice(); }

void InteractivePickup::Pay(Player& hero) {
  if (SalePrice() > 0) hero.BattleData().AddGold(-SalePrice());
}

// The hero stands still until the player has decided. After the ad, the pickup is free.
void InteractivePickup::OfferAd(Player& player) {
  player.BlockMove(BlockReason::Dialog);
  ShowAd([self = Ref(this), hero = Ref<Player>(&player)](OptStatusEnum status) {
    hero->UnblockMove(BlockReason::Dialog);
    if (status != OptStatusEnum::ShowADSuccess || IsDeadOrRemoved(self.Get())) return;
    self->CanLookAd = false;
    self->SalePrice() = 0;
    self->TryToTake(*hero);
  });
}

// --- items: who gets them

void ItemPickup::ApplyData() {
  dropData = Ref(data.Entity<DropItemData>());
  Item_Data = CDTMgr::Instance().DT_Item.GetItemByID(dropData->ItemId);
  if (!Item_Data) Diagnostic::Error("CGameObjFoodEntity4001 ApplyData item cfg error:{0}", dropData->ItemId);
}

void ItemPickup::FrameTick() {
  if (CanOperate) InteractivePickup::FrameTick();
}

bool ItemPickup::IsWeapon() const { return WeaponData::GetTypeByID(dropData->ItemId) != WeaponType::None; }
bool ItemPickup::IsWeaponPart() const { return WeaponData::IsWeaponPart(dropData->ItemId); }
bool ItemPickup::IsEquipment() const { return Item_Data->iItemType == E_SERVER_ITEM_TYPE_EQUIPMENT; }
static constexpr int potion = 7;  // an iItemSortType
bool ItemPickup::IsPotion() const { return Item_Data->iItemSortType == potion; }

// An item out of a box or a monster flies to the hero of this device. In a team, each player gets one in this way, and
// the other devices learn of it from his next input. A weapon, a part or a potion can't wait for that: in a team it
// goes to the hero who presses his button. An item with an owner flies to him alone.
bool ItemPickup::FliesByItselfTo(const Player& hero) const {
  if (!Item_Data) return false;
  const EDropItemFrom from = dropData->DropFrom;
  const bool isFound = from == EDropItemFrom::eBox || from == EDropItemFrom::eMonsterDead;
  const bool changesHeroAtOnce = IsPotion() || IsWeaponPart() || IsWeapon();
  const bool needsPress = BattleContext::Get().isTeamBattle && changesHeroAtOnce;
  const bool isOwner = from == EDropItemFrom::eDefault && hero.PlayerUinID == dropData->Uin;
  return (isFound && !needsPress && hero.IsSelf) || isOwner;
}

bool ItemPickup::IsOnItsWayTo(const Player& player) const {
  if (receiver) return receiver.Get() == &player;
  return stage == Stage::Gliding && FliesByItselfTo(player);
}

// In a team, nobody can take an item that will fly to one of the heroes.
bool ItemPickup::IsAvailable() const {
  if (!CanOperate || receiver || !Item_Data) return false;
  if (!BattleContext::Get().isTeamBattle) return true;
  const auto players = WorldMgr::Get()->GetPlayers();
  return std::ranges::none_of(players.begin(), players.end(),
                              [&](const Player* player) { return IsOnItsWayTo(*player); });
}

bool ItemPickup::CanReceive(const Player& hero) const {
  const auto& arms = hero.WeaponComp;
  if (!InteractivePickup::CanReceive(hero) || !arms) return false;
  if (!IsWeaponPart() && !IsWeapon()) return true;
  // A weapon that a skill lends to the hero is taken back later, and a part on it would be lost.
  if (arms->IsWeasponReplacing()) return false;
  return !IsWeaponPart() || arms->CheckCurWeaponInstallCond(dropData->ItemId) == WeaponPartErr::Succ;
}

bool ItemPickup::CostsWeapon(const Player& hero) const {
  return IsWeapon() && int(hero.WeaponComp->WeaponList().size()) >= hero.WeaponComp->SlotCount();
}

bool ItemPickup::IsUsableBy(Player& player) {
  if (!IsWeaponPart() || !player.WeaponComp) return true;
  const WeaponPartErr result = player.WeaponComp->CheckCurWeaponInstallCond(dropData->ItemId);
  if (result == WeaponPartErr::Succ) return true;
  if (!player.IsSelf) return false;
  const char* tip = "武器配件安装失败";                                         // the part can't be installed
  if (result == WeaponPartErr::PartIsExist) tip = "无法再次安装配件";           // the weapon has a part already
  if (result == WeaponPartErr::PartNoMatching) tip = "你的武器无法安装该配件";  // the part doesn't fit this weapon
  X2MBridge::Post(LMEvent_WeaponPartErr{.errTip = tip});
  // Shows the name again: that of an item on its way to the hero may have taken its place.
  X2MBridge::Send_LMEvent_MapItemShowName(ID, true, player.IsSelf);
  return false;
}

// --- items: what they give

void ItemPickup::GiveTo(Player& player) {
  const DropItemData& drop = *dropData;
  if (!Item_Data) return;
  constexpr bool isOnAllDevices = true;  // in a team, the hero has pressed his button for the potion
  if (UsePotions(player, *Item_Data, drop.ItemCout, isOnAllDevices)) return;
  if (IsWeaponPart()) {
    if (player.WeaponComp->OnPickWeaponPart(drop.ItemId) != WeaponPartErr::Succ) return;
  } else if (IsWeapon()) {
    GiveWeaponTo(player, Position());
  }
  // The main core puts these items into the player's bag. But if GoesToWarehouse() is true for one, the main core sends
  // it back, and the hero carries it until the run ends.
  const bool goesIntoBag = Item_Data->iItemSortType >= 1 && Item_Data->iItemSortType <= 5;
  if (player.IsSelf && goesIntoBag) {
    X2MBridge::Post(LMEvent_PropPick{
        .propData = {.Numebr = drop.ItemCout, .IiD = drop.ItemId, .Wear = drop.Wear, .UID = drop.UID}});
  }
}

bool ItemPickup::UsePotions(Player& hero, const TItem& item, int count, bool isOnAllDevices) {
  if (item.iItemSortType != potion) return false;
  const auto change = Split(item.sValues, '+');  // such as "HPRecover+80" for each potion
  if (change.size() < 2) return true;
  const int64_t each = ParseLong(change[1]).value_or(0);
  hero.BattleData().PickAttribute(Trim(change[0]), each * count, isOnAllDevices);
  return true;
}

void ItemPickup::GiveWeaponTo(Player& player, TSVector place) {
  const bool wasForSale = dropData->SalePrice > 0;  // then his old weapon's part flies to a random place nearby
  player.WeaponComp->OnPickWeapon(dropData->ItemId,
                                  {.createPos = place, .randomPartPos = wasForSale, .playSound = true});
}

// --- items: the hero's button

void ItemPickup::Take(Player& hero) {
  if (IsWeapon()) isReceivedAtOnce = true;
  InteractivePickup::Take(hero);
  if (IsTutorialTarget()) {
    constexpr int tellToFellTrees = 4;
    X2MBridge::Send_LMEvent_BattleGuide(EBattleGuideStep::EGuide_PickAxe, tellToFellTrees);
    isHintShown = true;
  }
  // The name stays until the item is with him, unless his button is for another thing by now: a view hides its name
  // when another one is shown.
  if (!hero.OptTarget) X2MBridge::Send_LMEvent_MapItemShowName(ID, true, hero.IsSelf);
}

// Also true for a weapon that the hero has just exchanged for another one: he would change them back.
bool ItemPickup::IsPressCostly(const Player& hero) {
  return InteractivePickup::IsPressCostly(hero) || hero.contextButton.HasJustLost(dropData->ItemId);
}

void ItemPickup::OnButtonChanged(Player& player, bool gets) {
  if (gets) {
    ShowWeaponFormula(player);
    ShowTutorialHint();
  } else {
    HideWeaponFormula(player);
  }
  InteractivePickup::OnButtonChanged(player, gets);
}

static constexpr const char* formulaChanged = N::BattleUI::BATTLE_UI_SYNTHESIS_CHANGE_STATE;

// While the hero's button is for a weapon, the player sees to what it and his own weapon can be combined.
void ItemPickup::ShowWeaponFormula(Player& hero) const {
  const bool isForSale = dropData->DropFrom == EDropItemFrom::eSale || dropData->SalePrice > 0;
  if (!IsEquipment() || isForSale || !hero.WeaponComp) return;
  auto& offered = hero.WeaponComp->OfferedFormula;
  offered = hero.WeaponComp->GetWeaponComPoseFormulas(dropData->ItemId);
  if (offered && hero.IsSelf) {
    X2MBridge::Post(LMEvent_SendNotification{.notifyString = formulaChanged, .body = offered->targetWeaponId});
  }
}

void ItemPickup::HideWeaponFormula(Player& hero) const {
  if (hero.WeaponComp) hero.WeaponComp->OfferedFormula = nullptr;
  if (IsEquipment() && hero.IsSelf) X2MBridge::Post(LMEvent_SendNotification{.notifyString = formulaChanged});
}

bool ItemPickup::IsTutorialTarget() const {
  constexpr int firstAxe = 30101;
  const BattleContext& run = BattleContext::Get();
  return run.isTutorial && dropData->ItemId == firstAxe && run.guideStep == EBattleGuideStep::EGuide_PickAxe;
}

void ItemPickup::ShowTutorialHint() {
  if (isHintShown || !IsTutorialTarget()) return;
  constexpr int tellToTakeAxe = 3;
  X2MBridge::Send_LMEvent_BattleGuide(EBattleGuideStep::EGuide_PickAxe, tellToTakeAxe);
  isHintShown = true;
}

void ItemPickup::ShowAd(std::function<void(OptStatusEnum)> onAnswer) {
  X2MBridge::SendL2MShowAdPopPanel(ShowTypeEnum::Item, dropData->ItemId, dropData->ItemCout, std::move(onAnswer));
}

// --- weapons

void WeaponPickup::OnButtonPress(Player& player) {
  const bool hasLentWeapon = player.WeaponComp->IsWeasponReplacing();
  if (hasLentWeapon) return ItemPickup::OnButtonPress(player);  // tells the player that he can't take the weapon now
  if (PickCondition && !PickCondition(*this)) return;
  if (!BindReplacePickAction) return ItemPickup::OnButtonPress(player);
  CanOperate = false;  // nobody can press again, until the rack sets this after the server's reply
  ReleaseButton();
  BindReplacePickAction(*this);
}

void WeaponPickup::GiveWeaponTo(Player& player, TSVector place) {
  ItemPickup::GiveWeaponTo(player, ChangeCreatePos2PlayerPos ? player.Position() : place);
}

// --- skills

void SkillPickup::ApplyData() {
  dropData = Ref(data.Entity<DropSkillData>());
  Skill_Data = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(dropData->SkillID);
}

// Nobody pays for a skill in vain. If only a weapon gives it to the hero, it is of use: he keeps it without the weapon.
bool SkillPickup::IsUsableBy(Player& player) {
  const bool isFree = SalePrice() == 0 && !CanLookAd;
  if (isFree) return true;
  const auto has = [&](int skill) { return player.SkillAgent->GetSkillByID(skill) != nullptr; };
  const bool isOfWeapon = player.WeaponComp && player.WeaponComp->BringsSkill(dropData->SkillID);
  const char* tip = nullptr;
  if (has(dropData->SkillID) && !isOfWeapon) tip = "你已经拥有该技能";  // he has it already
  const int mainSkill = Skill_Data->iMainSkillID;
  if (mainSkill != 0 && !has(mainSkill)) tip = "你还无法学习该技能";  // it extends a skill that he lacks
  if (tip && player.IsSelf) X2MBridge::Post(LMEvent_FloatTip{.TipContent = tip});
  return !tip;
}

void SkillPickup::GiveTo(Player& player) {
  constexpr bool isOnAllDevices = true;  // the hero has pressed his button for the skill
  player.BattleData().PickSkill(dropData->SkillID, isOnAllDevices);
}

void SkillPickup::ShowAd(std::function<void(OptStatusEnum)> onAnswer) {
  X2MBridge::SendL2MShowAdPopPanel(ShowTypeEnum::SKill, dropData->SkillID, dropData->SkillCout, std::move(onAnswer));
}

// --- boxes

void BoxPickup::ApplyData() {
  dropData = Ref(data.Entity<DropBoxData>());
  Box_Data = CDTMgr::Instance().DT_BoxItem.GetItemByID(dropData->BoxID);
}

void BoxPickup::Take(Player& hero) {
  const DropList goods = DrawBoxContent(*Box_Data);
  if (goods.empty() && SalePrice() > 0) return;  // nobody pays for an empty box; the next press draws again
  Pay(hero);
  RemoveFromWorld();
  ReleaseButton();
  constexpr int radius = 2;  // cells
  WorldMgr::Get()->BattleDrop(Position(), goods, radius);
}
