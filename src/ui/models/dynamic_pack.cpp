/*
 * Packs rectangles into a bin by keeping a list of used rectangles and one of free ones. Both
 * forms of Insert() let ScoreRect() find the place with the lowest pair of scores, and PlaceRect()
 * then cuts it out of the free rectangles, prunes them and records it as used. The form for many
 * sizes scores all that remain again after each placement, since that changes the free list.
 */
#include "ui/models/dynamic_pack.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <tuple>

// The score of having no place, which a place must beat to be chosen.
static constexpr int worstScore = std::numeric_limits<int>::max();

void DynamicPack::Init(int width, int height, bool rotations) {
  binWidth = width;
  binHeight = height;
  allowRotations = rotations;
  usedRectangles.clear();
  freeRectangles = {{0, 0, width, height}};
}

// The intervals 0 to 10 and 6 to 15 share 4. Intervals that lie apart would give a negative
// length, so the result is kept at 0 or above.
static int CommonIntervalLength(int begin1, int end1, int begin2, int end2) {
  return std::max(0, std::min(end1, end2) - std::max(begin1, begin2));
}

// The length of the edges that touch other rectangles or the border.
int DynamicPack::ContactPointScoreNode(const PackedRect& place) const {
  // In a bin of 100 by 100, a place of 10 by 5 at (0, 0) gets 5 for the left border and 10 for the
  // lower one. A used rectangle of 20 by 3 at (10, 0) touches its right edge along 3, which makes
  // 18.
  int score = 0;
  if (place.x == 0 || place.Right() == binWidth) score += place.height;
  if (place.y == 0 || place.Top() == binHeight) score += place.width;
  for (const PackedRect& used : usedRectangles) {
    if (used.x == place.Right() || used.Right() == place.x)
      score += CommonIntervalLength(used.y, used.Top(), place.y, place.Top());
    if (used.y == place.Top() || used.Top() == place.y)
      score += CommonIntervalLength(used.x, used.Right(), place.x, place.Right());
  }
  return score;
}

// The best place for a rectangle; one of height 0 if there is none.
DynamicPack::Choice DynamicPack::ScoreRect(int width, int height, FreeRectChoiceHeuristic method) const {
  Choice best{.place = {}, .score1 = worstScore, .score2 = worstScore};
  const auto consider = [&](const PackedRect& free, int w, int h) {
    // Sizes of 0 or less never get a place, so a height of 0 can stand for "none" in the result.
    if (w <= 0 || h <= 0 || w > free.width || h > free.height) return;
    const PackedRect place{free.x, free.y, w, h};
    // The braces matter: for a list, minmax() returns values, but for two separate arguments it
    // would return references to temporaries that are gone after this line.
    const auto [smallerRest, largerRest] = std::minmax({free.width - w, free.height - h});
    // For 6 by 5 in a free 10 by 8, the rests are 4 and 3. That gives (3, 4) here, (4, 3) for the
    // long side, and (80 - 30, 3) = (50, 3) for the area.
    Choice choice{place, smallerRest, largerRest};  // RectBestShortSideFit
    if (method == RectBestLongSideFit) choice = {place, largerRest, smallerRest};
    if (method == RectBestAreaFit) choice = {place, free.width * free.height - w * h, smallerRest};
    if (method == RectBottomLeftRule) choice = {place, place.Top(), free.x};
    // Negative, since more contact is better but the lowest score wins.
    if (method == RectContactPointRule) choice = {place, -ContactPointScoreNode(place), 0};
    // On a tie the earlier candidate stays, so the unrotated form wins over the rotated one in the
    // same free rectangle.
    if (std::tie(choice.score1, choice.score2) < std::tie(best.score1, best.score2)) best = choice;
  };
  for (const PackedRect& free : freeRectangles) {
    consider(free, width, height);
    if (allowRotations) consider(free, height, width);
  }
  return best;
}

PackedRect DynamicPack::Insert(int width, int height, FreeRectChoiceHeuristic method) {
  const PackedRect place = ScoreRect(width, height, method).place;
  if (place.height > 0) PlaceRect(place);
  return place;
}

std::vector<PackedRect> DynamicPack::Insert(std::vector<Size>& sizes, FreeRectChoiceHeuristic method) {
  std::vector<PackedRect> placed;
  while (!sizes.empty()) {
    Choice best{.place = {}, .score1 = worstScore, .score2 = worstScore};
    std::size_t chosen = 0;
    for (std::size_t i = 0; i < sizes.size(); ++i) {
      const Choice choice = ScoreRect(sizes[i].width, sizes[i].height, method);
      // A size that fits nowhere has the worst scores, equals the starting value and is skipped.
      // Among equally good sizes, the first in the list wins.
      if (std::tie(choice.score1, choice.score2) >= std::tie(best.score1, best.score2)) continue;
      best = choice;
      chosen = i;
    }
    // None of the remaining sizes fits. They stay in the list, where the caller can see them.
    if (best.place.height <= 0) break;
    PlaceRect(best.place);
    placed.push_back(best.place);
    sizes.erase(sizes.begin() + std::ptrdiff_t(chosen));
  }
  return placed;
}

void DynamicPack::PlaceRect(const PackedRect& place) {
  // Replaces each free rectangle that overlaps the new one by its pieces. SplitFreeNode() appends them to the list.
  // They don't overlap the new one, so the loop ends before them.
  std::size_t piecesBegin = freeRectangles.size();
  for (std::size_t i = 0; i < piecesBegin;) {
    const PackedRect free = freeRectangles[i];  // a copy, since the list grows
    if (!SplitFreeNode(free, place)) {
      ++i;
      continue;
    }
    // Erasing moves the next rectangle to index i and the pieces one step forward, so i stays and
    // the border goes down by one.
    freeRectangles.erase(freeRectangles.begin() + std::ptrdiff_t(i));
    --piecesBegin;
  }
  // Free rectangles that overlapped can leave pieces of which one lies inside another.
  PruneFreeList();
  usedRectangles.push_back(place);
}

// Appends the parts of `free` that `used` leaves: below, above, to the left and to the right. They overlap at the
// corners.
bool DynamicPack::SplitFreeNode(const PackedRect& free, const PackedRect& used) {
  // Rectangles that only share an edge don't overlap, hence the comparisons with equality.
  if (used.x >= free.Right() || used.Right() <= free.x || used.y >= free.Top() || used.Top() <= free.y) return false;
  // Each piece keeps the full width or height of the free rectangle. If 4 by 3 is used at (0, 0)
  // of a free 10 by 10, what remains is 10 by 7 above and 6 by 10 to the right.
  if (used.y > free.y) freeRectangles.push_back({free.x, free.y, free.width, used.y - free.y});
  if (used.Top() < free.Top()) freeRectangles.push_back({free.x, used.Top(), free.width, free.Top() - used.Top()});
  if (used.x > free.x) freeRectangles.push_back({free.x, free.y, used.x - free.x, free.height});
  if (used.Right() < free.Right())
    freeRectangles.push_back({used.Right(), free.y, free.Right() - used.Right(), free.height});
  return true;
}

static bool IsContainedIn(const PackedRect& inner, const PackedRect& outer) {
  return inner.x >= outer.x && inner.y >= outer.y && inner.Right() <= outer.Right() && inner.Top() <= outer.Top();
}

void DynamicPack::PruneFreeList() {
  auto& all = freeRectangles;
  const auto erase = [&](std::size_t index) { all.erase(all.begin() + std::ptrdiff_t(index)); };
  for (std::size_t i = 0; i < all.size();) {
    bool isInsideAnother = false;
    // Each pair is compared once, in both directions. Two equal rectangles contain each other, but
    // the first test ends the loop, so only the one at i is removed and its twin stays.
    for (std::size_t j = i + 1; j < all.size() && !isInsideAnother;) {
      isInsideAnother = IsContainedIn(all[i], all[j]);
      if (!isInsideAnother && IsContainedIn(all[j], all[i]))
        erase(j);
      else
        ++j;
    }
    if (isInsideAnother)
      erase(i);
    else
      ++i;
  }
}

float DynamicPack::Occupancy() const {
  // In 64 bits, because the area of a large bin may not fit into an int.
  int64_t usedArea = 0;
  for (const PackedRect& place : usedRectangles) usedArea += int64_t(place.width) * place.height;
  const int64_t wholeArea = int64_t(binWidth) * binHeight;
  return wholeArea > 0 ? float(double(usedArea) / double(wholeArea)) : 0;
}
