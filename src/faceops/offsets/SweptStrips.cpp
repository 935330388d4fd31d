#include "faceops/offsets/SweptStrips.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/TrimCurvesOptions.h"
#include "faceops/offsets/AreaScan.h"
#include "faceops/offsets/OffsetBoundaryHelper.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

static Poly2d toPoly(std::vector<UV> const& polygon) {
  return {static_cast<int>(polygon.size()), reinterpret_cast<double const(*)[2]>(polygon.data())};
}

static std::vector<UV> join(std::vector<UV> polygon, std::vector<UV> const& more) {
  polygon.insert(polygon.end(), more.begin(), more.end());
  return polygon;
}

SweptStrips::SweptStrips(CurveLoop const& outline, CurveLoop const& offsetCurves, Arr<double> const& distances,
                         Plane const& plane, bool withSteps)
    : m_plane(plane),
      m_withSteps(withSteps),
      m_offsetCurves(offsetCurves.copy(/*keepTags=*/true)),
      m_outline(makePolygon(outline, plane)),
      m_isHole(isPolygonClockwise(toPoly(m_outline))) {
  Outline2d box;
  for (UV const& pnt : m_outline) box.addPoint(pnt);
  m_extent = box.m_max[0] - box.m_min[0] + box.m_max[1] - box.m_min[1];
  for (int i = 0; i < distances.size(); ++i) {
    GCurve const &edge = *outline.getCurves()[i], &offset = *m_offsetCurves->getCurves()[i];
    double const distance = std::abs(distances[i]) > TessDefaults::VertexEps ? distances[i] : 0;
    m_sides.push_back({&offset, offset.getEndParam(0), offset.getEndParam(1), distance,
                       makePolygon(edge, edge.getEndParam(0), edge.getEndParam(1), plane)});
    m_length += edge.approxLength();
  }
  for (size_t i = 0; i < m_sides.size(); ++i) m_meetings.push_back(findMeeting(m_sides[i], m_sides[getNext(i)]));
}

SweptStrips::Meeting SweptStrips::findMeeting(Side const& side, Side const& next) const {
  XYZ end, start, dir, nextDir, cross, normal;
  side.m_offset->evaluate(/*normalized=*/false, side.m_end, end, nullptr, nullptr, dir);
  next.m_offset->evaluate(/*normalized=*/false, next.m_start, start, nullptr, nullptr, nextDir);
  double const gap = vecDist(start, end);
  if (gap < TessDefaults::VertexEps) return {};
  vecCross(dir, nextDir, cross);
  vecCross(m_plane.getXDir(), m_plane.getYDir(), normal);
  double const turn = vecDot(cross, normal);
  Meeting meeting;
  if (gap >= TessDefaults::ShortCurveTol) meeting.m_turn = (turn > DOUBLE_EPS) - (turn < -DOUBLE_EPS);

  // Where a line goes on as an arc, they meet equally far on either side. The one that has moved farther runs on.
  XYZ corner, place;
  m_plane.evaluate(side.m_edge.back(), corner);
  corner = corner + dir * (side.m_distance > next.m_distance ? TessDefaults::VertexEps : -TessDefaults::VertexEps);
  double param, nextParam;
  if (!intersectCurvesNearPnt(side.m_offset, next.m_offset, corner, place, &param, &nextParam, /*withinBounds1=*/false,
                              /*withinBounds2=*/false))
    return meeting;
  side.m_offset->adjustParamForPeriodicities(&param);
  next.m_offset->adjustParamForPeriodicities(&nextParam);
  meeting.m_isOvertaken = param < side.m_start || nextParam > next.m_end;
  if (meeting.m_isOvertaken && goStraightOn(side, next, turn)) return {0, 0, meeting.m_turn};
  // Almost parallel lines meet miles away. Beyond the outline it doesn't matter.
  meeting.m_beyond = std::min(m_extent, param - side.m_end);
  meeting.m_before = std::min(m_extent, next.m_start - nextParam);
  double const farthest = FARTHEST_MEETING_OVER_GAP * gap;
  meeting.m_isFar = (meeting.m_beyond > 0 && vecDist(end, place) > farthest) ||
                    (meeting.m_before > 0 && vecDist(start, place) > farthest);
  return meeting;
}

// Between such sides there is a step. Where steps are wanted, they may also bend, but so little that an outline which did so all
// along would still be almost straight.
bool SweptStrips::goStraightOn(Side const& side, Side const& next, double turn) const {
  if (!m_withSteps) return std::abs(turn) <= DOUBLE_EPS;
  double const length = side.m_offset->approxLength() + next.m_offset->approxLength();
  return std::abs(turn) * m_length < TessDefaults::TessAngleTol * length;
}

// Strips

std::vector<SweptStrips::Polygon> SweptStrips::makeStrips(Width width) const {
  std::vector<Polygon> strips;
  for (size_t i = 0; i < m_sides.size(); ++i) strips.push_back(makeStrip(i, width));
  for (size_t i = 0; i < m_sides.size(); ++i) {
    Side const &last = m_sides[getLast(i)], &side = m_sides[i], &next = m_sides[getNext(i)];
    Meeting const& meeting = m_meetings[i];
    if (width == WIDE && side.hasVanished())  // its neighbours may take its place
      strips.push_back(makeGap(side.m_edge, last, next, findMeeting(last, next)));
    if (meeting.m_turn >= 0 || strips[i].empty() || strips[getNext(i)].empty()) continue;
    // At an inner corner, at least a line bridges the gap between the strips.
    bool const mayReachOn = std::min(meeting.m_beyond, meeting.m_before) > 0;
    if (width == WIDE || mayReachOn)
      strips.push_back(makeGap({side.m_edge.back()}, side, next, width == WIDE && mayReachOn ? meeting : Meeting()));
  }
  return strips;
}

// Empty where its neighbours have passed all of it.
SweptStrips::Polygon SweptStrips::makeStrip(size_t i, Width width) const {
  Side const &last = m_sides[getLast(i)], &side = m_sides[i], &next = m_sides[getNext(i)];
  Meeting const &atStart = m_meetings[getLast(i)], &atEnd = m_meetings[i];
  double const before = getReach(atStart.m_before, atStart, width), beyond = getReach(atEnd.m_beyond, atEnd, width);
  double const start = side.m_start - before, end = side.m_end + beyond;
  if (side.m_distance <= 0 || end <= start || (width == NARROW && side.hasVanished())) return {};
  Polygon strip = side.m_edge;
  if (beyond != 0)
    strip = join(strip, makeWayToMeeting(side.m_edge.back(), next, next.m_start, next.m_start - atEnd.m_before));
  strip = join(strip, makePolygon(*side.m_offset, end, start, m_plane));
  if (before == 0) return strip;
  Polygon const way = makeWayToMeeting(side.m_edge.front(), last, last.m_end, last.m_end + atStart.m_beyond);
  return join(strip, {way.rbegin(), way.rend()});
}

// How far a strip runs on beyond the end of its side. Negative where it ends before.
double SweptStrips::getReach(double toMeeting, Meeting const& meeting, Width width) const {
  if (width == WIDE) return std::max(0.0, toMeeting);
  if (meeting.m_turn >= 0) return meeting.m_isFar ? 0 : std::max(0.0, toMeeting);
  return m_withSteps && meeting.m_isFar && meeting.m_isOvertaken ? 0 : std::min(0.0, toMeeting);
}

// The way that the meeting of two offset curves has taken from the corner. It bends as that of the neighbour does.
SweptStrips::Polygon SweptStrips::makeWayToMeeting(UV const& corner, Side const& neighbour, double start,
                                                   double end) const {
  Polygon way = makePolygon(*neighbour.m_offset, start, end, m_plane);
  UV const toCorner = corner - way[0];
  for (size_t i = 0; i + 1 < way.size(); ++i)
    way[i] = way[i] + toCorner * (1 - static_cast<double>(i) / (way.size() - 1));
  return way;
}

// Between an edge, or a corner, and the offset curves of the sides beside it, up to where they meet.
SweptStrips::Polygon SweptStrips::makeGap(Polygon const& edge, Side const& last, Side const& next,
                                          Meeting const& meeting) const {
  return join(join(edge, makePolygon(*next.m_offset, next.m_start, next.m_start - meeting.m_before, m_plane)),
              makePolygon(*last.m_offset, last.m_end + meeting.m_beyond, last.m_end, m_plane));
}

bool SweptStrips::leave(OwnerArr<CurveLoop>* loops, bool mayLeaveLess) const {
  if (std::any_of(m_sides.begin(), m_sides.end(), [](Side const& side) { return side.m_distance < 0; }))
    return !loops->empty();
  enum Kind { OUTLINE, LOOP, WIDE_STRIP, NARROW_STRIP };
  std::vector<Polygon> const narrowStrips = makeStrips(NARROW);
  AreaScan scan;
  for (int i = loops->size() - 1; i >= 0; --i) {
    Polygon const polygon = makePolygon(*(*loops)[i], m_plane);
    UV pnt;
    bool const isPassed = !m_isHole && !findPointInPoly(toPoly(polygon), pnt) &&
                          std::any_of(narrowStrips.begin(), narrowStrips.end(),
                                      [&](Polygon const& strip) { return pntInsidePolygon(pnt, toPoly(strip)); });
    if (isPassed)
      loops->remove(i);
    else
      scan.add(polygon, LOOP);
  }
  mayLeaveLess &= !loops->empty();
  scan.add(m_outline, OUTLINE);
  for (Polygon const& strip : narrowStrips) scan.add(strip, NARROW_STRIP);
  for (Polygon const& strip : makeStrips(WIDE)) scan.add(strip, WIDE_STRIP);
  double const wrongArea = scan.measure([&](int const* numWithin) {
    bool const isInFace = (numWithin[OUTLINE] > 0) != m_isHole, isLeft = (numWithin[LOOP] > 0) != m_isHole;
    return isLeft ? !isInFace || numWithin[NARROW_STRIP] : isInFace && !mayLeaveLess && !numWithin[WIDE_STRIP];
  });
  // Sides that became shorter have gone, and their neighbours went on.
  constexpr double SLACK = TessDefaults::ShortCurveTol / 4;
  return wrongArea <= SLACK * m_length;
}

// Borders

Owner<CurveLoop> SweptStrips::makeBorders(GapTagHelper* gapTags) const {
  struct Border {
    double m_start, m_end;
    bool isEmpty() const { return m_end <= m_start; }  // the neighbours have passed all of it
  };
  std::vector<Border> borders;
  for (Side const& side : m_sides) borders.push_back({side.m_start, side.m_end});
  for (size_t i = 0; i < m_sides.size(); ++i) {
    auto const& [beyond, before, turn, isFar, isOvertaken] = m_meetings[i];
    if (isFar) continue;
    // At an outer corner a strip may still hold what that of a short neighbour doesn't.
    borders[i].m_end += turn > 0 ? std::max(0.0, beyond) : beyond;
    borders[getNext(i)].m_start -= turn > 0 ? std::max(0.0, before) : before;
  }

  Owner<CurveLoop> result(new CurveLoop(/*open=*/true));
  int numSteps = 0;
  for (size_t i = 0; i < m_sides.size(); ++i) {
    Side const &side = m_sides[i], &nextSide = m_sides[getNext(i)];
    Border const &border = borders[i], &next = borders[getNext(i)];
    auto const addStep = [&](XYZ const& from, XYZ const& to) {
      if (vecDist(from, to) <= TessDefaults::VertexEps) return;
      Owner<GCurve> line(new GLine(from, to));
      line->setTag(gapTags->getJogTag(line.get(), numSteps++, side.m_offset->getTag(), nextSide.m_offset->getTag()));
      result->appendOwned(std::move(line));
    };
    if (!border.isEmpty()) {
      Owner<GCurve> curve = side.m_offset->copy();
      curve->boundCurve(border.m_start, border.m_end);
      if (!curve->isDegenerate(TessDefaults::VertexEps)) result->appendOwned(std::move(curve));
    }
    XYZ corner, end, start;
    m_plane.evaluate(side.m_edge.back(), corner);
    side.m_offset->evaluate(/*normalized=*/false, border.m_end, end);
    nextSide.m_offset->evaluate(/*normalized=*/false, next.m_start, start);
    if (m_meetings[i].m_turn <= 0) {
      addStep(end, start);
    } else {
      if (!border.isEmpty()) addStep(end, corner);
      if (!next.isEmpty()) addStep(corner, start);
    }
  }
  return result;
}
