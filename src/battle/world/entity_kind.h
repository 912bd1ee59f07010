// The kinds of entities. They decide which view an entity gets, and whose side it is on.
#pragma once

enum class ETypeEntity {
  Empty,  // areas and effects
  Goods,  // room objects: walls, boxes, trees, traps, cages
  Monster,
  Boss,
  Event,  // no entity has this kind
  Tower,  // no entity has this kind
  Bullet,
  Hero,
  SkillGoods,  // what a spell leaves on the ground
  Foods,       // all that heroes pick up: coins, weapons, food
  LobbyObj,    // things in the town
  NPC,
  NPCAnimal,
  Assist,       // fights for a hero
  EntityComp,   // a part of a boss, see entity/boss_part.h
  NeutralTrap,  // fights against everybody
  Mechanism     // the hazards of a theme
};
