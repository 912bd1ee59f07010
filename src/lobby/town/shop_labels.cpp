/*
 * Fills the labels that show an offer over a shelf or the merchant. ShowGoods goes from the sale's
 * id to its row and on to the item, then either hands a weapon to the WeaponOfferLabel or writes
 * its own texts through Fill, as the unlock and refresh messages do. ShopOfferLabel::Init must
 * come before ShowGoods, which passes the stored view on to the weapon's label.
 */
#include "lobby/town/shop_labels.h"

#include "battle/weapon/weapon_data.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/weapons.h"
#include "core/framework/game_common_funs.h"
#include "platform/text.h"
#include "proto/enums.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

static constexpr const char* watchAd = "<color=#F6F074>   看视频</color>";  // "watch a video", in place of a price

// --- a weapon

void WeaponOfferLabel::Init(int weapon, BaseEntityView& view, int price, bool isFreeForAd) {
  objShow = &view;
  const auto& tables = CDTMgr::Instance();
  const auto item = tables.DT_Item.GetItemByID(weapon);
  Text_Name->text = item ? MarlGameViewMgr::ItemNameFormat(item->sName, item->iQuality) : "";
  const auto showValues = [&](const auto& row, int accuracy) {  // the tables of guns and of blades have different rows
    Text_Atk->text = row ? std::to_string(row->iAttack) : "";
    Text_Energy->text = row ? std::to_string(row->iAttackCost) : "";
    // iCrit counts hundredths of a percent: 1500 shows as 15%.
    Text_Crit->text = row ? Format("{0}%", row->iCrit / 100) : "";
    Text_Offset->text = row ? std::to_string(accuracy) : "";
  };
  if (WeaponData::GetTypeByID(weapon) == WeaponType::Gun) {
    const auto gun = tables.DT_Weapon_Remote.GetItemByID(weapon);
    // The accuracy is read before showValues can test the row, so a missing gun needs its own
    // check here.
    showValues(gun, gun ? gun->iAccuracy : 0);
  } else {
    constexpr int noAccuracy = 0;
    showValues(tables.DT_Weapon_Near.GetItemByID(weapon), noAccuracy);
  }
  Text_Price->text = isFreeForAd ? watchAd : std::to_string(price);
  GoldIcon->SetActive(!isFreeForAd);
}

// --- everything else

void ShopOfferLabel::Init(BaseEntityView& view, WeaponOfferLabel* weaponLabel) {
  objShow = &view;
  WeaponTips = weaponLabel;
  Show(false);
}

void ShopOfferLabel::Show(bool isShown) {
  GetNode().SetActive(isShown);
  if (WeaponTips) WeaponTips->GetNode().SetActive(false);
}

void ShopOfferLabel::Fill(const std::string& title, const std::string& price, Icon icon, std::string_view description) {
  constexpr float margins = 60, iconWidth = 40;
  Text_01->text = title;
  Text_02->text = price;
  // Removes the level that an earlier ShowUnlock left; ShowUnlock therefore sets its level after
  // Fill.
  Text_level->text = "";
  Image_Gold->SetActive(icon == Gold);
  Image_Xin->SetActive(icon == Heart);  // Xin: heart
  // Texts of 80 and 50 with an icon give 80 + 50 + 60 + 40 = 230, and 190 without one.
  const float width = Text_01->PreferredWidth() + Text_02->PreferredWidth() + margins + (icon == None ? 0 : iconWidth);
  rect01->SetSize({width, rect01->Size().y});
  Text_03->text = description;
  rect02->SetSize({Text_03->PreferredWidth() + margins, rect01->Size().y});
  rect02->GetNode().SetActive(!description.empty());
  Tips01->SetActive(true);
  // This also hides the weapon's label, so the two don't overlap when other goods follow a weapon.
  Show(true);
  GetNode().RequestLayout();  // the widths have changed
}

bool ShopOfferLabel::ShowGoods(int saleId, bool isFreeForAd) {
  const auto& tables = CDTMgr::Instance();
  // An id of 0 or below skips the lookup and ends as "sold out", like an id without a row.
  const auto offer = saleId > 0 ? tables.DT_SaleItem.GetDataById(saleId) : nullptr;
  const auto item = offer ? tables.DT_Item.GetItemByID(offer->iItemId) : nullptr;
  if (!item) {
    Fill("已售完", "", None);  // "sold out"
    return false;
  }
  const bool isWeapon = item->iItemType == E_SERVER_ITEM_TYPE_EQUIPMENT;
  // Without a weapon label, a weapon is shown like other goods, with its number and description.
  if (isWeapon && WeaponTips) {
    // Must come before the next line, since Show hides the weapon's label even when passed false.
    Show(false);
    WeaponTips->GetNode().SetActive(true);
    WeaponTips->Init(offer->iItemId, *objShow, offer->iSaleMoney, isFreeForAd);
    return true;
  }
  const std::string name = Format("{0}x{1}", item->sName, offer->iItemNum);
  const std::string price = isFreeForAd ? watchAd : std::to_string(offer->iSaleMoney);
  Fill(MarlGameViewMgr::ItemNameFormat(name, item->iQuality), price, isFreeForAd ? None : Gold, item->sDec);
  return true;
}

void ShopOfferLabel::ShowUnlock(int level) {
  Fill("蒂奇", "解锁", Heart);  // the merchant's name, "unlocks at", a heart and the level
  Text_level->text = std::to_string(level);
}

void ShopOfferLabel::ShowRefeshInfo(int cost, int freeRefreshes) {
  constexpr const char* question = "确定刷新？";                                         // "New goods?"
  if (freeRefreshes > 0) return Fill(question, Format("免费{0}", freeRefreshes), None);  // "2 times for free"
  Fill(question, std::to_string(cost), Gold);
}
