// A part that a weapon carries, such as a scope: which ones fit, and the buff that it gives the hero.
#include "battle/weapon/weapon_parts.h"

#include "battle/combat/entity_data.h"
#include "battle/entity/player.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/random_mgr.h"
#include "battle/world/world_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "core/log/diagnostic.h"
#include "shell/app/sound_mgr.h"
#include "shell/events/hud.h"
#include "shell/post.h"

// --- WeaponParts: a weapon's slot

WeaponPartErr WeaponParts::CheckInstallPartIsMatching(int partId) const {
  if (!BelongWp) return WeaponPartErr::WeaponNoExist;
  const auto item = CDTMgr::Instance().DT_Item.GetItemByID(BelongWp->ID);
  if (!item) {
    Diagnostic::Error("[WeaponParts] 没有找到指定的道具:{0}", BelongWp->ID);
    return WeaponPartErr::WeaponItemNoFind;
  }
  for (const auto& entry : CellEntries(item->sWeaponParts, 1)) {  // "70901;4000|70902;1000": part;chance
    if (entry[0] == partId) return WeaponPartErr::Succ;
  }
  return WeaponPartErr::PartNoMatching;
}

WeaponPartErr WeaponParts::InstallPart(int id) {
  if (IsInstall) return WeaponPartErr::PartIsExist;
  const WeaponPartErr match = CheckInstallPartIsMatching(id);
  if (match != WeaponPartErr::Succ) return match;
  ItemConfig = CDTMgr::Instance().DT_Item.GetItemByID(id);
  if (ItemConfig) {
    const auto buff = ParseInt(ItemConfig->sValues);  // a part's row has the id of its buff there
    if (buff) BuffConfig = CDTMgr::Instance().DT_Buff_Alone.GetItemByID(*buff);
    Quality = ItemQuality(ItemConfig->iQuality);
  }
  IsInstall = true;
  PartId = id;
  return InstallWeaponAttr();  // ConfigErr: the part has no buff. It is installed nevertheless
}

WeaponPartErr WeaponParts::UninstallPart() {
  if (!IsInstall) return WeaponPartErr::PartNoExist;
  const WeaponPartErr result = UninstallWeaponAttr();
  if (result != WeaponPartErr::Succ) return result;
  PartId = 0;
  IsInstall = false;
  ItemConfig = nullptr;
  BuffConfig = nullptr;
  Quality = ItemQuality::None;
  return WeaponPartErr::Succ;
}

WeaponPartErr WeaponParts::CheckBuff() const {
  if (!BelongWp) {
    Diagnostic::Error("[WeaponParts] 配件绑定的武器数据为空");
    return WeaponPartErr::WeaponNoExist;
  }
  if (!BuffConfig) {
    Diagnostic::Error("[WeaponParts] 没有得到正确的Buff配置");
    return WeaponPartErr::ConfigErr;
  }
  return WeaponPartErr::Succ;
}

WeaponPartErr WeaponParts::InstallWeaponAttr() {
  const WeaponPartErr result = CheckBuff();
  if (result == WeaponPartErr::Succ && BelongWp->IsMainWeapon) {
    Player* const hero = BelongWp->EntSelf.Get();
    WorldMgr::Get()->SendBuff(hero, hero, BuffConfig->iBuffID);
  }
  return result;
}

WeaponPartErr WeaponParts::UninstallWeaponAttr() {
  const WeaponPartErr result = CheckBuff();
  // Only the part of the main weapon gives its buff. Without this test, the part of another weapon would take it away.
  if (result == WeaponPartErr::Succ && BelongWp->IsMainWeapon) {
    BelongWp->EntSelf->RemoveBuffByID(BuffConfig->iBuffID);
  }
  return result;
}

// --- CarriedWeapon: a weapon

WeaponPartErr CarriedWeapon::CheckWeaponPartInstallCond(int partId) const {
  if (partId < 0) return WeaponPartErr::Succ;  // changes nothing
  if (partId == noPart) return Part->IsInstall ? WeaponPartErr::Succ : WeaponPartErr::PartNoExist;
  return Part->IsInstall ? WeaponPartErr::PartIsExist : Part->CheckInstallPartIsMatching(partId);
}

WeaponPartErr CarriedWeapon::InstallWeaponPart(int partId) {
  if (partId < 0) return WeaponPartErr::Succ;  // changes nothing
  return partId == noPart ? Part->UninstallPart() : Part->InstallPart(partId);
}

void CarriedWeapon::OnWeaponBeMainUse() {
  if (Part->IsInstall) Part->InstallWeaponAttr();
}
void CarriedWeapon::OnWeaponNoMainUse() {
  if (Part->IsInstall) Part->UninstallWeaponAttr();
}

// --- CWeaponComp: the main weapon

WeaponPartErr CWeaponComp::CheckInstallWeaponPartCond(const CarriedWeapon* weaponData, int partId) {
  return weaponData ? weaponData->CheckWeaponPartInstallCond(partId) : WeaponPartErr::WeaponNoExist;
}

WeaponPartErr CWeaponComp::InstallWeaponPart(CarriedWeapon* weaponData, int partId) {
  if (!weaponData) return WeaponPartErr::WeaponNoExist;
  const KeepShares ofMaxHpAndEnergy(*EntSelf->DataEntity);
  const WeaponPartErr result = weaponData->InstallWeaponPart(partId);
  if (result != WeaponPartErr::Succ) return result;
  constexpr int partSound = 20023;
  if (EntSelf->IsSelf) {
    CSoundMgr::LPlaySound(partSound);
    X2MBridge::Post(LMEvent_ChangeWeaponPart{.weaponPrat = weaponData->Part->PartId});
  }
  ReportWeapons();
  return result;
}

WeaponPartErr CWeaponComp::OnPickWeaponPart(int partId) {
  const WeaponPartErr result = CheckCurWeaponInstallCond(partId);
  return result == WeaponPartErr::Succ ? InstallWeaponPart(MainWeapon().Get(), partId) : result;
}

// A random part of those that fit. The item's row has a chance for each, in ten-thousandths: "70901;4000|70902;1000".
// The rest is the chance of no part.
int CWeaponComp::GetRandomWeaponPart() {
  const auto item = MainWeapon() ? CDTMgr::Instance().DT_Item.GetItemByID(MainWeapon()->ID) : nullptr;
  if (!item) return 0;
  int draw = RandomMgr::Get().Range(0, 10000);
  for (const auto& entry : CellEntries(item->sWeaponParts, 2)) {
    const int part = entry[0], chance = entry[1];
    if (draw < chance) return part;
    draw -= chance;
  }
  return 0;
}
