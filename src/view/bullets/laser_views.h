// The views of laser beams (LaserSegment). The logic sets a beam's length, which is called height here, and its
// thickness, which is called width. Some beams pulse, others grow to their length once. All of them get thinner before
// they disappear.
#pragma once

#include "platform/engine/renderer.h"
#include "view/bullets/bullet_views.h"

class LaserSegmentView : public BulletBaseView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;  // gets thinner first, and then returns to its pool
  void OnCache() override;
  void SetSize(float newWidth, float newHeight);

 protected:
  void Awake() override;
  void Update() override;
  virtual void UpdateSize();
  virtual void UpdateLaserWidth();          // sets the mesh's thickness to curScale
  void UpdateLaserHeight(float meshScale);  // sets the mesh's length
  Vector3& MeshScale() const;

  // The differences between the beams, by the ids of their bullets.
  struct Look {
    int id = 0;
    float TweenScaleMin = 3, TweenScaleMax = 4;  // the mesh's thickness pulses between these scales
    float ScaleFac = 3.1f;                       // the mesh's length at scale 1
    float TweenScaleEndTime = 0.1f;              // s; the smaller, the faster the beam disappears
    bool IsContinus = true;                      // the beam pulses
    bool liesAlongZ = false;                     // the mesh lies along its z axis; false: along x
    bool widthScalesHeight = false;              // `width` also sets the mesh's height
    bool growsEachTime = false;                  // grows each time it leaves the pool; others only the first time
  };
  static const Look looks[];
  const Look* look = nullptr;
  Child<Node> TransLaserRoot{this, "JiguangRoot"};
  float width = 0, height = 0;  // see SetSize()
  float curScale = 0;           // the scale of the mesh's thickness, which pulses
  bool isInEndState = false;    // the beam is getting thinner, and then disappears

 private:
  void Pulse();  // a step of the pulse
  void Fade();   // a step of the beam's end
  Child<MeshRenderer> TransLaser{this, "JiguangRoot/Jiguang"};
  Child<Node> CreateRoot{this, "CreateRoot"};  // where the beam leaves the weapon
  Transform initRoot, initMesh;                // of the template, to restore them for the next beam
  float timePast = 0;                          // s, in this half of the pulse, or since the beam began to end
  bool IsAdding = false;                       // the pulse gets thicker
};
using BulletSubLaserView = LaserSegmentView;  // old name

class GrowingLaserView : public LaserSegmentView {  // grows to its length in 0.02 s, and stays where it began
 public:
  void OnCache() override;

 private:
  void Update() override;
  void UpdateSize() override;
  void UpdateLaserWidth() override;
  float PastTime = 0;  // s, since it began to grow
};
