#include "battle/bullet/formations.h"

#include <algorithm>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"
#include "battle/level/room_instance.h"
#include "battle/weapon/monster_weapon.h"
#include "platform/failure.h"

using PolygonBullets = std::vector<Ref<FormationBullet>>;

PolygonBullets FormationBullet::CreatePolygonFormBullets(Entity& creator, int weaponID, TSVector pos, Rotation rot) {
  creator.InitWeapon(weaponID);
  const auto requirePolygonForm = [](const Ref<BulletBaseEntity>& made) {
    const Ref<FormationBullet> bullet(dynamic_cast<FormationBullet*>(made.Get()));
    if (!bullet && made) made->DisposeAll();
    if (!bullet) throw Failure("create polygonform bullet null");
    return bullet;
  };
  if (!creator.Weapon) throw Failure("create polygonform bullet null");
  MonsterVolleys& weapon = creator.Weapon->BulletCreater();
  const auto center = requirePolygonForm(weapon.CreateBulletOneToWorldTs(pos, rot));
  center->SetAsCenter();
  PolygonBullets all{center};
  const int places = center->VerticeCnt() * (center->BulletCntOnSegment() + 1);
  for (int i = 0; i < places; ++i) {
    const auto member = requirePolygonForm(weapon.CreateBulletOne());
    member->SetCenterBullet(i, *center);
    all.push_back(member);
  }
  return all;
}

void FormationBullet::SetAsCenter() {
  isCenter = true;
  SetVerticePos();
  if (!ShowCenterBullet()) HideCenter();
}

void FormationBullet::SetCenterBullet(int index, FormationBullet& center) {
  Index = index;
  centerBullet = Ref(&center);
  center.members.push_back(this);
  SetPos();
}

TSVector FormationBullet::CenterPos() const {
  return isCenter ? Position() : centerBullet ? centerBullet->Position() : TSVector();
}
FP FormationBullet::CenterAngle() const {
  return isCenter ? transform->GetAngle() : centerBullet ? centerBullet->transform->GetAngle() : FP(0);
}

void FormationBullet::CallAwake() {
  BulletBaseEntity::CallAwake();
  angleInterval = 360 / std::max(VerticeCnt(), 1);  // whole degrees, so the last edge may be longer
  MoveSpd *= 0.1_fpf;                               // only until CallStart(), which sets the row's speed
}

void FormationBullet::CallStart() {
  BulletBaseEntity::CallStart();
  centermoveSpd = MoveSpd;
}

void FormationBullet::FrameTick() {
  const Ref<FormationBullet> keep(this);
  BulletBaseEntity::FrameTick();
  if (IsDisposed()) return;
  if (!isCenter) return MoveAsNormal();
  if (!HasLiveMembers()) return DisposeAll();
  MoveAsCenterOne();
}

void FormationBullet::MoveAsCenterOne() {
  MoveSpd = centermoveSpd;  // a hit stops only the centre, but the others have to fly on
  SetVerticePos();
}

// --- places

const std::vector<TSVector>& FormationBullet::GetVerticePos() {
  if (isCenter && verticesPos.empty()) SetVerticePos();
  return verticesPos;
}

void FormationBullet::SetVerticePos() {
  verticesPos.resize(std::size_t(VerticeCnt()));
  FP angle = CenterAngle();
  for (TSVector& vertex : verticesPos) {
    vertex = Position() + BulletMover::_GetMoveDir(angle) * dis_Center2Vertex();
    angle += angleInterval;
  }
}

// Puts the bullet on a corner, or on the edge that begins there.
void FormationBullet::SetPos() {
  if (isCenter || !centerBullet) return;
  const auto& vertices = centerBullet->GetVerticePos();
  const int placesOnEdge = BulletCntOnSegment() + 1, placeOnEdge = Index % placesOnEdge;
  const std::size_t corner = std::size_t(Index / placesOnEdge);
  if (corner >= vertices.size()) return;
  if (placeOnEdge == 0) return SetPosition(vertices[corner]);
  const TSVector from = vertices[corner], to = vertices[(corner + 1) % vertices.size()];
  const FP ratio = FP(placeOnEdge) / (placesOnEdge - placeOnEdge);  // in which the bullet divides the edge
  SetPosition({(from.x + ratio * to.x) / (1 + ratio), 0, (from.z + ratio * to.z) / (1 + ratio)});
}

void FormationBullet::Rotate(FP angle) {
  MoveMgr()._Angle = angle;
  RotateSelf(angle);
}
void FormationBullet::RotateSelf(FP angle) { transform->SetRotation(Rotation::Euler(0, angle, 0)); }

// --- the end

bool FormationBullet::HasLiveMembers() const {
  return std::ranges::any_of(members, [](const auto& member) { return member && !member->IsDisposed(); });
}

void FormationBullet::HideCenter() {
  if (!std::exchange(enableCol, false)) return;
  SetActive(false);
}

// The centre ends with the last of the others. If it hits before, it is only hidden.
void FormationBullet::DisposeAll() {
  if (isCenter && !IsEndedByMap() && HasLiveMembers()) return HideCenter();
  BulletBaseEntity::DisposeAll();
}

void FormationBullet::ReleaseRefs() {
  centerBullet = nullptr;
  members.clear();
  BulletBaseEntity::ReleaseRefs();
}

// --- turning

void SpinningFormationBullet::CallAwake() {
  FormationBullet::CallAwake();
  enableAliveTime = enableOverDistance = false;
  curAngle = transform->GetAngle();
}

void SpinningFormationBullet::OnTick() {
  FormationBullet::OnTick();
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  // A bullet that was made behind a wall isn't stopped by it.
  if (room && !room->IsPosInRoomForHide(Position())) End(BulletEnd::Range);
}

void SpinningFormationBullet::MoveAsCenterOne() {
  FormationBullet::MoveAsCenterOne();
  constexpr int degreesPerFrame = 5;
  curAngle = (curAngle + degreesPerFrame) % 360;
  RotateSelf(curAngle);
  SetVerticePos();
}
