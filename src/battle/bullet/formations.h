// Bullets in a formation: a centre flies like any bullet, and the others keep their places on a polygon around it.
#pragma once

#include <vector>

#include "battle/bullet/bullet_base_entity.h"

class FormationBullet : public BulletBaseEntity {
 public:
  // Creates a formation. The result begins with the centre. Throws Failure if the weapon's bullet isn't a
  // FormationBullet.
  static std::vector<Ref<FormationBullet>> CreatePolygonFormBullets(Entity& creator, int weaponID, TSVector pos,
                                                                    Rotation rot);

  virtual FP dis_Center2Vertex() const { return 1; }      // from the centre to each corner
  virtual bool ShowCenterBullet() const { return true; }  // false: the centre is invisible and touches nothing
  virtual int VerticeCnt() const { return 3; }            // corners of the polygon
  virtual int BulletCntOnSegment() const { return 0; }    // bullets between two corners

  void SetAsCenter();
  void SetCenterBullet(int place, FormationBullet& centerBullet);  // joins this formation, see `index` for the place

  void CallAwake() override;
  void CallStart() override;
  void FrameTick() override;
  void DisposeAll() override;
  void ReleaseRefs() override;

 protected:
  virtual void OnCenterTick();  // each frame, after the centre has moved
  void PlaceCorners();          // around the centre, by its position and heading

 private:
  void TakePlace();             // on the polygon
  bool HasLiveMembers() const;  // a bullet of its formation still flies
  void HideCenter();
  bool isCenter = false;

  // --- of the centre
  std::vector<TSVector> corners;
  std::vector<Weak<FormationBullet>> members;
  FP rowSpeed;  // the speed from the table row of the bullet

  // --- of the others
  Ref<FormationBullet> center;
  int index = 0;  // their place. Places are numbered around the polygon, and begin in front
};
using BulletPolygonForm = FormationBullet;  // old name

class SpinningFormationBullet : public FormationBullet {  // turns as it flies. No time or range ends it
 public:
  void CallAwake() override;
  void OnTick() override;

 protected:
  void OnCenterTick() override;

 private:
  FP angle;  // kept here because the mover turns the bullet back to its heading in each frame
};
