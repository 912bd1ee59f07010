#include "battle/level/map_writer.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <vector>

#include "battle/level/map_mgr.h"
#include "platform/failure.h"
#include "platform/text.h"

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

// The editor's number of a tile: the id plus 1 for an object, and plus 100,000 for a monster. 0: empty.
int Tile(std::string_view word) {
  if (word.starts_with("pit")) return 1100000 + Number(word.substr(3));
  const int id = Number(word);
  return id == 0 ? 0 : id < 99998 ? id + 1 : id + 100000;
}

class Drawing {
 public:
  explicit Drawing(const std::function<bool(int)>& exists) : exists(exists) {}
  void AddLine(std::string_view line);
  std::string Write() const;

 private:
  struct Letter {            // what a letter of the drawing stands for, in numbers of tiles
    int floor = 0;           // 0: none
    std::vector<int> tiles;  // an object, or the monster of each wave
  };
  using TileGetter = int (Drawing::*)(int column, int row, int wave) const;  // gives the tile of a cell
  const Letter* At(int column, int row) const;
  bool IsInRoom(int column, int row) const {
    return std::ranges::any_of(rooms, [&](const Room& room) { return room.Contains(column, row); });
  }
  // Heroes can't walk through it: a rock, a box, a stall or a monster, but not a trap in the floor.
  bool IsInTheWay(int column, int row) const {
    const int id = Object(column, row, 0) - 1;
    return WaveCount(column, row) > 0 || (id >= 10200 && id <= 10399) || (id >= 10700 && id <= 13999);
  }
  static bool IsFloor(int tile) { return (tile > 10100 && tile <= 10200) || (tile > 10600 && tile <= 10700); }
  int Floor(int column, int row, int) const {
    const Letter* const letter = At(column, row);
    return letter ? letter->floor : 0;
  }
  int Object(int column, int row, int) const {
    const Letter* const letter = At(column, row);
    return letter && !letter->tiles.empty() && letter->tiles.front() < 100000 ? letter->tiles.front() : 0;
  }
  int ObjectOutside(int column, int row, int) const { return IsInRoom(column, row) ? 0 : Object(column, row, 0); }
  std::size_t WaveCount(int column, int row) const {
    const Letter* const letter = At(column, row);
    const bool monsters = letter && std::ranges::any_of(letter->tiles, [](int tile) { return tile >= 100000; });
    return monsters ? letter->tiles.size() : 0;
  }
  int Monster(int column, int row, int wave) const {
    return std::size_t(wave) <= WaveCount(column, row) ? At(column, row)->tiles[std::size_t(wave) - 1] : 0;
  }
  std::string Layer(std::string_view name, TileGetter cell, const Room* room = nullptr, int wave = 0) const;
  std::string Name(const Room& room) const;
  int CorridorLength(const Room& room, int sideX, int sideY) const;
  void Check() const;
  void CheckWalls(const Room& room) const;

  const std::function<bool(int)>& exists;
  std::map<char, Letter> letters;
  std::vector<Room> rooms;
  std::vector<std::string> rows;
  std::string grid;  // "_0_0_1_2": ends the name of the first room
  std::size_t width = 0;
  bool isReadingMap = false;  // the line "map" has come: the others are rows of cells
};

void Drawing::AddLine(std::string_view line) {
  if (line.starts_with("//")) return;
  if (isReadingMap) {
    rows.emplace_back(line);
    width = std::max(width, line.size());
    for (const char letter : line) {
      if (letter != '.' && letter != ' ' && !letters.contains(letter)) {
        throw Failure(std::string("nothing is called ") + letter);
      }
    }
    return;
  }
  std::vector<std::string_view> words;
  for (const std::string_view word : Split(line, ' ')) {
    if (!word.empty()) words.push_back(word);
  }
  if (words.empty()) return;
  if (words[0] == "map") {
    isReadingMap = true;
  } else if (words[0] == "grid" && words.size() == 5) {
    for (std::size_t i = 1; i < 5; ++i) grid += Format("_{0}", Number(words[i]));
  } else if (words[0] == "room" && words.size() == 7) {
    rooms.push_back({std::string(words[1]), Number(words[2]), Number(words[3]), Number(words[4]), Number(words[5]),
                     Number(words[6])});
  } else if (words[0].size() == 1 && words.size() > 1) {
    const auto [letter, isNew] = letters.try_emplace(words[0][0]);
    if (!isNew) throw Failure(Format("{0} stands for something already", words[0]));
    auto& [floor, tiles] = letter->second;
    for (std::size_t i = 1; i < words.size(); ++i) {
      tiles.push_back(Tile(words[i]));
      if (const auto id = ParseInt(words[i]); exists && id.value_or(0) != 0 && !exists(*id))
        throw Failure(Format("nothing has the id {0}", *id));
    }
    if (IsFloor(tiles.front())) {
      floor = tiles.front();
      tiles.erase(tiles.begin());
    }
  } else {
    throw Failure("neither a letter, a room nor the map");
  }
}

const Drawing::Letter* Drawing::At(int column, int row) const {
  const std::string& line = rows[std::size_t(row)];
  if (std::size_t(column) >= line.size()) return nullptr;
  const auto found = letters.find(line[std::size_t(column)]);
  return found != letters.end() ? &found->second : nullptr;
}

std::string Drawing::Layer(std::string_view name, TileGetter cell, const Room* room, int wave) const {
  std::string text = Format("<layer name=\"{0}\"><data encoding=\"csv\">\n", name);
  for (int row = 0; row < int(rows.size()); ++row) {
    for (int column = 0; column < int(width); ++column) {
      text += std::to_string(!room || room->Contains(column, row) ? (this->*cell)(column, row, wave) : 0);
      text += column + 1 < int(width) ? "," : row + 1 < int(rows.size()) ? ",\n" : "\n";
    }
  }
  return text + "</data></layer>";
}

// The cells between a room's door and the next room on that side; 0 without a door.
int Drawing::CorridorLength(const Room& room, int sideX, int sideY) const {
  const auto isDoor = [&](int column, int row) {
    const int tile = Object(column, row, 0);
    return tile > 0 && CMapMgr::IsDoor(tile - 1);
  };
  const int middleX = room.x + room.width / 2, middleY = room.y + room.height / 2;
  const int edgeX = sideX > 0 ? room.x + room.width - 1 : room.x, edgeY = sideY > 0 ? room.y + room.height - 1 : room.y;
  const Vector2Int start = sideX ? Vector2Int{edgeX, middleY} : Vector2Int{middleX, edgeY};
  if (!isDoor(start.x, start.y) && !(sideX ? isDoor(start.x, start.y + 2) : isDoor(start.x - 2, start.y))) return 0;
  int cells = 0;
  for (int x = start.x + sideX, y = start.y + sideY; !IsInRoom(x, y); x += sideX, y += sideY) {
    if (x < 0 || y < 0 || x >= int(width) || y >= int(rows.size())) {
      throw Failure(Format("a door of the room {0} leads nowhere", room.label));
    }
    ++cells;
  }
  return cells;
}

std::string Drawing::Name(const Room& room) const {
  std::string name = Format("{0}_{1}_{2}_{3}_{4}_{5}", room.label, room.type, room.width, room.height, room.x, room.y);
  for (const auto& [x, y] : std::array<Vector2Int, 4>{{{1, 0}, {0, 1}, {-1, 0}, {0, -1}}}) {
    name += Format("_{0}", CorridorLength(room, x, y));
  }
  return &room == &rooms.front() ? name + grid : name;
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
      const bool apart = room.x + room.width <= other.x || other.x + other.width <= room.x ||
                         room.y + room.height <= other.y || other.y + other.height <= room.y;
      if (&other != &room && !apart) throw Failure(Format("the rooms {0} and {1} overlap", room.label, other.label));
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

// Checks that there are walls all around the room, and that nothing bars its doors. Long walls and doors begin in their
// own cell, and go on to the right or upwards.
void Drawing::CheckWalls(const Room& room) const {
  std::set<std::pair<int, int>> walls, doors;
  for (int row = 0; row < int(rows.size()); ++row) {
    for (int column = 0; column < int(width); ++column) {
      const int id = Object(column, row, 0) - 1;
      const bool isWall = id >= 10000 && id <= 10099, isDoor = CMapMgr::IsDoor(id);
      if (!isWall && !isDoor) continue;
      const bool up = isWall ? id % 2 != 0 : id == 10503;
      const int length = id == 10000 || id == 10500 ? 1 : isDoor ? 5 : up ? id - 9999 : id - 10000;
      for (int i = 0; i < length; ++i) (isWall ? walls : doors).emplace(up ? column : column + i, up ? row - i : row);
    }
  }
  for (int row = room.y; row < room.y + room.height; ++row) {
    for (int column = room.x; column < room.x + room.width; ++column) {
      const bool inside =
          column > room.x && column < room.x + room.width - 1 && row > room.y && row < room.y + room.height - 1;
      if (inside) continue;
      const bool isWall = walls.contains({column, row}), isDoor = doors.contains({column, row});
      if (!isWall && !isDoor)
        throw Failure(Format("the room {0} is open: column {1}, row {2}", room.label, column, row));
      if (isDoor && (isWall || IsInTheWay(column, row)))
        throw Failure(Format("something bars the room {0}: column {1}, row {2}", room.label, column, row));
    }
  }
}

std::string Drawing::Write() const {
  Check();
  std::string text = Format("<?xml version=\"1.0\"?>\n<map width=\"{0}\" height=\"{1}\">", width, rows.size());
  text += Layer("base_floor", &Drawing::Floor) + Layer("base_object", &Drawing::ObjectOutside);
  for (const Room& room : rooms) {
    text += Format("<group name=\"{0}\">", Name(room)) + Layer("obstacle", &Drawing::Object, &room);
    std::size_t waves = 0;
    for (int row = room.y; row < room.y + room.height; ++row) {
      for (int column = room.x; column < room.x + room.width; ++column) waves = std::max(waves, WaveCount(column, row));
    }
    for (int wave = 1; wave <= int(waves); ++wave) {
      text += Layer(Format("monster{0}", wave), &Drawing::Monster, &room, wave);
    }
    text += "</group>";
  }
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
