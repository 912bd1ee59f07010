// The battle's data files that are not part of the config blob: the collision layers, the bodies and the clip lengths
// of characters, and the texts of the level maps. Loaded once before the first battle; battles only read it, and add
// the clips of rare figures when they first need them.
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

struct AnimInfo {
  std::string_view name;
  FP length;  // s
};
using AnimatorConfig = std::vector<AnimInfo>;

// In thousandths of a unit; the character's size comes on top.
struct CustomColliderData {
  CostomColliderType ColliderType{};
  int centerX = 0, centerY = 0, centerZ = 0, x = 0, y = 0, z = 0;
};

// An orb with others around it. Lengths and angles in thousandths.
struct RasenganData {
  int subBulletID = 0, numSubBullet = 0;
  int angular = 0;  // of a degree, by which they turn in a frame
  int radiusMin = 0, radiusMax = 0;
  int time2Max = 0;             // ms from the one radius to the other
  bool enableCollider = false;  // of the orb itself
};

class ConfigMgr : public IMgr {
 public:
  static constexpr const char *CollisionCfgPath = "CollisionCfg/CollisionCfg",
                              *ColliderCfgPath = "ColliderCfg/ColliderCfg_", *AnimCfgPath = "AnimCfg/AnimCfg_";
  static ConfigMgr& Get();  // of the process
  void CallAwake() override;
  void CallDestroy() override;  // releases the map texts

  const CustomPhysicsConfig& GetCollisionCfg() const { return PhysicsConfig; }
  std::shared_ptr<const AnimatorConfig> GetAnimatorCfg(int entityID);          // none without a file
  static std::shared_ptr<const AnimatorConfig> LoadAnimatorCfg(int entityID);  // read anew, on any thread
  const CustomColliderData* GetColliderData(int charID) const;                 // none: the default body
  std::string LoadTmxStr(const std::string& sPath) const;
  const std::vector<std::shared_ptr<const SkillCfgOne>>& GetSkillCfg() const { return SkillOnes; }

  // From the bytes of their files. Throw a Failure when these are damaged.
  static AnimatorConfig ReadAnimatorCfg(std::string file);
  static CustomColliderData ReadColliderCfg(std::string file);

  // Built in, each beside who asks for it; any other id gets an empty one.
  static PassiveSkillCfg GetPassiveSkillCfgByID(int skillID);
  static BuffEffectCfgBase GetBuffCfgByID(int buffID);
  static RasenganData GetRasenganCfgByID(int bulletID);

  // --- nothing here calls these
  static std::vector<FP> GetAniSpeedByEntityID(int) {  // the same for every figure
    return {1_fp, 1.3_fp, 1.5_fp, 1.6_fp, 1.6_fp, 1_fp, 1_fp, 1_fp, 1_fp, 1_fp};
  }

 private:
  void LoadLevelMaps();

  CustomPhysicsConfig PhysicsConfig;
  std::map<int, std::shared_ptr<const AnimatorConfig>> AnimsCfgDic;
  std::map<int, CustomColliderData> ColliderCfgDic;
  std::map<std::string, std::string> TmxDic;
  std::vector<std::shared_ptr<const SkillCfgOne>> SkillOnes;  // all active skills that a hero can have
};
