// Bodies that report whom they touch and answer ray casts. Nothing is pushed: blocking is the work of whoever moves.
#pragma once

#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"

class Body;
class Physics;

enum class Contact { Enter, Stay, Exit };

// Hears of each step in which its body touches another. It may remove, add, move and resize bodies: a removed one
// causes and hears nothing more, a new one takes part from the next step on.
class ContactListener {
 public:
  virtual void OnContact(Body& own, Body& other, Contact contact) = 0;

 protected:
  ~ContactListener() = default;
};

struct TouchPoint {  // on a body's surface, leading out of it
  TSVector point, normal;
};

// A box or a capsule. Whatever is set acts at once, for ray casts in the same frame too.
class Body : public Object {
 public:
  Body(ContactListener* listener, int layer, bool fixed);
  ~Body() override;

  ContactListener* const listener;  // may be none
  int layer;
  const bool fixed;  // two fixed bodies never report each other

  void SetBox(TSVector size);
  void SetCapsule(FP length, FP radius);  // along its own y axis; the length is that between the middles of its caps
  void MoveTo(TSVector position);
  void TurnTo(Rotation rotation);

  TSVector Position() const { return middle; }
  TSVector Low() const { return middle - reach; }  // the corners of the unturned box around it
  TSVector High() const { return middle + reach; }
  TouchPoint TouchWith(const Body& other) const;  // for bodies that touch; worked out when it is asked for

 private:
  friend Physics;
  struct Bounds {  // in 65536ths; without 17 more bits they are cells of the grid
    Bounds(TSVector low, TSVector high);
    bool Meets(const Bounds& other) const;
    bool MeetsFirstIn(int x, int z, const Bounds& other) const;
    bool InCellsOf(const Bounds& other) const;
    template <class Visit>
    void EachCell(Visit visit) const;
    int32_t x0, x1, y0, y1, z0, z1;
  };
  void Update();
  void Place();
  bool Touches(const Body& other) const;
  TSVector NearestTo(TSVector point) const;  // of its core

  Physics* world = nullptr;
  uint32_t number = 0;  // by age
  TSVector middle, reach;
  Bounds bounds{middle, middle};
  TSVector axes[3] = {TSVector::right, TSVector::up, TSVector::forward};
  TSVector half;  // of its core: a capsule is a line with a radius around it
  FP radius;
};

struct RayHit {
  Body* body;
  FP distance;
  TSVector point, normal;
};

class Physics {
 public:
  Physics() = default;
  ~Physics();  // its bodies may outlive it
  void Add(Body& body);
  void Remove(Body& body);

  // Finds the touching pairs, then tells both bodies of each, the older first. Pairs come in the order of their ages.
  void Step();
  std::size_t TouchingPairs() const { return touched.size(); }  // in the last step

  // The bodies of these layers along a direction of length 1: one hit each, nearest first, then by age. A start inside
  // a body is a hit at distance 0, with the nearest surface that the ray heads against; a start on a surface is none
  // when it leads away or along.
  std::vector<RayHit> CastRay(TSVector from, TSVector direction, FP length, uint32_t layers,
                              const Body* except = nullptr) const;

 private:
  friend Body;
  struct Pair {
    uint64_t ages;  // the older one's number, then the younger one's
    Body *older, *younger;
  };
  struct Cell {
    std::vector<Body*> bodies;
    int moving = 0;  // so many are not fixed
  };
  void NoteBusy(int x, int z);
  void Enter(Body& body);
  void Leave(Body& body);
  std::vector<Pair> FindPairs() const;  // by age
  Body* Find(uint32_t number) const;
  void Tell(Body* own, Body* other, Contact contact);

  std::vector<Body*> bodies;      // by age
  Cell grid[64][64];              // of the ground, in cells of 2 units; repeats after 128
  uint64_t busy[64] = {};         // a bit for each cell with something that moves, and another body
  std::vector<uint64_t> touched;  // the ages of the last step's pairs
  uint32_t lastNumber = 0;
};
