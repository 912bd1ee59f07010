// The views of laser segments: beams that are as long and as thick as the battle says, and fade before they go. They
// pulse, or shoot out once.
#pragma once

#include "platform/engine/renderer.h"
#include "view/bullets/bullet_views.h"

class BulletSubLaserView : public BulletBaseView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;  // it fades first
  void OnCache() override;
  void SetSize(float newWidth, float newHeight);  // thickness and length, m

 protected:
  void Awake() override;
  void Update() override;
  virtual void UpdateSize();
  virtual void UpdateLaserWidth();
  void UpdateLaserHeight(float scale);
  Vector3& MeshScale() const;

  // What differs from beam to beam.
  struct Look {
    int id = 0;
    float TweenScaleMin = 3, TweenScaleMax = 4;  // how thick the mesh is, which pulses between them
    float ScaleFac = 3.1f;                       // m that the mesh covers at scale 1
    float TweenScaleEndTime = 0.1f;              // s
    bool IsContinus = true;                      // it pulses
    bool isUpright = false;                      // its mesh is long along z; others along x
    bool followsWidth = false;                   // it gets as high as the battle says
    bool growsAgain = false;                     // each time it is used; others only once
  };
  static const Look looks[];
  const Look* look = nullptr;
  Child<Node> TransLaserRoot{this, "JiguangRoot"};
  float width = 0, height = 0;
  float curScale = 0;  // the mesh's thickness
  bool isInEndState = false;

 private:
  void Pulse();
  void Fade();
  Child<MeshRenderer> TransLaser{this, "JiguangRoot/Jiguang"};
  Child<Node> CreateRoot{this, "CreateRoot"};  // where it leaves the weapon
  Placement initRoot, initMesh;                // as the template has them
  float timePast = 0;                          // s of this half of the pulse, or of the end
  bool IsAdding = false;
};

class GrowingLaserView : public BulletSubLaserView {  // shoots out and stays where it began
 public:
  void OnCache() override;

 private:
  void Update() override;
  void UpdateSize() override;
  void UpdateLaserWidth() override;
  float PastTime = 0;  // s
};
