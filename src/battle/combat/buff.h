// One buff on one entity: what it changes while it lives, what it does at its start and every so often, its levels and
// its stun. The row's script names a kind that adds to it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/combat/buff_records.h"
#include "battle/forward.h"
#include "config/good_data.h"
#include "config/row.h"

struct TBuff_alone;

// An effect that comes once (interval 0) or again and again.
struct CBuffEffDat {
  std::string m_HurtTp;  // what its number is measured in
  FP m_Num;
  FP m_RefreshTime, m_NowTime;  // s: the interval, and when it came last
  int m_HitCnt = 0;
};

class CBuffEffect : public Object {
 public:
  CBuffEffect() : Object(&worldLeftovers) {}
  void Initialize(Entity& owner, Entity* source, std::vector<FP> args, Row<TBuff_alone> row);
  void TimeReset();  // its time begins again
  void Renew(Entity* source) { OnRenew(source); }
  void OnTick();
  void Dispose();  // takes everything back, once

  int BuffID = 0;
  const Row<TBuff_alone>& Cfg() const { return _BuffCfg; }
  bool IsEnd() const { return _isFinish; }
  FP StartTime() const { return _TmStart; }
  FP EndTime() const { return _TmEnd; }
  void SetFormuModifier(std::shared_ptr<BuffFormuModifier> modifier) { _FormuModifier = std::move(modifier); }

  int Level() const { return _Level; }
  void ApplyLevelData(const BuffLevelData& levelData) { levels = levelData; }
  void IncreaseLevel();
  void DecreaseLevel();

 protected:
  virtual void OnBegin() {}
  virtual void OnRenew(Entity*) {}
  virtual void OnDispose() {}
  virtual void OnCheckDizzy() {}
  virtual FP OnValue(FP value) { return value; }
  virtual void ApplyBuff(const CBuffEffDat& dat);

  FP Now() const;
  void HoldStun();  // stuns.cpp
  void ReleaseStun();
  CBuffEffDat ReadEffect(std::string_view entry, bool repeats);

  Row<TBuff_alone> _BuffCfg;
  Entity* _EntSelf = nullptr;  // owns its buffs
  Ref<Entity> _EntTarg;        // who gave it, or none
  std::vector<FP> _ArgCfgs;
  FP _TmStart, _TmEnd;
  FP mNextIceRemoveTime = -1;  // when the stun ends before the buff

 private:
  std::vector<std::string> Entries(std::string_view cell) const;
  void BeginEffects();
  void ApplyFirstEffects();
  void BeginAttributes();
  void RefreshDynamicAttrs();
  void ApplyDynamicAttr(const std::string& entry);
  void BeginLightning();
  void BeginEffs();
  void RenewEffs(bool keepTime);
  FP ValueOf(const CBuffEffDat& dat) const;
  Ref<EffectEntity> ShowEffect(std::size_t index);
  void RemoveVisuals();

  BuffLevelData levels;
  int _Level = 0;
  std::shared_ptr<BuffFormuModifier> _FormuModifier;
  bool _isForever = false, _isFinish = false, disposed = false, holdsStun = false;
  std::vector<GoodData> _AttDatList, mDynamicAttrs;
  std::vector<CBuffEffDat> _Effs;
  std::vector<Ref<EffectEntity>> _TmpEff;
  Ref<EffectEntity> _ExtraEff;
};

// The kinds that have a name: buff_scripts.cpp.
struct CBuffFactory {
  static Ref<CBuffEffect> CreateBuff(std::string_view typeStr);  // a plain one for unknown kinds
};
