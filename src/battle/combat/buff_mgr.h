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
  bool RemoveBuffByID(int buffID);  // also removes buffs of the type CannotRemove
  void RemoveAllBuffs();            // except those of the type Independent

  // --- nothing here calls these
  bool HasBuffContainAttr(std::string_view attrName) const;
  static int GetBuffMaxLev(std::string_view sMaxLev);  // 1 if the text isn't a number

 private:
  void AddBuff(Entity* source, int buffId, const std::vector<FP>& args);
  Ref<CBuffEffect> FetchBuff(Entity* source, const std::vector<FP>& args, Row<TBuff_alone> row);  // makes and starts it
  void DelBuff(int buffID);                                                                       // from _BuffDic
  void RemoveBuffsNewType(BuffNewType type);
  CBuffEffect* FindInDic(int buffID) const;  // null: not in _BuffDic

  std::vector<std::pair<int, Ref<CBuffEffect>>> _BuffDic;  // by id, in the order in which the entity got them
  std::vector<Ref<CBuffEffect>> _OverList;                 // buffs of the type Independent
};
