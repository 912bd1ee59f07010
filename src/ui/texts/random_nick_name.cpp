#include "ui/texts/random_nick_name.h"

#include "platform/chance.h"

std::string RandomNickNameMgr::GetRandomName(int length) {
  constexpr int ASCII_a = 'a', ASCII_z = 'z', ASCII_A = 'A', ASCII_Z = 'Z';  // a Z of either kind never comes
  std::string name;
  for (int last = 3; length > 0; --length) {
    last = last % 3 == 0 ? Chance::Next(ASCII_A, ASCII_Z) : Chance::Next(ASCII_a, ASCII_z);
    name += char(last);
  }
  return name;
}
