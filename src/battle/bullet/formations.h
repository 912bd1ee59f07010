// Bullets that fly as one: a centre moves like any bullet, and the others keep their places on a polygon around it.
#pragma once

#include <vector>

#include "battle/bullet/bullet_base_entity.h"

class BulletPolygonForm : public BulletBaseEntity {
 public:
  // The centre first. Fails when the weapon's bullet is none of this kind.
  static std::vector<Ref<BulletPolygonForm>> CreatePolygonFormBullets(Entity& creator, int weaponID, TSVector pos,
                                                                      Rotation rot);

  virtual FP dis_Center2Vertex() const { return 1; }
  virtual bool ShowCenterBullet() const { return true; }  // else nobody sees or feels it
  virtual int VerticeCnt() const { return 3; }
  virtual int BulletCntOnSegment() const { return 0; }  // between two vertices
  virtual void MoveAsCenterOne();
  virtual void MoveAsNormal() { SetPos(); }

  void SetAsCenter();
  void SetCenterBullet(int index, BulletPolygonForm& center);  // the index goes around the polygon
  TSVector CenterPos() const;
  FP CenterAngle() const;
  const std::vector<TSVector>& GetVerticePos();
  void Rotate(FP angle);  // with its flight
  void RotateSelf(FP angle);

  void CallAwake() override;
  void CallStart() override;
  void FrameTick() override;
  void DisposeAll() override;
  void LetGo() override;

 protected:
  void SetVerticePos();

 private:
  bool Carries() const;  // somebody of its formation still flies
  void HideCenter();
  void SetPos();
  int Index = 0;
  bool isCenter = false;
  FP angleInterval, centermoveSpd;
  std::vector<TSVector> verticesPos;
  Ref<BulletPolygonForm> centerBullet;
  std::vector<Weak<BulletPolygonForm>> members;
};

class BulletSpinningForm : public BulletPolygonForm {  // neither time nor distance ends it
 public:
  void CallAwake() override;
  void OnTick() override;
  void MoveAsCenterOne() override;

 private:
  FP curAngle;  // the mover turns it back to its way
};
