// The physics of a battle: which bodies touch each other, and what a ray hits. Bodies never push each other. The code
// that moves a hero or a monster casts rays to find out where it has to stop.
#pragma once

#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"

class Body;
class Physics;

enum class Contact { Enter, Stay, Exit };  // they begin to touch, still touch, touch no more

// Called in each step in which its body touches another one, and once when they part. It may remove, add, move and
// resize bodies. A body that is removed then gets no more calls, and causes none. A new one takes part from the next
// step on.
class ContactListener {
 public:
  virtual void OnContact(Body& own, Body& other, Contact contact) = 0;

 protected:
  ~ContactListener() = default;
};

struct ContactPoint {
  TSVector point;   // on the body's surface
  TSVector normal;  // leads out of the body
};

// A box or a capsule. It begins as a point at (0, 0, 0). Changes take effect at once, also for ray casts in this frame.
class Body : public Object {
 public:
  Body(ContactListener* listener, int layer, bool fixed);
  ~Body() override;

  ContactListener* const listener;  // may be null
  int layer;                        // 0 to 31; chooses the bodies that a ray can hit
  const bool isStatic;              // two fixed bodies, such as walls, never report a contact

  void SetBox(TSVector size);
  void SetCapsule(FP length, FP radius);  // along its own y axis; the length is without the caps
  void SetPosition(TSVector position);
  void SetRotation(Rotation rotation);

  TSVector Position() const { return middle; }
  TSVector BoundsMin() const { return middle - reach; }  // the corners of its bounding box, which is never rotated
  TSVector BoundsMax() const { return middle + reach; }
  ContactPoint GetContactPoint(const Body& other) const;  // where they touch. Only for bodies that do

 private:
  friend Physics;
  // The bounding box in whole numbers, for quick tests. The unit is 1/65536. Shifted right by 17 bits, x and z are the
  // cell of Physics::grid.
  struct Bounds {
    Bounds(TSVector low, TSVector high);
    bool Overlaps(const Bounds& other) const;
    bool OverlapsFirstIn(int x, int z, const Bounds& other) const;
    bool HasSameCells(const Bounds& other) const;
    template <class Visit>
    void EachCell(Visit visit) const;  // calls visit(x, z)
    int32_t x0, x1, y0, y1, z0, z1;
  };
  void UpdateReach();
  void UpdateBounds();
  bool Touches(const Body& other) const;
  TSVector NearestTo(TSVector point) const;

  Physics* world = nullptr;  // null: in none
  uint32_t number = 0;       // the oldest body in the world has the lowest one
  TSVector middle;
  TSVector reach;  // half the size of the bounding box
  Bounds bounds{middle, middle};
  TSVector axes[3] = {TSVector::right, TSVector::up, TSVector::forward};  // its own ones, seen from the world

  // The body is everything within the radius around its core. The core of a capsule is a line, that of a box the box.
  TSVector half;  // half the size of the core
  FP radius;      // 0: a box
};

struct RayHit {
  Body* body;
  FP distance;
  TSVector point, normal;
};

class Physics {
 public:
  Physics() = default;
  ~Physics();            // its bodies may outlive it
  void Add(Body& body);  // doesn't own it
  void Remove(Body& body);

  // Finds all pairs that touch, and then tells the listeners of both bodies. The order is always the same: by the older
  // body of each pair, then by the younger one. The older one is told first.
  void Step();

  // All bodies that the ray hits, the nearest first. At the same distance, the older one comes first.
  //  - The direction has length 1. Bit n of `layers` stands for layer n.
  //  - A ray that starts inside a body hits it at distance 0. The normal is that of the nearest surface. Of a box, only
  //    the sides count that the ray could have come in through.
  //  - A ray that starts on a surface hits only if it leads into the body, not away from it or along the surface.
  std::vector<RayHit> CastRay(TSVector from, TSVector direction, FP length, uint32_t layers,
                              const Body* except = nullptr) const;

  // --- nothing here calls these

  std::size_t TouchingPairCount() const { return touched.size(); }  // in the last step, for tests

 private:
  friend Body;
  struct Pair {
    uint64_t numbers;  // of the older body (upper half) and the younger one
    Body *older, *younger;
  };
  struct Cell {
    std::vector<Body*> bodies;
    int movableCount = 0;  // how many of them are not fixed
  };
  void UpdateBusy(int x, int z);
  void EnterCells(Body& body);
  void LeaveCells(Body& body);
  std::vector<Pair> FindPairs() const;  // sorted by their numbers
  Body* Find(uint32_t number) const;    // null: it was removed
  void NotifyListener(Body* own, Body* other, Contact contact);

  std::vector<Body*> bodies;  // sorted by number

  // The ground is divided into cells of 2 by 2 units, and each body is listed in all cells that it covers. After 128
  // units the grid repeats, so that it covers worlds of any size.
  Cell grid[64][64];  // [z][x]
  // A bit for each cell in which two bodies could touch: there are at least two, and not all are fixed.
  uint64_t busy[64] = {};

  std::vector<uint64_t> touched;  // Pair::numbers of the last step
  uint32_t lastNumber = 0;
};
