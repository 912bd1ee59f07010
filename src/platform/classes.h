// In the game's data, an id tells which class a bullet or a monster has. Classes<Bullet> makes bullets by such ids.
// Each folder with such classes lists them in one plain function:
//   void RegisterBullets(Classes<Bullet>& classes) {
//     classes.Add<Bullet10010>(10010);
//     classes.Add<BulletBomb>(10020, 10039);  // one class for all these ids
//   }
#pragma once

#include <vector>

#include "platform/object.h"

// The part of Classes that is the same for every base class.
class ClassTable {
 public:
  using Constructor = Object* (*)();                         // std::function would take minutes to compile
  void Add(int firstId, int lastId, Constructor construct);  // throws a Failure if one of the ids has a class already
  Constructor Find(int id) const;                            // null: unknown id
  std::vector<int> Ids() const;

 private:
  struct Range {      // of ids with the same class
    int first, last;  // both included
    Constructor construct;
  };
  std::vector<Range> ranges;  // sorted by id, without overlaps
};

template <class Base>
class Classes {
 public:
  template <class T>
  void Add(int id) {
    Add<T>(id, id);
  }
  template <class T>
  void Add(int firstId, int lastId) {  // both included
    Add(firstId, lastId, Construct<T>);
  }
  void Add(int firstId, int lastId, ClassTable::Constructor construct) { table.Add(firstId, lastId, construct); }

  bool Has(int id) const { return table.Find(id); }
  Ref<Base> Make(int id) const {  // null: unknown id
    const ClassTable::Constructor construct = table.Find(id);
    return construct ? Adopt(static_cast<Base*>(construct())) : nullptr;
  }

  // --- nothing here calls these

  std::vector<int> Ids() const { return table.Ids(); }  // all ids, sorted; tests make an object of each

 private:
  template <class T>
  static Object* Construct() {
    return static_cast<Base*>(new T);  // a compile error if T doesn't derive from Base
  }
  ClassTable table;
};
