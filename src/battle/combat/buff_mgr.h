// The buffs of one entity.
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

  CBuffEffect* GetBuffByID(int buffID) const;
  std::vector<Ref<CBuffEffect>> GetBuffListByID(int buffID) const;
  bool RemoveBuffByID(int buffID);
  void RemoveAllBuffs();  // but those that stand each for itself

  // --- nothing here calls these
  bool HasBuffContainAttr(std::string_view attrName) const;
  static int GetBuffMaxLev(std::string_view sMaxLev);

 private:
  void AddBuff(Entity* source, int buffId, const std::vector<FP>& args);
  Ref<CBuffEffect> FetchBuff(Entity* source, const std::vector<FP>& args, Row<TBuff_alone> row);
  void DelBuff(int buffID);
  void RemoveBuffsNewType(BuffNewType type);
  CBuffEffect* FindInDic(int buffID) const;

  std::vector<std::pair<int, Ref<CBuffEffect>>> _BuffDic;  // one of each id, in the order in which they came
  std::vector<Ref<CBuffEffect>> _OverList;
};
