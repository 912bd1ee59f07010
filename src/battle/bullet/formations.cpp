#include "battle/bullet/formations.h"

#include <algorithm>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"
#include "battle/level/room_instance.h"
#include "battle/weapon/monster_weapon.h"
#include "platform/failure.h"

using PolygonBullets = std::vector<Ref<BulletPolygonForm>>;

PolygonBullets BulletPolygonForm::CreatePolygonFormBullets(Entity& creator, int weaponID, TSVector pos, Rotation rot) {
  creator.InitWeapon(weaponID);
  const auto polygon = [](const Ref<BulletBaseEntity>& made) {
    const Ref<BulletPolygonForm> bullet(dynamic_cast<BulletPolygonForm*>(made.Get()));
    if (!bullet && made) made->DisposeAll();
    if (!bullet) throw Failure("create polygonform bullet null");
    return bullet;
  };
  if (!creator.Weapon) throw Failure("create polygonform bullet null");
  CWeaponBulletCreater& weapon = creator.Weapon->BulletCreater();
  const auto center = polygon(weapon.CreateBulletOneToWorldTs(pos, rot));
  center->SetAsCenter();
  PolygonBullets all{center};
  const int count = center->VerticeCnt() * (center->BulletCntOnSegment() + 1);
  for (int i = 0; i < count; ++i) {
    const auto member = polygon(weapon.CreateBulletOne());
    member->SetCenterBullet(i, *center);
    all.push_back(member);
  }
  return all;
}

void BulletPolygonForm::SetAsCenter() {
  isCenter = true;
  SetVerticePos();
  if (!ShowCenterBullet()) HideCenter();
}

void BulletPolygonForm::SetCenterBullet(int index, BulletPolygonForm& center) {
  Index = index;
  centerBullet = Ref(&center);
  center.members.push_back(this);
  SetPos();
}

TSVector BulletPolygonForm::CenterPos() const {
  return isCenter ? Position() : centerBullet ? centerBullet->Position() : TSVector();
}
FP BulletPolygonForm::CenterAngle() const {
  return isCenter ? transform->GetAngle() : centerBullet ? centerBullet->transform->GetAngle() : FP(0);
}

void BulletPolygonForm::CallAwake() {
  BulletBaseEntity::CallAwake();
  angleInterval = 360 / std::max(VerticeCnt(), 1);  // whole degrees, so the last edge may be longer
  MoveSpd *= 0.1_fpf;                               // only until CallStart(), which sets the row's speed
}

void BulletPolygonForm::CallStart() {
  BulletBaseEntity::CallStart();
  centermoveSpd = MoveSpd;
}

void BulletPolygonForm::FrameTick() {
  const Ref<BulletPolygonForm> keep(this);
  BulletBaseEntity::FrameTick();
  if (IsDisposed()) return;
  if (!isCenter) return MoveAsNormal();
  if (!HasLiveMembers()) return DisposeAll();
  MoveAsCenterOne();
}

void BulletPolygonForm::MoveAsCenterOne() {
  MoveSpd = centermoveSpd;  // a hit stops only the centre, but the others have to fly on
  SetVerticePos();
}

// --- places

const std::vector<TSVector>& BulletPolygonForm::GetVerticePos() {
  if (isCenter && verticesPos.empty()) SetVerticePos();
  return verticesPos;
}

void BulletPolygonForm::SetVerticePos() {
  verticesPos.resize(std::size_t(VerticeCnt()));
  FP angle = CenterAngle();
  for (TSVector& vertex : verticesPos) {
    vertex = Position() + CBulletMoveMgr::_GetMoveDir(angle) * dis_Center2Vertex();
    angle += angleInterval;
  }
}

void BulletPolygonForm::SetPos() {
  if (isCenter || !centerBullet) return;
  const auto& vertices = centerBullet->GetVerticePos();
  const int onEdge = BulletCntOnSegment() + 1, k = Index % onEdge;
  const std::size_t s = std::size_t(Index / onEdge);
  if (s >= vertices.size()) return;
  if (k == 0) return SetPosition(vertices[s]);
  const TSVector from = vertices[s], to = vertices[(s + 1) % vertices.size()];
  const FP t = FP(k) / (onEdge - k);  // the bullet divides the edge in this ratio
  SetPosition({(from.x + t * to.x) / (1 + t), 0, (from.z + t * to.z) / (1 + t)});
}

void BulletPolygonForm::Rotate(FP angle) {
  MoveMgr()._Angle = angle;
  RotateSelf(angle);
}
void BulletPolygonForm::RotateSelf(FP angle) { transform->SetRotation(Rotation::Euler(0, angle, 0)); }

// --- the end

bool BulletPolygonForm::HasLiveMembers() const {
  return std::ranges::any_of(members, [](const auto& member) { return member && !member->IsDisposed(); });
}

void BulletPolygonForm::HideCenter() {
  if (!std::exchange(enableCol, false)) return;
  SetActive(false);
}

// The centre ends with the last of the others. If it hits before, it is only hidden.
void BulletPolygonForm::DisposeAll() {
  if (isCenter && !IsEndedByMap() && HasLiveMembers()) return HideCenter();
  BulletBaseEntity::DisposeAll();
}

void BulletPolygonForm::ReleaseRefs() {
  centerBullet = nullptr;
  members.clear();
  BulletBaseEntity::ReleaseRefs();
}

// --- turning

void BulletSpinningForm::CallAwake() {
  BulletPolygonForm::CallAwake();
  enableAliveTime = enableOverDistance = false;
  curAngle = transform->GetAngle();
}

void BulletSpinningForm::OnTick() {
  BulletPolygonForm::OnTick();
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  if (room && !room->IsPosInRoomForHide(Position()))
    End(BulletEnd::Range);  // no wall stops it if it was made behind it
}

void BulletSpinningForm::MoveAsCenterOne() {
  BulletPolygonForm::MoveAsCenterOne();
  curAngle = (curAngle + 5) % 360;
  RotateSelf(curAngle);
  SetVerticePos();
}
