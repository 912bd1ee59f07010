// The buffs of an entity that the buff table describes: adds, ticks and removes them.
#pragma once

#include <map>
#include <string_view>

#include "battle/combat/attacked_base.h"

struct TBuff_alone;

class CBuffMgr : public CAttackedBase {
 public:
  static bool Exists(int buffId);  // in the table
  ~CBuffMgr() override;
  void OnBegin(std::vector<GameBattleActType>& actIds) override;
  void OnDel() override;
  void OnTick(FP delta) override;
  void ExeCmd(GameBattleActType action, const BattleCommand& data) override;
  void AddTo(StateHasher& hash) const override;

  CBuffEffect* GetBuffByID(int buffID) const;  // null: the entity doesn't have this buff
  std::vector<Ref<CBuffEffect>> GetBuffListByID(int buffID) const;
  // Removes the buff, also if its type is CannotRemove. Of several independentBuffs with this id, only the first one
  // goes. false: the entity doesn't have this buff.
  bool RemoveBuffByID(int buffID);
  void RemoveAllBuffs();  // except independentBuffs

  // --- nothing here calls these
  bool HasBuffContainAttr(std::string_view attrName) const;
  static int GetBuffMaxLev(std::string_view sMaxLev);  // 1 if the text isn't a number

 private:
  void AddBuff(Entity* source, int buffId, const std::vector<FP>& args);
  Ref<CBuffEffect> StartBuff(Entity* source, const std::vector<FP>& args, Row<TBuff_alone> row);
  void EndBuff(int buffID);  // one of buffsByID
  void RemoveBuffsNewType(BuffNewType type);
  CBuffEffect* FindByID(int buffID) const;  // in buffsByID. null: none

  // In both lists, the buffs have the order in which the entity got them.
  std::vector<std::pair<int, Ref<CBuffEffect>>> buffsByID;  // at most one of each id
  std::vector<Ref<CBuffEffect>> independentBuffs;  // of the type BuffOverType::Independent: any number of each id
};
