#include "battle/objects/townspeople.h"

#include "battle/entity/player.h"
#include "battle/level/map_mgr.h"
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

// --- the offer

void Townsperson::CallStart() {
  // Above the person, the player sees a picture of what his own hero would get.
  std::string_view picture;  // empty: none
  if (Player* const host = WorldMgr::Get()->EntHost()) LoadOffer(*host);
  if (CfgEventCustom) {
    if (HasOffer()) picture = CfgEventCustom->sPreviewIcon;
  } else {
    // The log names one of these two classes, whichever the object has.
    Diagnostic::Error("{0} GetPreviewItemID error id:eType{1},level:{2}",
                      IDType < 10725 ? "CRoomObjGoodEntity10722" : "CRoomObjGoodEntity10725", IDType, NpcLevel);
  }
  OnceViewIsBound([this, picture] {
    X2MBridge::Post(LMEvent_L2M_CreateNPCView{.NPCID = IDType, .EntityID = ID, .giftIcon = picture});
  });
  OfferingObject::CallStart();
}

void Townsperson::LoadOffer(Player& hero) {
  NpcLevel = hero.BattleData().GetNpcFavoLevelById(NpcEventID());
  KnowThisNpc = NpcLevel != 0;
  if (!KnowThisNpc) NpcLevel = 1;
  CfgEventCustom = CDTMgr::Instance().DT_Event_Custom.GetItemByID(NpcEventID(), NpcLevel);
}

void Townsperson::OnButtonChanged(Player& hero, bool gets) {
  if (gets) OnButtonGained(hero);
  OfferingObject::OnButtonChanged(hero, gets);
}

LMEvent_MapItemShowName Townsperson::NameToShow() const {
  auto name = OfferingObject::NameToShow();
  name.offer = CfgEventCustom;
  return name;
}

bool Townsperson::CanOffer(Player& hero) {
  const bool canOffer = KnowThisNpc && HasOffer();
  if (!canOffer) SendPressReply(hero, NotFriends);
  return canOffer;
}

// False: the tables have no offer for this level of friendship, or its goods can't be read. People who exchange weapons
// or sell parts need no goods in their offer.
bool Townsperson::HasOffer() const {
  if (!CfgEventCustom) return false;
  return CfgEventCustom->sNpcReward.empty() || !ReadGoods(*this, CfgEventCustom->sNpcReward).empty();
}

DropList Townsperson::DrawGoods(const Player& hero) const {
  if (CfgEventCustom->sNpcReward.empty()) return {};
  return BattleDropObject::CreateDropObjs(ReadGoods(*this, CfgEventCustom->sNpcReward), DropRule::AtMostOne,
                                          EDropItemFrom::eDefault, hero.PlayerUinID);
}

// --- a gift

Townsperson::Outcome GiftGiver::Accept(Player& hero) {
  Drop(Position(), DrawGoods(hero));
  RemoveFromWorld();
  return Outcome::UsedUp;
}

// --- another weapon

Townsperson::Outcome WeaponExchanger::Accept(Player& hero) {
  CWeaponComp& arms = *hero.WeaponComp;
  const int weapon = arms.GetMainWeaponID();  // -1: none. There is a row for this, too
  const auto row = CDTMgr::Instance().DT_Npc2002Reward.GetItemByID(NpcLevel, weapon);
  if (!row) {
    Diagnostic::Error("CRoomObjGoodEntity10722 DropItems error id:eType{0},level:{1},WeaponID:{2}", IDType, NpcLevel,
                      weapon);
  }
  const bool isLent = weapon != -1 && arms.IsWeasponReplacing();  // a skill will take this weapon back
  const auto entries = row && !isLent ? ReadGoods(*this, row->sReward) : std::vector<std::string>();
  DropList goods;
  if (!entries.empty()) {
    goods =
        BattleDropObject::CreateDropObjs(entries, DropRule::EachByItsChance, EDropItemFrom::eDefault, hero.PlayerUinID);
  }
  if (goods.empty()) {
    SendPressReply(hero, NoWeapon);
    return Outcome::KeepsButton;
  }
  arms.DestroyMainWeapon(Position());
  // Weapons stay where they drop, so this has to be a place that the hero can reach.
  Drop(NearestFreeInRoom(*this, Position() + TSVector{0, 0, -2}), goods);
  return Outcome::KeepsButton;
}

// --- sales

// If the offer has no price for this map, the last one stays.
void Seller::OnButtonGained(Player& hero) {
  Townsperson::OnButtonGained(hero);
  if (!CfgEventCustom) return;
  for (const auto& fields : CellEntries(CfgEventCustom->sPrices, 2)) {  // such as "1;10|2;15": map, gold
    const int map = fields[0], gold = fields[1];
    if (map != CMapMgr::Get()->CurMapIndex) continue;
    price = gold;
    return;
  }
}

LMEvent_MapItemShowName Seller::NameToShow() const {
  auto name = Townsperson::NameToShow();
  name.price = price;
  return name;
}

bool Seller::CanPay(Player& hero) const {
  if (hero.BattleData().GetGold() >= price) return true;
  SendPressReply(hero, NotEnoughGold);
  return false;
}

void Seller::TakePayment(Player& hero) const {
  if (price > 0) hero.BattleData().AddGold(-price);
}

Townsperson::Outcome GoodsSeller::Accept(Player& hero) {
  if (!CanPay(hero)) return Outcome::KeepsButton;
  const auto goods = DrawGoods(hero);
  if (goods.empty()) return Outcome::KeepsButton;  // nothing was drawn, and the hero pays nothing
  TakePayment(hero);
  constexpr int radius = 2;
  const TSVector besideLastSale{2 - sales, 0, -2};
  ++sales;
  Drop(NearestFreeInRoom(*this, Position() + besideLastSale), goods, radius);
  return Outcome::KeepsButton;
}

// --- parts for weapons

Townsperson::Outcome WeaponPartSeller::Accept(Player& hero) {
  const auto refuse = [&](PressReply reason) {
    SendPressReply(hero, reason);
    return Outcome::KeepsButton;
  };

  // Draw a part, and look whether the hero can use it.
  const CWeaponComp& arms = *hero.WeaponComp;
  const bool isLent = arms.IsWeasponReplacing();  // a skill will take this weapon back
  if (!arms.MainWeapon() || isLent) return refuse(NoWeapon);
  const int part = hero.WeaponComp->GetRandomWeaponPart();
  if (part == 0) return refuse(NoPart);     // the weapon takes no parts, or none was drawn
  if (part == -1) return refuse(NoWeapon);  // the weapon's row may have this in place of a part
  switch (arms.CurData()->CheckWeaponPartInstallCond(part)) {
    case WeaponPartErr::Succ: break;
    case WeaponPartErr::WeaponNoExist: return refuse(NoWeapon);
    case WeaponPartErr::PartNoMatching: return refuse(PartDoesNotFit);
    case WeaponPartErr::PartIsExist: return refuse(PartIsInstalled);
    default: return Outcome::KeepsButton;
  }
  // Another part that he has bought may still be flying to him.
  for (const auto* const item : WorldMgr::Get()->GetEntities<ItemPickup>()) {
    const bool isPartForWeapon = arms.CheckCurWeaponInstallCond(item->dropData->ItemId) == WeaponPartErr::Succ;
    if (isPartForWeapon && item->IsOnItsWayTo(hero)) return refuse(PartIsInstalled);
  }

  // Sell it.
  if (!CanPay(hero)) return Outcome::LosesButton;
  TakePayment(hero);
  Drop(Position(), {BattleDropObject::CreateDropObj(PropType::eItem, part, {.uin = hero.PlayerUinID})});
  // The person also gives something. It drops beside him: in his place, a weapon would never get the hero's button.
  Drop(NearestFreeInRoom(*this, Position()), DrawGoods(hero));
  SendPressReply(hero, Modified);
  return Outcome::KeepsButton;
}
