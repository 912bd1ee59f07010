// Entities that a behaviour tree drives, and the monsters among them.
#pragma once

#include "battle/entity/entity.h"

struct TSoldier_soldier;

class AIEntity : public Entity {
 public:
  AIEntity();
  ~AIEntity() override;

  static constexpr int restAtFirst = 1000;  // ms. Who appears in a fight stands still for a moment
  int RoomIndex = -1;                       // none
  int ActionMode = 0;
  Ref<::CallManager> CallManager;  // of those whom it summons
  Ref<::DivideManager> DivideManager;
  Ref<AIBehaviorTree_entity> BehaviorTree;  // none for a class that has none
  Ref<CAttackBase> AttackManager;
  Row<TSoldier_soldier> m_SoldierData;  // none for some
  void SetParent(Entity* parent);
  Entity* GetParent() const { return m_Parent.Get(); }

  void SetRoomIndex();
  void DisposeAI();
  void UpdateAttackManager(int idWeapon, bool needRotate);

  void CallAwake() override;
  void CallDestroy() override;
  void FrameTick() override;
  void OnBindView() override;
  void LetGo() override;

  // --- its end (monster_death.cpp)
  void OnDead() override;
  const std::vector<Ref<BattleDropObject>>& dropItemList();
  void OnDeadAnimEnd();  // it dissolves, and is gone

  // --- nothing here calls these
  void RangelandAnimalFrameTick();  // in place of FrameTick: it thinks wherever it is, in peace, too

 protected:
  void BindBody(int id, FP defaultRadius, int layer);
  bool TickAndMove();  // false when it does not live, or is not there yet; the caller holds it
  void DropLocal();
  void LeaveAfterDeath();  // bit by bit, while it still lies there
  void LeaveAlive();       // without drops, and without a scene
  bool bodyGoes = false;   // of the dead, at the next tick

 private:
  void OnMapCreate(const std::string& eventString, int nType, const EventArgs& args);

  Ref<Entity> m_Parent;
  std::vector<Ref<BattleDropObject>> _dropItemList;
  bool dropsMade = false;
};

class MonsterEntity : public AIEntity {
 public:
  MonsterEntity();
  ~MonsterEntity() override;

  bool IsBoss = false;
  bool IsCrazy = false;  // the boss below its share of HP
  bool playAnimWhenDead = true;
  FP deadDelay;
  static constexpr int FXID_BOMB = 4000212;

  bool IsAttack() const;  // hostile

  // --- a creature of the pastures (creatures/eco_monster.cpp). Nothing happens to others
  bool IsEcoMonster() const;
  bool IsCanDocile() const;      // it is being tamed
  void Feed(int feedID);         // with an item
  void Docile(bool GetIntoBag);  // else its egg drops
  void CatchByGun();
  void Talk();

  // --- the life of bosses (boss_life.cpp)
  virtual int64_t GetBossHp();
  void InitBossHP();

  void FrameTick() override;
  void OnDead() override;
  void SendChangeHPView(int64_t deltaHP) override;
  void LetGo() override;

 protected:
  void OnBindPhysics(int id) override;
  void OnBeforeBindView() override;
  void OnDisappear() override;
  void OnHpChange(int64_t before, int64_t after, int64_t current) override;
  void OnSetHatred(TSVector targetPos, int effID) override;  // skill/lure.cpp
  void OnCancelHatred() override;

 private:
  void DeadProper();

  Ref<PureEffectEntity> crazyEff;
};
