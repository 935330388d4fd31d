#include "faceops/offsets/SweptStrips.h"

#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/TrimCurvesOptions.h"
#include "faceops/offsets/OffsetBoundaryHelper.h"
#include "faceops/offsets/TrimOffsetPlanarFaceCurveLoop.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

// Sides in one line seldom are so exactly: corners are rounded, or off by some millimetres. This is 5 mm a metre.
constexpr double SLIGHT_BEND = 0.005;
// Short ones bend more. They still count as one line while their strips part or overlap by less than 5 mm at the corner.
constexpr double BEND_OF_SHORT_SIDES = 0.015, MOST_OVERLAP = 0.015;

SweptStrips::SweptStrips(CurveLoop const& outline, CurveLoop const& offsetCurves, Plane const& plane)
    : m_plane(plane), m_outline(makePolygon(outline, plane)) {
  for (int i = 0; i < outline.numCurves(); ++i) {
    GCurve const &edgeCurve = *outline.getCurves()[i], &offset = *offsetCurves.getCurves()[i];
    double const start = offset.getEndParam(0), end = offset.getEndParam(1);
    UVPolygon const edge = makePolygon(edgeCurve, edgeCurve.getEndParam(0), edgeCurve.getEndParam(1), plane);
    UV const way = makePolygon(offset, start, end, plane).front() - edge.front();
    double const distance = vecCross2d(edge[1] - edge[0], way) / vecDist2d(edge[1], edge[0]);
    m_sides.append({&offset, start, end, std::abs(distance) > TessDefaults::VertexEps ? distance : 0, edge});
    m_length += edgeCurve.approxLength();
  }
  for (int i = 0; i < m_sides.size(); ++i) m_meetings.append(findMeeting(m_sides[i], m_sides[getNext(i)]));
}

SweptStrips::Meeting SweptStrips::findMeeting(Side const& side, Side const& next) const {
  XYZ end, start, dir, nextDir;
  side.m_offset->evaluate(/*normalized=*/false, side.m_end, end, nullptr, nullptr, dir);
  next.m_offset->evaluate(/*normalized=*/false, next.m_start, start, nullptr, nullptr, nextDir);
  double const gap = vecDist(start, end);
  XYZ const normal = vecCross(XYZ(m_plane.getXDir()), XYZ(m_plane.getYDir()));
  double const turn = vecVolume(dir, nextDir, normal);
  Meeting meeting;
  if (gap >= TessDefaults::ShortCurveTol) meeting.m_turn = (turn > DOUBLE_EPS) - (turn < -DOUBLE_EPS);
  if (side.m_distance + next.m_distance < 0) meeting.m_turn *= -1;

  // Where a line goes on as an arc, they meet equally far on either side. The one that has moved farther runs on.
  XYZ const ahead = std::abs(side.m_distance) > std::abs(next.m_distance) ? dir : -dir;
  XYZ corner, place;
  m_plane.evaluate(side.m_edge.back(), corner);
  double param, nextParam;
  if (!intersectCurvesNearPnt(side.m_offset, next.m_offset, corner + ahead * TessDefaults::VertexEps, place, &param,
                              &nextParam, /*withinBounds1=*/false, /*withinBounds2=*/false))
    return meeting;
  bool const isOvertaken = param < side.m_start || nextParam > next.m_end;
  if (isOvertaken && vecDot(dir, nextDir) > 0) {
    // They meet so far off that one side would take the other's distance. Instead there is a step between them.
    double const bend = std::abs(turn);
    if (bend < SLIGHT_BEND) {
      // Straight inwards from the corner: when the sides move on, the next one continues it.
      XYZ const inwards = vecCross(normal, dir);
      if (next.m_offset->projectPoint(corner + inwards * next.m_distance, /*foot=*/nullptr, &nextParam)) return {};
      return {.m_before = next.m_start - nextParam};
    }
    // Each strip ends at the corner. So do those of new loops once the sides have moved farther, and they must fit.
    double const farther = std::max(std::abs(side.m_distance), std::abs(next.m_distance));
    if (bend < BEND_OF_SHORT_SIDES && bend * farther < MOST_OVERLAP) return meeting;
  }
  if (gap >= TessDefaults::ShortCurveTol && std::abs(turn) < SLIGHT_BEND && vecDot(dir, nextDir) > 0)
    (void)m_plane.projectPntToSurf((start + end) * 0.5 - ahead * TessDefaults::ShortCurveTol,
                                   meeting.m_besideStep.emplace());
  meeting.m_beyond = param - side.m_end;
  meeting.m_before = next.m_start - nextParam;
  double const farthest = FARTHEST_MEETING_OVER_GAP * gap;
  meeting.m_isFar = (meeting.m_beyond > 0 && vecDist(end, place) > farthest) ||
                    (meeting.m_before > 0 && vecDist(start, place) > farthest);
  return meeting;
}

// How far a side's strip runs on beyond its end. Negative where it ends before.
double SweptStrips::getReach(double toMeeting, Meeting const& meeting, Width width) const {
  double const longer = std::max(0.0, toMeeting);
  if (width == WIDE) return longer;
  if (width == MEDIUM && meeting.m_isFar) return 0;
  if (width == MEDIUM) return meeting.m_turn > 0 ? longer : toMeeting;
  if (meeting.m_turn >= 0) return meeting.m_isFar ? 0 : longer;
  return std::min(0.0, toMeeting);
}

// What is left

bool SweptStrips::leave(OwnerArr<CurveLoop>* loops, bool mayLeaveLess) const {
  bool isInwards = false, isOutwards = false;
  for (Side const& side : m_sides) (side.m_distance < 0 ? isOutwards : isInwards) |= side.m_distance != 0;
  if (isInwards && isOutwards) return !loops->empty() && !(*loops)[0]->isOpen();
  // Strips beside the most that may be left, and beside the least.
  Arr<UVPolygon> const most = makeStrips(isOutwards ? WIDE : NARROW), least = makeStrips(isOutwards ? NARROW : WIDE);
  auto const isLeft = [&](bool isInOutline, bool isInStrip) {
    return isOutwards ? isInOutline || isInStrip : isInOutline && !isInStrip;
  };
  enum Kind { OUTLINE, LOOP, MOST, LEAST };
  std::vector<PolygonOfKind> polygons = {{m_outline, OUTLINE}};
  for (UVPolygon const& strip : most) polygons.push_back({strip, MOST});
  for (UVPolygon const& strip : least) polygons.push_back({strip, LEAST});
  for (int i = loops->size() - 1; i >= 0; --i) {
    UVPolygon const polygon = makePolygon(*(*loops)[i], m_plane);
    UV pnt;
    auto const holdsPnt = [&](UVPolygon const& other) { return countTurns(other, pnt) != 0; };
    auto const isPntLeft = [&] { return isLeft(holdsPnt(m_outline), std::any_of(most.begin(), most.end(), holdsPnt)); };
    if (findPointInPoly(polygon, pnt) || !isPntLeft()) {
      loops->remove(i);
      continue;
    }
    // Trimming may have lost a side beside a gap. Neighbours may cross a second time, so close to each other that the area
    // doesn't tell.
    if ((*loops)[i]->isOpen() || polygonSelfIntersects(polygon)) return false;
    // It may have taken the other one of two meetings. In a large outline the area doesn't tell that either.
    for (Meeting const& meeting : m_meetings) {
      if (!meeting.m_besideStep) continue;
      pnt = *meeting.m_besideStep;
      if (holdsPnt(polygon) && !isPntLeft()) return false;
    }
    polygons.push_back({polygon, LOOP});
  }
  mayLeaveLess &= !loops->empty();
  double const wrongArea = measureArea(polygons, [&](NumWithin const& n) {
    return n[LOOP] ? !isLeft(n[OUTLINE], n[MOST]) : !mayLeaveLess && isLeft(n[OUTLINE], n[LEAST]);
  });
  // Sides that became shorter have gone, and their neighbours went on.
  constexpr double SLACK = TessDefaults::ShortCurveTol / 4;
  return wrongArea <= SLACK * m_length;
}

Arr<UVPolygon> SweptStrips::makeStrips(Width width) const {
  Arr<UVPolygon> strips;
  for (int i = 0; i < m_sides.size(); ++i) strips.append(makeStrip(i, width));
  for (int i = 0; i < m_sides.size(); ++i) {
    Side const &last = m_sides[getLast(i)], &side = m_sides[i], &next = m_sides[getNext(i)];
    Meeting const& meeting = m_meetings[i];
    if (width == WIDE && side.m_offset->isDegenerate(TessDefaults::VertexEps))  // its neighbours may take its place
      strips.append(makeGap(side.m_edge, last, next, findMeeting(last, next)));
    if (meeting.m_turn >= 0 || strips[i].empty() || strips[getNext(i)].empty()) continue;
    // At an inner corner, at least a line bridges the gap between the strips.
    bool const mayReachOn = std::min(meeting.m_beyond, meeting.m_before) > 0;
    if (width != WIDE && !mayReachOn) continue;
    UVPolygon corner;
    corner.append(side.m_edge.back());
    strips.append(makeGap(corner, side, next, width == WIDE && mayReachOn ? meeting : Meeting()));
  }
  return strips;
}

static UVPolygon reverse(UVPolygon polygon) {
  std::reverse(polygon.begin(), polygon.end());
  return polygon;
}

// Empty where its neighbours have passed all of it.
UVPolygon SweptStrips::makeStrip(int i, Width width) const {
  Side const &last = m_sides[getLast(i)], &side = m_sides[i], &next = m_sides[getNext(i)];
  Meeting const &atStart = m_meetings[getLast(i)], &atEnd = m_meetings[i];
  double const before = getReach(atStart.m_before, atStart, width), beyond = getReach(atEnd.m_beyond, atEnd, width);
  double const start = side.m_start - before, end = side.m_end + beyond;
  if (side.m_distance == 0 || end <= start) return {};
  UVPolygon strip = side.m_edge;
  if (beyond != 0)
    strip.appendAll(makeWayToMeeting(side.m_edge.back(), next, next.m_start, next.m_start - atEnd.m_before));
  strip.appendAll(makePolygon(*side.m_offset, end, start, m_plane));
  if (before != 0)
    strip.appendAll(reverse(makeWayToMeeting(side.m_edge.front(), last, last.m_end, last.m_end + atStart.m_beyond)));
  return strip;
}

// The way that the meeting of two offset curves has taken from the corner. It bends as that of the neighbour does.
UVPolygon SweptStrips::makeWayToMeeting(UV const& corner, Side const& neighbour, double start, double end) const {
  UVPolygon way = makePolygon(*neighbour.m_offset, start, end, m_plane);
  UV const toCorner = corner - way[0];
  for (int i = 0; i + 1 < way.size(); ++i) way[i] = way[i] + toCorner * (1 - i / (way.size() - 1.0));
  return way;
}

// Between an edge, or a corner, and the offset curves of the sides beside it, up to where they meet.
UVPolygon SweptStrips::makeGap(UVPolygon const& edge, Side const& last, Side const& next,
                               Meeting const& meeting) const {
  UVPolygon gap = edge;
  gap.appendAll(makePolygon(*next.m_offset, next.m_start, next.m_start - meeting.m_before, m_plane));
  gap.appendAll(makePolygon(*last.m_offset, last.m_end + meeting.m_beyond, last.m_end, m_plane));
  return gap;
}

// New loops

Err SweptStrips::makeLoops(GapTagHelper* gapTags, GeomGenerator* generator, OwnerArr<CurveLoop>* loops) const {
  CurveLoop borders(/*open=*/true);
  XYZ last;
  int numSteps = 0;
  auto const addStep = [&](XYZ const& to, Side const& side, Side const& next) {
    if (vecDist(last, to) > TessDefaults::VertexEps) {
      Owner<GCurve> line(new GLine(last, to));
      line->setTag(gapTags->getJogTag(line.get(), numSteps++, side.m_offset->getTag(), next.m_offset->getTag()));
      borders.appendOwned(std::move(line));
    }
    last = to;
  };
  for (int i = 0; i < m_sides.size(); ++i) {
    Side const &side = m_sides[i], &next = m_sides[getNext(i)];
    Meeting const &atStart = m_meetings[getLast(i)], &atEnd = m_meetings[i];
    double const start = side.m_start - getReach(atStart.m_before, atStart, MEDIUM);
    double const end = side.m_end + getReach(atEnd.m_beyond, atEnd, MEDIUM);
    if (end > start) {  // else its neighbours have passed all of it
      Owner<GCurve> curve = side.m_offset->copy();
      curve->boundCurve(start, end);
      if (!curve->isDegenerate(TessDefaults::VertexEps)) borders.appendOwned(std::move(curve));
    }
    XYZ corner, nextStart;
    m_plane.evaluate(side.m_edge.back(), corner);
    side.m_offset->evaluate(/*normalized=*/false, end, last);
    next.m_offset->evaluate(/*normalized=*/false, next.m_start - getReach(atEnd.m_before, atEnd, MEDIUM), nextStart);
    if (atEnd.m_turn > 0) addStep(corner, side, next);
    addStep(nextStart, side, next);
  }
  return arrangePlanarCurves(&borders, generator, *loops, /*pBoundingFace=*/nullptr, &m_plane,
                             /*registerCurves=*/false);
}
