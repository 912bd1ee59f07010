#include "battle/objects/pickups.h"

#include "battle/entity/player.h"
#include "battle/level/drop_spread.h"
#include "battle/objects/operable.h"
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
  classes.Add<GoldPickup>(2001);        // gold
  classes.Add<ExperiencePickup>(3001);  // experience
  classes.Add<ItemPickup>(4001);        // an item
  classes.Add<WeaponPickup>(4002);      // a weapon
  classes.Add<EnergyPickup>(5001);      // energy
  classes.Add<SkillPickup>(6001);       // a passive skill
  classes.Add<BoxPickup>(7001);         // a box
}

static FP Now() { return TimerSystem::Get()->AliveTime(); }

static bool IsWeaponID(int id) { return WeaponData::GetTypeByID(id) != WeaponType::None; }

PickupBase::PickupBase() = default;
PickupBase::~PickupBase() = default;

void PickupBase::SetData(EventArg d) {
  data = std::move(d);
  ApplyData();
}

void PickupBase::CallStart() {
  BaseEntity::CallStart();
  if (stage == Stage::Gliding) {
    stageStart = Now();
    startPos = {Position().x, 0, Position().z};
    SetPosition(startPos);
  }
  ListenToPlayerMoves({this, &PickupBase::OnPlayerMove});
}

void PickupBase::OnDispose() {
  BaseEntity::OnDispose();
  StopListeningToPlayerMoves({this, &PickupBase::OnPlayerMove});
}

void PickupBase::ReleaseRefs() {
  playerObj = nullptr;
  BaseEntity::ReleaseRefs();
}

void PickupBase::FrameTick() {
  BaseEntity::FrameTick();
  if (IsDisposed()) return;
  if (stage == Stage::Gliding) Glide();
  if (playerObj && playerObj->IsDisposed()) playerObj = nullptr;  // he has left the battle: others may take the pickup
  const Ref<Player> player = playerObj;
  if (!player || !CanGiveTo(*player)) return;
  if (BTween) return Absorbing(*player);
  GiveTo(*player);
  AbsorbEnd(*player, (Position() - player->Position()).Normalized());
}

// Moves the pickup along the floor, from where it fell to EndPosition.
void PickupBase::Glide() {
  constexpr FP glideTime = 1.2_fpf;  // s
  const TSVector toEnd{EndPosition.x - startPos.x, 0, EndPosition.z - startPos.z};
  const FP share = (Now() - stageStart) / glideTime;
  if (share <= 1) return SetPosition(startPos + toEnd * share + TSVector{0, Position().y, 0});
  SetPosition(startPos + toEnd);
  stage = Stage::Landed;
  stageStart = Now();
  for (Player* const player : WorldMgr::Get()->GetPlayers()) CheckAutoAbsorb(*player, true);
}

// --- to the hero

// The hero of this device gets the pickup as it lands, wherever he is. His later steps call this, too, when he has it
// already.
void PickupBase::CheckAutoAbsorb(Player& player, bool hasJustLanded) {
  if (!IsSelfPick() || !player.IsSelf) return;
  if (hasJustLanded || (stage == Stage::Landed && Now() - stageStart > 0.5_fp)) playerObj = Ref<Player>(&player);
}

bool PickupBase::CanGiveTo(const Player& player) const { return !player.GetIsDead() && !player.IsInvisible; }

void PickupBase::Absorbing(Player& player) {
  mAbsorbTime += LogicFrameDeltaFP;
  const TSVector here = Position(), hero = player.Position();

  // First it hops, and then it hangs in the air.
  if (mAbsorbTime < flyTime) {
    constexpr int hopCurve = 100021;
    constexpr FP hopHeight = 1.7_fp;
    const FP height = CDTMgr::Instance().DT_Curve_Curve.GetCurve(hopCurve).SampleFP(mAbsorbTime / flyTime) * hopHeight;
    return SetPosition({here.x, height, here.z});
  }
  if (mAbsorbTime <= flyDelayTime) return;

  // Then it flies to the hero, ever faster, and turns. AngleTo() gets positions here, not directions, so the angle
  // itself means nothing.
  if (bFlyRotate) transform->SetRotation(Rotation::Euler(0, hero.AngleTo(here), 0));
  const TSVector toHero = hero - here;
  TSVector step = toHero.Normalized() * (mAbsorbTime - flyDelayTime) * 2.5_fp * flySpeed;
  if (step.Length() > 1) step = step.Normalized() * 2;  // the full speed, from now on
  SetPosition(here + step);

  constexpr FP nearHero = 1;
  if (hero.DistanceTo(Position()) > nearHero) return;
  SetPosition(hero);
  GiveTo(player);
  AbsorbEnd(player, -toHero.Normalized());
}

void PickupBase::AbsorbEnd(Player& player, TSVector side) {
  const auto* const body = player.Body() ? player.Body()->GetComponent<CustomTSCapsuleCollider>() : nullptr;
  const FP radius = body ? body->Radius() : FP();
  player.PlayEffect(FXID_GET_AWARDS, player.Position() + side * radius, player.transform->GetRotation());
  RemoveFromWorld();
}

void GoldPickup::GiveTo(Player& player) { player.BattleData().PickGold(data.As<int>()); }
void ExperiencePickup::GiveTo(Player& player) { player.BattleData().PickExp(data.As<int>()); }
void EnergyPickup::GiveTo(Player& player) { player.BattleData().PickMp(data.As<int>()); }

// --- pickups that are offered

void InteractivePickup::CallStart() {
  PickupBase::CallStart();
  flyTime = 0.3_fpf;
  flyDelayTime = 0.5_fpf;
  flySpeed = 0.6_fpf;
  bFlyRotate = false;
}

void InteractivePickup::OnDispose() {
  PickupBase::OnDispose();
  ReleaseButton();
}

void InteractivePickup::OnPlayerMove(Player& player) {
  UpdateHeroInReach(player, !IsDisposed() && IsAvailable() ? Reach() : 0);
}

SkillBtnState InteractivePickup::ButtonState() const { return SkillBtnState::ePick; }

void InteractivePickup::OnButtonChanged(Player& player, bool gets) {
  gets ? OnButtonGained(player) : OnButtonLost(player);
  ShowName(*this, player, {.bShow = gets});
}

void InteractivePickup::OnButtonPress(Player& player) {
  // A weapon that a skill lends to the hero can't be exchanged, so he takes nothing as long as he has it.
  if (!player.WeaponComp->IsWeasponReplacing()) return SetOprate(player);
  if (player.IsSelf) player.WeaponComp->ShowCannotPickTip();
}

void InteractivePickup::SetOprate(Player& player) {
  if (HeroInReach() != &player || !IsAvailable()) return;
  if (CanLookAd && !BattleContext::Get().isTeamBattle) return OfferAd(player);
  if (const int error = IsCanAbsorbing(player)) {
    const int target = player.OptTarget ? player.OptTarget->ID : 0;
    // The pickup's view tells the player what is missing.
    return X2MBridge::Send_LMEvent_SkillBtnPressTick(error, target, player.IsSelf);
  }
  SetCanAbsorbing(player);
  OnPressAccepted(player);
}

int InteractivePickup::IsCanAbsorbing(Player& player) { return player.BattleData().GetGold() < SalePrice() ? 1 : 0; }

void InteractivePickup::TakePayment(Player& player) {
  if (SalePrice() > 0) player.BattleData().AddGold(-SalePrice());
}

void InteractivePickup::SetCanAbsorbing(Player& player) {
  if (!IsUsableBy(player)) return;
  TakePayment(player);
  playerObj = Ref<Player>(&player);
  if (IsWeaponID(ContentID())) BTween = false;
  ReleaseButton();
}

// The hero stands still until the player has decided. After the ad, the pickup is free.
void InteractivePickup::OfferAd(Player& player) {
  player.BlockMove(BlockReason::Dialog);
  ShowAd([self = Ref(this), hero = Ref<Player>(&player)](OptStatusEnum status) {
    hero->UnblockMove(BlockReason::Dialog);
    if (status != OptStatusEnum::ShowADSuccess || IsDeadOrRemoved(self.Get())) return;
    self->CanLookAd = false;
    self->SalePrice() = 0;
    self->SetOprate(*hero);
  });
}

// --- items and weapons

static constexpr const char* synthesisChanged = N::BattleUI::BATTLE_UI_SYNTHESIS_CHANGE_STATE;
static constexpr int potion = 7;  // an iItemSortType: changes an attribute of the hero, such as his HP

void ItemPickup::ApplyData() {
  dropData = Ref(data.Entity<DropItemData>());
  Item_Data = CDTMgr::Instance().DT_Item.GetItemByID(dropData->ItemId);
  if (!Item_Data) Diagnostic::Error("CGameObjFoodEntity4001 ApplyData item cfg error:{0}", dropData->ItemId);
}

void ItemPickup::FrameTick() {
  if (CanOperate) PickupBase::FrameTick();
}

bool ItemPickup::IsWeapon() const { return IsWeaponID(dropData->ItemId); }

bool ItemPickup::IsUsedOnPickup() const {
  return Item_Data->iItemSortType == potion || WeaponData::IsWeaponPart(dropData->ItemId) || IsWeapon();
}

// An item out of a box or a monster flies to the hero of this device. In a team, each player gets one in this way, and
// the other devices learn of it from his next input. A weapon, a part or a potion can't wait for that: in a team it
// goes to the hero who presses his button. An item with an owner flies to him alone.
bool ItemPickup::FliesTo(const Player& player) const {
  const EDropItemFrom from = dropData->DropFrom;
  const bool isFound = (from == EDropItemFrom::eBox || from == EDropItemFrom::eMonsterDead) &&
                       !(BattleContext::Get().isTeamBattle && IsUsedOnPickup());
  const bool isOwned = from == EDropItemFrom::eDefault && player.PlayerUinID == dropData->Uin;
  return (isFound && player.IsSelf) || isOwned;
}

void ItemPickup::CheckAutoAbsorb(Player& player, bool) {
  if (playerObj || !Item_Data || !FliesTo(player)) return;
  ReleaseButton();
  playerObj = Ref<Player>(&player);
}

bool ItemPickup::IsOnItsWayTo(const Player& player) const {
  return playerObj ? playerObj.Get() == &player : stage == Stage::Gliding && Item_Data && FliesTo(player);
}

// In a team, nobody can take an item that will fly to one of the heroes.
bool ItemPickup::IsAvailable() const {
  if (!CanOperate || playerObj || !Item_Data) return false;
  if (!BattleContext::Get().isTeamBattle) return true;
  const auto players = WorldMgr::Get()->GetPlayers();
  return std::ranges::none_of(players.begin(), players.end(),
                              [&](const Player* player) { return IsOnItsWayTo(*player); });
}

bool ItemPickup::CanGiveTo(const Player& player) const {
  const auto& arms = player.WeaponComp;
  if (!InteractivePickup::CanGiveTo(player) || !arms) return false;
  const bool isPart = WeaponData::IsWeaponPart(dropData->ItemId);
  if (!isPart && !IsWeapon()) return true;
  // A weapon that a skill lends to the hero is taken back later, and a part on it would be lost.
  if (arms->IsWeasponReplacing()) return false;
  return !isPart || arms->CheckCurWeaponInstallCond(dropData->ItemId) == WeaponPartErr::Succ;
}

bool ItemPickup::IsUsableBy(Player& player) {
  if (!WeaponData::IsWeaponPart(dropData->ItemId) || !player.WeaponComp) return true;
  const WeaponPartErr result = player.WeaponComp->CheckCurWeaponInstallCond(dropData->ItemId);
  if (result == WeaponPartErr::Succ) return true;
  if (!player.IsSelf) return false;
  const char* tip = "武器配件安装失败";                                         // the part can't be installed
  if (result == WeaponPartErr::PartIsExist) tip = "无法再次安装配件";           // the weapon has a part already
  if (result == WeaponPartErr::PartNoMatching) tip = "你的武器无法安装该配件";  // the part doesn't fit this weapon
  X2MBridge::Post(LMEvent_WeaponPartErr{.errTip = tip});
  return false;
}

void ItemPickup::GiveTo(Player& player) {
  const DropItemData& drop = *dropData;
  if (!Item_Data) return;
  if (Item_Data->iItemSortType == potion) {
    const auto change = Split(Item_Data->sValues, '+');  // such as "HPRecover+80" for each potion of the stack
    if (change.size() < 2) return;
    const int64_t each = ParseLong(change[1]).value_or(0);
    player.BattleData().PickAttribute(Trim(change[0]), each * drop.ItemCout, true);
    return;
  }
  if (WeaponData::IsWeaponPart(drop.ItemId)) {
    if (player.WeaponComp->OnPickWeaponPart(drop.ItemId) != WeaponPartErr::Succ) return;
  } else if (IsWeapon()) {
    GiveWeaponTo(player, Position());
  }
  // The main core puts these items into the player's bag, but sends loot of a run back (GoesToWarehouse).
  const bool goesIntoBag = Item_Data->iItemSortType >= 1 && Item_Data->iItemSortType <= 5;
  if (player.IsSelf && goesIntoBag) {
    X2MBridge::Post(LMEvent_PropPick{
        .propData = {.Numebr = drop.ItemCout, .IiD = drop.ItemId, .Wear = drop.Wear, .UID = drop.UID}});
  }
}

void ItemPickup::GiveWeaponTo(Player& player, TSVector place) {
  player.WeaponComp->OnPickWeapon(
      dropData->ItemId,
      {.createPos = place, .randomPartPos = dropData->SalePrice > 0, .pickOnMap = true, .playSound = true});
}

void WeaponPickup::OnButtonPress(Player& player) {
  const bool isRefused = player.WeaponComp->IsWeasponReplacing();
  if (isRefused) return ItemPickup::OnButtonPress(player);  // tells the player why
  if (HasPickCondition && !(PickCondition && PickCondition(*this))) return;
  if (!BindReplacePickAction) return ItemPickup::OnButtonPress(player);
  CanOperate = false;
  ReleaseButton();
  BindReplacePickAction(*this);
}

void WeaponPickup::GiveWeaponTo(Player& player, TSVector place) {
  ItemPickup::GiveWeaponTo(player, ChangeCreatePos2PlayerPos ? player.Position() : place);
}

bool ItemPickup::IsTutorialTarget() const {
  constexpr int firstAxe = 30101;
  const BattleContext& run = BattleContext::Get();
  return run.isTutorial && dropData->ItemId == firstAxe && run.guideStep == EBattleGuideStep::EGuide_PickAxe;
}

// The sub-steps of the tutorial's EGuide_PickAxe: "take the axe", and "now you can fell trees".
static constexpr int tellToTakeAxe = 3, tellToFellTrees = 4;

void ItemPickup::OnButtonGained(Player& player) {
  // As long as the hero's button is for a weapon, the player sees to what it and his own weapon can be combined.
  if (Item_Data->iItemType == E_SERVER_ITEM_TYPE_EQUIPMENT && dropData->DropFrom != EDropItemFrom::eSale &&
      player.WeaponComp) {
    auto& offered = player.WeaponComp->OfferedFormula;
    offered = player.WeaponComp->GetWeaponComPoseFormulas(dropData->ItemId);
    if (offered && player.IsSelf)
      X2MBridge::Post(LMEvent_SendNotification{.notifyString = synthesisChanged, .body = offered->targetWeaponId});
  }
  if (sendGuideEvtCount == 0 && IsTutorialTarget()) {
    X2MBridge::Send_LMEvent_BattleGuide(EBattleGuideStep::EGuide_PickAxe, tellToTakeAxe);
    ++sendGuideEvtCount;
  }
}

void ItemPickup::OnButtonLost(Player& player) {
  if (player.WeaponComp) player.WeaponComp->OfferedFormula = nullptr;
  if (Item_Data->iItemType == E_SERVER_ITEM_TYPE_EQUIPMENT && player.IsSelf)
    X2MBridge::Post(LMEvent_SendNotification{.notifyString = synthesisChanged});
}

void ItemPickup::OnPressAccepted(Player& player) {
  if (IsTutorialTarget()) {
    X2MBridge::Send_LMEvent_BattleGuide(EBattleGuideStep::EGuide_PickAxe, tellToFellTrees);
    ++sendGuideEvtCount;
  }
  X2MBridge::Send_LMEvent_MapItemShowName(ID, true, player.IsSelf);  // the name stays until the item is with him
}

void ItemPickup::ShowAd(std::function<void(OptStatusEnum)> onAnswer) {
  X2MBridge::SendL2MShowAdPopPanel(ShowTypeEnum::Item, dropData->ItemId, dropData->ItemCout, std::move(onAnswer));
}

// --- skills

void SkillPickup::ApplyData() {
  dropData = Ref(data.Entity<DropSkillData>());
  Skill_Data = CDTMgr::Instance().DT_Skill_Skill.GetItemByID(dropData->SkillID);
}

void SkillPickup::GiveTo(Player& player) { player.BattleData().PickSkill(dropData->SkillID, true); }

void SkillPickup::ShowAd(std::function<void(OptStatusEnum)> onAnswer) {
  X2MBridge::SendL2MShowAdPopPanel(ShowTypeEnum::SKill, dropData->SkillID, dropData->SkillCout, std::move(onAnswer));
}

// --- boxes

void BoxPickup::ApplyData() {
  dropData = Ref(data.Entity<DropBoxData>());
  Box_Data = CDTMgr::Instance().DT_BoxItem.GetItemByID(dropData->BoxID);
}

void BoxPickup::SetCanAbsorbing(Player& player) {
  if (HeroInReach() != &player || !IsAvailable()) return;
  const DropList goods = DrawBoxContent(*Box_Data);
  if (goods.empty() && SalePrice() > 0) return;  // nobody pays for an empty box; the next press draws again
  TakePayment(player);
  RemoveFromWorld();
  ReleaseButton();
  constexpr int radius = 2;
  WorldMgr::Get()->BattleDrop(Position(), goods, radius);
}
