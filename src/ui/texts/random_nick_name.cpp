#include "ui/texts/random_nick_name.h"

#include "platform/local_random.h"

std::string RandomNickNameMgr::GetRandomName(int length) {
  constexpr int ASCII_a = 'a', ASCII_z = 'z', ASCII_A = 'A', ASCII_Z = 'Z';  // Next() never returns its upper end: no Z
  std::string name;
  // After a letter whose code is a multiple of 3, the next one is in upper case. The first one is, too.
  for (int last = 3; length > 0; --length) {
    last = last % 3 == 0 ? LocalRandom::Next(ASCII_A, ASCII_Z) : LocalRandom::Next(ASCII_a, ASCII_z);
    name += char(last);
  }
  return name;
}
