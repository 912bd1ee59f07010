#include "run/hud/mini_map.h"

#include <algorithm>

#include "battle/level/map_file.h"
#include "battle/level/room_relation.h"
#include "core/log/diagnostic.h"
#include "platform/engine/camera.h"
#include "resources/resource_manager.h"
#include "shell/events/rooms.h"

static const std::string sPathPre = "Images/BattleInUI/";

// --- one room

void MiniMapRoomItem::Show(Image& image, const std::string& path) {
  image.sprite = ResourceManager::Load<Sprite>(path);
  image.GetNode().SetActive(true);
}

void MiniMapRoomItem::Reset() {
  for (const auto* const image : {&Img_Room, &Img_n, &Img_s, &Img_w, &Img_e, &Img_Type, &Img_cur}) {
    (*image)->GetNode().SetActive(false);
  }
}

// The icons of the entrance, the exit and the boss's room are visible from the start.
void MiniMapRoomItem::InitRoomType(ERoomType type) {
  Reset();
  eRoomType = type;
  if (type == ERoomType::eRoomStart) Show(*Img_Type, sPathPre + "map_home");
  if (type == ERoomType::eRoomEnd) Show(*Img_Type, sPathPre + "map_transmit");
  if (type == ERoomType::eBoss) Show(*Img_Type, sPathPre + "map_boss");
}

void MiniMapRoomItem::SetRoomState(MiniRoomState state) {
  const bool isVisited = state == EHadBeen;
  Show(*Img_Room, isVisited ? "Images/common/main_bg_resource" : sPathPre + "main_bg_black");
  if (eRoomType == ERoomType::eEvent) Show(*Img_Type, sPathPre + (isVisited ? "map_task" : "map_task_unlock"));
  if (eRoomType == ERoomType::eShopping) Show(*Img_Type, sPathPre + (isVisited ? "map_shop" : "map_shop_unlock"));
}

void MiniMapRoomItem::ShowAisle(Side side) {
  const Child<Image>* const images[] = {&Img_w, &Img_e, &Img_s, &Img_n};  // in the order of Side
  (*images[side - West])->GetNode().SetActive(true);
}

// --- the level

static constexpr float roomPitch = 50;  // units from room to room

void MiniMapPanel::SetRoomRelation(const LMEvent_MapRelationData& level) {
  RoomItem.Clear();
  rooms.clear();
  roomItems.clear();
  if (!level.RoomRelation) return Diagnostic::Error("InitByRoomRelation roomRelation null error!");
  // If rooms form a ring, the list has one room twice, and one of the two lacks its neighbours. Takes the other one.
  std::vector<Ref<CRoomRelation>> relations;
  level.RoomRelation->GetRelationLists(relations);
  for (const auto& relation : relations) {
    Ref<CRoomRelation>& room = rooms[relation->tmxInfo->RoomName];
    if (!room || room->IsEndOfLine()) room = relation;
  }
  // There is space for 4 × 4 rooms. A level with 1, 2 or 3 rooms side by side is moved to the middle.
  constexpr Vector2 upperLeftRoom{-75, 75};
  constexpr float toMiddle[] = {0, 1.5f, 1, 0.5f};  // in rooms, by the number of rooms side by side
  const auto shift = [&](int length) { return length >= 1 && length <= 3 ? toMiddle[length] : 0; };
  AddRoom(*level.RoomRelation, {upperLeftRoom.x + (float(level.startX) + shift(level.lengthX)) * roomPitch,
                                upperLeftRoom.y - (float(level.startY) + shift(level.lengthY)) * roomPitch});
}

void MiniMapPanel::AddRoom(const CRoomRelation& room, Vector2 place) {
  const std::string& name = room.tmxInfo->RoomName;
  if (roomItems.contains(name)) return;
  MiniMapRoomItem& item = RoomItem.Add(*Panel_Base);
  roomItems[name] = &item;
  item.GetNode().name = name;
  item.GetNode().local.position = {place.x, place.y, 0};
  item.InitRoomType(room.tmxInfo->RoomType);
  const CRoomRelation& neighbours = *rooms[name];  // of two with this name, the one that has neighbours
  if (neighbours.East) AddRoom(*neighbours.East, place + Vector2{roomPitch, 0});
  if (neighbours.West) AddRoom(*neighbours.West, place + Vector2{-roomPitch, 0});
  if (neighbours.South) AddRoom(*neighbours.South, place + Vector2{0, -roomPitch});
  if (neighbours.North) AddRoom(*neighbours.North, place + Vector2{0, roomPitch});
}

void MiniMapPanel::SetRoomShow(const std::string& curName, const std::vector<std::string>& hadBeenNames) {
  const auto current = rooms.find(curName);
  if (current == rooms.end()) Diagnostic::Error("SetRoomShow error find :{0}", curName);
  const auto isVisited = [&](const std::string& name) { return std::ranges::count(hadBeenNames, name) > 0; };
  const auto isNextToHero = [&](const std::string& name) {
    return current != rooms.end() && std::ranges::any_of(current->second->GetRoomListAdjoin(), [&](const auto& room) {
             return room->tmxInfo->RoomName == name;
           });
  };
  for (const auto& [name, item] : roomItems) {
    if (isVisited(name))
      item->SetRoomState(MiniMapRoomItem::EHadBeen);
    else if (isNextToHero(name))
      item->SetRoomState(MiniMapRoomItem::EUnlock);
    item->SetCurRoomImage(name == curName);
    if (!isVisited(name) && !isNextToHero(name)) continue;
    const CRoomRelation& room = *rooms[name];
    // A visited neighbour shows its half of the corridor, on the side that faces this room.
    const auto showFrom = [&](const Ref<CRoomRelation>& neighbour, MiniMapRoomItem::Side side) {
      if (neighbour && isVisited(neighbour->tmxInfo->RoomName)) {
        roomItems[neighbour->tmxInfo->RoomName]->ShowAisle(side);
      }
    };
    showFrom(room.East, MiniMapRoomItem::West);
    showFrom(room.West, MiniMapRoomItem::East);
    showFrom(room.South, MiniMapRoomItem::North);
    showFrom(room.North, MiniMapRoomItem::South);
  }
}

void MiniMapPanel::ShowMapeName(const std::string& name) {
  Map_Name->text = name;
  Map_Name->GetNode().SetActive(true);
}

void MiniMapPanel::OnMapChangeThemeID(int themeID) {
  const Camera* const camera = Camera::Find("MainCamera");
  Skybox* const sky = camera ? camera->GetNode().Get<Skybox>() : nullptr;
  if (!sky) return;
  ResourceManager::LoadAnsyc<Texture>(
      "Images/Map0101/cubemaps/" + std::to_string(themeID), [sky = Weak<Skybox>(sky)](const Ref<Texture>& picture) {
        if (!sky || !picture) return;
        // The sky has the same picture on all sides.
        for (const char* const side : {"_FrontTex", "_BackTex", "_LeftTex", "_RightTex", "_UpTex", "_DownTex"}) {
          sky->material->properties[side] = picture;
        }
      });
}
