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
  virtual void MoveAsCenterOne();                         // each frame, for the centre
  virtual void MoveAsNormal() { SetPos(); }               // each frame, for the others

  void SetAsCenter();
  void SetCenterBullet(int index, FormationBullet& center);  // joins it at this place, see Index
  TSVector CenterPos() const;
  FP CenterAngle() const;
  const std::vector<TSVector>& GetVerticePos();
  void Rotate(FP angle);      // turns the bullet and its flight
  void RotateSelf(FP angle);  // turns only the bullet

  void CallAwake() override;
  void CallStart() override;
  void FrameTick() override;
  void DisposeAll() override;
  void ReleaseRefs() override;

 protected:
  void SetVerticePos();

 private:
  bool HasLiveMembers() const;  // a bullet of its formation still flies
  void HideCenter();
  void SetPos();
  int Index = 0;  // the place in the formation. Places are numbered around the polygon, and begin in front
  bool isCenter = false;
  FP angleInterval;  // degrees between two corners
  FP centermoveSpd;  // the speed of the row
  std::vector<TSVector> verticesPos;
  Ref<FormationBullet> centerBullet;
  std::vector<Weak<FormationBullet>> members;
};
using BulletPolygonForm = FormationBullet;  // its name in the game

class SpinningFormationBullet : public FormationBullet {  // turns as it flies. No time or range ends it
 public:
  void CallAwake() override;
  void OnTick() override;
  void MoveAsCenterOne() override;

 private:
  FP curAngle;  // kept here because the mover turns the bullet back to its heading in each frame
};
using BulletSpinningForm = SpinningFormationBullet;  // its name in the game
