#include "VHLR/clipping/BodySections.h"

#include <algorithm>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/planar/Polygons.h"
#include "surfaces/analytic/Plane.h"

namespace {

constexpr double MIN_AREA = 1e-9;  // less is between two sides of a sheet

struct Loop {
  Arr<SectionSegment> m_segments;
  Arr<double[2]> m_polygon;
  double m_area = 0;  // negative around a hollow

  void append(SectionSegment const& segment, Plane const& plane) {
    UV uv;
    (void)plane.projectPntToSurf(segment.m_start->m_pnt, uv);  // a plane has a place for every point
    m_segments.append(segment);
    m_polygon.append(uv);
    int const last = m_polygon.size() - 1;
    if (last > 1) m_area += vecCross2d(UV(m_polygon[last - 1]) - UV(m_polygon[0]), uv - UV(m_polygon[0])) / 2;
  }

  bool isAround(Loop const& hollow) const {
    return std::all_of(hollow.m_polygon.begin(), hollow.m_polygon.end(), [&](double const* corner) {
      return pntInsidePolygon(corner, m_polygon) || pntOnPolygon(corner, m_polygon, DOUBLE_EPS);
    });
  }

  void addHollow(Loop const& hollow) {
    m_segments.appendAll(hollow.m_segments);
    // The way there and back leaves out just the hollow.
    m_polygon.append(UV(m_polygon[0]));
    m_polygon.appendAll(hollow.m_polygon);
    m_polygon.append(UV(hollow.m_polygon[0]));
  }
};

class LoopTracer {
 public:
  LoopTracer(Arr<SectionSegment> const& segments, Plane const& plane) : m_plane(plane), m_normal(plane.getNorm()) {
    for (auto const& [start, end] : segments) m_ends[start].append(end);
  }

  // Takes a loop out of the path wherever it comes back to a point. False: it ends elsewhere.
  bool traceFrom(GInterGraphPoint* pnt, std::vector<Loop>& loops) {
    Arr<SectionSegment> path;
    crs::Map<GInterGraphPoint const*, int> places;  // of the segments that start there
    while (GInterGraphPoint* const next = takeNext(path, pnt)) {
      places[pnt] = path.size();
      path.append({pnt, next});
      pnt = next;
      auto const found = places.find(pnt);
      if (found == places.end()) continue;
      int const first = found->second;
      Loop& loop = loops.emplace_back();
      for (int i = first; i < path.size(); ++i) {
        loop.append(path[i], m_plane);
        places.erase(path[i].m_start);
      }
      path.resize(first);
    }
    return path.empty();
  }

 private:
  // Where bodies touch, the path turns to its inside as much as it can. Null: all segments from there are taken.
  GInterGraphPoint* takeNext(Arr<SectionSegment> const& path, GInterGraphPoint const* pnt) {
    Arr<GInterGraphPoint*>& ends = m_ends[pnt];
    if (ends.empty()) return nullptr;
    int best = 0;
    double greatest = -1;
    for (int i = 0; i < ends.size() && !path.empty(); ++i) {
      double turning = vecAngle(path.back().m_start->m_pnt - pnt->m_pnt, ends[i]->m_pnt - pnt->m_pnt, m_normal);
      if (turning >= TWO_PI - DOUBLE_EPS) turning = 0;
      if (turning <= greatest) continue;
      best = i;
      greatest = turning;
    }
    GInterGraphPoint* const next = ends[best];
    ends.remove(best);
    return next;
  }

  Plane const& m_plane;
  XYZ const m_normal;
  crs::Map<GInterGraphPoint const*, Arr<GInterGraphPoint*>> m_ends;  // of the segments that start there
};

}

bool findBodySections(Arr<SectionSegment> const& segments, Plane const& plane, Arr<Arr<SectionSegment>>& bodies) {
  bodies.clear();
  std::vector<Loop> loops;
  LoopTracer tracer(segments, plane);
  for (SectionSegment const& segment : segments)
    if (!tracer.traceFrom(segment.m_start, loops)) return false;

  // From the largest: each hollow belongs to the smallest body around it.
  std::stable_sort(loops.begin(), loops.end(),
                   [](Loop const& a, Loop const& b) { return std::abs(a.m_area) > std::abs(b.m_area); });
  std::vector<Loop> found;
  for (Loop const& loop : loops) {
    if (std::abs(loop.m_area) <= MIN_AREA) break;
    if (loop.m_area > 0) {
      found.push_back(loop);
      continue;
    }
    auto const body =
        std::find_if(found.rbegin(), found.rend(), [&](Loop const& other) { return other.isAround(loop); });
    if (body == found.rend()) return false;
    body->addHollow(loop);
  }
  for (Loop const& body : found) bodies.append(body.m_segments);
  return !bodies.empty();
}
