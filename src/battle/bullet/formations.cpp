#include "battle/bullet/formations.h"

#include <algorithm>

#include "battle/bullet/ballistic_kinds.h"
#include "battle/entity/entity.h"
#include "battle/level/room_instance.h"
#include "battle/weapon/monster_weapon.h"
#include "platform/failure.h"

using Formation = std::vector<Ref<FormationBullet>>;

// Makes a bullet that flies straight on, and others that keep their places on a polygon around it.
Formation FormationBullet::CreatePolygonFormBullets(Entity& creator, int weaponID, TSVector pos, Rotation rot) {
  creator.InitWeapon(weaponID);
  const auto requireFormationBullet = [](const Ref<BulletBaseEntity>& made) {
    const Ref<FormationBullet> bullet(dynamic_cast<FormationBullet*>(made.Get()));
    if (!bullet && made) made->DisposeAll();
    if (!bullet) throw Failure("create polygonform bullet null");
    return bullet;
  };
  if (!creator.Weapon) throw Failure("create polygonform bullet null");
  MonsterVolleys& weapon = creator.Weapon->BulletCreater();
  const auto center = requireFormationBullet(weapon.CreateBulletOneToWorldTs(pos, rot));
  center->SetAsCenter();
  Formation all{center};
  const int places = center->VerticeCnt() * (center->BulletCntOnSegment() + 1);
  for (int i = 0; i < places; ++i) {
    const auto member = requireFormationBullet(weapon.CreateBulletOne());
    member->SetCenterBullet(i, *center);
    all.push_back(member);
  }
  return all;
}

void FormationBullet::SetAsCenter() {
  isCenter = true;
  PlaceCorners();
  if (!ShowCenterBullet()) HideCenter();
}

void FormationBullet::SetCenterBullet(int place, FormationBullet& centerBullet) {
  index = place;
  center = Ref(&centerBullet);
  center->members.push_back(this);
  TakePlace();
}

void FormationBullet::CallAwake() {
  BulletBaseEntity::CallAwake();
  MoveSpd *= 0.1_fpf;  // until CallStart() sets the speed of the row
}

void FormationBullet::CallStart() {
  BulletBaseEntity::CallStart();
  rowSpeed = MoveSpd;
}

void FormationBullet::FrameTick() {
  BulletBaseEntity::FrameTick();
  if (IsDisposed()) return;
  if (!isCenter) return TakePlace();
  if (!HasLiveMembers()) return DisposeAll();
  OnCenterTick();
}

void FormationBullet::OnCenterTick() {
  MoveSpd = rowSpeed;  // a hit stops only the centre, but the others have to fly on
  PlaceCorners();
}

// --- places

void FormationBullet::PlaceCorners() {
  const int count = VerticeCnt(), degrees = 360 / std::max(count, 1);  // whole degrees: the last edge may be longer
  corners.clear();
  for (int i = 0; i < count; ++i) {
    const FP angle = transform->GetAngle() + degrees * i;
    corners.push_back(Position() + BulletMover::DirectionOf(angle) * dis_Center2Vertex());
  }
}

void FormationBullet::TakePlace() {
  if (!center) return;
  const int placesOnEdge = BulletCntOnSegment() + 1, placeOnEdge = index % placesOnEdge;  // 0: on the corner
  const std::size_t corner = std::size_t(index / placesOnEdge);
  if (corner >= center->corners.size()) return;
  const TSVector from = center->corners[corner], to = center->corners[(corner + 1) % center->corners.size()];
  if (placeOnEdge == 0) return SetPosition(from);
  const FP ratio = FP(placeOnEdge) / (placesOnEdge - placeOnEdge);  // in which the bullet divides the edge
  SetPosition({(from.x + ratio * to.x) / (1 + ratio), 0, (from.z + ratio * to.z) / (1 + ratio)});
}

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
  center = nullptr;
  members.clear();
  BulletBaseEntity::ReleaseRefs();
}

// --- turning

void SpinningFormationBullet::CallAwake() {
  FormationBullet::CallAwake();
  enableAliveTime = enableOverDistance = false;
  angle = transform->GetAngle();
}

void SpinningFormationBullet::OnTick() {
  FormationBullet::OnTick();
  const CRoomInstance* const room = CMapMgr::Get()->GetCurRoomInstance();
  // A bullet that was made behind a wall isn't stopped by it.
  if (room && !room->IsPosInRoomForHide(Position())) End(BulletEnd::Range);
}

void SpinningFormationBullet::OnCenterTick() {
  FormationBullet::OnCenterTick();
  constexpr int degreesPerFrame = 5;
  angle = (angle + degreesPerFrame) % 360;
  transform->SetRotation(Rotation::Euler(0, angle, 0));
  PlaceCorners();
}
