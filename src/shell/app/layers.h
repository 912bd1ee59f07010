// The layers of physical bodies. Which bodies touch each other depends on their layers: the collision file of the
// game's data lists the pairs by these numbers, so they can't change.
#pragma once

#include <array>
#include <cstdint>

constexpr uint32_t LayerMask(auto... layers) { return ((1u << (layers & 31)) | ... | 0u); }

struct CLayerMgr {
  static constexpr int UI = 5, Player = 8, Map = 9, Foods = 10, MapOutWall = 11, Bullet = 12, Bullet2Map = 13, Fly = 14,
                       Stone = 15, Waters = 16, PlayerAbsorb = 17, PlayerAbsorbImme = 18, Entity2MapOutWall = 19,
                       Entity2Stone = 20, Entity2Water = 21, BattleHits = 22, BulletResist = 23, Hide = 24,
                       Monster = 25;
  static constexpr std::array<const char*, 26> names = {"Default",
                                                        "",
                                                        "",
                                                        "",
                                                        "",
                                                        "UI",
                                                        "",
                                                        "",
                                                        "Player",
                                                        "Map",
                                                        "Foods",
                                                        "MapOutWall",
                                                        "Bullet",
                                                        "Bullet2Map",
                                                        "Fly",
                                                        "Stone",
                                                        "Waters",
                                                        "PlayerAbsorb",
                                                        "PlayerAbsorbImme",
                                                        "Entity2MapOutWall",
                                                        "Entity2Stone",
                                                        "Entity2Water",
                                                        "BattleHits",
                                                        "BulletResist",
                                                        "Hide",
                                                        "Monster"};

  // --- nothing here uses these
  // The layers that stop a bullet, by its type (0 to 2), those that stop a body on its way, and others.
  static constexpr std::array<uint32_t, 3> BulletTriggers = {LayerMask(MapOutWall, Player, Bullet2Map, BulletResist),
                                                             LayerMask(MapOutWall, Player, BulletResist),
                                                             LayerMask(BulletResist, Player)};
  static constexpr uint32_t HitEntity = LayerMask(Player), MapAllInt = LayerMask(Waters, Stone, MapOutWall),
                            Move_Fly = 0, Move_Ground = LayerMask(Waters, Stone);
  static constexpr uint32_t GetBullet(int type) { return BulletTriggers[std::size_t(type)]; }
};
