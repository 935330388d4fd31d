#include "gnodeutil/text/OverlappingGlyphs.h"

#include <algorithm>
#include <optional>

#include "basalt/Planar.h"
#include "regions/polygons/RegionBooleans.h"

namespace {

using Region = Arr<Arr<double[2]>>;

// An outline with its holes.
struct GlyphPart {
  int glyph;
  Region region;  // empty: it has been united with an earlier part
  int holder;     // that part, or itself
};

// Calls visit(i, j) for boxes that meet; i < j.
template <class Visit>
void findMeetingBoxes(std::vector<Outline2d> const& boxes, Visit visit) {
  std::vector<std::pair<double, int>> fromLeft(boxes.size());
  for (int i = 0; i < int(boxes.size()); ++i) fromLeft[i] = {boxes[i].m_min[0], i};
  std::sort(fromLeft.begin(), fromLeft.end());
  for (auto a = fromLeft.begin(); a != fromLeft.end(); ++a) {
    Outline2d const& box = boxes[a->second];
    for (auto b = a + 1; b != fromLeft.end() && b->first <= box.m_max[0]; ++b) {
      Outline2d const& other = boxes[b->second];
      if (other.m_min[1] <= box.m_max[1] && other.m_max[1] >= box.m_min[1])
        visit(std::min(a->second, b->second), std::max(a->second, b->second));
    }
  }
}

class GlyphUniter {
 public:
  explicit GlyphUniter(Arr<GlyphLoops> const& glyphs) {
    for (int i = 0; i < glyphs.size(); ++i) addParts(glyphs[i], i);
  }

  crs::Map<int, GlyphLoops> unite(double shortestSide) {
    std::vector<std::pair<int, int>> neighbours;
    findMeetingBoxes(m_boxes, [&](int i, int j) { neighbours.emplace_back(i, j); });
    std::sort(neighbours.begin(), neighbours.end());
    for (auto const& [i, j] : neighbours) uniteParts(findHolder(i), findHolder(j));
    for (GlyphPart const& part : m_parts) {
      auto const changed = m_changed.find(part.glyph);
      if (changed == m_changed.end()) continue;
      for (Arr<double[2]> const& polygon : part.region) addLoop(polygon, shortestSide, changed->second);
    }
    return std::move(m_changed);
  }

 private:
  void addParts(GlyphLoops const& glyph, int index);
  int findHolder(int part) const;
  void uniteParts(int i, int j);
  static void addLoop(Arr<double[2]> const& polygon, double shortestSide, GlyphLoops& loops);

  Arr<GlyphPart> m_parts;
  std::vector<Outline2d> m_boxes;  // of the parts, as they were at first
  crs::Map<int, GlyphLoops> m_changed;
};

// --- The parts of a glyph

// The first two sides that cross.
struct Crossing {
  std::pair<int, int> sides;
  UV pnt;
};

std::optional<Crossing> findCrossing(Arr<UV> const& loop) {
  std::vector<Outline2d> boxes(loop.size() - 1);
  for (int i = 0; i + 1 < loop.size(); ++i) {
    boxes[i].addPoint(loop[i]);
    boxes[i].addPoint(loop[i + 1]);
  }
  std::optional<Crossing> first;
  findMeetingBoxes(boxes, [&](int i, int j) {
    UV const a = loop[i], b = loop[i + 1], c = loop[j], d = loop[j + 1];
    double const ofC = vecCross2d(b - a, c - a), ofD = vecCross2d(b - a, d - a);
    bool const cross = ofC * ofD < 0 && vecCross2d(d - c, a - c) * vecCross2d(d - c, b - c) < 0;
    std::pair const sides(i, j);
    if (cross && (!first || sides < first->sides)) first = {sides, c + (d - c) * (ofC / (ofC - ofD))};
  });
  return first;
}

// Cuts a loop that crosses itself into simple ones, which surround each point as often as it does.
void addSimpleLoops(Arr<UV> const& loop, GlyphLoops& simple) {
  std::optional<Crossing> const crossing = findCrossing(loop);
  if (!crossing) {
    simple.append(loop);
    return;
  }
  auto const [i, j] = crossing->sides;
  Arr<UV> rest, cutOff;
  cutOff.append(crossing->pnt);
  for (int k = 0; k < loop.size(); ++k) {
    (k > i && k <= j ? cutOff : rest).append(loop[k]);
    if (k == i) rest.append(crossing->pnt);
  }
  cutOff.append(crossing->pnt);
  addSimpleLoops(rest, simple);
  addSimpleLoops(cutOff, simple);
}

double getArea(Arr<UV> const& loop) {
  double area = 0;
  for (int i = 0; i + 1 < loop.size(); ++i) area += vecCross2d(loop[i] - loop[0], loop[i + 1] - loop[0]) / 2;
  return area;
}

bool contains(Arr<UV> const& outer, Arr<UV> const& inner) {
  return std::all_of(inner.begin(), inner.end(), [&](UV const& pnt) {
    return pntInsidePolygon(pnt, outer) || pntOnPolygon(pnt, outer, DOUBLE_EPS);
  });
}

// For each loop the outline that it is a hole of, or -1. Holes run the other way: an outline inside another one of its sense
// only fills again what is full.
Arr<int> findOutlinesOfHoles(GlyphLoops const& loops) {
  Arr<double> areas;
  Arr<int> bySize, outlines;
  for (int i = 0; i < loops.size(); ++i) {
    areas.append(getArea(loops[i]));
    bySize.append(i);
    outlines.append(-1);
  }
  std::stable_sort(bySize.begin(), bySize.end(),
                   [&](int a, int b) { return std::fabs(areas[a]) > std::fabs(areas[b]); });
  for (int i = 1; i < bySize.size(); ++i) {
    int const inner = bySize[i];
    int k = i - 1;
    // Other outlines may run across a hole, and hold some of its points.
    while (k >= 0 && !contains(loops[bySize[k]], loops[inner])) --k;
    if (k < 0) continue;
    int const outer = bySize[k];
    if (outlines[outer] < 0 && areas[outer] * areas[inner] < 0) outlines[inner] = outer;
  }
  return outlines;
}

Arr<double[2]> toPolygon(Arr<UV> const& loop) {
  Arr<double[2]> polygon;
  polygon.reserve(loop.size());
  for (UV const& pnt : loop) polygon.append(pnt);
  return polygon;
}

void GlyphUniter::addParts(GlyphLoops const& glyph, int index) {
  GlyphLoops loops;
  for (Arr<UV> const& loop : glyph) addSimpleLoops(loop, loops);
  if (loops.size() > glyph.size()) m_changed.try_emplace(index);
  Arr<int> const outlines = findOutlinesOfHoles(loops);
  Arr<int> parts(loops.size());
  for (int i = 0; i < loops.size(); ++i) {
    if (outlines[i] >= 0) continue;
    parts[i] = m_parts.size();
    GlyphPart& part = m_parts.extend();
    Outline2d& box = m_boxes.emplace_back();
    part.glyph = index;
    part.holder = parts[i];
    for (UV const& pnt : loops[i]) box.addPoint(pnt);
    part.region.append(toPolygon(loops[i]));
  }
  for (int i = 0; i < loops.size(); ++i)
    if (outlines[i] >= 0) m_parts[parts[outlines[i]]].region.append(toPolygon(loops[i]));
}

// --- What overlaps

int GlyphUniter::findHolder(int part) const {
  while (m_parts[part].holder != part) part = m_parts[part].holder;
  return part;
}

void GlyphUniter::uniteParts(int i, int j) {
  if (i == j) return;
  GlyphPart &first = m_parts[std::min(i, j)], &second = m_parts[std::max(i, j)];
  bool const isClockwise = isPolygonClockwise(first.region[0]);
  if (!gluePolygonalRegions(first.region, second.region, first.region)) return;
  // It runs on as the font draws it, and as the parts beside it.
  if (isClockwise)
    for (Arr<double[2]>& polygon : first.region) std::reverse(polygon.begin(), polygon.end());
  second.region.clear();
  second.holder = first.holder;
  m_changed.try_emplace(first.glyph);
  m_changed.try_emplace(second.glyph);
}

void GlyphUniter::addLoop(Arr<double[2]> const& polygon, double shortestSide, GlyphLoops& loops) {
  Arr<UV> loop;
  for (UV const pnt : polygon)
    if (loop.empty() || vecDist2d(loop.back(), pnt) > shortestSide) loop.append(pnt);
  while (loop.size() > 1 && vecDist2d(loop.back(), loop.front()) <= shortestSide) loop.remove(loop.size() - 1);
  if (loop.size() < 3) return;
  loop.append(UV(loop.front()));
  loops.append(std::move(loop));
}

}

crs::Map<int, GlyphLoops> uniteOverlappingGlyphs(Arr<GlyphLoops> const& glyphs, double shortestSide) {
  return GlyphUniter(glyphs).unite(shortestSide);
}
