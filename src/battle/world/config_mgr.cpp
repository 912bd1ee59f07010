/*
 * Reads the data files of a battle and keeps them in memory: collision layers, clips, bodies,
 * active skills and level maps. CallAwake loads them all ahead, and later the getters only look
 * them up. GetAnimatorCfg and LoadTmxStr still load what they don't find, while GetColliderData
 * returns null. If a layer, clip or body file is damaged, the reader throws, and the function that
 * loads it reports the failure and goes on without that file.
 */
#include "battle/world/config_mgr.h"

#include "battle/entity/animator.h"
#include "battle/level/map_mgr.h"
#include "battle/skill/active_skill.h"
#include "config/tables.h"
#include "config/tables/characters.h"
#include "config/tables/levels.h"
#include "core/framework/resource_mgr.h"
#include "platform/engine/assets.h"
#include "platform/failure.h"

namespace {

// The figures whose clips are loaded at the start, by their config ids. GetAnimatorCfg() loads those of other figures
// when such a figure first appears.
constexpr int AnimIDs[] = {
    110009, 210001, 1001,   1101,   1002,   1003,   1004,   1005,   1006,   1007,   1008,   1009,   1010,   1011,
    2001,   2002,   2003,   2004,   2005,   2006,   2007,   3001,   3002,   3003,   3004,   3005,   3006,   100100,
    100101, 101102, 101106, 101107, 101407, 102109, 105101, 101103, 101104, 103101, 103102, 105105, 120003, 120001,
    110002, 110003, 110004, 120004, 120007, 120002, 130001, 130002, 130003, 130004, 130005, 130006, 110001, 110005,
    110006, 110007, 110008, 110010, 110012, 110013, 110014, 110017, 110018, 110019, 110020, 110024, 110025, 110026,
    110027, 110028, 120018, 120022, 120023, 120024, 130015, 130016, 130019, 130020, 140009, 120017, 150008, 120025,
    120026, 120027, 120028, 130021, 130022, 140013, 111004, 111002, 111003, 112002, 120006, 120008, 120005, 130007,
    130008, 130009, 130010, 140001, 140002, 140003, 140004, 140005, 140006, 140007, 140008, 140011, 150001, 150002,
    150003, 150004, 150007, 150010, 150011, 150012, 131022, 110021, 110022, 110023, 120019, 120020, 120021, 130017,
    130018, 140010, 150009, 110029, 110030, 110031, 120029, 120030, 120031, 130023, 130024, 140012, 150013, 151001,
    210002, 210003, 110011, 120009, 120010, 120011, 120012, 120013, 150005, 150006, 130011, 130012, 160001, 160002,
    210004, 210005, 210006, 211001, 211004, 211005, 211006, 110015, 110016, 120014, 120015, 120016, 130013, 130014,
    10900,  10901,  10902,  10903,  10904,  10905};

// The active skills of all heroes.
constexpr int SkillIDs[] = {10011, 10021, 10031, 10041, 10051, 10061, 10071, 20071, 10081, 20081, 10091,
                            20091, 10101, 20101, 20111, 10111, 20011, 20021, 20031, 20041, 20051, 20061};

// Reads the numbers of a data file one after the other. They are little-endian.
class FileReader {
 public:
  explicit FileReader(std::string bytes) : bytes(std::move(bytes)) {}
  int32_t Int() { return int32_t(Number(4)); }
  int64_t Long() { return int64_t(Number(8)); }

 private:
  uint64_t Number(std::size_t size) {
    // The position never passes the end, so this subtraction can't wrap around. The check comes
    // before the first byte is read, so a short file throws and nothing is read beyond it.
    if (bytes.size() - position < size) throw Failure("a battle data file is too short");
    uint64_t number = 0;
    // The bytes 10 27 00 00 (hex) give 16 + 39 * 256 = 10000. Without the cast to uint8_t, a char
    // above 7F could be negative and would set all higher bits.
    for (std::size_t i = 0; i < size; ++i) number |= uint64_t(uint8_t(bytes[position++])) << (8 * i);
    return number;
  }
  const std::string bytes;
  std::size_t position = 0;
};

}  // namespace

ConfigMgr& ConfigMgr::Get() {
  static const Ref<ConfigMgr> instance = Make<ConfigMgr>();
  return *instance;
}

void ConfigMgr::CallAwake() {
  LoadLayers();
  for (const int id : AnimIDs) {
    // A figure without clips gets no entry, so GetAnimatorCfg tries its file again when it is
    // asked.
    if (auto clips = LoadAnimatorCfg(id)) animationClips.emplace(id, std::move(clips));
  }
  LoadBodies();
  activeSkills.clear();
  for (const int id : SkillIDs) {
    if (auto skill = SkillCfgOne::Load(id)) activeSkills.push_back(std::move(skill));
  }
  LoadLevelMaps();
}

void ConfigMgr::LoadLayers() {
  const auto file = ResourceMgr::LoadTextBytes(CollisionCfgPath);
  if (!file) return;
  try {
    // The assignment comes after a complete read, so a damaged file leaves the former layers in
    // place.
    layerConfig = CustomPhysicsConfig::Read(*file);
  } catch (...) { ReportFailure(CollisionCfgPath); }
}

// A figure whose file is missing or damaged gets no entry, and GetColliderData then returns null
// for it.
void ConfigMgr::LoadBodies() {
  bodies.clear();  // the character table may have been updated
  for (const TCharacter_Char& row : CDTMgr::Instance().DT_Character_Char.GetAllItems()) {
    const bool hasFile = row.iReadCollider >= 1;
    if (!hasFile) continue;
    const std::string path = ColliderCfgPath + std::to_string(row.iID);
    const auto file = ResourceMgr::LoadTextBytes(path);
    if (!file) continue;
    try {
      bodies.emplace(row.iID, ReadColliderCfg(*file));
    } catch (...) { ReportFailure(path.c_str()); }
  }
}

void ConfigMgr::LoadLevelMaps() {
  const auto load = [this](const std::string& name) {
    const std::string path = CMapMgr::GetMapPath(name);
    // Levels may share rooms, so each map is loaded once. The key is the full path from
    // GetMapPath, and LoadTmxStr has to be asked with the same path.
    if (!levelMaps.contains(path)) levelMaps[path] = ResourceMgr::LoadText(path);
  };
  const auto& levels = CDTMgr::Instance().DT_Stage_Level_Chapter1;
  for (int level = 1; level <= levels.Max_Level; ++level) {
    const auto row = levels.GetItemByID(level);
    if (!row) continue;
    for (const std::string& name : MapNames(row->sRoomIDs)) load(name);
  }
  load("Level1_M_3_0000");  // the town
  load("Level1_M_1_0000");  // the tutorial
}

// The file has the number of clips, and then for each clip its EAnimDefine and its length.
AnimatorConfig ConfigMgr::ReadAnimatorCfg(std::string file) {
  FileReader reader(std::move(file));
  AnimatorConfig config;
  // Two clips take 4 + 2 * (4 + 8) = 28 bytes. A count of 0 or less gives an empty list, and one
  // that is too high ends in the reader's exception. The length is stored as the raw value of an
  // FP.
  for (int count = reader.Int(); count > 0; --count) {
    const std::string_view name = NameOf(EAnimDefine(reader.Int()));
    config.push_back({name, FP::FromRaw(reader.Long())});
  }
  return config;
}

// The file has the fields of CustomColliderData, in their order.
CustomColliderData ConfigMgr::ReadColliderCfg(std::string file) {
  FileReader reader(std::move(file));
  CustomColliderData data;
  data.ColliderType = CostomColliderType(reader.Int());
  // The shape is checked before the six numbers are read, so a body that gets into the map is a
  // box or a capsule.
  if (data.ColliderType != CostomColliderType::Box && data.ColliderType != CostomColliderType::Capsule) {
    throw Failure("a body of an unknown shape");
  }
  for (int* const field : {&data.centerX, &data.centerY, &data.centerZ, &data.x, &data.y, &data.z})
    *field = reader.Int();
  return data;
}

// Only the map texts are freed; clips, bodies and skills stay. The next CallAwake loads the maps
// again, because LoadLevelMaps skips those it still has.
void ConfigMgr::CallDestroy() { levelMaps.clear(); }

std::shared_ptr<const AnimatorConfig> ConfigMgr::LoadAnimatorCfg(int entityID) {
  const std::string path = AnimCfgPath + std::to_string(entityID);
  // Not every game has all the figures in AnimIDs. A missing file is only an error if the figure has a row.
  const bool isInTable(DataTableMgr::Instance().Find<TCharacter_Char>(entityID));
  const auto file = isInTable ? ResourceMgr::LoadTextBytes(path) : Assets::ReadBytes(path);
  if (!file) return nullptr;
  try {
    return std::make_shared<AnimatorConfig>(ReadAnimatorCfg(*file));
  } catch (...) {
    ReportFailure(path.c_str());
    return nullptr;
  }
}

// A clip list that is loaded late is kept for the next call, but a failed load isn't, so each
// further call tries the file again.
std::shared_ptr<const AnimatorConfig> ConfigMgr::GetAnimatorCfg(int entityID) {
  const auto found = animationClips.find(entityID);
  if (found != animationClips.end()) return found->second;
  auto config = LoadAnimatorCfg(entityID);
  if (config) animationClips.emplace(entityID, config);
  return config;
}

// The pointer leads into the map of bodies, so it must not be kept beyond the next LoadBodies,
// which clears that map.
const CustomColliderData* ConfigMgr::GetColliderData(int charID) const {
  const auto found = bodies.find(charID);
  return found != bodies.end() ? &found->second : nullptr;
}

// A map that wasn't loaded ahead is read again at each call, since nothing is stored here.
std::string ConfigMgr::LoadTmxStr(const std::string& sPath) const {
  const auto found = levelMaps.find(sPath);
  return found != levelMaps.end() ? found->second : ResourceMgr::LoadText(sPath);
}
