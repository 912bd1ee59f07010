// Entities that a behaviour tree controls: monsters, bosses, summoned helpers, townspeople and traps.
#pragma once

#include "battle/entity/entity.h"

struct TSoldier_soldier;

class AIEntity : public Entity {
 public:
  AIEntity();
  ~AIEntity() override;

  static constexpr int spawnPauseMs = 1000;  // ms that a monster stands still if it appears during a fight
  int RoomIndex = -1;                        // the entity's room. -1: none yet
  int ActionMode = 0;                        // 1: a boss has let this monster out, and it begins with a leap
  Ref<AIBehaviorTree_entity> BehaviorTree;   // null once DisposeAI() has run
  Ref<::CallManager> CallManager;            // counts the monsters that this one summons. null once DisposeAI() has run
  Ref<::DivideManager> DivideManager;        // splits this monster into several. null once DisposeAI() has run
  Row<TSoldier_soldier> m_SoldierData;       // drops and the rage of bosses. null: the table lacks this entity's id
  void SetParent(Entity* parent);            // the monster that has summoned this one
  Entity* GetParent() const { return m_Parent.Get(); }

  void SetRoomIndex();  // sets RoomIndex from the entity's place. Between rooms, RoomIndex stays as it is
  void DisposeAI();     // ends the tree, and tells the summoner that this monster is gone
  // Takes this weapon, and starts one attack: the wind-up "AttackPrev", and then a shot. Does nothing without a target.
  // needRotate: towards the target. Otherwise straight ahead.
  void UpdateAttackManager(int idWeapon, bool needRotate);

  void CallAwake() override;
  void CallDestroy() override;
  void FrameTick() override;
  void OnBindView() override;
  void ReleaseRefs() override;

  // --- death (monster_death.cpp)
  void OnDead() override;
  const std::vector<Ref<BattleDropObject>>& dropItemList();  // what the entity drops. The first call draws the items
  void OnDeadAnimEnd();                                      // the body dissolves, and the entity is disposed

  // --- nothing here calls these
  void RangelandAnimalFrameTick();  // in place of FrameTick(): the tree runs in each room, also without a fight

 protected:
  void BindBody(int id, FP defaultRadius, int layer);  // defaultRadius: for ids without a file in ColliderCfg
  // One logic frame: the tree, a push, a step and a turn. false: the entity is dead, disposed or hasn't woken yet. The
  // caller has to hold a reference.
  bool TickAndMove();
  void DropLocal();                 // the drops appear around the entity
  void DisposeAfterDeath();         // followers, buffs and body go one after the other, within 4 s
  void DisposeAlive();              // ends the entity at once, without drops, death clip or scene
  bool removeBodyNextTick = false;  // the next tick takes the body out of the physics, and heroes can walk there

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
  bool IsCrazy = false;                      // true: a boss rages, since the HP bar of the fight is low
  bool playAnimWhenDead = true;              // false: the monster dies without a sound and without the clip "Dead"
  FP deadDelay;                              // s from its death to its drops. Bosses have 3 s of their own
  static constexpr int FXID_BOMB = 4000212;  // explodes at a dead boss

  bool IsAttack() const;  // the monster is hostile, and keeps the doors shut

  // --- pasture creatures (creatures/eco_monster.cpp). These calls do nothing to other monsters
  bool IsEcoMonster() const;
  bool IsCanDocile() const;      // it can be tamed now
  void Feed(int feedID);         // feedID: the item
  void Docile(bool GetIntoBag);  // tames the creature. false: its egg drops to the ground
  void CatchByGun();
  void Talk();

  // --- the HP bar of bosses (boss_life.cpp)
  virtual int64_t GetBossHp();  // this boss's part of the bar's maximum
  void InitBossHP();            // shows the bar, with the HP of all living bosses in this room
  void AdaptToTeam();           // friends have left: the monster gets weaker, but keeps its share of HP

  void CallStart() override;
  void FrameTick() override;
  void OnDead() override;
  void SendChangeHPView(int64_t deltaHP) override;
  void ReleaseRefs() override;

 protected:
  void OnBindPhysics(int id) override;
  void OnBeforeBindView() override;
  void OnDisappear() override;
  void OnHpChange(int64_t oldMax, int64_t newMax, int64_t hp) override;
  void OnSetHatred(TSVector targetPos, int effID) override;  // skill/lure.cpp
  void OnCancelHatred() override;

 private:
  void FinishDeath();          // drops, the death clip, and the end of the fight if this was the last monster
  void UpdateBossBar() const;  // shows the HP that its bosses have now

  bool isInBossBar = false;        // the bar has this boss's HP
  Ref<PureEffectEntity> crazyEff;  // the effect of the rage. null: the boss has never raged
};
