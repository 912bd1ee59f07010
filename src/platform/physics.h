// The physics of a battle: which bodies touch each other, and what a ray hits. Bodies never push each other. The code
// that moves a hero or a monster casts rays to find out where it has to stop.
#pragma once

#include <vector>

#include "platform/fixed.h"
#include "platform/object.h"

class Body;
class Physics;

enum class Contact { Enter, Stay, Exit };  // two bodies begin to touch, still touch, or have parted

// OnContact() is called in each step in which the listener's body touches another one, and once when they have parted.
// It may remove, add, move and resize bodies. A removed body causes no more calls. A new one causes the first calls in
// the next step.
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
  Body(ContactListener* listener, int layer, bool isStatic);
  ~Body() override;

  ContactListener* const listener;  // may be null
  int layer;                        // 0 to 31; a ray hits only the layers that it is cast for
  const bool isStatic;              // two static bodies, such as walls, never report a contact
  bool isGhost = false;             // touches no other body, and no ray hits it

  void SetBox(TSVector size);
  void SetCapsule(FP length, FP radius);  // along the body's own y axis; the length is without the caps
  void SetPosition(TSVector position);
  void SetRotation(Rotation rotation);

  TSVector Position() const { return middle; }
  // Two corners of the bounding box. Its sides are parallel to the world's axes, however the body is rotated.
  TSVector BoundsMin() const { return middle - halfBounds; }
  TSVector BoundsMax() const { return middle + halfBounds; }
  ContactPoint GetContactPoint(const Body& other) const;  // only for two bodies that touch

 private:
  friend Physics;
  // The bounding box in whole numbers, for quick tests. 65536 stands for 1 in an FP.
  struct Bounds {
    Bounds(TSVector min, TSVector max);
    bool Overlaps(const Bounds& other) const;
    bool OverlapsFirstIn(int x, int z, const Bounds& other) const;
    bool HasSameCells(const Bounds& other) const;
    template <class Visit>
    void VisitCells(Visit visit) const;  // calls visit(x, z) for each cell of Physics::grid that the box covers
    int32_t minX, maxX, minY, maxY, minZ, maxZ;
  };
  void UpdateHalfBounds();
  void UpdateBounds();
  bool Touches(const Body& other) const;
  TSVector NearestCorePoint(TSVector point) const;

  Physics* world = nullptr;  // null: Physics::Add() wasn't called, or the body was removed
  uint32_t number = 0;       // the oldest body in the world has the lowest number
  TSVector middle;
  TSVector halfBounds;  // half the size of the bounding box
  Bounds bounds{middle, middle};
  TSVector axes[3] = {TSVector::right, TSVector::up, TSVector::forward};  // of the body, as directions in the world

  // The body is everything within the radius around its core. The core of a capsule is a line, that of a box the box.
  TSVector halfCore;  // half the size of the core, along the axes of the body
  FP radius;          // 0: a box
};

struct RayHit {
  Body* body;
  FP distance;
  TSVector point, normal;
};

class Physics {
 public:
  Physics() = default;
  ~Physics();            // the bodies may live longer
  void Add(Body& body);  // the caller keeps the body alive; its destructor removes it
  void Remove(Body& body);

  // Finds all pairs of bodies that touch, and then calls the listeners of both bodies, the older body's first. All
  // devices of a team need the same order, so the pairs are sorted: by the older body, then by the younger one.
  void Step();

  // Returns all bodies that the ray hits, the nearest first. At the same distance, the older one comes first.
  //  - The direction has length 1. Bit n of `layers` stands for layer n.
  //  - A ray that starts inside a body hits it at distance 0, with the normal of the nearest surface. Of a box, only
  //    the sides count through which the ray could have entered.
  //  - A ray that starts on a surface hits only if it leads into the body, not away from it or along the surface.
  std::vector<RayHit> CastRay(TSVector from, TSVector direction, FP length, uint32_t layers,
                              const Body* except = nullptr) const;

  // Returns the bodies whose bounding boxes overlap that of this line. A ray along the line can hit no others.
  std::vector<Body*> FindNearLine(TSVector from, TSVector to, uint32_t layers) const;

  // --- nothing here calls these

  std::size_t TouchingPairCount() const { return touchingPairs.size(); }  // in the last step, for tests

 private:
  friend Body;
  struct Pair {
    uint64_t numbers;  // of the older body (upper half) and the younger one
    Body *older, *younger;
  };
  struct Cell {
    std::vector<Body*> bodies;
    int movableCount = 0;  // how many of them are not static
  };
  void UpdateBusyCells(int x, int z);
  void AddToCells(Body& body);
  void RemoveFromCells(Body& body);
  std::vector<Pair> FindPairs() const;  // sorted by their numbers
  Body* Find(uint32_t number) const;    // null: it was removed
  void NotifyListener(Body* own, Body* other, Contact contact);

  std::vector<Body*> bodies;  // sorted by number

  // Seen from above, the world is divided into cells of 2 by 2 units. Each body is listed in all cells that it covers.
  // After 64 cells the grid repeats, so that it covers worlds of any size.
  static constexpr int gridSize = 64;
  static int GridIndex(int cell) { return cell & (gridSize - 1); }
  Cell grid[gridSize][gridSize];  // [z][x]
  // A bit for each cell in which two bodies could touch: it has at least two, and not all are static.
  uint64_t busyCells[gridSize] = {};  // [z], bit x

  std::vector<uint64_t> touchingPairs;  // Pair::numbers of the last step
  uint32_t lastNumber = 0;
};
