#include "battle/level/map_writer.h"

#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include "battle/level/map_mgr.h"
#include "battle/level/object_ids.h"
#include "platform/failure.h"
#include "platform/text.h"

int EditorTile(int id) {
  if (id == 0) return 0;
  return id < 99998 ? id + EditorTiles::objectOffset : id + EditorTiles::fighterOffset;
}

std::string WriteRoomName(const CRoomTmxInfo& room, const std::optional<LevelMap::MiniMapLayout>& roomMap) {
  std::string name = room.RoomName;
  const auto add = [&](std::initializer_list<int> numbers) {
    for (const int number : numbers) name += Format("_{0}", number);
  };
  add({int(room.RoomType), room.RoomWidth, room.RoomHeight, room.RoomStartX, room.RoomStartY});
  add({room.Corridor_E, room.Corridor_S, room.Corridor_W, room.Corridor_N});
  if (roomMap) add({roomMap->nStart_X_Offset, roomMap->nStart_Y_Offset, roomMap->nX_Length, roomMap->nY_Length});
  return name;
}

namespace {

struct Room {
  std::string label;
  int type, x, y, width, height;
  bool Contains(int column, int row) const { return column >= x && column < x + width && row >= y && row < y + height; }
};

int Number(std::string_view word) {
  if (const auto number = ParseInt(word)) return *number;
  throw Failure(std::string(word) + " is no number");
}

int TileOfWord(std::string_view word) {  // an id, or a pit such as "pit1"
  if (word.starts_with("pit")) return EditorTiles::pitOffset + Number(word.substr(3));
  return EditorTile(Number(word));
}

bool IsFighter(int tile) { return tile >= EditorTiles::fighterOffset; }  // a monster or a pit

bool IsFloor(int tile) {
  const int id = tile - EditorTiles::objectOffset;
  return ObjectIds::floorTiles.Contains(id) || ObjectIds::liquids.Contains(id);
}

// For objects that aren't walls: the caller tests walls separately. False also for the objects from 10400 to 10699:
// traps in the floor, doors and liquids.
bool BlocksHeroes(int id) {
  constexpr IdRange rocksAndBoxes{10200, 10399}, stallsAndOthers{10700, 13999};
  return rocksAndBoxes.Contains(id) || stallsAndOthers.Contains(id);
}

// A wall or a door may cover several cells: its own, and others to the right or upwards. The id of a wall tells both,
// see WallRow: 10001 goes up, and 10002 goes to the right. Both have 2 cells.
bool GoesUp(int id) { return CMapMgr::IsDoor(id) ? id == ObjectIds::doorAlongZ : id % 2 != 0; }
int CoveredLength(int id) {
  constexpr int wideDoor = 5;
  if (id == ObjectIds::wallBlock || id == ObjectIds::door) return 1;
  if (CMapMgr::IsDoor(id)) return wideDoor;
  return GoesUp(id) ? id - 9999 : id - 10000;
}

class Drawing {
 public:
  explicit Drawing(const std::function<bool(int)>& exists) : exists(exists) {}
  void AddLine(std::string_view line);
  std::string Write() const;

 private:
  struct Letter {            // what a letter of the drawing stands for, as the editor's tiles
    int floor = 0;           // 0: none
    std::vector<int> tiles;  // an object, or the monster of each wave
  };
  void AddRow(std::string_view line);
  void AddLetter(const std::vector<std::string_view>& words);  // the letter, and the ids that it stands for
  const Letter* LetterAt(int column, int row) const;           // null: an empty cell
  bool IsInRoom(int column, int row) const {
    return std::ranges::any_of(rooms, [&](const Room& room) { return room.Contains(column, row); });
  }

  // --- the tiles of a cell. 0: none
  int FloorTile(int column, int row) const {
    const Letter* const letter = LetterAt(column, row);
    return letter ? letter->floor : 0;
  }
  int ObjectTile(int column, int row) const {
    const Letter* const letter = LetterAt(column, row);
    return letter && !letter->tiles.empty() && !IsFighter(letter->tiles.front()) ? letter->tiles.front() : 0;
  }
  // The id of the object; -1: none.
  int IdAt(int column, int row) const { return ObjectTile(column, row) - EditorTiles::objectOffset; }
  int MonsterTile(int column, int row, int wave) const {
    return std::size_t(wave) <= WaveCount(column, row) ? LetterAt(column, row)->tiles[std::size_t(wave) - 1] : 0;
  }
  std::size_t WaveCount(int column, int row) const {  // 0: no monster appears on this cell
    const Letter* const letter = LetterAt(column, row);
    return letter && std::ranges::any_of(letter->tiles, IsFighter) ? letter->tiles.size() : 0;
  }

  // --- the parts of the file
  template <class TileAt>
  std::string Layer(std::string_view name, TileAt tileAt) const;  // tileAt: gives the tile of a column and a row
  std::string Group(const Room& room) const;
  std::string GroupName(const Room& room) const;
  int CorridorLength(const Room& room, Vector2Int side) const;
  int CountWaves(const Room& room) const;
  void Check() const;
  void CheckWalls(const Room& room) const;

  const std::function<bool(int)>& exists;
  std::map<char, Letter> letters;
  std::vector<Room> rooms;
  std::vector<std::string> rows;
  std::optional<LevelMap::MiniMapLayout> roomMap;  // is written into the name of the first room
  std::size_t width = 0;
  bool isReadingMap = false;  // the line "map" has come: all others are rows of cells
};

// The header explains the kinds of lines.
void Drawing::AddLine(std::string_view line) {
  if (line.starts_with("//")) return;
  if (isReadingMap) return AddRow(line);
  std::vector<std::string_view> words;
  for (const std::string_view word : Split(line, ' ')) {
    if (!word.empty()) words.push_back(word);
  }
  if (words.empty()) return;
  if (words[0] == "map") {
    isReadingMap = true;
  } else if (words[0] == "grid" && words.size() == 5) {
    roomMap = {Number(words[1]), Number(words[2]), Number(words[3]), Number(words[4])};
  } else if (words[0] == "room" && words.size() == 7) {
    // The name of the room's group has numbers behind the label, each after a _. See WriteRoomName().
    if (words[1].find('_') != words[1].npos) throw Failure(Format("the label {0} contains _", words[1]));
    rooms.push_back({.label = std::string(words[1]),
                     .type = Number(words[2]),
                     .x = Number(words[3]),
                     .y = Number(words[4]),
                     .width = Number(words[5]),
                     .height = Number(words[6])});
  } else if (words[0].size() == 1 && words.size() > 1) {
    AddLetter(words);
  } else {
    throw Failure("neither a letter, a room nor the map");
  }
}

void Drawing::AddRow(std::string_view line) {
  rows.emplace_back(line);
  width = std::max(width, line.size());
  for (const char letter : line) {
    if (letter != '.' && letter != ' ' && !letters.contains(letter)) {
      throw Failure(std::string("nothing is called ") + letter);
    }
  }
}

void Drawing::AddLetter(const std::vector<std::string_view>& words) {
  const auto [letter, isNew] = letters.try_emplace(words[0][0]);
  if (!isNew) throw Failure(Format("{0} stands for something already", words[0]));
  auto& [floor, tiles] = letter->second;
  for (std::size_t i = 1; i < words.size(); ++i) {
    tiles.push_back(TileOfWord(words[i]));
    const auto id = ParseInt(words[i]);  // empty: a pit
    if (exists && id.value_or(0) != 0 && !exists(*id)) throw Failure(Format("nothing has the id {0}", *id));
  }
  if (IsFloor(tiles.front())) {
    floor = tiles.front();
    tiles.erase(tiles.begin());
  }
  const bool hasObject = std::ranges::any_of(tiles, [](int tile) { return tile != 0 && !IsFighter(tile); });
  if (hasObject && tiles.size() > 1) throw Failure(Format("{0} stands for an object and something else", words[0]));
}

const Drawing::Letter* Drawing::LetterAt(int column, int row) const {
  const std::string& line = rows[std::size_t(row)];
  if (std::size_t(column) >= line.size()) return nullptr;
  const auto found = letters.find(line[std::size_t(column)]);
  return found != letters.end() ? &found->second : nullptr;
}

template <class TileAt>
std::string Drawing::Layer(std::string_view name, TileAt tileAt) const {
  std::string text = Format("<layer name=\"{0}\"><data encoding=\"csv\">\n", name);
  for (int row = 0; row < int(rows.size()); ++row) {
    for (int column = 0; column < int(width); ++column) {
      text += std::to_string(tileAt(column, row));
      text += column + 1 < int(width) ? "," : row + 1 < int(rows.size()) ? ",\n" : "\n";
    }
  }
  return text + "</data></layer>";
}

// The cells between a room's door and the next room on this side, such as (1, 0) for the east. 0: there is no door.
int Drawing::CorridorLength(const Room& room, Vector2Int side) const {
  const auto isDoor = [&](Vector2Int cell) { return CMapMgr::IsDoor(IdAt(cell.x, cell.y)); };
  Vector2Int middle{room.x + room.width / 2, room.y + room.height / 2};  // of this side of the room
  if (side.x != 0) middle.x = side.x > 0 ? room.x + room.width - 1 : room.x;
  if (side.y != 0) middle.y = side.y > 0 ? room.y + room.height - 1 : room.y;
  // The letter of a wide door is in its lowest or its leftmost cell.
  const Vector2Int wideDoor = side.x != 0 ? middle + Vector2Int{0, 2} : middle - Vector2Int{2, 0};
  if (!isDoor(middle) && !isDoor(wideDoor)) return 0;
  int length = 0;
  for (Vector2Int cell = middle + side; !IsInRoom(cell.x, cell.y); cell = cell + side) {
    if (cell.x < 0 || cell.y < 0 || cell.x >= int(width) || cell.y >= int(rows.size())) {
      throw Failure(Format("a door of the room {0} leads nowhere", room.label));
    }
    ++length;
  }
  return length;
}

std::string Drawing::GroupName(const Room& room) const {
  CRoomTmxInfo info;
  info.RoomName = room.label;
  info.RoomType = ERoomType(room.type);
  info.RoomWidth = room.width, info.RoomHeight = room.height;
  info.RoomStartX = room.x, info.RoomStartY = room.y;
  info.Corridor_E = CorridorLength(room, {1, 0}), info.Corridor_S = CorridorLength(room, {0, 1});
  info.Corridor_W = CorridorLength(room, {-1, 0}), info.Corridor_N = CorridorLength(room, {0, -1});
  const bool isFirst = &room == &rooms.front();
  return WriteRoomName(info, isFirst ? roomMap : std::nullopt);
}

// Finds mistakes that otherwise only a player would notice.
void Drawing::Check() const {
  const auto isStart = [](const Room& room) { return room.label.find("start") != room.label.npos; };
  if (std::ranges::none_of(rooms, isStart)) throw Failure("no room is the start");
  for (const Room& room : rooms) {
    if (room.x < 0 || room.y < 0 || room.x + room.width > int(width) || room.y + room.height > int(rows.size())) {
      throw Failure("outside of the map lies the room " + room.label);
    }
    for (const Room& other : rooms) {
      const bool areApart = room.x + room.width <= other.x || other.x + other.width <= room.x ||
                            room.y + room.height <= other.y || other.y + other.height <= room.y;
      if (&other != &room && !areApart) throw Failure(Format("the rooms {0} and {1} overlap", room.label, other.label));
    }
    CheckWalls(room);
  }
  for (int row = 0; row < int(rows.size()); ++row) {
    for (int column = 0; column < int(width); ++column) {
      if (WaveCount(column, row) > 0 && !IsInRoom(column, row)) {
        throw Failure(Format("a monster stands in no room: column {0}, row {1}", column, row));
      }
    }
  }
}

// Checks that there are walls or doors all around the room, and that nothing bars its doors.
void Drawing::CheckWalls(const Room& room) const {
  std::set<std::pair<int, int>> walls, doors;
  for (int row = 0; row < int(rows.size()); ++row) {
    for (int column = 0; column < int(width); ++column) {
      const int id = IdAt(column, row);
      const bool isWall = ObjectIds::walls.Contains(id), isDoor = CMapMgr::IsDoor(id);
      if (!isWall && !isDoor) continue;
      auto& covered = isWall ? walls : doors;
      for (int i = 0; i < CoveredLength(id); ++i) {
        GoesUp(id) ? covered.emplace(column, row - i) : covered.emplace(column + i, row);
      }
    }
  }
  for (int row = room.y; row < room.y + room.height; ++row) {
    for (int column = room.x; column < room.x + room.width; ++column) {
      const bool isInside =
          column > room.x && column < room.x + room.width - 1 && row > room.y && row < room.y + room.height - 1;
      if (isInside) continue;
      const bool isWall = walls.contains({column, row}), isDoor = doors.contains({column, row});
      if (!isWall && !isDoor)
        throw Failure(Format("the room {0} is open: column {1}, row {2}", room.label, column, row));
      const bool isBarred = isWall || WaveCount(column, row) > 0 || BlocksHeroes(IdAt(column, row));
      if (isDoor && isBarred)
        throw Failure(Format("something bars the room {0}: column {1}, row {2}", room.label, column, row));
    }
  }
}

int Drawing::CountWaves(const Room& room) const {
  std::size_t waves = 0;
  for (int row = room.y; row < room.y + room.height; ++row) {
    for (int column = room.x; column < room.x + room.width; ++column) waves = std::max(waves, WaveCount(column, row));
  }
  return int(waves);
}

// The objects of a room, and a layer for each wave of its monsters.
std::string Drawing::Group(const Room& room) const {
  std::string text = Format("<group name=\"{0}\">", GroupName(room));
  text +=
      Layer("obstacle", [&](int column, int row) { return room.Contains(column, row) ? ObjectTile(column, row) : 0; });
  for (int wave = 1; wave <= CountWaves(room); ++wave) {
    text += Layer(Format("monster{0}", wave),
                  [&](int column, int row) { return room.Contains(column, row) ? MonsterTile(column, row, wave) : 0; });
  }
  return text + "</group>";
}

std::string Drawing::Write() const {
  Check();
  std::string text = Format("<?xml version=\"1.0\"?>\n<map width=\"{0}\" height=\"{1}\">", width, rows.size());
  text += Layer("base_floor", [&](int column, int row) { return FloorTile(column, row); });
  text +=
      Layer("base_object", [&](int column, int row) { return IsInRoom(column, row) ? 0 : ObjectTile(column, row); });
  for (const Room& room : rooms) text += Group(room);
  return text + "</map>\n";
}

}  // namespace

std::string WriteLevelMap(std::string_view text, const std::function<bool(int)>& exists) {
  Drawing drawing(exists);
  int number = 0;
  if (text.ends_with('\n')) text.remove_suffix(1);
  for (const std::string_view line : Split(text, '\n')) {
    ++number;
    try {
      drawing.AddLine(line);
    } catch (const Failure& failure) { throw Failure(Format("line {0}: {1}", number, failure.what())); }
  }
  return drawing.Write();
}
