#pragma once

enum class ETypeEntity {
  Empty,
  Goods,
  Monster,
  Boss,
  Event,
  Tower,
  Bullet,
  Hero,
  SkillGoods,
  Foods,
  LobbyObj,
  NPC,
  NPCAnimal,
  Assist,
  EntityComp,
  NeutralTrap,
  Mechanism
};
