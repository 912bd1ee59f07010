/*
 * Fills the labels of items, skills and boxes with a name and, where they apply, a count, a price
 * or a note about a video. Each Init() combines the table row of the pickup with its drop data;
 * for items and skills, the note replaces the price. An item may get one of two panels as well:
 * ShowStats() picks the values of a weapon or a part, or else the text of a part.
 */
#include "view/objects/pickup_labels.h"

#include <algorithm>
#include <optional>

#include "battle/objects/pickups.h"
#include "battle/weapon/weapon_data.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "config/tables/weapons.h"
#include "platform/text.h"
#include "view/base_entity_view.h"
#include "view/marl_game_view_mgr.h"

static constexpr const char* watchAd = "<color=#F6F074>   看视频</color>";  // "watch a video"

// A count of 1 or less adds nothing: "Ore" stays "Ore" for 1 and becomes "Orex3" for 3.
static std::string WithCount(const std::string& name, int count) {
  return count > 1 ? Format("{0}x{1}", name, count) : name;
}
static std::string WithPrice(const std::string& name, int price) {
  return Format("{0} <color=#FFB600FF>{1}</color>", name, price);
}

// --- items

namespace {

struct Stats {
  std::string attack;
  std::string energy;  // the cost of an attack
  std::string crit;    // the chance of a critical hit
  std::string offset;  // the accuracy
};

template <class WeaponRow>
Stats StatsOf(const WeaponRow& weapon, int accuracy) {
  // iCrit counts hundredths of a percent. The division drops the rest, so 1550 is shown as 15%.
  const int critPercent = weapon.iCrit / 100;
  return {.attack = std::to_string(weapon.iAttack),
          .energy = std::to_string(weapon.iAttackCost),
          .crit = std::to_string(critPercent) + "%",
          .offset = std::to_string(accuracy)};
}

Stats WeaponStats(int id) {
  const auto& tables = CDTMgr::Instance();
  const WeaponType type = WeaponData::GetTypeByID(id);
  // Swords and guns have separate tables with different row types, which is why StatsOf() is a
  // template. At most one of the two rows is found. Without a row, the texts stay empty; a sword
  // shows 0 for its accuracy.
  const auto blade = type == WeaponType::Sword ? tables.DT_Weapon_Near.GetItemByID(id) : nullptr;
  const auto gun = type == WeaponType::Gun ? tables.DT_Weapon_Remote.GetItemByID(id) : nullptr;
  constexpr int noAccuracy = 0;
  return blade ? StatsOf(*blade, noAccuracy) : gun ? StatsOf(*gun, gun->iAccuracy) : Stats();
}

// The values of the buff that a part gives to its weapon. Nothing: it has no buff.
std::optional<Stats> PartStats(const TItem& part) {
  // A text that isn't a number becomes 0, which counts as having no buff.
  const int buffID = ParseInt(part.sValues).value_or(0);
  const auto buff = buffID != 0 ? CDTMgr::Instance().DT_Buff_Alone.GetItemByID(buffID) : nullptr;
  if (!buff) return {};
  // What the buff doesn't mention stays "0".
  Stats stats{"0", "0", "0", "0"};
  for (const auto entry : Split(buff->sAttributes, '|')) {  // "Attack + 5|CritRate% + 10"
    const auto fields = Split(entry, ' ');
    // An entry needs exactly a name, a sign and a number: "Attack + 5" gives "+5". Others are
    // skipped, and so are names that aren't compared below.
    if (fields.size() != 3) continue;
    const std::string value = std::string(fields[1]) + std::string(fields[2]);
    if (fields[0] == "Attack") stats.attack = value;
    if (fields[0] == "MPValue") stats.energy = value;
    if (fields[0] == "CritRate%") stats.crit = value;
    if (fields[0] == "HitOffset") stats.offset = value;
  }
  return stats;
}

}  // namespace

void ItemPickupLabel::Init(const ItemPickup& pickup, BaseEntityView& view) {
  objShow = &view;
  const TItem& item = *pickup.Item_Data;
  const int count = pickup.dropData->ItemCout, price = pickup.dropData->SalePrice;
  const auto colored = [&](const std::string& text) { return MarlGameViewMgr::ItemNameFormat(text, item.iQuality); };
  const std::string name(item.sName);
  // The video comes first: such a pickup shows no price even if it has one, but it shows its count
  // even for 1.
  if (pickup.CanLookAd) {
    Text_Name->text = Format("{0}x{1}", colored(name), count) + watchAd;
  } else if (price > 0) {
    Text_Name->text = WithPrice(WithCount(colored(name), count), price);
  } else {
    // A free weapon shows no count. Other free items show theirs even for 1, inside the color of
    // their quality, while the branches above put it behind the colored name.
    Text_Name->text = colored(WeaponData::IsWeapon(item.iID) ? name : Format("{0}x{1}", name, count));
  }
  Vector3& position = child->local.position;
  position = {0, position.y, 0};  // centered above the pickup, wherever the template has it
  ShowStats(item);
}

void ItemPickupLabel::ShowStats(const TItem& item) {
  enum { GivesStats, HasText };  // iWeaponPartsType. Parts of other types show nothing here
  const bool isPart = WeaponData::IsWeaponPart(item.iID);
  std::optional<Stats> stats;
  if (WeaponData::IsWeapon(item.iID)) stats = WeaponStats(item.iID);
  if (isPart && item.iWeaponPartsType == GivesStats) stats = PartStats(item);
  // Both panels are set in each call, on or off, so that a second Init() with another item leaves
  // nothing of the first visible.
  WeaponInfoPanel->SetActive(bool(stats));
  if (stats) {
    attackValue->text = stats->attack;
    energyValue->text = stats->energy;
    critValue->text = stats->crit;
    offsetValue->text = stats->offset;
  }

  // A part whose buff is missing shows its text instead of its values.
  const bool showsText = isPart && !stats && (item.iWeaponPartsType == GivesStats || item.iWeaponPartsType == HasText);
  WeaponPartInfoPanel->SetActive(showsText);
  if (showsText) partDesc->text = item.sDec;
}

// --- skills and boxes

void SkillPickupLabel::Init(const SkillPickup& pickup, BaseEntityView& view) {
  objShow = &view;
  const std::string name(pickup.Skill_Data->sSkillName), counted = WithCount(name, pickup.dropData->SkillCout);
  const int price = pickup.dropData->SalePrice;
  // Unlike an item, a skill with a video shows no count.
  if (pickup.CanLookAd)
    Text_Name->text = name + watchAd;
  else
    Text_Name->text = price > 0 ? WithPrice(counted, price) : counted;
  Text_Des->text = name;
  // Comes last because the widths depend on the texts. The wider one decides: with 80 and 120, the
  // background is fitted to 120.
  FitBackground(*Image_BG, std::max(Text_Des->PreferredWidth(), Text_Name->PreferredWidth()));
}

void BoxPickupLabel::Init(const BoxPickup& pickup, BaseEntityView& view) {
  objShow = &view;
  const std::string name(pickup.Box_Data->sDesc);
  const int price = pickup.dropData->SalePrice;
  Text_Name->text = price > 0 ? WithPrice(name, price) : name;
  FitBackground(*Image_BG, Text_Name->PreferredWidth());
}
