// A fixture: a room in which a fight is on. The hero stands in its middle and looks along +z. Targets are monsters that
// do nothing.
#pragma once

#include <gmock/gmock.h>

#include "battle/bullet/bullet_creater.h"
#include "battle/combat/entity_data.h"
#include "battle/level/room_instance.h"
#include "battle/weapon/weapon_comp.h"
#include "battle/world/physics_objects.h"
#include "support/level_run.h"

struct ArenaTest : testing::Test {
  static constexpr int target = 990001;  // a small monster with 300000 HP
  LevelRun run;
  TSVector middle;  // of the room

  explicit ArenaTest(std::string_view rows)  // added to the data of the sample game
      : run([rows] {
          AddToSampleGame(R"(
[Character_Char]
iID     sName   iTypeID  iBoiType  iWeaponID  iSpeed  iAttack  iHP     iQuality  sBodyScale  sActionSpeed         iReadCollider
990001  Target  2        2         10010101   0       5        300000  1         1           1|1|1|1|1|1|1|1|1|1  0
)" + std::string(rows));
        }) {
    run.Step(3.9s);  // the hero has appeared
    CRoomInstance& room = *run.Map().GetCurRoomInstance();
    room.SetRoomState(ERoomState::eFight);  // only then, hits hurt monsters
    middle = room.GetRoomCenterWorldPos();
    middle.y = 0;
    Hero().SetPosition(middle);
    Hero().transform->SetRotation(Rotation::identity);
    run.Step();
  }

  Player& Hero() { return run.Hero(); }
  Ref<MonsterEntity> AddTarget(TSVector offset, int id = target) {  // offset: from the middle
    const auto monster = run.World().CreateEntity<MonsterEntity>(id, middle + offset, Rotation::identity);
    run.Step(3);  // it has appeared
    return monster;
  }
  // Fires any bullet for the hero, from the middle of the room. It gets the attack of his weapon, too. heading: 0 is
  // +z, and 90 is +x.
  Ref<BulletBaseEntity> Fire(int id, FP heading = 0) {
    return run.World().BulletCreater().GenerateBullet(
        {.EntSelf = &Hero(),
         .WeaponData = Ref<WeaponData>(Hero().WeaponComp->GetCurWeaponData()),
         .BulletID = id,
         .pos = middle,
         .rota = heading,
         .faceTarget = false});
  }
  static CAttributeBase& Attributes(Entity& entity) { return *entity.DataEntity->attribute; }
  // Adds to the attribute. Keys that end with "%" take a percentage: ChangeAttribute(Hero(), "Attack%", 25 * percent).
  static void ChangeAttribute(Entity& entity, std::string_view key, int64_t value) {
    Attributes(entity).Excute(key, value);
  }
  // HP below the maximum.
  static int64_t LostHP(const Entity& entity) { return entity.HPMaxValue() - entity.HPValue(); }
  static void Heal(Entity& entity) { entity.SetHPValue(entity.HPMaxValue()); }
  // All bullets in the air, whoever has fired them.
  std::vector<Ref<BulletBaseEntity>> Bullets() { return run.World().BulletList; }
};

// Counts how often an event of an entity comes.
struct EventCount : Object {
  int count = 0;
  EventCount(Entity& entity, const char* event) { entity.AddEvent(event, {this, &EventCount::On}); }
  void On(const std::string&, int, const EventArgs&) { ++count; }
};
