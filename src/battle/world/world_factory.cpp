// Creates entities, by their config id or by their class. For effects see effect_factory.cpp.
#include <array>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/ai_entity.h"
#include "battle/entity/assist_entity.h"
#include "battle/entity/boss_part.h"
#include "battle/entity/player.h"
#include "battle/objects/pickups.h"
#include "battle/skill/spell_objects.h"
#include "battle/town/houses.h"
#include "battle/town/people.h"
#include "battle/town/travellers.h"
#include "battle/weapon/weapon_data.h"
#include "battle/world/entity_classes.h"
#include "battle/world/id_mgr.h"
#include "battle/world/world_mgr.h"
#include "core/log/diagnostic.h"
#include "shell/events/views.h"

namespace {

// The classes of a kind of entities, by their config ids.
struct Kind {
  const char* name = "";  // for the log, which calls a class by this name with the config id behind it
  EntityClasses classes;
};

const Kind& KindOf(ETypeEntity type) {
  static const auto kinds = [] {
    std::array<Kind, std::size_t(ETypeEntity::Mechanism) + 1> all;
    const auto add = [&](ETypeEntity entityType, const char* name, void (*registerClasses)(EntityClasses&)) {
      Kind& kind = all[std::size_t(entityType)];
      kind.name = name;
      if (registerClasses) registerClasses(kind.classes);
    };
    add(ETypeEntity::Goods, "VIRuziVidod.CRoomObjGoodEntity", RegisterRoomObjects);
    add(ETypeEntity::Bullet, "VIRuziVidod.Bullet", RegisterBullets);
    add(ETypeEntity::SkillGoods, "VIRuziVidod.SkillGood", nullptr);
    add(ETypeEntity::Foods, "VIRuziVidod.CGameObjFoodEntity", RegisterPickups);
    add(ETypeEntity::LobbyObj, "VIRuziVidod.CLobbyObjEntity", RegisterTownObjects);
    add(ETypeEntity::NPC, "VIRuziVidod.NPCEntity", RegisterPeople);
    add(ETypeEntity::NPCAnimal, "VIRuziVidod.NPCAnimalEntity", nullptr);
    add(ETypeEntity::EntityComp, "VIRuziVidod.EntityComp", RegisterBossParts);
    return all;
  }();
  return kinds.at(std::size_t(type));
}

void Place(BaseEntity& entity, TSVector position, Rotation rot) {
  entity.transform->SetPosition(position);
  entity.transform->SetRotation(rot);
}

// The first steps in the life of an entity, see BaseEntity.
void BeginLife(BaseEntity& entity, ViewPublisher& views) {
  entity.BindComps();
  entity.BindPhysics(entity.ID);
  entity.BeforeBindView();
  views.Add(entity);
  views.QueueEvent(LMEvent_BindView{.Entity = Ref<BaseEntity>(&entity)});
  entity.CallAwake();
}

// For config ids without a class of their own. Null: this kind of entity needs one for each id.
Ref<BaseEntity> MakeDefaultEntity(ETypeEntity type, const EntityArgs& args) {
  if (type == ETypeEntity::Bullet) return Make<BulletBaseEntity>();
  if (type == ETypeEntity::NPC) return Make<NPCEntity>();
  if (type == ETypeEntity::NPCAnimal) return Make<NPCAnimalEntity>();
  if (type != ETypeEntity::SkillGoods) return nullptr;
  const auto good = Make<SkillGoodBase>();
  good->ShowEff = args.showEff;
  return good;
}

}  // namespace

int WorldMgr::GetTypeID(int entID) {
  if (entID >= 10200 && entID <= 10299) return 10200;                      // obstacles
  if (entID >= 10304 && entID <= 10313) return 10304;                      // ores
  if (entID >= 10320 && entID <= 10329) return 10300;                      // boxes
  if (entID >= 10800 && entID <= 10899) return 10800;                      // reward boxes
  if (entID >= 10001 && entID <= 10099) return entID % 2 ? 10001 : 10002;  // walls along z, and along x
  return entID;
}

bool WorldMgr::MakesBullets(int bulletID) {
  const Ref<BaseEntity> bullet = KindOf(ETypeEntity::Bullet).classes.Make(GetTypeID(bulletID));
  return bullet && dynamic_cast<BulletBaseEntity&>(*bullet).MakesBullets();
}

Ref<BaseEntity> WorldMgr::CreateEntityByTypeID(int entID, ETypeEntity entityType, TSVector position, Rotation rot,
                                               const EntityArgs& args) {
  Entity* const entOwner = args.owner;
  const Kind& kind = KindOf(entityType);
  Ref<BaseEntity> entity = kind.classes.Make(GetTypeID(entID));
  if (!entity) entity = MakeDefaultEntity(entityType, args);
  if (!entity) {
    Diagnostic::Error("CreateEntityByTypeID error entID:{0},type:{1}{0}", entID, kind.name);
    return nullptr;
  }

  // --- its properties
  auto* const bullet = dynamic_cast<BulletBaseEntity*>(entity.Get());
  if (bullet) {
    bullet->EntityOwn = Ref(entOwner);
    bullet->WeaponData = args.weaponData;
  }
  entity->ID = IDMgr::GenID();
  entity->IDType = entID;
  if (entityType == ETypeEntity::Goods) entity->ClassID = GetTypeID(entID);
  Place(*entity, position, rot);
  entity->TypeEntity = entityType;
  if (auto* const pickup = dynamic_cast<PickupBase*>(entity.Get())) pickup->SetData(args.content);

  BeginLife(*entity, ViewUpdates);

  // --- the world's lists. Bullets and parts of bosses have their own
  if (bullet) {
    if (entOwner) bullet->MoveMgr().SetTargetEntity(entOwner->AttackTarget());
    BulletList.push_back(Ref<BulletBaseEntity>(bullet));
    entitiesToStart.push_back(entity);
  } else if (auto* const part = dynamic_cast<EntityComp*>(entity.Get())) {
    if (entOwner) part->SetOwner(entOwner);
    EntityCompList.push_back(Ref<EntityComp>(part));  // CallStart() is never called for parts
  } else {
    AddEntity(*entity);
  }
  return entity;
}

Ref<Player> WorldMgr::CreatePlayer(int heroID, TSVector position, Rotation rot, bool isSelf) {
  const auto player = Make<Player>();
  player->IsSelf = isSelf;
  SetUpEntity(*player, heroID, position, rot, nullptr);
  return player;
}

void WorldMgr::SetUpEntity(BaseEntity& entity, int entID, TSVector position, Rotation rot, Entity* entOwner) {
  entity.ID = IDMgr::GenID();
  entity.IDType = entID;
  Place(entity, position, rot);
  if (auto* const assist = dynamic_cast<AssistEntity*>(&entity)) assist->CallerEntity = Ref(entOwner);
  // Only tests create bullets here. The game uses CreateEntityByTypeID().
  if (auto* const bullet = dynamic_cast<BulletBaseEntity*>(&entity)) bullet->EntityOwn = Ref(entOwner);
  BeginLife(entity, ViewUpdates);
  AddEntity(entity);
}
