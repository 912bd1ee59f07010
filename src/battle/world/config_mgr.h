// The battle's data files, apart from the config tables: collision layers, the sizes of bodies, the lengths of
// animation clips, active skills, and level maps. They are loaded before the first battle. Battles only read them,
// except that the clips of rare figures are loaded when such a figure first appears.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "battle/world/life_cycle.h"
#include "battle/world/physics_objects.h"

struct BuffEffectCfgBase;
struct PassiveSkillCfg;
struct SkillCfgOne;

enum class CostomColliderType { Box, Capsule };

// An animation clip of a figure.
struct AnimInfo {
  std::string_view name;
  FP length;  // s
};
using AnimatorConfig = std::vector<AnimInfo>;

// The body of a character, in mm. It is multiplied by the scale in the character's row.
struct CustomColliderData {
  CostomColliderType ColliderType{};
  int centerX = 0, centerY = 0, centerZ = 0;
  int x = 0, y = 0, z = 0;  // the size of a box. Of a capsule, x is the radius and y the length
};

// A bullet with other bullets that circle around it.
struct OrbSatelliteData {
  int subBulletID = 0, numSubBullet = 0;  // the circling ones
  int angular = 0;                        // by how much they turn in a frame, in thousandths of a degree
  int radiusMin = 0, radiusMax = 0;       // of the circle, in mm
  int time2Max = 0;                       // ms in which the circle grows from radiusMin to radiusMax
  bool enableCollider = false;            // the bullet in the middle hits, too
};

class ConfigMgr : public IMgr {
 public:
  static constexpr const char* CollisionCfgPath = "CollisionCfg/CollisionCfg";  // the file of the layers
  // Of a character. Its config id follows.
  static constexpr const char *ColliderCfgPath = "ColliderCfg/ColliderCfg_", *AnimCfgPath = "AnimCfg/AnimCfg_";

  static ConfigMgr& Get();      // the only one of the process
  void CallAwake() override;    // loads everything
  void CallDestroy() override;  // releases the maps

  const CustomPhysicsConfig& GetCollisionCfg() const { return layerConfig; }
  std::shared_ptr<const AnimatorConfig> GetAnimatorCfg(int entityID);          // null: the figure has no file
  static std::shared_ptr<const AnimatorConfig> LoadAnimatorCfg(int entityID);  // the same, not cached. Any thread
  const CustomColliderData* GetColliderData(int charID) const;                 // null: use the default body
  std::string LoadTmxStr(const std::string& sPath) const;                      // a level map. Empty: it is missing
  const std::vector<std::shared_ptr<const SkillCfgOne>>& GetSkillCfg() const { return activeSkills; }

  // Parse the bytes of a file. They throw a Failure if it is damaged.
  static AnimatorConfig ReadAnimatorCfg(std::string file);
  static CustomColliderData ReadColliderCfg(std::string file);

  // The data of these records is in the code that uses them, and not in files. Unknown ids get a record with defaults.
  static PassiveSkillCfg GetPassiveSkillCfgByID(int skillID);
  static BuffEffectCfgBase GetBuffCfgByID(int buffID);
  static OrbSatelliteData GetOrbSatelliteCfgByID(int bulletID);

  // --- nothing here calls these
  static std::vector<FP> GetAniSpeedByEntityID(int) {  // the same for every figure
    return {1_fp, 1.3_fp, 1.5_fp, 1.6_fp, 1.6_fp, 1_fp, 1_fp, 1_fp, 1_fp, 1_fp};
  }

 private:
  void LoadLayers();
  void LoadBodies();
  void LoadLevelMaps();

  CustomPhysicsConfig layerConfig;
  std::map<int, std::shared_ptr<const AnimatorConfig>> animationClips;  // of figures, by config id
  std::map<int, CustomColliderData> bodies;                             // by config id
  std::map<std::string, std::string> levelMaps;                         // by their paths
  std::vector<std::shared_ptr<const SkillCfgOne>> activeSkills;         // all active skills that a hero can have
};
