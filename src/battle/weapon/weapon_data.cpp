// One weapon of a hero: the row of the game's data that describes it, and its state. In names, "Cumulate" and "Xuli"
// both mean the charge of a weapon, and "Grid" is a step of a charge.
#include "battle/weapon/weapon_data.h"

#include "battle/entity/player.h"
#include "battle/weapon/hero_weapon.h"
#include "battle/world/frame_time.h"
#include "battle/world/id_mgr.h"
#include "battle/world/random_mgr.h"
#include "config/cells.h"
#include "config/tables.h"
#include "config/tables/weapons.h"
#include "core/log/diagnostic.h"

// Turns a weapon's ID into its kind and its row of data, and reads cells of that row as numbers,
// lists, vectors and clip names. The range of the ID picks the table, so at most one of RemoteCfg
// and NearCfg is set, and the getters go by whichever is there. The constructor finds the row, but
// OnCreated() has to run before the charge callbacks, which go straight to HeroWeapon. Reading a
// gun's bullets or critical debuffs may draw from RandomMgr, so an extra call can change later
// draws.
WeaponType WeaponData::GetTypeByID(int id) {
  if (id > 80000 && id < 90000) return WeaponType::Gun;
  if (id > 90000 && id < 100000) return WeaponType::Sword;
  return WeaponType::None;
}

// The members are initialized in the order of their declaration in the header, whatever the order
// here. WpType must stay declared before RemoteCfg and NearCfg, since both read it to decide
// whether to look for a row.
WeaponData::WeaponData(int id, Player& owner)
    : ID(id),
      UID(IDMgr::GenID()),
      WpType(GetTypeByID(id)),
      RemoteCfg(WpType == WeaponType::Gun ? CDTMgr::Instance().DT_Weapon_Remote.GetItemByID(id) : nullptr),
      NearCfg(WpType == WeaponType::Sword ? CDTMgr::Instance().DT_Weapon_Near.GetItemByID(id) : nullptr),
      EntSelf(&owner) {}

WeaponData::~WeaponData() = default;

void WeaponData::OnCreated() {
  HeroWeapon = CreateHeroWeapon(ID);
  // HeroWeapon is already assigned at this point, so code reached from Initialize() can use it
  // through this weapon.
  HeroWeapon->Initialize(*EntSelf, *this);
}

// Needs only an ID, so it also works for a weapon that nobody carries. An unknown kind and a
// missing row both log an error and give an empty list.
std::vector<std::string> WeaponData::GetModelPath(int wpID) {
  switch (GetTypeByID(wpID)) {
    case WeaponType::Gun:
      if (const auto row = CDTMgr::Instance().DT_Weapon_Remote.GetItemByID(wpID))
        return CDTMgr::SpliteStrToString(row->sModelPath, '|');
      Diagnostic::Error("[WeaponData] GetModelPath weapon remote not exist, wpID = {0}", wpID);
      return {};
    case WeaponType::Sword:
      if (const auto row = CDTMgr::Instance().DT_Weapon_Near.GetItemByID(wpID))
        return CDTMgr::SpliteStrToString(row->sModelPath, '|');
      Diagnostic::Error("[WeaponData] GetModelPath weapon near not exist, wpID = {0}", wpID);
      return {};
    default: Diagnostic::Error("[WeaponData] GetModelPath error, wpID = {0}", wpID); return {};
  }
}

// Unlike GetBulletID(), this draws no random number.
int WeaponData::GetBulletIdByWeaponId(int wpID) {
  switch (GetTypeByID(wpID)) {
    case WeaponType::Gun:
      if (const auto row = CDTMgr::Instance().DT_Weapon_Remote.GetItemByID(wpID)) {
        const auto ids = CellNumbers(row->sBulletID, '|');
        // Takes the first ID as the row lists it and ignores iRandomBulletIDNum: "11|12|13" gives
        // 11. An empty cell gives 0 without an error in the log.
        return ids.empty() ? 0 : ids[0];
      }
      Diagnostic::Error("[WeaponData] weapon remote not exist, wpID = {0}", wpID);
      return 0;
    case WeaponType::Sword:
      if (const auto row = CDTMgr::Instance().DT_Weapon_Near.GetItemByID(wpID)) return row->iBulletID;
      Diagnostic::Error("[WeaponData] weapon near not exist, wpID = {0}", wpID);
      return 0;
    default: Diagnostic::Error("[WeaponData] GetBulletID error, wpID = {0}", wpID); return 0;
  }
}

void WeaponData::UpdateCd() {
  _cd -= LogicFrameDeltaFP;
  // Only the flag is cleared. _cd keeps its remainder of 0 or less until SetCd() is called, so
  // isOnCD tells whether the weapon cools down.
  if (_cd <= 0) isOnCD = false;
}

void WeaponData::OnActiveCumulate() { HeroWeapon->OnChargeBegin(); }
void WeaponData::OnDisableCumulate() { HeroWeapon->OnChargeEnd(); }
void WeaponData::OnWeaponUseReviveAct() { HeroWeapon->OnSavesHero(); }

bool WeaponData::IsInvisibleWeapon() const {
  constexpr int invisible = 1;
  // ParseInt() gives an optional, and an empty one is unequal to 1. Text that is no number
  // therefore means false.
  return GetRemoteAttackType() == WeaponRemoteAttackType::SpecialAction && ParseInt(GetAttackExtraParam()) == invisible;
}

bool WeaponData::TryGetInitAttackRange(int& init, int& max, int& duration) const {
  init = EitherCell(&TWeapon_Remote::iInitAttackRange, &TWeapon_Near::iInitAttackRange);
  max = EitherCell(&TWeapon_Remote::iMaxAttackRange, &TWeapon_Near::iMaxAttackRange);
  duration = EitherCell(&TWeapon_Remote::iDurationAttackRange, &TWeapon_Near::iDurationAttackRange);
  // The three outputs are written even when this returns false; they are 0 then.
  return WpType == WeaponType::None || RemoteCfg || NearCfg;  // an ID of no kind has no row, which is no mistake
}

int WeaponData::GetCritDebuffID() const {
  if (NearCfg) return NearCfg->iCritDebuffID;
  const auto ids = CellNumbers(GunText(&TWeapon_Remote::sCritDebuffID), '|');
  // A single ID is returned without a draw, so it leaves the random sequence as it was.
  if (ids.size() < 2) return ids.empty() ? 0 : ids[0];
  // The index is valid only because Range() leaves out its upper end.
  return ids[std::size_t(RandomMgr::Get().Range(0, int(ids.size())))];
}

int WeaponData::GetShowMpCost() const {
  // -1 makes the caller show GetMPCost() instead. A gun or melee weapon without its row gives 0,
  // which counts as a cost to show.
  return WpType == WeaponType::None ? -1 : EitherCell(&TWeapon_Remote::iShowAttackCost, &TWeapon_Near::iShowAttackCost);
}

// --- bullets

int WeaponData::GetBulletID(int idx) const {
  if (NearCfg) return NearCfg->iBulletID;
  // For a gun with random bullets, idx counts within a fresh draw, so calls with 0 and 1 don't
  // belong to the same volley. Code that needs a whole volley should call GetBulletIDs() once.
  const auto ids = GetBulletIDs();
  if (ids.empty()) return 0;
  const bool exists = idx >= 0 && std::size_t(idx) < ids.size();
  return ids[exists ? std::size_t(idx) : 0];
}

std::vector<int> WeaponData::GetBulletIDs() const {
  constexpr int all = -1;
  auto ids = CellNumbers(GunText(&TWeapon_Remote::sBulletID), '|');
  const int wanted = GunCell(&TWeapon_Remote::iRandomBulletIDNum);
  if (wanted == all) return ids;
  std::vector<int> drawn;
  // Draws without putting back: with "11|12|13" and 2 wanted, index 2 takes 13, then index 0 of
  // the remaining 11 and 12 takes 11, which gives 13, 11. If more are wanted than the cell has,
  // the result is the whole list in random order. 0 wanted, as for melee weapons, gives an empty
  // list.
  while (int(drawn.size()) < wanted && !ids.empty()) {
    const auto id = ids.begin() + RandomMgr::Get().Range(0, int(ids.size()));
    drawn.push_back(*id);
    ids.erase(id);
  }
  return drawn;
}

int WeaponData::GetBulletNum() const { return EitherCell(&TWeapon_Remote::iBulletNum, &TWeapon_Near::iBulletNum); }

int WeaponData::BulletsPerShot() const {
  const auto type = GetRemoteAttackType();
  const bool canStoreBullets = type == WeaponRemoteAttackType::CumulateBulletNotAttack ||
                               (type == WeaponRemoteAttackType::Bullet && IsCumulateWeapon());
  // CumulateVal counts only for the attack types above. Others may use it for something else, such
  // as stored shots, so they keep the number from the row even if the flag is set.
  return canStoreBullets && IsDynamicUseCumulateBulletNum() ? CumulateVal : GetBulletNum();
}

std::vector<int> WeaponData::GetPreloadBullets() const {
  return CellNumbers(GunText(&TWeapon_Remote::sPreloadBullets), '|');
}

namespace {

// "100|0|-250;0|0|500": two vectors, in thousandths.
std::vector<TSVector> ParseVectors(std::string_view text) {
  std::vector<TSVector> vectors;
  for (const std::string& piece : CDTMgr::SpliteStrToString(text, ';'))
    vectors.push_back(PhaseData::ParseVector(piece));
  return vectors;
}

// "9900001", or "9900001|3|10|3": bullet, number, degrees between them, swings for each throw.
std::shared_ptr<ExtraBulletData> ParseExtraBullets(std::string_view text) {
  const auto numbers = CellNumbers(text, '|');
  if (numbers.empty()) return nullptr;
  ExtraBulletData bullets{.BulletID = numbers[0], .BulletNum = 1};
  // The longer form needs all four numbers. With "9900001|3" the 3 is ignored, and one bullet is
  // thrown.
  if (numbers.size() >= 4) bullets = {numbers[0], numbers[1], numbers[2], numbers[3]};
  return std::make_shared<ExtraBulletData>(bullets);
}

}  // namespace

std::vector<TSVector> WeaponData::GetBulletOffset() const {
  return ParseVectors(GunText(&TWeapon_Remote::sBulletOffset));
}
std::vector<TSVector> WeaponData::GetOffsetPos() const {
  return ParseVectors(EitherText(&TWeapon_Remote::sStartOffset, &TWeapon_Near::sStartOffset));
}

std::shared_ptr<ExtraBulletData> WeaponData::GetExtraBulletID() const {
  return NearCfg ? ParseExtraBullets(NearCfg->sExtraBulletID) : nullptr;
}
std::shared_ptr<ExtraBulletData> WeaponData::GetExtraBulletOnCumulateFinish() const {
  return NearCfg ? ParseExtraBullets(NearCfg->sCumulateEmitBullet) : nullptr;
}

std::shared_ptr<CumulativeData> WeaponData::GetCumulativeData() const {
  const auto numbers = CellNumbers(GunText(&TWeapon_Remote::sCumulativeAttack), '|');
  if (numbers.size() < 3) return nullptr;
  // The numbers become FP before the division, which keeps the fraction: "200|1|3000" gives 0.2 s,
  // 1 and 3 s, while 200 / 1000 in int would be 0.
  return std::make_shared<CumulativeData>(
      CumulativeData{.DeltaTime = FP(numbers[0]) / 1000, .DeltaValue = numbers[1], .MaxTime = FP(numbers[2]) / 1000});
}

// --- presentation

std::vector<std::string> WeaponData::GetAttackBodyFx() const {
  return NearCfg ? CDTMgr::SpliteStrToString(NearCfg->sAttackBodyFx, '|') : std::vector<std::string>();
}
std::vector<std::string> WeaponData::GetPickExFx() const {
  return CDTMgr::SpliteStrToString(EitherText(&TWeapon_Remote::sPickGenExtraFx, &TWeapon_Near::sPickGenExtraFx), '|');
}

int WeaponData::GetActiveDisableFxId(std::size_t fxIndex) const {
  const auto ids = Split(EitherText(&TWeapon_Remote::sActiveDisableFxId, &TWeapon_Near::sActiveDisableFxId), '|');
  // An index past the end and an entry that is no number both give 0, which means no effect.
  return fxIndex < ids.size() ? ParseInt(ids[fxIndex]).value_or(0) : 0;
}

// Looks the state up in a table of pointers to cells, one for each kind of weapon. The kinds name
// their attacks differently: a gun's sAnimAttack answers to "AttackPrev", a melee weapon's to
// "Skill". A state must match exactly, including the spelling "Foward".
std::string WeaponData::GetAnimName(std::string_view sState) const {
  constexpr auto none = nullptr;
  static const struct {
    std::string_view state;
    std::string_view TWeapon_Remote::*gun;
    std::string_view TWeapon_Near::*melee;
  } clips[] = {{"Idle", &TWeapon_Remote::sAnimIdle, &TWeapon_Near::sAnimIdle},
               {"Run", &TWeapon_Remote::sAnimRun, &TWeapon_Near::sAnimRun},
               {"AttackPrev", &TWeapon_Remote::sAnimAttack, none},
               {"FowardAttackPrev", &TWeapon_Remote::sAnimFowardAttack, none},
               {"BackAttackPrev", &TWeapon_Remote::sAnimBackAttack, none},
               {"AttackEnd", &TWeapon_Remote::sAttackEnd, none},
               {"Hitted", &TWeapon_Remote::sAnimHitted, none},
               {"Skill", none, &TWeapon_Near::sAnimAttack},
               {"FowardSkill", none, &TWeapon_Near::sAnimFowardAttack},
               {"BackSkill", none, &TWeapon_Near::sAnimBackAttack},
               {"Prepare", &TWeapon_Remote::sAnimPrepare, &TWeapon_Near::sAnimPrepare},
               {"FowardPrepare", &TWeapon_Remote::sAnimPrepareFoward, &TWeapon_Near::sAnimPrepareFoward},
               {"BackPrepare", &TWeapon_Remote::sAnimPrepareBack, &TWeapon_Near::sAnimPrepareBack},
               {"Cumulate", &TWeapon_Remote::sAnimCumulate, &TWeapon_Near::sAnimCumulate},
               {"FowardCumulate", &TWeapon_Remote::sAnimCumulateFoward, &TWeapon_Near::sAnimCumulateFoward},
               {"BackCumulate", &TWeapon_Remote::sAnimCumulateBack, &TWeapon_Near::sAnimCumulateBack}};
  for (const auto& clip : clips) {
    if (clip.state != sState) continue;
    // A null pointer means that this kind has no clip for the state. The search then runs on to
    // the empty text at the end, as for "Skill" with a gun.
    if (RemoteCfg && clip.gun) return std::string(RemoteCfg.Get()->*clip.gun);
    if (NearCfg && clip.melee) return std::string(NearCfg.Get()->*clip.melee);
  }
  return "";
}

std::vector<int> WeaponData::GetAddSkills() const { return CellNumbers(GunText(&TWeapon_Remote::sAddSkills), '|'); }

std::string WeaponData::GetWeaponAIExtraParamsByType(WeaponAttackAIType aiType) const {
  const auto params = CDTMgr::SpliteStrToString(
      EitherText(&TWeapon_Remote::sWeaponAttackAIExtraParam, &TWeapon_Near::sWeaponAttackAIExtraParam), '|');
  // The value of the enum is the position in the cell: AttackAI_Auto_Collider is 2, so
  // "0|0|4000001" gives "4000001". Reordering WeaponAttackAIType would make existing rows mean
  // something else. A cell with too few entries gives an empty text.
  return std::size_t(aiType) < params.size() ? params[std::size_t(aiType)] : "";
}
