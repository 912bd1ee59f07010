// Skills that several bosses have: they vanish, and they call monsters. Nobody comes into a room that is full already.
#pragma once

#include <vector>

#include "battle/ai/engine/entity_behavior.h"

// Vanishes in a flash, and comes back somewhere else in the room.
class AIBehavior_move15000604 : public AIBehavior_move {
 public:
  explicit AIBehavior_move15000604(::Entity& entity)
      : AIBehavior_move15000604(entity, Mark(entity, "Prefab/Monster/Bullet/BOSS_150006_04")) {}

 protected:
  AIBehavior_move15000604(::Entity& entity, const Mark& flash) : AIBehavior_move(entity), left(flash), entered(flash) {}
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  void Vanish();                     // 0.28 s later
  void ComeBack(TSVector position);  // it is seen 0.28 s later, also when the run is over by then

 private:
  void Flash(Mark& mark, bool isSeen);
  Mark left, entered;
  FP skillTime;  // when it comes back
  bool away = false;
};

// Monsters around the place where it stands, one after the other.
class AIBehavior_move15000205 : public AIBehavior_move {
 public:
  AIBehavior_move15000205(::Entity& entity, FP spawninterval, int totalcount, FP delay,
                          std::vector<int> spawnID = {140001, 140002, 140003, 140004}, FP DomainRange = 4);

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  void SetSpawnPos(const CRoomInstance& room);
  void Spawn();

  const FP spawnInterval, delayTime;  // s
  const int totalCount;
  const std::vector<int> spawnID;  // of which it draws from the first totalCount - 1
  const FP domainRange;
  std::vector<Mark> spawnEffs;
  std::vector<TSVector> spawnPos;
  int curSpawnCount = 0;
  FP startTime, startSpawnTime;  // startSpawnTime: of the last one
};

// Circles along the walls, and a moment later a monster in each.
class AIBehavior_move15000802 : public AIBehavior_move {
 public:
  AIBehavior_move15000802(::Entity& entity, std::size_t monsterCount, std::vector<int> MonsterIDs, FP radiusRatio = 2)
      : AIBehavior_move(entity),
        MonsterIDs(std::move(MonsterIDs)),
        warningEffects(monsterCount, Mark(entity, 4000176, radiusRatio)) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;

 private:
  void Warning(const CRoomInstance& room);
  void GenerateMonster();

  const std::vector<int> MonsterIDs;
  std::vector<Mark> warningEffects;
  std::vector<TSVector> tSVectorPos;
  FP waitTime;  // since the circles have come
};

// Turns to its target, and shoots again and again.
class AIBehavior_move15000602 : public AIBehavior_move {
 public:
  explicit AIBehavior_move15000602(::Entity& entity, int weapon = 15000602, int shots = 8)
      : AIBehavior_move(entity), weapon(weapon), shots(shots) {}

 protected:
  void Initialize() override;
  EAIBehaviorState FrameTick(FP deltaTime) override;
  virtual void Fire() { Shoot({0, 0, 1}, 0, true); }

 private:
  static constexpr FP atkCDTime = 0.2_fp;
  const int weapon, shots;
  int bulletCount = 0;  // still to come
  FP atkTime;           // of the next one
};

FP AliveTime(int bulletID);  // s, by its row; 0 and an error record without one

// Across a way, along the ground: always to the right on the map.
TSVector GetVerticalDir(TSVector vec);

// Somewhere along the inside of its walls.
TSVector RandomPosition(const CRoomInstance& room);

// A monster on the free cell nearest to a place. None while the world ends.
Ref<MonsterEntity> CallMonster(const Entity& boss, int id, TSVector place);
