// Ids of the sample game, by the names that its data in content/config have for them. A test that needs another one
// names it itself, or adds it here if other files use it, too.
#pragma once

namespace heroes {
inline constexpr int ranger = 1001, scout = 1002, knight = 1003, monk = 1005, warden = 1101;
}

namespace items {
inline constexpr int bread = 30101, apple = 30102, pumpkinSoup = 30103;  // food
inline constexpr int wheat = 30201, timber = 30202;
inline constexpr int axe = 30301, pickaxe = 30302;  // tools that wear out
inline constexpr int wheatSeed = 1001, pumpkinSeed = 1101;
inline constexpr int egg = 60001;
inline constexpr int unknown = 999999;  // the game has no such item
}  // namespace items

namespace weapons {
inline constexpr int pistol = 80001, rifle = 80002, shotgun = 80003, bow = 80004, laser = 80005;
inline constexpr int astrolabe = 80028, lastShot = 80056, signalGun = 80062;
inline constexpr int blade = 90001, emberBlade = 90012, banner = 90015;
inline constexpr int bareHands = 90006;
}  // namespace weapons

namespace monsters {
inline constexpr int dummy = 119999;  // does nothing, and has 50 HP
inline constexpr int idol = 150999;   // a boss that does nothing, and has 500 HP
inline constexpr int conjurer = 150006;
inline constexpr int lamb = 210001, hen = 210002;  // wild animals
}  // namespace monsters

// The people of the town, who also travel.
namespace people {
inline constexpr int tumeimei = 2001, pangda = 2002, traveller = 2003, musi = 2004, diqi = 2005, xiaofei = 2006;
}
