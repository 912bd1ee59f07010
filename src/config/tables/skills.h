// Skills and buffs.
#pragma once

#include <vector>

#include "config/tables/table.h"

// clang-format off
#include "config/records/begin.inc"
#include "config/records/skills.records"
#include "config/records/end.inc"
// clang-format on

LOOKUP(CDT_Buff_Alone, TBuff_alone, "TBuff_alone GetItemByID Error ")
LOOKUP(CDT_Skill_Alone, TSkill_alone, "CDT_Skill_Alone GetItemByID Error ")
LOOKUP(CDT_Skill_Skill, TSkill_skill, "CDT_Skill_Skill GetItemByID Error ")

// Nothing here uses these tables.
LOOKUP(CDT_Skill_Dropin, TSkill_dropin, "CDT_Skill_Dropin GetItemByID Error ")
LOOKUP(CDT_Skill_Greedyskill, TSkill_greedyskill, "CDT_Skill_Greedyskill GetItemByID Error ")
LOOKUP(CDT_Skill_Slotfirst, TSkill_slotfirst, "CDT_Skill_Slotfirst GetItemByID Error ")
LOOKUP(CDT_Skill_Super, TSkill_super, "CDT_Skill_Super GetItemByID Error ")

struct CDT_Skill_Monster : ConfigTable<TSkill_monster> {
  CDT_Skill_Monster() : ConfigTable("CDT_Skill_monster GetItemByID Error ") {}
  Row<TSkill_monster> GetSkillByID(int id) const { return GetItemByID(id); }
};

// Skills that a hero can learn in a run. The client reads the rows with DataTableMgr, and nothing here uses this table.
struct CDT_Skill_Slotin : ConfigTable<TSkill_slotin> {
  CDT_Skill_Slotin() : ConfigTable("CDT_Skill_Slotin GetItemByID Error ") {}
  bool is_have_same_skill(const std::vector<int>& list, int skillid) const;  // one with the same icon
  std::vector<int> GetSkillsByStage(int stage) const;                        // ids, one for each icon
  static bool IsWeaponSkillID(int id) { return (id >= 1000031 && id <= 1000033) || id == 1000036; }
};
