#include "ui/texts/random_nick_name.h"

#include "platform/local_random.h"

std::string RandomNickNameMgr::GetRandomName(int length) {
  std::string name;
  // The first letter is in upper case, and so is each letter after one whose ASCII code is a multiple of 3.
  bool isUpperCase = true;
  for (; length > 0; --length) {
    const int letter = isUpperCase ? LocalRandom::Next('A', 'Z') : LocalRandom::Next('a', 'z');  // never Z or z
    name += char(letter);
    isUpperCase = letter % 3 == 0;
  }
  return name;
}
