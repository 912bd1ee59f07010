// The tables over the config sheets: lookups by key, values derived from cells, draws by weight. Every lookup reads the
// blob that is loaded at that moment; what a table derives from it is made anew by its Reset.
#pragma once

#include <climits>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "config/curve_group.h"
#include "config/data_table_mgr.h"
#include "platform/fixed.h"
#include "platform/text.h"

class Entity;
struct TItemInfo;

class CDataTableBase {
 public:
  virtual ~CDataTableBase() = default;
  virtual void Reset() {}
};

void LogMissingSheet(const char* error, const TextArg& key);

// A sheet whose rows are found by its key. The error is what is logged when the blob lacks the sheet.
template <class T>
class ConfigTable : public CDataTableBase {
 public:
  explicit ConfigTable(const char* error) : error(error) {}

  Row<T> GetItemByID(int id) const {
    const Row<T> row = DataTableMgr::Instance().Find<T>(id);
    if (!row && GetAllItems().Absent()) LogMissingSheet(error, id);
    return row;
  }
  Sheet<T> GetAllItems(int = 0) const {
    const TAllGameCfg* config = DataTableMgr::Instance().AllGameCfg();
    Sheet<T> rows;
    // All sheets are alike but for the type of their rows.
    if (config) rows = reinterpret_cast<const Sheet<T>*>(config)[sheetOf<T>];
    return rows;
  }

 protected:
  template <class Test>
  Row<T> First(Test test) const {
    for (const T& row : GetAllItems()) {
      if (test(row)) return &row;
    }
    return nullptr;
  }
  template <class Test>
  std::vector<Row<T>> All(Test test) const {
    std::vector<Row<T>> found;
    for (const T& row : GetAllItems()) {
      if (test(row)) found.push_back(&row);
    }
    return found;
  }
  const char* const error;
};

// Tables that only look up.
#define LOOKUP(table, record, error)   \
  struct table : ConfigTable<record> { \
    table() : ConfigTable(error) {}    \
  };
LOOKUP(CDT_Advertising, TAdvertising_table, "CDT_Advertising GetItemByID Error ")
LOOKUP(CDT_Box_SilverBox, TBox_SilverBox, "TBox_SilverBox GetItemByID Error ")
LOOKUP(CDT_Box_SilverNormalBox, TBox_SilverNormalBox, "CDT_Box_SilverNormalBox GetItemByID Error ")
LOOKUP(CDT_Box_Bag, TBox_Bag, "CDT_Box_Bag GetItemByID Error ")
LOOKUP(CDT_BoxItem, TBoxItem, "CDT_BoxItem GetItemByID Error ")
LOOKUP(CDT_Buff_Alone, TBuff_alone, "TBuff_alone GetItemByID Error ")
LOOKUP(CDT_Character_Strengthen, TCharacter_Strengthen, "TCharacter_Strengthen GetItemByID Error ")
LOOKUP(CDT_Drop_Drop, TDrop_Drop, "CDT_Drop_Drop GetItemByID Error ")
LOOKUP(CDT_Drop_Gold, TDrop_Gold, "CDT_Drop_Gold GetItemByID Error ")
LOOKUP(CDT_EquipAtlas, TEquipAtlas, "CDT_EquipAtlas GetItemByID Error ")
LOOKUP(CDT_Exp_Exp, TExp_exp, "CDT_Exp_Exp GetItemByID Error ")
LOOKUP(CDT_Global, TGlobal, "CDT_Global GetItemByID Error ")
LOOKUP(CDT_Goods_Food_Rows, TGoods_Food, "CDT_Goods_Food GetItemByID Error ")
LOOKUP(CDT_Hero_Intro, THero_Intro, "CDT_Hero_Intro GetItemByID Error ")
LOOKUP(CDT_Item, TItem, "CDT_Item GetItemByID Error ")
LOOKUP(CDT_Mode_Reward_Chief, TMode_Reward_Chief, "CDT_Mode_Reward_Chief GetItemByID Error ")
LOOKUP(CDT_Mode_Reward_Dust, TMode_Reward_Dust, "CDT_Mode_Reward_Dust GetItemByID Error ")
LOOKUP(CDT_Mode_Reward_Gold, TMode_Reward_Gold, "CDT_Mode_Reward_Gold GetItemByID Error ")
LOOKUP(CDT_NPC, TNPC, "CDT_NPC GetItemByID Error  iID  = ")
LOOKUP(CDT_NPCDialog, TNPCDialog, "CDT_NPCDialog GetItemByID Error  iID  = ")
LOOKUP(CDT_Pasture, TPasture, "CDT_Pasture GetItemByID Error  level = ")
LOOKUP(CDT_Preload_Load, TPreload_load, "CDT_Preload_Load GetItemByID Error ")
LOOKUP(CDT_Relique_Draw, TRelique_Draw, "CDT_Relique_Draw GetItemByID Error ")
LOOKUP(CDT_Relique_Relique, TRelique_Relique, "CDT_Relique_Relique GetItemByID Error ")
LOOKUP(CDT_Relique_Suit, TRelique_Suit, "CDT_Relique_Suit GetItemByID Error ")
LOOKUP(CDT_Relique_Tab, TRelique_Tab, "CDT_Relique_Tab GetItemByID Error ")
LOOKUP(CDT_Room_Eventangelskill, TRoom_eventangelskill, "CDT_Room_Eventangelskill GetItemByID Error ")
LOOKUP(CDT_Room_Eventdemontext2skill, TRoom_eventdemontext2skill, "CDT_Room_Eventdemontext2skill GetItemByID Error ")
LOOKUP(CDT_Room_Eventgameturn, TRoom_eventgameturn, "CDT_Room_Eventgameturn GetItemByID Error ")
LOOKUP(CDT_Room_Room, TRoom_room, "CDT_Room_Room GetItemByID Error ")
LOOKUP(CDT_Skill_Alone, TSkill_alone, "CDT_Skill_Alone GetItemByID Error ")
LOOKUP(CDT_Skill_Dropin, TSkill_dropin, "CDT_Skill_Dropin GetItemByID Error ")
LOOKUP(CDT_Skill_Greedyskill, TSkill_greedyskill, "CDT_Skill_Greedyskill GetItemByID Error ")
LOOKUP(CDT_Skill_Skill, TSkill_skill, "CDT_Skill_Skill GetItemByID Error ")
LOOKUP(CDT_Skill_Slotfirst, TSkill_slotfirst, "CDT_Skill_Slotfirst GetItemByID Error ")
LOOKUP(CDT_Skill_Super, TSkill_super, "CDT_Skill_Super GetItemByID Error ")
LOOKUP(CDT_Soldier_Slave, TSoldier_slave, "CDT_Soldier_Slave GetItemByID Error ")
LOOKUP(CDT_Soldier_Soldier, TSoldier_soldier, "CDT_Soldier_Soldier GetItemByID Error ")
LOOKUP(CDT_Sound_Sound, TSound_sound, "CDT_Sound_Sound GetItemByID Error ")
LOOKUP(CDT_Stage_Multi_Mode, TStage_Multi_Mode, "CDT_Stage_Multi_Mode GetItemByID Error ")
LOOKUP(CDT_StepText, TStepText, "CDT_StepText GetItemByID Error ")
LOOKUP(CDT_SystemLock, TSystemLock, "CDT_SystemLock GetItemByID Error ")
#undef LOOKUP

// --- constants and texts

struct CDT_Config_Config : ConfigTable<TConfig_config> {
  CDT_Config_Config() : ConfigTable("CDT_Config_Config GetItemByID Error ") {}
  template <class T>
  T GetValue(int id) const;  // int or float; 0 without a row, a Failure for a value that is no number
  static int GetDemonMin();
  static int GetDemonPerHit();
  static float GetEquipDropMaxRate();
  static int GetModeLevelKey();
  static int GetTrapHitBase();
};

struct CDT_Attibute : ConfigTable<TAttribute> {
  CDT_Attibute() : ConfigTable("CDT_Attibute GetItemByID Error  iID  = ") {}
  int GetAttrIDByName(std::string_view name) const;  // 0 for an unknown one
  std::string GetAttrNameByID(int id) const;
};

// --- curves and formulas

struct CDT_Curve_Curve : ConfigTable<TCurve_curve> {
  CDT_Curve_Curve() : ConfigTable("CDT_Curve_Curve GetItemByID Error ") {}
  const CurveGroup& GetCurve(int id);  // any thread; built once for the life of the process
  const CurveGroup& GetSin() { return GetCurve(200002); }

 private:
  std::mutex lock;
  std::map<int, CurveGroup> _curveDic;
};

struct CDT_Fx_Fx : ConfigTable<TFx_fx> {
  CDT_Fx_Fx() : ConfigTable("CDT_Fx_Fx GetItemByID Error ") {}
  std::string GetFxPath(int fxId) const { return GetFxPath(GetItemByID(fxId)); }
  std::string GetFxPath(Row<TFx_fx> item) const;
  void ResetFxPath(Row<TFx_fx> item, std::string fxPath);  // until the next load

 private:
  std::map<const TFx_fx*, std::string> replaced;
};

// --- levels

struct CDT_Stage_Level_Chapte1r : ConfigTable<TStage_Level_chapter1> {
  CDT_Stage_Level_Chapte1r() : ConfigTable("TStage_Level_chapter1 GetItemByID Error ") {}
  int Max_Level = 0;  // levels of a run
  void Reset() override;
};

struct Stage_LevelDataOne {
  std::vector<std::string> Attriutes, MapAttriutes;
  int64_t StandardDefence = 100;
  std::vector<std::string> RoomIds, RoomIds1;
  int GoldAdd = 10, GoldAddFirst = 10, ExpAdd = 0, ExpAddFirst = 10;  // what a level that does not exist answers
  std::string DropString;
  int CatchTime = 0, MonsLv = 0;
  const std::vector<std::string>& GetRoomIds(int count) const {
    return count == 0 && !RoomIds1.empty() ? RoomIds1 : RoomIds;
  }
};
struct Stage_LevelData {
  int Stage = 0;
  std::vector<Stage_LevelDataOne> mList;  // level 1 first
  int Count() const { return int(mList.size()); }
  const Stage_LevelDataOne& Level(int level) const;
};

class CDT_Stage_Level_ChapterMgr : public CDataTableBase {
 public:
  void Reset() override;
  Row<TStage_Level_chapter1> GetItemByID(int nID) const;
  const Stage_LevelData& GetStageLevel(int stage) const;  // a Failure for a chapter that does not exist
  int GetStageLevel_MaxLevel(int stage) const { return GetStageLevel(stage).Count(); }
  const auto& GetStageLevel_Attributes(int stage, int level) const {
    return GetStageLevel(stage).Level(level).Attriutes;
  }
  const auto& GetStageLevel_MapAttributes(int stage, int level) const {
    return GetStageLevel(stage).Level(level).MapAttriutes;
  }
  int64_t GetStageLevel_Defence(int stage, int level) const {
    return GetStageLevel(stage).Level(level).StandardDefence;
  }
  int GetStageLevel_GoldAdd(int stage, int level) const { return GetStageLevel(stage).Level(level).GoldAdd; }
  int GetStageLevel_GoldAddFirst(int stage, int level) const { return GetStageLevel(stage).Level(level).GoldAddFirst; }
  int GetStageLevel_ExpAdd(int stage, int level) const { return GetStageLevel(stage).Level(level).ExpAdd; }
  int GetStageLevel_ExpFirst(int stage, int level) const { return GetStageLevel(stage).Level(level).ExpAddFirst; }
  std::string GetStageLevel_DropString(int stage, int level) const {
    return GetStageLevel(stage).Level(level).DropString;
  }
  std::string GetDropString(int stage, int level) const { return GetStageLevel_DropString(stage, level); }
  int GetStageLevel_CatchTime(int stage, int level) const { return GetStageLevel(stage).Level(level).CatchTime; }
  int GetStageLevel_MonsLv(int stage, int level) const { return GetStageLevel(stage).Level(level).MonsLv; }
  std::vector<std::string> GetStageLevel_RoomIds(int stage, int level, int count) const;

 private:
  std::vector<Stage_LevelData> list;  // index 0 is an empty chapter
};

struct CDT_Stage_Level_StageChapter : ConfigTable<TStage_Level_stagechapter> {
  CDT_Stage_Level_StageChapter() : ConfigTable("CDT_Stage_Level_StageChapter GetItemByID Error ") {}
  void Reset() override { maxChapter = 1; }
  int GetMaxChapter() const { return maxChapter; }
  int GetMaxChapter_Hero() const { return maxChapter; }
  int GetStageMaxLevel(int chapter) const;
  int GetAllStageMaxLevel(int chapterId);  // of the chapters up to this one; the first answer is kept
  bool IsMaxLevel(int chapterId, int roomid) const { return roomid >= GetStageMaxLevel(chapterId); }
  Row<TStage_Level_stagechapter> GetBeanByChapter(int chapter) const { return GetItemByID(chapter + 100); }
  int GetTiledID(int chapter) const { return GetBeanByChapter(chapter)->iTiledID; }
  bool IsRoundRoom(int chapter) const { return GetBeanByChapter(chapter)->iGameType == 1; }
  std::string GetChapterFullName(int stageid) const;
  std::vector<std::string> GetStageLevelAttributes(int stage, int layer) const;
  std::vector<std::string> GetStageLevelMapAttributes(int stage, int layer) const;
  int64_t GetStageLevelStandardDefence(int stage, int layer) const;

 private:
  int maxChapter = 0;
  std::map<int, int> mMaxLayers;
};

struct CDT_Stage_Monster : ConfigTable<TStage_Monster> {
  CDT_Stage_Monster() : ConfigTable("CDT_Stage_Monster GetItemByID Error ") {}
  int GetMonsterIdByPitId(int PitId, int themeID) const;  // draws; 0 for no monster
};

struct ActivityData {
  int activityid = 0, maxLayer = 0;
  std::string stagelevel;
  std::string GetID(int id) const { return Format("{0}{1:D3}", stagelevel, id); }
};
class CDT_Stage_Multi_Mode_Level : public CDataTableBase {
 public:
  Row<TStage_Multi_Mode_Level> GetItemByID(std::string_view id) const;
  Sheet<TStage_Multi_Mode_Level> GetAllItems() const { return DataTableMgr::Instance().GetAllStage_Multi_Mode_Level(); }
  int GetMaxLayer(int activityid);  // counted once; 0 for an unknown mode

 private:
  std::map<int, ActivityData> mList;
};

class CDT_Mode_Intensify_Power : public CDataTableBase {
 public:
  Row<TCharacter_Strengthen> GetItemIntensify(int id) const {
    return DataTableMgr::Instance().Find<TCharacter_Strengthen>(id);
  }
};

struct CDT_Multi_Mode_DropSkill : ConfigTable<TMulti_Mode_DropSkill> {
  CDT_Multi_Mode_DropSkill() : ConfigTable("CDT_Multi_Mode_DropSkill GetItemByID Error ") {}
  void Reset() override;
  std::map<int, int> _hero_RandomPoolMax;
};

// --- weapons, equipment

struct CDT_Weapon_Weapon : ConfigTable<TWeapon_weapon> {
  CDT_Weapon_Weapon() : ConfigTable("CDT_Weapon_Weapon GetItemByID Error ") {}
  // Flags of a bullet. The data rely on how values outside of them read.
  static bool bThroughWall(const TWeapon_weapon& row) { return Rest(row, 4) > 1; }
  static bool bThroughInsideWall(const TWeapon_weapon& row) { return Rest(row, 2) > 7; }
  static bool bCache(const TWeapon_weapon& row) { return Rest(row, 5) > 0; }
  static bool bThroughEntity(const TWeapon_weapon& row) { return Rest(row, 3) > 3 || Rest(row, 5, true) > 0; }
  static bool bMoreHitp(const TWeapon_weapon& row) { return Rest(row, 1) > 15; }
  static bool bIgnoreSheild(const TWeapon_weapon& row) { return row.iBallistic < 0 || Rest(row, 0) > 31; }
  static FP GetProtectTime(const TWeapon_weapon& row) { return FP(row.iCreateProtectTime) / 1000; }

 private:
  static int Rest(const TWeapon_weapon& row, int flags, bool withoutFour = false);
};

// A weapon id without a row is an error each time.
template <class T>
struct WeaponTable : ConfigTable<T> {
  using ConfigTable<T>::ConfigTable;
  Row<T> GetItemByID(int nId) const {
    const Row<T> row = DataTableMgr::Instance().Find<T>(nId);
    if (!row) LogMissingSheet(this->error, nId);
    return row;
  }
};
struct CDT_Weapon_Near : WeaponTable<TWeapon_Near> {
  CDT_Weapon_Near() : WeaponTable("CDT_Weapon_Near GetItemByID Error ") {}
};
struct CDT_Weapon_Remote : WeaponTable<TWeapon_Remote> {
  CDT_Weapon_Remote() : WeaponTable("CDT_Weapon_Remote GetItemByID Error ") {}
};

struct CDT_Equip : ConfigTable<TEquip> {
  CDT_Equip() : ConfigTable("CDT_Equip GetItemByID Error ") {}
  void Reset() override;
  const std::vector<int>* GetQuality(int quality) const;  // none when no row has it

 private:
  std::map<int, std::vector<int>> mQualities;
  std::vector<int> mEquipExps;
};
struct CDT_EquipPrefix : CDataTableBase {
  Row<TEquipPrefix> GetItemByID(std::string_view id) const;
};
struct CDT_EquipAtlasAttribute : ConfigTable<TEquipAtlasAttribute> {
  CDT_EquipAtlasAttribute() : ConfigTable("CDT_EquipAtlasAttribute GetItemByID Error ") {}
  auto GetEquipAtlasAttributeByAtlasID(int atlasID) const {
    return All([&](const auto& row) { return row.iEquipAtlasID == atlasID; });
  }
};

// --- characters

struct CDT_Character_Char : ConfigTable<TCharacter_Char> {
  CDT_Character_Char() : ConfigTable("CDT_Character_Char GetItemByID Error ") {}
  static inline std::atomic<int> RemovedRoleID = 0;  // the first hero that the player did not choose
  auto GetAllHeros() const {
    return All([](const auto& row) { return row.iTypeID == 1 && row.iID != RemovedRoleID; });
  }
  std::map<int, int> GetAllStrengthen(int roleID) const;  // by level
  int GetStrengthenID(int nRoleID, int level) const;
};
struct CDT_Character_Baby : CDataTableBase {
  Row<TCharacter_Baby> GetItemByID(std::string_view id) const;
};
struct CDT_Character_Fighting : ConfigTable<TCharacter_Fighting> {
  CDT_Character_Fighting() : ConfigTable("CDT_Character_Fighting GetItemByID Error ") {}
  void Reset() override;
  std::map<std::string, float, std::less<>> DicFightingWeight;
};
struct CDT_Character_Level : ConfigTable<TCharacter_Level> {
  CDT_Character_Level() : ConfigTable("CDT_Character_Level GetItemByID Error ") {}
  void Reset() override;
  int GetExp(int level) const;
  int GetMaxLevel() const { return maxLevel; }

 private:
  int maxLevel = 0;
};
struct CDT_Character_Skin : ConfigTable<TCharacter_Skin> {
  CDT_Character_Skin() : ConfigTable("CDT_Character_Skin GetItemByID Error ") {}
  Row<TCharacter_Skin> GetDataByHeroID(int heroID) const {
    return First([&](const auto& row) { return row.iHeroId == heroID; });
  }
};
struct CDT_Soldier_Collect : ConfigTable<TSoldier_collect> {
  CDT_Soldier_Collect() : ConfigTable("CDT_Soldier_Collect GetItemByID Error ") {}
  Row<TSoldier_collect> GetBeanByProgress(int progress) const {
    return First([&](const auto& row) { return row.iProgress == progress; });
  }
};

// --- skills

struct CDT_Skill_Monster : ConfigTable<TSkill_monster> {
  CDT_Skill_Monster() : ConfigTable("CDT_Skill_monster GetItemByID Error ") {}
  Row<TSkill_monster> GetSkillByID(int id) const { return GetItemByID(id); }
};
struct CDT_Skill_Slotin : ConfigTable<TSkill_slotin> {
  CDT_Skill_Slotin() : ConfigTable("CDT_Skill_Slotin GetItemByID Error ") {}
  std::vector<int> GetSkillsByStage(int stage) const;
  bool is_have_same_skill(const std::vector<int>& list, int skillid) const;  // the same to the eye
  static bool IsWeaponSkillID(int id) { return (id >= 1000031 && id <= 1000033) || id == 1000036; }
};

// --- items, shops, boxes

struct CDT_SaleItem : CDataTableBase {
  Row<TSaleItem> GetDataById(int id) const { return DataTableMgr::Instance().Find<TSaleItem>(id); }
  Sheet<TSaleItem> GetAllData() const { return DataTableMgr::Instance().GetAllSaleItem(); }
};
struct CDT_PktItem : ConfigTable<TPktItem> {  // the key is the packet, which has several rows
  CDT_PktItem() : ConfigTable("CDT_PktItem GetItemByID Error ") {}
  std::vector<Row<TPktItem>> GetAllItemsByID(int id) const;
};

class CDT_Box_ChapterBox : public ConfigTable<TBox_ChapterBox> {
 public:
  struct ChapterReward {
    int type, itemID, count;
  };
  CDT_Box_ChapterBox() : ConfigTable("CDT_Box_ChapterBox GetItemByID Error ") {}
  void Reset() override;
  void InitMaxID();
  int GetOpenCount(int currentlayer, int openedcount);
  std::vector<ChapterReward> GetRewards(int id) const;
  std::vector<Row<TBox_ChapterBox>> GetCurrentList() const;
  Row<TBox_ChapterBox> GetNext(int id) const { return GetItemByID(id + 1); }
  int GetNextLevel(int id) const {
    const auto row = GetItemByID(id);
    return row ? row->iChapter : INT_MAX;
  }
  int GetNextStage(int id) const {
    const auto row = GetNext(id);
    return row ? row->iChapter % 100 : 0;
  }
  int GetNextLayer(int id) const {
    const auto row = GetNext(id);
    return row ? row->iLayer : 0;
  }

 private:
  int mMaxID = 0;  // boxes are numbered from 1 without gaps
};

// One change of an attribute, written as "Attack + 10" or "CritRate% - 12.5".
struct GoodData {
  std::string goodType;  // with its percent sign
  int64_t value = 0;     // of a percentage in hundredths of a percent
  bool percent = false;
  std::string GetSymbolString() const { return value < 0 ? "-" : "+"; }
  std::string ToString() const { return Format("GoodData:{0} {1}", goodType, value); }
};
struct GoodShowData {
  std::string goodType, iconname, symbol, value;
  std::string ToString() const { return Format("{0} {1} {2}", goodType, symbol, value); }
};
struct CDT_Goods_Goods : ConfigTable<TGoods_Goods> {
  CDT_Goods_Goods() : ConfigTable("CDT_Goods_Goods GetItemByID Error ") {}
  static int GetSymbol(std::string_view s) { return s == "+" ? 1 : s == "-" ? -1 : 0; }
  static GoodData GetGoodData(std::string_view text);
  static void GetAttribute(Entity& entity, const GoodData& data);
  static void GetAttribute(Entity& entity, std::string_view text) { GetAttribute(entity, GetGoodData(text)); }
  static GoodShowData GetGoodShowData(const GoodData& data);
  static GoodShowData GetGoodShowData(std::string_view text) { return GetGoodShowData(GetGoodData(text)); }
};
struct CDT_Goods_Food : CDT_Goods_Food_Rows {
  static int GetSymbol(std::string_view s) { return CDT_Goods_Goods::GetSymbol(s); }
  static void GetAttribute(Entity& entity, const GoodData& data) { CDT_Goods_Goods::GetAttribute(entity, data); }
  static void GetAttribute(Entity& entity, std::string_view text) { CDT_Goods_Goods::GetAttribute(entity, text); }
  static void GetGoods(Entity& entity, const TGoods_Food& food);
};
struct CDT_Goods_Water : CDataTableBase {
  Row<TGoods_Water> GetItemByID(std::string_view id) const;
  Sheet<TGoods_Water> GetAllItems() const { return DataTableMgr::Instance().GetAllGoods_Water(); }
};

// --- home

struct CDT_Farm : ConfigTable<TFarm> {
  CDT_Farm() : ConfigTable("CDT_Farm GetItemByID Error ") {}
  void Reset() override {
    if (!GetAllItems().Absent()) MaxFarmCount = int(GetAllItems().size());
  }
  int MaxFarmCount = 18;
};
struct CDT_FarmItem : ConfigTable<TFarmItem> {
  CDT_FarmItem() : ConfigTable("CDT_FarmItem GetItemByID Error ") {}
  static int GetIndexByState(const TFarmItem& item, int state);
  static std::string GetNameByState(const TFarmItem& item, int state);
  static std::string GetIconByState(const TFarmItem& item, int state);
};
struct CDT_PastureItem : ConfigTable<TPastureItem> {
  CDT_PastureItem() : ConfigTable("CDT_PastureItem GetItemByID Error ") {}
  bool GetIndexByAnimalID(int characterId, int& index) const;
};
struct CDT_Warehouse : ConfigTable<TWarehouse> {
  CDT_Warehouse() : ConfigTable("CDT_Warehouse GetItemByID Error ") {}
  void Reset() override {
    if (!GetAllItems().Absent()) MaxLevel = int(GetAllItems().size());
  }
  int MaxLevel = 3;
};
struct CDT_Workshop : ConfigTable<TWorkshop> {
  CDT_Workshop() : ConfigTable("CDT_Workshop GetItemByID Error ") {}
  Row<TWorkshop> GetItemByID(int type, int level) const;
  Sheet<TWorkshop> GetAllItems() const { return ConfigTable::GetAllItems(); }
  std::vector<Row<TWorkshop>> GetAllItems(int type) const {
    return All([&](const auto& row) { return row.IType == type; });
  }
};

enum class FormulaFactoryType { None = -1, WorkShop = 0, Weapon = 1, Kitchen = 2, Max = 3 };
class CDT_Formula {
 public:
  static CDT_Formula& Instance();
  void Reset();
  Row<TFormula> GetItemByID(int id) const;
  const std::vector<Row<TFormula>>* GetFormulas(FormulaFactoryType type, int factoryLv);  // none for an unknown kind

 private:
  CDT_Formula() { Reset(); }
  std::map<FormulaFactoryType, std::vector<Row<TFormula>>> m_formulaDic;
  std::map<std::pair<FormulaFactoryType, int>, std::vector<Row<TFormula>>> m_formulaDetailsDic;
};

// --- achievements: a sheet that is missing is an error here even for whoever wants all of it

struct CDT_Museum : ConfigTable<TMuseum> {
  CDT_Museum() : ConfigTable("CDT_Museum GetIdMuseum Error ") {}
  Row<TMuseum> GetIdMuseum(int ID) const { return GetItemByID(ID); }
  Sheet<TMuseum> GetAllMuseum() const;
};
struct CDT_AchiType : CDataTableBase {
  Sheet<TAchiType> GetAllBy() const;
};
struct CDT_Cup : ConfigTable<TCup> {
  CDT_Cup() : ConfigTable("CDT_Cup GetItemByID Error ") {}
  Sheet<TCup> GetAllItems() const;
};
struct CDT_HonorValue : ConfigTable<THonorValue> {
  CDT_HonorValue() : ConfigTable("CDT_HonorValue GetItemByID Error ") {}
  Sheet<THonorValue> GetAllItems() const;
};

// --- activities

using FundAwards = std::map<int, std::vector<Ref<TItemInfo>>>;
class CDT_GrowFund : public CDataTableBase {
 public:
  void Reset() override;
  FundAwards fundAwardsDic, freeAwardsDic;  // by level; by tab
  std::map<int, int> Tab_MinLevel;
  Sheet<TActivity_GrowFund> GetAllItems() const { return DataTableMgr::Instance().GetAll_GrowFund(); }
  Row<TActivity_GrowFund> GetItemByID(int id) const { return DataTableMgr::Instance().Find<TActivity_GrowFund>(id); }
  Row<TActivity_GrowFund> GetItemByLevel(int level) const;
  std::vector<Row<TActivity_GrowFund>> GetAllItemsByTab(int tab) const;
  Row<TActivity_GrowFund> GetItemByIndex(int index) const;
  Row<TActivity_GrowFund> GetItemByIndex(int tab, int index) const;
  int GetTabByLevel(int level) const;
  std::vector<int> GetAllAawrdList(int level) const;
};
class CDT_DailyFund : public CDataTableBase {
 public:
  void Reset() override;
  FundAwards fundAwardsDic;  // by day
  Sheet<TActivity_DailyFund> GetAllItems() const { return DataTableMgr::Instance().GetAllDailyFund(); }
  Row<TActivity_DailyFund> GetItemByID(int id) const { return DataTableMgr::Instance().Find<TActivity_DailyFund>(id); }
  Row<TActivity_DailyFund> GetItemByDay(int day) const;
  Row<TActivity_DailyFund> GetItemByIndex(int index) const;
  std::vector<int> GetAllAawrdList(int day) const;
};
struct CDT_Activity_SignSevenDay {
  static CDT_Activity_SignSevenDay& Instance();
  Row<TActivity_Sign> GetSignDataByDay(int day) const;
};

// --- rooms and their events

class CDT_RoomRelation : public ConfigTable<TRoomRelation> {
 public:
  CDT_RoomRelation() : ConfigTable("CDT_Relation GetItemByID Error ") {}
  Row<TRoomRelation> GetItemByRoomName(std::string_view sName) const;
  auto GetMapRooms(int mapID) const {
    return All([&](const auto& row) { return row.iMapID == mapID; });
  }
};

struct WeightData {
  int EventID, Weight;
};
struct WeightDataWithHeroID : WeightData {
  int HeroID;
};

class CDT_Event_Custom_Angel : public ConfigTable<TEvent_Custom_Angel> {
 public:
  CDT_Event_Custom_Angel() : ConfigTable("CDT_Event_Custom_Angel GetItemByID Error ") {}
  void Reset() override;
  // One row for each booth that gets one. The list is the table's own: the next draw fills it anew.
  const std::vector<Row<TEvent_Custom_Angel>>& RandOneBeanFromPool(int boothNum, int teamNum);

 private:
  std::vector<Row<TEvent_Custom_Angel>> _RandomList;
  int MaxTypeID = 0;
};
class CDT_Event_Custom_Demon : public ConfigTable<TEvent_Custom_Demon> {
 public:
  CDT_Event_Custom_Demon() : ConfigTable("CDT_Event_Custom_Demon GetItemByID Error ") {}
  void Reset() override;
  int GetItemCount() const { return int(GetAllItems().size()); }
  std::map<int, std::vector<WeightDataWithHeroID>> mPoolDic;
};
struct CDT_Event_Custom_Task : ConfigTable<TEvent_Custom_Task> {
  CDT_Event_Custom_Task() : ConfigTable("CDT_Event_Custom_Task GetItemByID Error ") {}
  Row<TEvent_Custom_Task> RandomItem() const;
};
struct CDT_Event_Custom_Turn : ConfigTable<TEvent_Custom_Turn> {
  CDT_Event_Custom_Turn() : ConfigTable("CDT_Event_Custom_Turn GetItemByID Error ") {}
  Row<TEvent_Custom_Turn> FindItemByMapEntityID(int mapEntityID) const;
};
enum class NPCEventID {  // one for each kind of room object, 10721 to 10726
  eType10721 = 2001,
  eType10722,
  eType10723,
  eType10724,
  eType10725,
  eType10726
};
struct CDT_Event_Custom : ConfigTable<TEvent_Custom> {
  CDT_Event_Custom() : ConfigTable("CDT_Event_Custom GetItemByID Error ") {}
  using ConfigTable::GetItemByID;
  Row<TEvent_Custom> GetItemByID(int npcID, int lv) const;
};
struct CDT_Npc2002Reward : ConfigTable<TNpc2002Reward> {
  CDT_Npc2002Reward() : ConfigTable("CDT_Npc2002Reward GetItemByID Error ") {}
  using ConfigTable::GetItemByID;
  Row<TNpc2002Reward> GetItemByID(int npcLv, int weaponID) const;
};
struct CDT_Event_Body : ConfigTable<TEvent_Body> {
  CDT_Event_Body() : ConfigTable("CDT_Event_Body GetItemByID Error ") {}
  Row<TEvent_Body> GetCfgByLevelAndHeroID(int level, int heroID, int chapID) const;
};

// --- dialogs, NPCs, tasks

class CDT_BossDialog : public ConfigTable<TBossDialog> {
 public:
  CDT_BossDialog() : ConfigTable("CDT_BossDialog GetItemByID Error ") {}
  void Reset() override;
  const std::vector<Row<TBossDialog>>* GetDialogListByRoomID(int roomID) const;  // none for a room without lines
  int GetItemCount() const { return int(GetAllItems().size()); }

 private:
  std::map<int, std::vector<Row<TBossDialog>>> mPoolDic;
};
struct CDT_DialogLihui : ConfigTable<TDialogLihui> {
  CDT_DialogLihui() : ConfigTable("CDT_DialogLihui GetItemByID Error ") {}
  Row<TDialogLihui> GetLihui(int heroID, int index) const {
    return First([&](const auto& row) { return row.iHeroID == heroID && row.iPicIndex == index; });
  }
};
enum class NPCAIType { None, Patrol, Yell };  // the values of an NPC's iAIType
class CDT_NPCLevel : public ConfigTable<TNPCLevel> {
 public:
  CDT_NPCLevel() : ConfigTable("CDT_NPCLevel GetItemByID Error ") {}
  void Reset() override;
  Row<TNPCLevel> GetItemByNpcIDAndLv(int npcID, int lv) const;
  int GetMaxLevel(int npcID) const;

 private:
  std::map<int, int> npcMaxLevel;
};
struct CDT_NPC2005 : CDataTableBase {
  Row<TNPC2005> GetDataByLevel(int level) const { return DataTableMgr::Instance().Find<TNPC2005>(level); }
  Sheet<TNPC2005> GetAllData() const { return DataTableMgr::Instance().GetAllNPC2005(); }
};
struct CDT_TaskInfo : ConfigTable<TTaskInfo> {  // several rows may share a task
  CDT_TaskInfo() : ConfigTable("CDT_TaskInfo GetItemByID Error ") {}
  auto GetItemsByID(int taskID) const {
    return All([&](const auto& row) { return row.iTaskId == taskID; });
  }
};
struct CDT_TaskDesire : ConfigTable<TTaskDesire> {
  CDT_TaskDesire() : ConfigTable("CDT_TaskDesire GetItemByID Error ") {}
  Row<TTaskDesire> GetDesire(int desireId) const { return DataTableMgr::Instance().Find<TTaskDesire>(desireId); }
  auto GetDesireListByTaskID(int taskID) const {
    return All([&](const auto& row) { return row.iID == taskID; });
  }
};
struct CDT_Animal_Task : ConfigTable<TAnimalTask> {
  CDT_Animal_Task() : ConfigTable("CDT_Animal_Task GetItemByID Error ") {}
  Row<TAnimalTask> GetItemByEventID(int eventId) const;
};

// All tables.
class CDTMgr {
 public:
  static CDTMgr& Instance();
  void Reset();  // after each load. A table that fails is logged, the others go on

#define TABLE(field, type, order) type field;
#include "config/table_list.inc"

  // Cells with several values. An empty text has none; empty pieces count.
  static std::vector<std::string> SpliteStrToString(std::string_view str, char splitChar);
  static std::vector<std::string> SpliteSkillDataToString(std::string_view str, char splitChar) {
    return SpliteStrToString(str, splitChar);
  }
  static std::vector<int> SpliteStrToInt(std::string_view str, char splitChar);   // a Failure for what is no number
  static std::vector<FP> SpliteStrToFloat(std::string_view str, char splitChar);  // an empty piece is 0

 private:
  CDTMgr() = default;
};
