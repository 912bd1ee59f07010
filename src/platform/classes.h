// Finds the class that the game's data asks for by id. Each content folder lists its classes in one plain function:
//   void ListBullets(Classes<Bullet>& classes) {
//     classes.Add<Bullet10010>(10010);
//     classes.Add<BulletBomb>(10020, 10039);
//   }
#pragma once

#include <vector>

#include "platform/object.h"

// What does not depend on the base class.
class ClassTable {
 public:
  using Maker = Object* (*)();                // a plain pointer: a thousand std::functions take minutes to compile
  void Add(int first, int last, Maker make);  // fails when one of the ids is taken
  Maker Find(int id) const;                   // null for an unknown id
  std::vector<int> Ids() const;               // all known ones, in order

 private:
  struct Row {
    int first, last;
    Maker make;
  };
  std::vector<Row> rows;  // by id
};

template <class Base>
class Classes {
 public:
  template <class T>
  void Add(int id) {
    Add<T>(id, id);
  }
  template <class T>
  void Add(int first, int last) {
    Add(first, last, Construct<T>);
  }
  void Add(int first, int last, ClassTable::Maker make) { table.Add(first, last, make); }

  bool Has(int id) const { return table.Find(id); }
  std::vector<int> Ids() const { return table.Ids(); }
  Ref<Base> Make(int id) const {  // none for an unknown id
    const ClassTable::Maker construct = table.Find(id);
    return construct ? Adopt(static_cast<Base*>(construct())) : nullptr;
  }

 private:
  template <class T>
  static Object* Construct() {
    return static_cast<Base*>(new T);
  }
  ClassTable table;
};
