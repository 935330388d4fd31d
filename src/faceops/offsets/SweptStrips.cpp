#include "faceops/offsets/SweptStrips.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Planar.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/TrimCurvesOptions.h"
#include "faceops/offsets/OffsetBoundaryHelper.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

// In the widths of strips, for sides that became too short and have gone.
static constexpr double SLACK = TessDefaults::ShortCurveTol;
// For what is still wrong then, spread along all sides.
static constexpr double MEAN_SLACK = SLACK / 4;

static Poly2d toPoly(std::vector<UV> const& polygon) {
  return {static_cast<int>(polygon.size()), reinterpret_cast<double const(*)[2]>(polygon.data())};
}

static std::vector<UV> getCorners(CurveLoop const& loop, Plane const& plane) {
  std::vector<UV> corners;
  for (Owner<GCurve> const& line : loop.getCurves()) {
    XYZ start;
    line->getEnd(0, start);
    (void)plane.projectPntToSurf(start, corners.emplace_back());
  }
  return corners;
}

SweptStrips::SweptStrips(CurveLoop const& outline, Arr<double> const& distances, Plane const& plane, bool withSteps)
    : m_plane(plane), m_withSteps(withSteps) {
  Polygon const corners = getCorners(outline, plane);
  for (size_t i = 0; i < corners.size(); ++i) {
    UV const &start = corners[i], &end = corners[(i + 1) % corners.size()];
    UV dir = end - start;
    (void)vecUnit2d(dir);
    double const distance = distances[static_cast<int>(i)];
    m_sides.push_back({start, end, dir, distance > TessDefaults::VertexEps ? distance : 0});
  }
  Outline2d box;
  for (UV const& corner : corners) box.addPoint(corner);
  m_extent = box.m_max[0] - box.m_min[0] + box.m_max[1] - box.m_min[1];
  m_isHole = isPolygonClockwise(toPoly(corners));
}

// Strips

static UV turnLeft(UV const& dir) { return UV(-dir.v, dir.u); }

namespace {

// How far beyond its corner a moved side meets the next one, and how far before its own corner that one does. Negative where
// they have become shorter.
struct Meeting {
  double m_beyond = 0, m_before = 0;
  bool m_isInnerCorner = false;
  bool m_isFar = false;  // for the gap between the sides
};

}

static Meeting findMeeting(UV const& dir, UV const& nextDir, double distance, double nextDistance) {
  UV const gap = turnLeft(nextDir) * nextDistance - turnLeft(dir) * distance;
  double const turn = vecCross2d(dir, nextDir);
  if (std::abs(turn) < DOUBLE_EPS) return {};
  Meeting meeting = {vecCross2d(gap, nextDir) / turn, -vecCross2d(gap, dir) / turn, turn < 0};
  meeting.m_isFar = std::max(meeting.m_beyond, meeting.m_before) > FARTHEST_MEETING_OVER_GAP * vecLength2d(gap);
  return meeting;
}

// Whether an outline that bent like this all along would still be.
bool SweptStrips::isAlmostStraight(Side const& side, Side const& next) const {
  double const length = (side.getLength() + next.getLength()) / 2;
  return std::abs(vecCross2d(side.m_dir, next.m_dir)) * m_extent < TessDefaults::TessAngleTol * length;
}

std::vector<SweptStrips::Polygon> SweptStrips::makeStrips(Width width) const {
  size_t const count = m_sides.size();
  double const slack = width == NARROW ? -SLACK : width == WIDE ? SLACK : 0;
  auto const getDistance = [&](Side const& side) { return side.m_distance > 0 ? side.m_distance + slack : 0; };
  auto const getReach = [&](double reach, Meeting const& meeting) {
    if (width == WIDE) return std::max(0.0, reach);
    if (width == NARROW && meeting.m_isInnerCorner) return std::min(0.0, reach);
    return meeting.m_isFar ? 0 : meeting.m_isInnerCorner ? reach : std::max(0.0, reach);
  };
  std::vector<Meeting> meetings;  // at the end of each side
  for (size_t i = 0; i < count; ++i) {
    Side const &side = m_sides[i], &next = getNext(i);
    Meeting meeting = findMeeting(side.m_dir, next.m_dir, getDistance(side), getDistance(next));
    if (m_withSteps && (meeting.m_beyond < -side.getLength() || meeting.m_before < -next.getLength()) &&
        (isAlmostStraight(side, next) || (width == NARROW && meeting.m_isFar)))
      meeting.m_beyond = meeting.m_before = 0;
    meetings.push_back(meeting);
  }
  std::vector<Polygon> strips(count);
  for (size_t i = 0; i < count; ++i) {
    auto const& [start, end, dir, distance] = m_sides[i];
    Meeting const &atStart = meetings[(i + count - 1) % count], &atEnd = meetings[i];
    double const before = getReach(atStart.m_before, atStart), beyond = getReach(atEnd.m_beyond, atEnd);
    UV const across = turnLeft(dir) * getDistance(m_sides[i]);
    if (getDistance(m_sides[i]) > 0 && before + m_sides[i].getLength() + beyond > 0)
      strips[i] = {start, end, end + across + dir * beyond, start + across - dir * before};
  }
  // Where strips end at an inner corner, at least a line bridges the gap between them.
  for (size_t i = 0; i < count && width != MEDIUM; ++i) {
    auto const& [beyond, before, isInnerCorner, isFar] = meetings[i];
    if (!isInnerCorner || (width == NARROW && std::min(beyond, before) <= 0)) continue;
    if (strips[i].empty() || strips[(i + 1) % count].empty()) continue;
    Side const &side = m_sides[i], &next = getNext(i);
    strips.push_back({side.m_end, side.m_end + turnLeft(next.m_dir) * getDistance(next),
                      side.m_end + turnLeft(side.m_dir) * getDistance(side)});
  }
  return strips;
}

Owner<CurveLoop> SweptStrips::makeBorders(std::vector<int> const& tags, GapTagHelper* gapTags) const {
  Owner<CurveLoop> borders(new CurveLoop(/*open=*/true));
  auto const addLine = [&](UV const& start, UV const& end) -> GCurve* {
    if (vecDist2d(start, end) <= TessDefaults::VertexEps) return nullptr;
    XYZ ends[2];
    m_plane.evaluate(start, ends[0]);
    m_plane.evaluate(end, ends[1]);
    borders->appendOwned(Owner<GCurve>(new GLine(ends[0], ends[1])));
    return borders->getCurves()[borders->numCurves() - 1].get();
  };
  std::vector<Polygon> const strips = makeStrips(MEDIUM);
  int numSteps = 0;
  for (size_t i = 0; i < m_sides.size(); ++i) {
    size_t const next = (i + 1) % m_sides.size();
    auto const addBorder = [&](UV const& start, UV const& end) {
      if (GCurve* const line = addLine(start, end)) line->setTag(tags[i]);
    };
    auto const addStep = [&](UV const& start, UV const& end) {
      if (GCurve* const line = addLine(start, end))
        line->setTag(gapTags->getJogTag(line, numSteps++, tags[i], tags[next]));
    };
    Side const& side = m_sides[i];
    Polygon const &strip = strips[i], &nextStrip = strips[next];
    if (side.m_distance == 0) addBorder(side.m_start, side.m_end);
    if (!strip.empty()) addBorder(strip[3], strip[2]);
    bool const areJoined =
        !strip.empty() && !nextStrip.empty() && vecCross2d(side.m_dir, getNext(i).m_dir) < DOUBLE_EPS;
    if (areJoined) {
      addStep(strip[2], nextStrip[3]);
    } else {
      if (!strip.empty()) addStep(strip[2], side.m_end);
      if (!nextStrip.empty()) addStep(side.m_end, nextStrip[3]);
    }
  }
  return borders;
}

// Areas

namespace {

// Compares areas along lines askew to most sides.
class AreaScan {
 public:
  enum Kind { OUTLINE, LOOP, WIDE_STRIP, NARROW_STRIP, NUM_KINDS };

  void add(std::vector<UV> const& polygon, Kind kind) {
    for (size_t i = 0; i < polygon.size(); ++i) {
      UV low = turn(polygon[i]), high = turn(polygon[(i + 1) % polygon.size()]);
      m_heights.push_back(low.v);
      if (low.v > high.v) std::swap(low, high);
      m_sides.push_back({low, high, kind, m_numAreas});
    }
    ++m_numAreas;
  }

  // isWrong(numWithin): by the number of areas of each kind that a place lies in.
  template <class IsWrong>
  double measure(IsWrong isWrong);

 private:
  static constexpr int MIN_LINES = 100;
  struct Side {
    UV m_low, m_high;
    Kind m_kind;
    int m_area;
  };

  static UV turn(UV const& pnt) {
    constexpr double ANGLE = 0.7;
    static double const c = std::cos(ANGLE), s = std::sin(ANGLE);
    return {c * pnt.u - s * pnt.v, s * pnt.u + c * pnt.v};
  }

  template <class IsWrong>
  double measureLine(std::vector<Side const*> const& sides, double height, IsWrong isWrong);

  std::vector<Side> m_sides;
  std::vector<double> m_heights;  // of the corners
  int m_numAreas = 0;
  std::vector<std::pair<double, Side const*>> m_passages;  // along the last line
  std::vector<bool> m_isWithin;
};

}

template <class IsWrong>
double AreaScan::measure(IsWrong isWrong) {
  std::sort(m_heights.begin(), m_heights.end());
  std::sort(m_sides.begin(), m_sides.end(), [](Side const& a, Side const& b) { return a.m_low.v < b.m_low.v; });
  double const farthest = (m_heights.back() - m_heights.front()) / MIN_LINES;
  auto next = m_sides.cbegin();
  std::vector<Side const*> sides;  // across the line
  double area = 0;
  for (size_t k = 1; k < m_heights.size(); ++k) {
    double const range = m_heights[k] - m_heights[k - 1];
    if (range <= TessDefaults::VertexEps) continue;
    int const numLines = static_cast<int>(std::ceil(range / farthest));
    for (int i = 0; i < numLines; ++i) {
      double const height = m_heights[k - 1] + range * (i + 0.5) / numLines;
      while (next != m_sides.cend() && next->m_low.v < height) sides.push_back(&*next++);
      std::erase_if(sides, [&](Side const* side) { return side->m_high.v <= height; });
      area += measureLine(sides, height, isWrong) * range / numLines;
    }
  }
  return area;
}

template <class IsWrong>
double AreaScan::measureLine(std::vector<Side const*> const& sides, double height, IsWrong isWrong) {
  m_passages.clear();
  for (Side const* side : sides) {
    double const t = (height - side->m_low.v) / (side->m_high.v - side->m_low.v);
    m_passages.emplace_back(side->m_low.u + (side->m_high.u - side->m_low.u) * t, side);
  }
  std::sort(m_passages.begin(), m_passages.end());
  m_isWithin.assign(m_numAreas, false);
  int numWithin[NUM_KINDS] = {};
  double length = 0;
  for (size_t i = 0; i + 1 < m_passages.size(); ++i) {
    auto const& [place, side] = m_passages[i];
    m_isWithin[side->m_area].flip();
    numWithin[side->m_kind] += m_isWithin[side->m_area] ? 1 : -1;
    if (isWrong(numWithin)) length += m_passages[i + 1].first - place;
  }
  return length;
}

bool SweptStrips::leave(OwnerArr<CurveLoop>* loops, bool mayLeaveLess) const {
  std::vector<Polygon> const narrowStrips = makeStrips(NARROW);
  AreaScan scan;
  for (int i = loops->size() - 1; i >= 0; --i) {
    Polygon const polygon = getCorners(*(*loops)[i], m_plane);
    UV pnt;
    bool const isPassed = !m_isHole && !findPointInPoly(toPoly(polygon), pnt) &&
                          std::any_of(narrowStrips.begin(), narrowStrips.end(), [&](Polygon const& strip) {
                            return !strip.empty() && pntInsidePolygon(pnt, toPoly(strip));
                          });
    if (isPassed)
      loops->remove(i);
    else
      scan.add(polygon, AreaScan::LOOP);
  }
  Polygon outline;
  double length = 0;
  for (Side const& side : m_sides) {
    outline.push_back(side.m_start);
    length += side.getLength();
  }
  scan.add(outline, AreaScan::OUTLINE);
  for (Polygon const& strip : narrowStrips) scan.add(strip, AreaScan::NARROW_STRIP);
  for (Polygon const& strip : makeStrips(WIDE)) scan.add(strip, AreaScan::WIDE_STRIP);
  double const wrongArea = scan.measure([&](int const* numWithin) {
    bool const isInFace = (numWithin[AreaScan::OUTLINE] > 0) != m_isHole;
    bool const isLeft = (numWithin[AreaScan::LOOP] > 0) != m_isHole;
    return isLeft ? !isInFace || numWithin[AreaScan::NARROW_STRIP]
                  : isInFace && !mayLeaveLess && !numWithin[AreaScan::WIDE_STRIP];
  });
  return wrongArea <= MEAN_SLACK * length;
}
