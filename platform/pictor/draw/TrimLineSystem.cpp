#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "pictor/draw/FillingLines.h"
#include "pictor/nodes/brep/GFace.h"

namespace {
// The lines of a system, by their numbers, with the places along them where the boundary of a face crosses.
class LineSystem {
 public:
  LineSystem(double const origin[2], double const step[2])
      : m_origin{origin[0], origin[1]}, m_step{step[0], step[1]}, m_stepSqr(vecLength2dSqr(step)) {}

  void addSide(double const* p, double const* q) {
    double a[2], b[2];
    toLineCoords(p, a);
    toLineCoords(q, b);
    if (a[0] > b[0]) std::swap_ranges(a, a + 2, b);
    // A corner on a line belongs to the side above it for one answer and to that below for the other. Together they are
    // the closed face, with what of its boundary runs along a line.
    addCrossings(a, b, std::ceil(a[0]), std::ceil(b[0]) - 1, m_above);
    addCrossings(a, b, std::floor(a[0]) + 1, std::floor(b[0]), m_below);
  }

  void appendSegments(double tol, Arr<double[2]>* out) {
    Arr<Segment> segments;
    appendPairs(m_above, segments);
    appendPairs(m_below, segments);
    std::sort(segments.begin(), segments.end(), [](Segment const& a, Segment const& b) {
      return a.line != b.line ? a.line < b.line : a.start < b.start;
    });
    double const length = std::sqrt(m_stepSqr);
    for (int i = 0, next; i < segments.size(); i = next) {
      Segment whole = segments[i];
      for (next = i + 1; next < segments.size() && segments[next].line == whole.line &&
                         segments[next].start <= whole.end + DOUBLE_EPS / length;
           ++next)
        whole.end = std::max(whole.end, segments[next].end);
      if ((whole.end - whole.start) * length <= tol) continue;
      appendPoint(whole.line, whole.start, out);
      appendPoint(whole.line, whole.end, out);
    }
  }

 private:
  struct Crossing {
    double line, along;
    bool operator<(Crossing const& o) const { return line != o.line ? line < o.line : along < o.along; }
  };
  struct Segment {
    double line, start, end;
  };

  // Number of the line, and the place along it in steps: to the right of the step.
  void toLineCoords(double const* uv, double* out) const {
    double const d[2] = {uv[0] - m_origin[0], uv[1] - m_origin[1]};
    out[0] = vecDot2d(d, m_step) / m_stepSqr;
    out[1] = vecCross2d(d, m_step) / m_stepSqr;
  }
  void appendPoint(double line, double along, Arr<double[2]>* out) const {
    double const uv[2] = {m_origin[0] + line * m_step[0] + along * m_step[1],
                          m_origin[1] + line * m_step[1] - along * m_step[0]};
    out->append(uv);
  }
  static void addCrossings(double const* a, double const* b, double first, double last, Arr<Crossing>& crossings) {
    for (double line = first; line <= last; ++line)
      crossings.append({line, a[1] + (b[1] - a[1]) * ((line - a[0]) / (b[0] - a[0]))});
  }
  static void appendPairs(Arr<Crossing>& crossings, Arr<Segment>& segments) {
    std::sort(crossings.begin(), crossings.end());
    for (int i = 0; i + 1 < crossings.size(); i += 2)
      segments.append({crossings[i].line, crossings[i].along, crossings[i + 1].along});
  }

  double m_origin[2], m_step[2], m_stepSqr;
  Arr<Crossing> m_above, m_below;
};
}

bool trimLineSystem(double const origin[2], double const step[2], GFace const* face, Arr<double[2]>* out, bool,
                    Arr<double[2]>*, double tol) {
  if (!out) return false;
  out->clear();
  if (!face || !(vecLength2dSqr(step) > 0)) return false;
  LineSystem lines(origin, step);
  for (GEdgeLoop const* loop = face->getFirstGLoop(); loop; loop = loop->m_pNextLoop) {
    Arr<double[2]> corners;
    for (GEdgeLoopPntIter iter(*loop); !iter.isDone(); iter.increment()) corners.append(iter.getUV());
    for (int i = 0; i < corners.size(); ++i) lines.addSide(corners[i], corners[(i + 1) % corners.size()]);
  }
  lines.appendSegments(tol, out);
  return true;
}
