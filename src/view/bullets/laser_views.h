// The views of laser segments (BulletSubLaser). The logic sets the length and thickness of a beam. Some beams pulse,
// others grow to their length once. All of them get thinner before they disappear.
#pragma once

#include "platform/engine/renderer.h"
#include "view/bullets/bullet_views.h"

class BulletSubLaserView : public BulletBaseView {
 public:
  void BindView(Ref<BaseEntity> entity) override;
  void UnbindView() override;  // gets thinner first, and then returns to its pool
  void OnCache() override;
  void SetSize(float newWidth, float newHeight);  // thickness and length

 protected:
  void Awake() override;
  void Update() override;
  virtual void UpdateSize();
  virtual void UpdateLaserWidth();
  void UpdateLaserHeight(float scale);  // the beam's length
  Vector3& MeshScale() const;

  // The differences between the beams, by the ids of their bullets.
  struct Look {
    int id = 0;
    float TweenScaleMin = 3, TweenScaleMax = 4;  // the mesh's thickness pulses between these scales
    float ScaleFac = 3.1f;                       // the mesh's length at scale 1
    float TweenScaleEndTime = 0.1f;              // s; the smaller, the faster the beam disappears
    bool IsContinus = true;                      // the beam pulses
    bool liesAlongZ = false;                     // the mesh lies along its z axis; others along x
    bool widthScalesHeight = false;              // `width` also sets the mesh's height
    bool growsEachTime = false;                  // grows each time it leaves the pool; others only the first time
  };
  static const Look looks[];
  const Look* look = nullptr;
  Child<Node> TransLaserRoot{this, "JiguangRoot"};
  float width = 0, height = 0;  // thickness and length, see SetSize()
  float curScale = 0;           // the mesh's thickness
  bool isInEndState = false;    // getting thinner, before it disappears

 private:
  void Pulse();
  void Fade();
  Child<MeshRenderer> TransLaser{this, "JiguangRoot/Jiguang"};
  Child<Node> CreateRoot{this, "CreateRoot"};  // where the beam leaves the weapon
  Transform initRoot, initMesh;                // the template's values, for the next use
  float timePast = 0;                          // s, in this half of the pulse, or since the beam began to end
  bool IsAdding = false;                       // the pulse gets thicker
};

class GrowingLaserView : public BulletSubLaserView {  // grows to its length in 0.02 s, and doesn't follow its bullet
 public:
  void OnCache() override;

 private:
  void Update() override;
  void UpdateSize() override;
  void UpdateLaserWidth() override;
  float PastTime = 0;  // s, since it began to grow
};
