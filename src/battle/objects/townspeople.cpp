#include "battle/objects/townspeople.h"

#include "battle/entity/player.h"
#include "battle/objects/pickups.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/weapon/weapon_normal.h"
#include "battle/world/battle_data.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/events.h"
#include "core/log/diagnostic.h"
#include "shell/events/rooms.h"
#include "shell/events/town.h"
#include "shell/post.h"

static void Drop(TSVector place, const DropList& goods, int radius = 1) {  // radius: cells
  if (!goods.empty()) WorldMgr::Get()->BattleDrop(place, goods, radius);
}

// --- a gift

void GiftGiver::CallStart() {
  ResetNpcInfo(WorldMgr::Get()->EntHost());
  if (CfgEventCustom) {
    if (HasOffer()) Item_Preview_Icon = CfgEventCustom->sPreviewIcon;
  } else {
    // The log names one of these two classes, whichever the object has.
    Diagnostic::Error("{0} GetPreviewItemID error id:eType{1},level:{2}",
                      IDType < 10725 ? "CRoomObjGoodEntity10722" : "CRoomObjGoodEntity10725", IDType, NpcLevel);
  }
  OnceViewIsBound([this] {
    X2MBridge::Post(LMEvent_L2M_CreateNPCView{.NPCID = IDType, .EntityID = ID, .giftIcon = Item_Preview_Icon});
  });
  RoomEventObject::CallStart();
}

void GiftGiver::AddOfferToName(LMEvent_MapItemShowName& name) const { name.offer = CfgEventCustom; }

void GiftGiver::ResetNpcInfo(Player* hero) {
  if (!hero) return;
  NpcLevel = hero->BattleData().GetNpcFavoLevelById(NpcEventID());
  KnowThisNpc = NpcLevel != 0;
  if (!KnowThisNpc) NpcLevel = 1;
  CfgEventCustom = CDTMgr::Instance().DT_Event_Custom.GetItemByID(NpcEventID(), NpcLevel);
}

void GiftGiver::OnOprateStart() { ResetNpcInfo(HeroInReach()); }

RoomEventObject::AfterPress GiftGiver::OnFirstPress(Player& hero) {
  if (KnowThisNpc && HasOffer()) return AfterPress::OfferShown;
  SendPressReply(hero, NotFriends);
  return AfterPress::LosesButton;
}

// The row of a person who exchanges weapons or sells parts may have no goods.
bool GiftGiver::HasOffer() const {
  return CfgEventCustom && (CfgEventCustom->sNpcReward.empty() || !ReadGoods(CfgEventCustom->sNpcReward).empty());
}

DropList GiftGiver::Reward(const Player& hero) const {
  if (CfgEventCustom->sNpcReward.empty()) return {};
  return BattleDropObject::CreateDropObjs(ReadGoods(CfgEventCustom->sNpcReward), DropRule::AtMostOne,
                                          EDropItemFrom::eDefault, hero.PlayerUinID);
}

RoomEventObject::AfterPress GiftGiver::OnSecondPress(Player& hero) {
  Drop(Position(), Reward(hero));
  RemoveFromWorld();
  return AfterPress::UsedUp;
}

// --- a trade

RoomEventObject::AfterPress WeaponExchanger::OnSecondPress(Player& hero) {
  CWeaponComp& arms = *hero.WeaponComp;
  const int weapon = arms.GetMainWeaponID();  // -1: none
  const auto row = CDTMgr::Instance().DT_Npc2002Reward.GetItemByID(NpcLevel, weapon);
  if (!row) {
    Diagnostic::Error("CRoomObjGoodEntity10722 DropItems error id:eType{0},level:{1},WeaponID:{2}", IDType, NpcLevel,
                      weapon);
  }
  const bool isLent = weapon != -1 && arms.IsWeasponReplacing();  // a skill will take this weapon back
  const auto entries = row && !isLent ? ReadGoods(row->sReward) : std::vector<std::string>();
  const auto goods = entries.empty() ? DropList()
                                     : BattleDropObject::CreateDropObjs(entries, DropRule::EachByItsChance,
                                                                        EDropItemFrom::eDefault, hero.PlayerUinID);
  if (goods.empty()) {
    SendPressReply(hero, NoWeapon);
    return AfterPress::KeepsButton;
  }
  arms.DestroyMainWeapon(Position());
  // Weapons stay where they drop, so this has to be a place that the hero can reach.
  Drop(NearestFreeInRoom(Position() + TSVector{0, 0, -2}), goods);
  return AfterPress::KeepsButton;
}

// --- a sale

void GoodsSeller::OnOprateStart() {
  GiftGiver::OnOprateStart();
  if (!CfgEventCustom) return;
  for (const auto& fields : CellEntries(CfgEventCustom->sPrices, 2)) {  // such as "1;10|2;15": map, gold
    if (fields[0] != CMapMgr::Get()->CurMapIndex) continue;
    CostMoney = fields[1];
    return;
  }
}

void GoodsSeller::AddOfferToName(LMEvent_MapItemShowName& name) const {
  GiftGiver::AddOfferToName(name);
  name.price = CostMoney;
}

bool GoodsSeller::CanPay(Player& hero) const {
  if (hero.BattleData().GetGold() > CostMoney) return true;  // the hero has to keep at least one coin
  SendPressReply(hero, NotEnoughGold);
  return false;
}

void GoodsSeller::TakePayment(Player& hero) const {
  if (CostMoney > 0) hero.BattleData().AddGold(-CostMoney);
}

RoomEventObject::AfterPress GoodsSeller::OnSecondPress(Player& hero) {
  if (!CanPay(hero)) return AfterPress::KeepsButton;
  const auto goods = Reward(hero);
  if (goods.empty()) return AfterPress::KeepsButton;  // nothing was drawn, and the hero pays nothing
  TakePayment(hero);
  constexpr int radius = 2;
  const TSVector besideLastSale{2 - dropedCount++, 0, -2};
  Drop(NearestFreeInRoom(Position() + besideLastSale), goods, radius);
  return AfterPress::KeepsButton;
}

// --- a modification

RoomEventObject::AfterPress WeaponPartSeller::OnSecondPress(Player& hero) {
  const auto refuse = [&](PressReply reason) {
    SendPressReply(hero, reason);
    return AfterPress::KeepsButton;
  };

  // Draw a part, and look whether the hero can use it.
  const CWeaponComp& arms = *hero.WeaponComp;
  if (arms.IsWeasponReplacing()) return refuse(NoWeapon);  // a skill will take this weapon back
  const int part = hero.WeaponComp->GetRandomWeaponPart();
  if (part == 0) return refuse(NoPart);     // no weapon, no parts for it, or none was drawn
  if (part == -1) return refuse(NoWeapon);  // the weapon's row may have this in place of a part
  switch (arms.CurData()->CheckWeaponPartInstallCond(part)) {
    case WeaponPartErr::Succ: break;
    case WeaponPartErr::WeaponNoExist: return refuse(NoWeapon);
    case WeaponPartErr::PartNoMatching: return refuse(PartDoesNotFit);
    case WeaponPartErr::PartIsExist: return refuse(PartIsInstalled);
    default: return AfterPress::KeepsButton;
  }
  // Another part that he has bought may still be flying to him.
  for (const auto* const item : WorldMgr::Get()->GetEntities<ItemPickup>()) {
    const bool isPartForWeapon = arms.CheckCurWeaponInstallCond(item->dropData->ItemId) == WeaponPartErr::Succ;
    if (isPartForWeapon && item->IsOnItsWayTo(hero)) return refuse(PartIsInstalled);
  }

  // Sell it.
  if (!CanPay(hero)) return AfterPress::LosesButton;
  TakePayment(hero);
  Drop(Position(), {BattleDropObject::CreateDropObj(PropType::eItem, part, {.uin = hero.PlayerUinID})});
  // The person also gives something. It drops beside him: in his place, a weapon would never get the hero's button.
  Drop(NearestFreeInRoom(Position()), Reward(hero));
  SendPressReply(hero, Modified);
  return AfterPress::KeepsButton;
}
