// Entities that a behaviour tree controls: monsters, bosses, summoned helpers, townspeople and traps.
#pragma once

#include "battle/entity/entity.h"

struct TSoldier_soldier;

class AIEntity : public Entity {
 public:
  AIEntity();
  ~AIEntity() override;

  static constexpr int spawnPauseMs = 1000;  // ms that a monster stands still if it appears during a fight
  int RoomIndex = -1;                        // -1: in no room
  int ActionMode = 0;                        // 1: a boss has let it out, and it begins with a leap
  Ref<::CallManager> CallManager;            // counts the monsters that this one summons. null once DisposeAI() has run
  Ref<::DivideManager> DivideManager;        // splits this monster into several
  Ref<AIBehaviorTree_entity> BehaviorTree;   // null once DisposeAI() has run
  Ref<CAttackBase> AttackManager;            // the attack that started last. null: none yet
  Row<TSoldier_soldier> m_SoldierData;       // drops and the rage of bosses. null: the table lacks this entity's id
  void SetParent(Entity* parent);            // the monster that summoned this one
  Entity* GetParent() const { return m_Parent.Get(); }

  void SetRoomIndex();  // from the entity's place. Between rooms it stays as it is
  void DisposeAI();     // ends the tree, and tells the summoner that this monster is gone
  void UpdateAttackManager(int idWeapon, bool needRotate);  // attacks once. needRotate false: straight ahead

  void CallAwake() override;
  void CallDestroy() override;
  void FrameTick() override;
  void OnBindView() override;
  void ReleaseRefs() override;

  // --- death (monster_death.cpp)
  void OnDead() override;
  const std::vector<Ref<BattleDropObject>>& dropItemList();  // what it drops. The first call draws it
  void OnDeadAnimEnd();                                      // the body dissolves, and is disposed

  // --- nothing here calls these
  void RangelandAnimalFrameTick();  // in place of FrameTick(): the tree runs in each room, also without a fight

 protected:
  void BindBody(int id, FP defaultRadius, int layer);  // defaultRadius: for ids without a file in ColliderCfg
  // One logic frame. False if the entity is dead, disposed or hasn't woken yet. The caller has to hold a reference.
  bool TickAndMove();
  void DropLocal();                 // its drops appear around it
  void DisposeAfterDeath();         // followers, buffs and body go one after the other, within 4 s
  void DisposeAlive();              // at once, without drops, clip or scene
  bool removeBodyNextTick = false;  // the next tick removes the body from the physics, and heroes can walk there

 private:
  void OnMapCreate(const std::string& eventString, int nType, const EventArgs& args);

  Ref<Entity> m_Parent;  // null: nobody summoned it
  std::vector<Ref<BattleDropObject>> _dropItemList;
  bool areDropsDrawn = false;
};

class MonsterEntity : public AIEntity {
 public:
  MonsterEntity();
  ~MonsterEntity() override;

  bool IsBoss = false;
  bool IsCrazy = false;                      // a boss rages, since the HP bar of the fight is low
  bool playAnimWhenDead = true;              // false: it dies without a sound and without the clip "Dead"
  FP deadDelay;                              // s from its death to its drops. Bosses have 3 s of their own
  static constexpr int FXID_BOMB = 4000212;  // explodes at a dead boss

  bool IsAttack() const;  // it is hostile, and keeps the doors shut

  // --- pasture creatures (creatures/eco_monster.cpp). These calls do nothing to other monsters
  bool IsEcoMonster() const;
  bool IsCanDocile() const;      // it can be tamed now
  void Feed(int feedID);         // feedID: the item
  void Docile(bool GetIntoBag);  // tames it. false: its egg drops to the ground
  void CatchByGun();
  void Talk();

  // --- the HP bar of bosses (boss_life.cpp)
  virtual int64_t GetBossHp();  // the bar's maximum
  void InitBossHP();            // shows the bar

  void FrameTick() override;
  void OnDead() override;
  void SendChangeHPView(int64_t deltaHP) override;
  void ReleaseRefs() override;

 protected:
  void OnBindPhysics(int id) override;
  void OnBeforeBindView() override;
  void OnDisappear() override;
  void OnHpChange(int64_t before, int64_t after, int64_t current) override;
  void OnSetHatred(TSVector targetPos, int effID) override;  // skill/lure.cpp
  void OnCancelHatred() override;

 private:
  void FinishDeath();  // drops, the death clip, and the end of the fight if it was the last monster

  Ref<PureEffectEntity> crazyEff;  // the rage's effect
};
