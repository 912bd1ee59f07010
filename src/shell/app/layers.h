// The layers of physical bodies. Which bodies stop each other depends on their layers. The game's collision file
// has the pairs by these numbers, so the numbers can't change.
#pragma once

#include <array>
#include <cstdint>

// A bit for each layer: the layers that a ray can hit.
constexpr uint32_t LayerMask(auto... layers) { return ((1u << (layers & 31)) | ... | 0u); }

struct CLayerMgr {
  static constexpr int UI = 5,  // the figures in most windows
      Player = 8,               // heroes and their assistants
      Monster = 25,             // also traps that fight like monsters
      MapOutWall = 11,          // the walls of rooms
      Stone = 15,               // other obstacles: rocks, chests, closed doors, houses, people
      Bullet = 12,              // also monsters that are hard to hit for a moment, as in a leap
      BulletResist = 23,        // a boss's shield: stops even bullets that fly through their targets
      BattleHits = 22,          // the areas in which a skill hits
      Entity2Stone = 20,        // things that a skill leaves on the floor
      Hide = 24;                // dead heroes, open doors, disabled bullets: they stop no bodies
  // Nothing here has these layers.
  static constexpr int Map = 9, Foods = 10, Bullet2Map = 13, Fly = 14, Waters = 16, PlayerAbsorb = 17,
                       PlayerAbsorbImme = 18, Entity2MapOutWall = 19, Entity2Water = 21;

  // The names of the layers, by their numbers. "": there is no such layer.
  // clang-format off
  static constexpr std::array<const char*, 26> names = {
      "Default", "", "", "", "", "UI", "", "", "Player", "Map",
      "Foods", "MapOutWall", "Bullet", "Bullet2Map", "Fly", "Stone", "Waters", "PlayerAbsorb", "PlayerAbsorbImme",
      "Entity2MapOutWall", "Entity2Stone", "Entity2Water", "BattleHits", "BulletResist", "Hide", "Monster"};
  // clang-format on

  // --- nothing here uses these
  // The layers that stop a bullet, by its type (0 to 2), those that stop a body on its way, and others.
  static constexpr std::array<uint32_t, 3> BulletTriggers = {LayerMask(MapOutWall, Player, Bullet2Map, BulletResist),
                                                             LayerMask(MapOutWall, Player, BulletResist),
                                                             LayerMask(BulletResist, Player)};
  static constexpr uint32_t HitEntity = LayerMask(Player), MapAllInt = LayerMask(Waters, Stone, MapOutWall),
                            Move_Fly = 0, Move_Ground = LayerMask(Waters, Stone);
  static constexpr uint32_t GetBullet(int type) { return BulletTriggers[std::size_t(type)]; }
};
